#include "Design/Segments.h"

#include <QButtonGroup>

#include "Design/Button.h"
#include "Design/Paint.h"

Segments::Segments(const QStringList& choices, int chosen) : buttons(new QButtonGroup(this)) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(2, 2, 2, 2);
    row->setSpacing(0);
    for (const QString& choice : choices) {
        auto* button = new Button(choice, Button::Kind::quiet);
        button->setCheckable(true);
        buttons->addButton(button, int(buttons->buttons().size()));
        row->addWidget(button);
    }
    choose(chosen);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(buttons, &QButtonGroup::idClicked, this, &Segments::changed);
}

int Segments::chosen() const {
    return buttons->checkedId();
}

void Segments::choose(int index) {
    if (auto* button = buttons->button(index)) button->setChecked(true);
}

void Segments::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint::panel(painter, rect(), {.radius = 8, .fill = DS::bgInset, .line = DS::lineSubtle});
}
