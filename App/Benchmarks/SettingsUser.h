#pragma once

#include <QLineEdit>

#include "Settings/TabButton.h"
#include "Shell/AppShell.h"

// Somebody who looks through the settings while cards are copied: opens every tab, types a name, and changes
// the language and back. `wait` lets the application work.
template <class Wait>
void useSettings(AppModel& model, AppShell& shell, Wait wait) {
    const auto act = [&](const std::function<void()>& action) {
        QTimer::singleShot(0, &model, action);  // as an event, which is measured
        wait();
    };
    act([&] { shell.showSettings(); });
    QWidget* window = nullptr;
    for (QWidget* one : QApplication::topLevelWidgets())
        if (qobject_cast<SettingsView*>(one)) window = one;
    for (auto* field : window->findChildren<QLineEdit*>())
        for (const QChar letter : u"Ada"_s)
            act([&] {
                field->insert(letter);
                emit field->textEdited(field->text());
            });
    for (auto* tab : window->findChildren<TabButton*>()) act([&] { tab->click(); });
    const ReportLanguage language = model.settings.language();
    for (const auto next : {ReportLanguage::de, ReportLanguage::en, language})
        act([&] { model.settings.setLanguage(next); });
    act([&] { window->close(); });
}
