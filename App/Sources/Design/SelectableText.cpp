/*
 * A read-only text edit made to behave like a label: no frame, scroll bars or margin, and a height
 * that follows from the width and the text. The layout asks heightForWidth(), and display() tells
 * it when the answer may have changed.
 */
#include "Design/SelectableText.h"

#include <QTextDocument>
#include <cmath>

SelectableText::SelectableText(DS::Font font, DS::Color color) : color(color) {
    setReadOnly(true);
    setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    setTabChangesFocus(true);
    setAcceptRichText(false);
    setFrameShape(QFrame::NoFrame);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    viewport()->setAutoFillBackground(false);
    document()->setDocumentMargin(0);
    setFont(font);
    QSizePolicy policy(QSizePolicy::Preferred, QSizePolicy::Minimum);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
    applyColor();
}

void SelectableText::display(const QString& text) {
    if (text != toPlainText()) {  // else a selection stays
        setPlainText(text);
        updateGeometry();
    }
    setVisible(!text.isEmpty());
}

int SelectableText::heightForWidth(int width) const {
    // A copy is measured, because setting the text width on the shown document would lay that out
    // anew in the middle of a query.
    const std::unique_ptr<QTextDocument> copy(document()->clone());
    copy->setDefaultFont(font());
    copy->setDefaultTextOption(document()->defaultTextOption());
    copy->setDocumentMargin(0);
    copy->setTextWidth(width);
    // Rounded up, so that a height of 33.2 becomes 34 and the last line is not cut.
    return int(std::ceil(copy->size().height()));
}

void SelectableText::changeEvent(QEvent* event) {
    QTextEdit::changeEvent(event);
    if (event->type() == QEvent::PaletteChange) applyColor();
}

// The palette holds a colour of one appearance.
void SelectableText::applyColor() {
    QPalette own = palette();
    // setPalette() sends another PaletteChange, which leads back here through changeEvent(). This
    // comparison ends the circle.
    if (own.color(QPalette::Text) == QColor(color)) return;
    own.setColor(QPalette::Text, color);
    setPalette(own);
}
