#pragma once

#include "Components/FormSection.h"
#include "Design/Fmt.h"
#include "Projects/ValuePicker.h"
#include "Settings/Setting.h"
#include "Window/ScrollPage.h"

class Redraw;
class Switch;

// A page of the settings window. Each row shows what is stored, also after somebody else has changed it, and
// what the user does there is stored at once: nothing has to be confirmed.
class SettingsPage : public ScrollPage {
    Q_OBJECT
public:
    explicit SettingsPage(const Observable& model);

protected:
    // The rows that follow stand in it. Captions explain the row above them.
    FormSection* addSection(const QString& title = {});
    void addCaption(const QString& text);

    Switch* addSwitch(const QString& name, const Setting<bool>& setting);
    // The name tells the value.
    void addStepper(int least, int most, const Setting<qint64>& setting,
                    const std::function<QString()>& name);
    void addField(const QString& name, const Setting<QString>& setting);
    template <class Value>
    QComboBox* addChoice(const QString& name, const QList<typename ValuePicker<Value>::Choice>& choices,
                         const Setting<Value>& setting);
    static QList<ValuePicker<ReportLanguage>::Choice> languages();  // the same words in both
    void addFact(const QString& name, const QString& value);
    void addButton(const QString& text, const std::function<void()>& action);

    // Calls it now, and whenever the model has changed.
    void follow(const std::function<void()>& draw);

private:
    FormSection* section = nullptr;
    QList<std::function<void()>> followers;
    Redraw* redraw;
};

template <class Value>
QComboBox* SettingsPage::addChoice(const QString& name,
                                   const QList<typename ValuePicker<Value>::Choice>& choices,
                                   const Setting<Value>& setting) {
    auto* box = new ValuePicker<Value>;
    box->offer(choices);
    box->onChosen = setting.store;
    box->setMinimumWidth(120);
    section->addRow(name, box);
    follow([box, setting] { box->display(setting.read()); });
    return box;
}
