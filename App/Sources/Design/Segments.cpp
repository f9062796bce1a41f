/*
 * A row of checkable buttons in an exclusive group, painted on a common track. The ids in the
 * group are the positions of the choices, so the group holds the whole state: chosen() and
 * choose() only translate between an index and a button.
 */
#include "Design/Segments.h"

#include <QButtonGroup>
#include <QStyleOptionButton>

#include "Design/Button.h"
#include "Design/Paint.h"

namespace {

// In the dark, the chosen one is lighter than whatever it lies on, also than a card, and the others hardly
// darker. Otherwise they would look chosen.
constexpr DS::Color track = DS::dyn(0x16181B, 0xEEF0F3);
constexpr DS::Color raised = DS::dyn(0x363B42, 0xFFFFFF);

class Segment : public Button {
public:
    explicit Segment(const QString& choice) : Button(choice, Kind::quiet) { setCheckable(true); }

private:
    void paintEvent(QPaintEvent* event) override {
        // Only the checked segment gets the raised panel; the others paint as ordinary quiet
        // buttons.
        if (!isChecked()) return Button::paintEvent(event);
        QPainter painter(this);
        Paint::panel(painter, rect(), {.radius = 7, .fill = raised, .line = DS::lineStrong});
        QStyleOptionButton option;
        initStyleOption(&option);
        // The panel above already shows the choice. Without these states the style draws the label
        // as for a button at rest.
        option.state &= ~(QStyle::State_On | QStyle::State_MouseOver | QStyle::State_Sunken);
        style()->drawControl(QStyle::CE_PushButton, &option, &painter, this);
    }
};

}  // namespace

Segments::Segments(const QStringList& choices, int chosen) : buttons(new QButtonGroup(this)) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(2, 2, 2, 2);
    row->setSpacing(0);
    for (const QString& choice : choices) {
        auto* button = new Segment(choice);
        // The id is the number of buttons added before: 0 for the first, 1 for the second.
        buttons->addButton(button, int(buttons->buttons().size()));
        row->addWidget(button);
    }
    choose(chosen);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    // idClicked comes from clicks and not from setChecked(), which keeps choose() silent.
    connect(buttons, &QButtonGroup::idClicked, this, &Segments::changed);
}

int Segments::chosen() const {
    return buttons->checkedId();
}

void Segments::choose(int index) {
    // An index without a button changes nothing.
    if (auto* button = buttons->button(index)) button->setChecked(true);
}

void Segments::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint::panel(painter, rect(), {.radius = 8, .fill = track, .line = DS::lineSubtle});
}
