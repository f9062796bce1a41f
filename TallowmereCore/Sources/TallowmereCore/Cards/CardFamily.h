/*
 * Names the families that a card can belong to and maps each to a text for display and to the
 * broader CardKind. Both mappings are plain switches without state.
 */
#pragma once

#include "Cards/CardKind.h"

// The camera system or content type of a card.
enum class CardFamily {
    sonyXDCAM,
    sonyXAVCS,
    sonyVeniceXOCN,
    canon,
    arri,
    red,
    braw,
    gopro,
    dji,
    sound,
    photo,
    unknown,
};
// Repeats the values of the enum; a new family has to be added in both places.
RAW_VALUES(CardFamily, sonyXDCAM, sonyXAVCS, sonyVeniceXOCN, canon, arri, red, braw, gopro, dji, sound, photo,
           unknown)

// One text for both languages.
inline QString displayName(CardFamily family) {
    // Has no default, so that a compiler with switch warnings points out a forgotten family. The
    // text after the switch serves unknown and any number outside the enum.
    switch (family) {
        case CardFamily::sonyXDCAM:
            return u"Sony XAVC (MXF)"_s;
        case CardFamily::sonyXAVCS:
            return u"Sony XAVC S/HS (MP4)"_s;
        case CardFamily::sonyVeniceXOCN:
            return u"Sony Venice X-OCN"_s;
        case CardFamily::canon:
            return u"Canon"_s;
        case CardFamily::arri:
            return u"ARRI"_s;
        case CardFamily::red:
            return u"RED"_s;
        case CardFamily::braw:
            return u"Blackmagic RAW"_s;
        case CardFamily::gopro:
            return u"GoPro"_s;
        case CardFamily::dji:
            return u"DJI"_s;
        case CardFamily::sound:
            return u"Ton"_s;
        case CardFamily::photo:
            return u"Foto"_s;
        case CardFamily::unknown:
            break;
    }
    return u"Unbekannt"_s;
}

constexpr CardKind kind(CardFamily family) {
    switch (family) {
        case CardFamily::sound:
            return CardKind::audio;
        case CardFamily::photo:
            return CardKind::photo;
        case CardFamily::unknown:
            return CardKind::unknown;
        // Every camera system is video, and a new family becomes video too unless it gets a case
        // above.
        default:
            return CardKind::video;
    }
}
