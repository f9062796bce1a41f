#pragma once

#include "Support/LText.h"

// Numbers with their word, as parts of a text: ui(u"Erwartet: %1"_s, u"Expected: %1"_s, Counts::cards(1))
namespace Counts {

inline LText cards(qint64 count) {
    return count == 1 ? text("1 Karte", "1 card") : text("%1 Karten", "%1 cards", count);
}
inline LText notices(qint64 count) {
    return count == 1 ? text("1 Hinweis", "1 notice") : text("%1 Hinweise", "%1 notices", count);
}
inline LText drives(qint64 count) {
    return count == 1 ? text("1 Platte", "1 drive") : text("%1 Platten", "%1 drives", count);
}
inline QString clips(qint64 count) {
    return count == 1 ? QStringLiteral("1 Clip") : QStringLiteral("%1 Clips").arg(count);
}

}  // namespace Counts
