/*
 * Adds a selection to a wrapped label. The mouse sets two cursor positions, from and to; marked()
 * turns them into the colours of the range, and copy() takes the same range out of the text. Equal
 * positions mean that nothing is marked.
 */
#include "Design/SelectableLabel.h"

#include <QClipboard>
#include <QContextMenuEvent>
#include <QMenu>

#include "Design/Fmt.h"

SelectableLabel::SelectableLabel(DS::Font font, DS::Color color) : Label(font, color, Fit::wrapped) {
    setCursor(Qt::IBeamCursor);
    setFocusPolicy(Qt::ClickFocus);
}

int SelectableLabel::positionAt(const QPointF& point) const {
    QTextLayout layout;
    // The text is laid out anew for each query, and its offset taken off the point, so that the
    // lines can be compared with it.
    const QPointF inside = point - layOut(layout);
    for (int number = 0; number < layout.lineCount(); ++number) {
        const QTextLine line = layout.lineAt(number);
        // The first line whose lower edge lies below the point wins. A point above the text thus
        // falls to the first line, and one below it to the last.
        if (inside.y() < line.rect().bottom() || number == layout.lineCount() - 1)
            return line.xToCursor(inside.x());
    }
    return 0;
}

void SelectableLabel::mark(int first, int last) {
    from = first;
    to = last;
    update();
}

QList<QTextLayout::FormatRange> SelectableLabel::marked() const {
    if (from == to) return {};
    // Dragging backwards leaves from behind to: from 9 to 4 marks 5 characters, starting at 4.
    QTextLayout::FormatRange range{std::min(from, to), std::abs(to - from), {}};
    range.format.setBackground(QColor(DS::accent));
    range.format.setForeground(QColor(DS::onAccent));
    return {range};
}

void SelectableLabel::mousePressEvent(QMouseEvent* event) {
    // Other buttons leave the marks alone, so the context menu still finds them.
    if (event->button() != Qt::LeftButton) return;
    const int position = positionAt(event->position());
    mark(position, position);
}

void SelectableLabel::mouseMoveEvent(QMouseEvent* event) {
    // from stays where the button went down; only the other end follows the pointer.
    if (event->buttons() & Qt::LeftButton) mark(from, positionAt(event->position()));
}

void SelectableLabel::mouseDoubleClickEvent(QMouseEvent*) {
    mark(0, int(text().size()));
}

void SelectableLabel::keyPressEvent(QKeyEvent* event) {
    if (event->matches(QKeySequence::Copy))
        copy();
    else
        Label::keyPressEvent(event);
}

void SelectableLabel::focusOutEvent(QFocusEvent* event) {
    if (event->reason() != Qt::PopupFocusReason) mark(0, 0);  // its own menu copies what is marked
    Label::focusOutEvent(event);
}

void SelectableLabel::contextMenuEvent(QContextMenuEvent* event) {
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(ui(u"Kopieren"_s, u"Copy"_s), this, &SelectableLabel::copy);
    menu->popup(event->globalPos());
}

// All of it without a selection, or when a part of it is not seen.
void SelectableLabel::copy() const {
    const QString part = isCut() ? QString() : text().mid(std::min(from, to), std::abs(to - from));
    QApplication::clipboard()->setText(part.isEmpty() ? text() : part);
}
