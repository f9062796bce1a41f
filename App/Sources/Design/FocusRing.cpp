/*
 * Remembers whether a list got the focus other than by mouse, and draws the ring while the list
 * has the focus and its window is in keyboard use.
 */
#include "Design/FocusRing.h"

#include <QFocusEvent>
#include <QWidget>

#include "Design/StyleParts.h"

void FocusRing::note(const QFocusEvent& event) {
    const bool isBack = event.reason() == Qt::ActiveWindowFocusReason ||  // from a dialog or a menu
                        event.reason() == Qt::PopupFocusReason;
    // Coming back from another window or a menu says nothing new, so the earlier answer stays.
    if (!isBack) isReached = event.reason() != Qt::MouseFocusReason;
}

void FocusRing::paint(QPainter& painter, const QRect& box, const QWidget& list) const {
    if (isReached && list.hasFocus() && list.window()->testAttribute(Qt::WA_KeyboardFocusChange))
        StyleParts::focusRing(painter, box);
}
