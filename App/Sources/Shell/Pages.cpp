#include "Shell/Pages.h"

#include "HistoryPage/LiveHistoryPage.h"
#include "Today/LiveTodayPage.h"

QList<Page> pages(AppModel& model) {
    return {
        {SidebarItem::today, text(u"Heute"_s, u"Today"_s), Symbol::today,
         [&model] { return new LiveTodayPage(model); }},
        {SidebarItem::history, text(u"Verlauf"_s, u"History"_s), Symbol::history,
         [&model] { return new LiveHistoryPage(model); }},
    };
}
