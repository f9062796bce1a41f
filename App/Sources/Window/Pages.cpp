/*
 * Builds the table of pages on the first call and returns the same list afterwards.
 */
#include "Today/LiveTodayPage.h"
#include "Window/Page.h"

const QList<Page>& pages() {
    static const QList<Page> table = {
        {SidebarItem::today, text(u"Heute"_s, u"Today"_s), Symbol::today,
         [](AppModel& model) { return new LiveTodayPage(model); }},
    };
    return table;
}
