/*
 * Paints a tab as a panel with a symbol above its text, in colours that depend on whether it is
 * checked, under the mouse or focused.
 */
#include "Settings/TabButton.h"

#include "Design/Paint.h"

TabButton::TabButton(const QString& title, Symbol symbol) : symbol(symbol) {
    setText(title);
    setAccessibleName(title);
    setCheckable(true);
    setFont(DS::label);
    setFocusPolicy(Qt::TabFocus);
    setAttribute(Qt::WA_Hover);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
}

QSize TabButton::sizeHint() const {
    // Text 60 pixels wide gives a button of 68 by 52.
    return {fontMetrics().horizontalAdvance(text()) + 8, 52};
}

void TabButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QRectF box = rect();
    Paint::Panel panel{.radius = 7};
    if (isChecked())
        panel = {.radius = 7, .fill = DS::bgChosen, .line = DS::lineChosen};
    else if (underMouse())
        panel.fill = DS::lineSubtle;
    // The ring appears when the focus was moved by keyboard, and keeps the fill chosen above.
    if (hasFocus() && window()->testAttribute(Qt::WA_KeyboardFocusChange))
        panel = {.radius = 7, .fill = panel.fill, .line = DS::accent, .width = 2};
    Paint::panel(painter, box, panel);
    const QColor ink = isChecked() ? DS::textPrimary : DS::textSecondary;
    // At a height of 52 the symbol takes 8 to 26 and the text 30 to 48, so they don't overlap.
    symbol.paint(painter, {box.x(), box.y() + 8, box.width(), 18}, ink);
    painter.setFont(font());
    painter.setPen(ink);
    painter.drawText(box.adjusted(0, 30, 0, -4), Qt::AlignCenter, text());
}
