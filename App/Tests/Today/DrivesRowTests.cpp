/*
 * Sends a context-menu event to a drive tile and checks that the first menu action reports the
 * tile's volume by name.
 */
#include "Today/DrivesRow.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QContextMenuEvent>
#include <QMenu>

#include "Design/Label.h"

TEST(DrivesRow, FormatsADestinationFromItsMenu) {
    const VolumeInfo volume{.mountPath = "/media/A", .name = "A", .uuid = "A"};
    DrivesRow row;
    QStringList asked;
    QObject::connect(&row, &DrivesRow::formatRequested,
                     [&](const VolumeInfo& drive) { asked << drive.name; });
    // The event goes to the label inside the tile, so the menu has to open from the tile's text
    // too; null means no menu exists.
    const auto menuOf = [&](const std::optional<VolumeInfo>& connected) -> QMenu* {
        row.display(drivesRow({.destinations = {{.id = "A", .name = "A", .volume = connected}}}));
        row.show();
        auto* name = row.findChild<DriveTile*>()->findChild<Label*>();
        QContextMenuEvent event(QContextMenuEvent::Mouse, {2, 2}, name->mapToGlobal(QPoint(2, 2)));
        QApplication::sendEvent(name, &event);
        return row.findChild<QMenu*>();
    };
    // This case comes first because a menu left over from the connected drive would still be found
    // as a child.
    EXPECT_FALSE(menuOf(std::nullopt));
    QMenu* menu = menuOf(volume);
    ASSERT_TRUE(menu);
    menu->actions().first()->trigger();
    EXPECT_EQ(asked, QStringList("A"));
}
