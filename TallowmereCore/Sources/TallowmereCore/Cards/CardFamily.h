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
RAW_VALUES(CardFamily, sonyXDCAM, sonyXAVCS, sonyVeniceXOCN, canon, arri, red, braw, gopro, dji, sound, photo,
           unknown)

// One text for both languages.
inline QString displayName(CardFamily family) {
    switch (family) {
        case CardFamily::sonyXDCAM:
            return QStringLiteral("Sony XAVC (MXF)");
        case CardFamily::sonyXAVCS:
            return QStringLiteral("Sony XAVC S/HS (MP4)");
        case CardFamily::sonyVeniceXOCN:
            return QStringLiteral("Sony Venice X-OCN");
        case CardFamily::canon:
            return QStringLiteral("Canon");
        case CardFamily::arri:
            return QStringLiteral("ARRI");
        case CardFamily::red:
            return QStringLiteral("RED");
        case CardFamily::braw:
            return QStringLiteral("Blackmagic RAW");
        case CardFamily::gopro:
            return QStringLiteral("GoPro");
        case CardFamily::dji:
            return QStringLiteral("DJI");
        case CardFamily::sound:
            return QStringLiteral("Ton");
        case CardFamily::photo:
            return QStringLiteral("Foto");
        case CardFamily::unknown:
            break;
    }
    return QStringLiteral("Unbekannt");
}

constexpr CardKind kind(CardFamily family) {
    switch (family) {
        case CardFamily::sound:
            return CardKind::audio;
        case CardFamily::photo:
            return CardKind::photo;
        case CardFamily::unknown:
            return CardKind::unknown;
        default:
            return CardKind::video;
    }
}
