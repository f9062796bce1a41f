#include "Shell/Pages.h"

#include "Drives/LiveDrivesPage.h"
#include "Today/LiveTodayPage.h"

QList<Page> pages(AppModel& model) {
    return {
        {SidebarItem::today, text(u"Heute"_s, u"Today"_s), Symbol::today,
         [&model] { return new LiveTodayPage(model); }},
        {SidebarItem::drives,
         text(u"Platten prüfen"_s, u"Check drives"_s),
         {Symbol::drive, Symbol::Badge::check},
         [&model] { return new LiveDrivesPage(model); }},
    };
}
