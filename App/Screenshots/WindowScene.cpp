// The main window around an empty page.
#include "Scene.h"
#include "Window/MainWindow.h"

namespace {

QWidget* window(const QString& project) {
    // A function and not a widget, so each sidebar entry gets a page of its own.
    const auto empty = [] { return new QWidget; };
    auto* window =
        new MainWindow({{SidebarItem::today, text(u"Heute"_s, u"Today"_s), Symbol::today, empty},
                        {SidebarItem::projects, text(u"Projekte"_s, u"Projects"_s), Symbol::folder, empty}});
    // Made once and used both as the current project and in the list, so that the two have the
    // same ID. A second createUuid() would give a different one.
    const MainWindowContent::Project active{QUuid::createUuid(), project};
    window->display({.status = QueueStatus::of(TrafficLight::safe), .project = active, .projects = {active}});
    return window;
}

// The second scene names no widths and so gets the default of 980.
const Scene scenes[] = {{u"window"_s, [] { return window(u"Northern Light"_s); }, {980, 1440}},
                        {u"window-long-name"_s, [] {
                             return window(u"Northern Light, Staffel 2, Folge 7 bis 12, zweite Einheit"_s);
                         }}};

}  // namespace
