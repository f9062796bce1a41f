#pragma once

#include "Support/LText.h"

// The kind of content on a card.
enum class CardKind { video, audio, photo, unknown };
RAW_VALUES(CardKind, video, audio, photo, unknown)

inline LText label(CardKind kind) {
    switch (kind) {
        case CardKind::video:
            return {u"Video"_s, u"Video"_s};
        case CardKind::audio:
            return {u"Ton"_s, u"Sound"_s};
        case CardKind::photo:
            return {u"Foto"_s, u"Photo"_s};
        case CardKind::unknown:
            break;
    }
    return {u"Unbekannt"_s, u"Unknown"_s};
}

// The letter that starts the roll names of such cards.
inline QString rollPrefix(CardKind kind) {
    return kind == CardKind::audio ? u"T"_s : kind == CardKind::photo ? u"F"_s : u"X"_s;
}
