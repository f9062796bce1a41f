/*
 * Gives settings pages their rows. Each add method puts a control into the current section,
 * connects the user's action to setting.store and registers a redraw through follow(). The Redraw
 * watches the model and runs these functions again, which is how a row picks up a change made
 * elsewhere.
 */
#include "Settings/SettingsPage.h"

#include <QLineEdit>

#include "Components/Stepper.h"
#include "Design/Button.h"
#include "Design/Label.h"
#include "Design/Redraw.h"
#include "Design/Switch.h"
#include "Design/TextField.h"

SettingsPage::SettingsPage(const Observable& model)
    : redraw(new Redraw(this, [this] {
          for (const auto& draw : std::as_const(followers)) draw();
      })) {
    redraw->watch(model);
    sections()->setSpacing(20);
}

// Functions run in the order they were added and are not removed again, so the widgets they
// capture must live as long as the page.
void SettingsPage::follow(const std::function<void()>& draw) {
    followers << draw;
    draw();
}

// Later rows go into the newest section. It is null at first, so a page calls this before it adds
// a row, caption or button.
FormSection* SettingsPage::addSection(const QString& title) {
    section = new FormSection(title);
    sections()->addWidget(section);
    return section;
}

void SettingsPage::addCaption(const QString& text) {
    section->addCaption(text);
}

Switch* SettingsPage::addSwitch(const QString& name, const Setting<bool>& setting) {
    auto* control = new Switch;
    section->addRow(name, control);
    connect(control, &Switch::clicked, this, [setting](bool isOn) { setting.store(isOn); });
    follow([control, setting] { control->setChecked(setting.read()); });
    return control;
}

// The name is a function because its text contains the value; each redraw asks for it again, for
// the label and the accessible name alike. Stepper works with int, so the stored number must fit
// into one.
void SettingsPage::addStepper(int least, int most, const Setting<qint64>& setting,
                              const std::function<QString()>& name) {
    auto* stepper = new Stepper(least, most);
    auto* label = new Label(name());
    section->addRow(label, stepper);
    connect(stepper, &Stepper::stepped, this, [setting](int value) { setting.store(value); });
    follow([label, stepper, setting, name] {
        label->display(name());
        stepper->setAccessibleName(name());
        stepper->display(int(setting.read()));
    });
}

void SettingsPage::addField(const QString& name, const Setting<QString>& setting) {
    auto* field = new TextField;
    field->setFixedWidth(220);
    section->addRow(name, field);
    // textEdited is emitted for the user's typing and not for setText(), unlike textChanged, which
    // would also report text set by the program.
    connect(field, &QLineEdit::textEdited, this, [setting](const QString& text) { setting.store(text); });
    follow([field, setting] { field->display(setting.read()); });
}

QList<ValuePicker<ReportLanguage>::Choice> SettingsPage::languages() {
    return {{ReportLanguage::de, u"Deutsch"_s}, {ReportLanguage::en, u"English"_s}};
}

void SettingsPage::addFact(const QString& name, const QString& value) {
    auto* label = new Label(value, DS::dataSmall, DS::textSecondary, Label::Fit::wrapped);
    label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    section->addRow(name, label);
}

void SettingsPage::addButton(const QString& text, const std::function<void()>& action) {
    auto* button = new Button(text);
    connect(button, &QPushButton::clicked, this, action);
    section->addButton(button);
}
