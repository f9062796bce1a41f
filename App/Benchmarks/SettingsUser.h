#pragma once

#include <QLineEdit>

#include "Settings/TabButton.h"
#include "Shell/Shell.h"

// Somebody who looks through the settings while cards are copied: opens every tab, types a name, and changes
// the language and back. `wait` lets the application work.
template <class Wait>
void useSettings(AppModel& model, Shell& shell, Wait wait) {
    shell.showSettings();
    wait();
    QWidget* window = nullptr;
    for (QWidget* one : QApplication::topLevelWidgets())
        if (qobject_cast<SettingsView*>(one)) window = one;
    for (auto* field : window->findChildren<QLineEdit*>())
        for (const QChar letter : u"Ada"_s) {
            field->insert(letter);
            emit field->textEdited(field->text());
            wait();
        }
    for (auto* tab : window->findChildren<TabButton*>()) {
        tab->click();
        wait();
    }
    const ReportLanguage language = model.settings.language();
    for (const auto next : {ReportLanguage::de, ReportLanguage::en, language}) {
        model.settings.setLanguage(next);
        wait();
    }
    window->close();
    wait();
}
