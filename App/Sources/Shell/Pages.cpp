/*
 * Builds the list of the main screens, each with its identifier, its title in two languages, its
 * symbol and a function that creates the page. No page is built here: that happens when such a
 * function is called, and each call makes a new one. The functions hold the model by reference, so
 * it must outlive the list.
 */
#include "Shell/Pages.h"

#include "DayClose/LiveDayClosePage.h"
#include "Drives/LiveDrivesPage.h"
#include "HistoryPage/LiveHistoryPage.h"
#include "Media/LiveMediaPage.h"
#include "Projects/LiveProjectsPage.h"
#include "Today/LiveTodayPage.h"

QList<Page> pages(AppModel& model) {
    return {
        {SidebarItem::today, text(u"Heute"_s, u"Today"_s), Symbol::today,
         [&model] { return new LiveTodayPage(model); }},
        {SidebarItem::projects, text(u"Projekte"_s, u"Projects"_s), Symbol::folder,
         [&model] { return new LiveProjectsPage(model); }},
        {SidebarItem::history, text(u"Verlauf"_s, u"History"_s), Symbol::history,
         [&model] { return new LiveHistoryPage(model); }},
        {SidebarItem::drives,
         text(u"Platten prüfen"_s, u"Check drives"_s),
         {Symbol::drive, Symbol::Badge::check},
         [&model] { return new LiveDrivesPage(model); }},
        {SidebarItem::dayClose, text(u"Tagesabschluss"_s, u"Day close"_s), Symbol::dayClose,
         [&model] { return new LiveDayClosePage(model); }},
        {SidebarItem::media, text(u"Medien"_s, u"Media"_s), Symbol::media,
         [&model] { return new LiveMediaPage(model); }},
    };
}
