#pragma once

#include <QLineEdit>

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Projects/LiveProjectsPage.h"

// Somebody who edits the project while cards are copied: types letter by letter, and saves after each word.
// `wait` lets the application work.
template <class Wait>
void editProject(AppModel& model, Wait wait) {
    model.select(SidebarItem::projects);
    wait();
    LiveProjectsPage* page = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* found = window->findChild<LiveProjectsPage*>()) page = found;
    if (!page) return;
    const QString save = ui(u"Sichern"_s, u"Save"_s);
    for (QLineEdit* field : page->findChildren<QLineEdit*>()) {
        if (!field->isVisible()) continue;
        for (const QChar letter : u"Film"_s) {
            field->insert(letter);
            wait();
        }
        for (Button* button : page->findChildren<Button*>())
            if (button->text() == save) button->click();
        wait();
    }
    model.select(SidebarItem::today);
    wait();
}
