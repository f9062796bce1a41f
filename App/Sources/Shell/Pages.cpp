#include "Shell/Pages.h"

#include "Today/LiveTodayPage.h"

QList<Page> pages(AppModel& model) {
    return {
        {SidebarItem::today, text(u"Heute"_s, u"Today"_s), Symbol::today,
         [&model] { return new LiveTodayPage(model); }},
    };
}
