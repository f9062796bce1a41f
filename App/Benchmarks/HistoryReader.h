#pragma once

#include "HistoryPage/LiveHistoryPage.h"

// Somebody who looks things up while cards are copied: types in the history letter by letter, goes through
// the cards that are found, and searches their clips. `wait` lets the application work.
template <class Wait>
void readHistory(AppModel& model, Wait wait) {
    model.select(SidebarItem::history);
    wait();
    LiveHistoryPage* page = nullptr;
    for (QWidget* window : QApplication::topLevelWidgets())
        if (auto* found = window->findChild<LiveHistoryPage*>()) page = found;
    if (!page) return;
    const auto type = [&](const QString& text) {
        for (qsizetype length = 1; length <= text.size(); ++length) {
            page->setSearch(text.left(length));
            wait();
        }
    };
    type(u"a-cam a0"_s);
    for (int row = 0; row < 10; ++row) {
        page->cards->selectRow(row);
        wait();
    }
    page->choose(HistoryPage::showsClips);
    type(u"a001c"_s);
    model.select(SidebarItem::today);
    wait();
}
