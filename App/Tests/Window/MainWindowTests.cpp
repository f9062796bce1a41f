#include "Window/MainWindow.h"

#include <gtest/gtest.h>

#include "Design/Button.h"
#include "Design/Fmt.h"

namespace {

// As a user or a screen reader finds it.
Button* button(const QWidget& window, const QString& name) {
    for (auto* button : window.findChildren<Button*>())
        if (button->accessibleName() == name) return button;
    ADD_FAILURE() << "no button " << name.toStdString();
    return nullptr;
}

}  // namespace

TEST(MainWindow, OpensAPageOnceAndKeepsIt) {
    QMap<SidebarItem, int> made;
    const auto page = [&](SidebarItem item, const QString& title) {
        return Page{item, {title, title}, Symbol::today, [&made, item] {
                        ++made[item];
                        return new QWidget;
                    }};
    };
    MainWindow window({page(SidebarItem::today, u"One"_s), page(SidebarItem::history, u"Two"_s)});
    EXPECT_EQ(made.value(SidebarItem::history), 0);
    int changes = 0;
    QObject::connect(&window, &MainWindow::selectionChanged, [&] { ++changes; });
    button(window, u"Two"_s)->click();
    button(window, u"One"_s)->click();
    button(window, u"Two"_s)->click();
    window.select(SidebarItem::media);  // does not exist
    EXPECT_EQ(window.selected(), SidebarItem::history);
    EXPECT_EQ(changes, 3);
    EXPECT_EQ(made, (QMap<SidebarItem, int>{{SidebarItem::today, 1}, {SidebarItem::history, 1}}));
}

TEST(MainWindow, ShowsAutomationAsItIs) {
    MainWindow window({});
    std::optional<bool> wanted;
    QObject::connect(&window, &MainWindow::automationToggled, [&](bool isOn) { wanted = isOn; });
    Button* automation = button(window, ui(u"Automatik"_s, u"Automation"_s));
    automation->click();
    EXPECT_EQ(wanted, false);
    EXPECT_TRUE(automation->isChecked());  // nobody has switched it off yet
    window.display({.automationOn = false});
    EXPECT_FALSE(automation->isChecked());
    automation->click();
    EXPECT_EQ(wanted, true);
}
