/*
 * Two buttons move a value by one and stop at its limits. Clicks and callers both go through
 * display, which clamps the value and disables a button at its end. Only a click emits stepped, so
 * a receiver may call display without causing a loop.
 */
#include "Components/Stepper.h"

#include "Design/Boxes.h"
#include "Design/Fmt.h"

Stepper::Stepper(int least, int most)
    : least(least),
      most(most),
      value(least),
      less(makeButton(ui(u"Weniger"_s, u"Less"_s), Symbol::minus, -1)),
      more(makeButton(ui(u"Mehr"_s, u"More"_s), Symbol::plus, 1)) {
    auto* row = rowIn(this, 4);
    row->addWidget(less);
    row->addWidget(more);
}

Button* Stepper::makeButton(const QString& help, Symbol symbol, int step) {
    auto* button = new Button({}, Button::Kind::plain, symbol, help);
    // Holding the button down sends clicked repeatedly.
    button->setAutoRepeat(true);
    connect(button, &QPushButton::clicked, this, [this, step] {
        display(value + step);
        emit stepped(value);
    });
    return button;
}

void Stepper::display(int next) {
    value = std::clamp(next, least, most);
    less->setEnabled(value > least);
    more->setEnabled(value < most);
}
