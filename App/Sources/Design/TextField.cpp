#include "Design/TextField.h"

#include <QAbstractSpinBox>
#include <QFocusEvent>

TextField::TextField() {
    connect(this, &QLineEdit::textEdited, this, [this] { isTyping = true; });
}

void TextField::display(const QString& text) {
    shown = text;
    if (!isTyping) refill();
}

void TextField::focusOutEvent(QFocusEvent* event) {
    QLineEdit::focusOutEvent(event);
    // It still has the focus of its window then.
    if (event->reason() == Qt::PopupFocusReason || event->reason() == Qt::ActiveWindowFocusReason) return;
    isTyping = false;
    refill();
}

void TextField::refill() {
    if (text() == shown) return;  // this would move the cursor
    setText(shown);
    if (!hasFocus()) setCursorPosition(0);  // the beginning of a long text says the most
}

bool isBeingEdited(const QWidget* focus) {
    const auto* field = qobject_cast<const QLineEdit*>(focus);
    if (qobject_cast<const QAbstractSpinBox*>(focus)) field = focus->findChild<const QLineEdit*>();
    return field && field->isModified();
}
