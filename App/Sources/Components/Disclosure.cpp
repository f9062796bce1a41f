/*
 * A flat push button made of a heading and a chevron. It does not remember whether it is open: the
 * owner handles the click and calls display() with the new state.
 */
#include "Components/Disclosure.h"

#include <QStyleOptionFocusRect>
#include <QStylePainter>

#include "Components/SectionLabel.h"
#include "Design/SymbolView.h"

Disclosure::Disclosure() : title(new SectionLabel({})), chevron(new SymbolView(11)) {
    setCursor(Qt::PointingHandCursor);
    // In a dialog, Return could otherwise press this button.
    setAutoDefault(false);
    setFocusPolicy(Qt::TabFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 4, 6, 4);
    row->setSpacing(6);
    row->addWidget(title);
    row->addWidget(chevron);
}

void Disclosure::display(const QString& text, bool isOpen) {
    setAccessibleName(text);
    title->display(text);
    chevron->display(isOpen ? Symbol::chevronUp : Symbol::chevron, DS::textTertiary);
}

// The base class is not called, so no button frame is drawn, only the ring around the focus.
void Disclosure::paintEvent(QPaintEvent*) {
    if (!hasFocus()) return;
    QStylePainter painter(this);
    QStyleOptionFocusRect option;
    option.initFrom(this);
    painter.drawPrimitive(QStyle::PE_FrameFocusRect, option);
}
