#pragma once

#include "Support/LText.h"

// The kind of content on a card.
enum class CardKind { video, audio, photo, unknown };
RAW_VALUES(CardKind, video, audio, photo, unknown)

inline LText label(CardKind kind) {
    switch (kind) {
        case CardKind::video:
            return {QStringLiteral("Video"), QStringLiteral("Video")};
        case CardKind::audio:
            return {QStringLiteral("Ton"), QStringLiteral("Sound")};
        case CardKind::photo:
            return {QStringLiteral("Foto"), QStringLiteral("Photo")};
        case CardKind::unknown:
            break;
    }
    return {QStringLiteral("Unbekannt"), QStringLiteral("Unknown")};
}

// The letter that starts the roll names of such cards.
inline QString rollPrefix(CardKind kind) {
    return kind == CardKind::audio   ? QStringLiteral("T")
           : kind == CardKind::photo ? QStringLiteral("F")
                                     : QStringLiteral("X");
}
