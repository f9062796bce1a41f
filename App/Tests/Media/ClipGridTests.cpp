/*
 * Sends key and mouse events to a visible ClipGrid and compares what it reports. The fixture
 * closes the loop as a page would: on selected it writes the path into content and displays that
 * again, so the next key starts from there. All signals end up in said, in their order, with a
 * prefix for opening and playing. Other tests look at what is in view after scrolling or resizing
 * and at which pictures the grid wants.
 */
#include "Media/ClipGrid.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QMouseEvent>

namespace {

QList<BrowseEntry> clips(const QString& folder, int count) {
    QList<BrowseEntry> clips;
    for (int number = 0; number < count; ++number) {
        const QString name = u"%1%2.mov"_s.arg(folder).arg(number);
        // The folder is also the group, and each group counts from 0, so a has a0 to a3 and b has
        // b0 to b4.
        clips.append({.path = u'/' + name, .name = name, .kind = BrowseEntry::Kind::video, .group = folder});
    }
    return clips;
}

class ClipGridTests : public testing::Test {
protected:
    ClipGridTests() {
        QObject::connect(&grid, &ClipGrid::selected, [this](const BrowseEntry& entry) {
            content.selected = entry.path;
            said << entry.name;
            grid.display(content);
        });
        QObject::connect(&grid, &ClipGrid::opened,
                         [this](const BrowseEntry& entry) { said << u"open "_s + entry.name; });
        QObject::connect(&grid, &ClipGrid::playRequested,
                         [this](const BrowseEntry& entry) { said << u"play "_s + entry.name; });
        // Nine clips whose index runs on through both groups: 0 to 3 are a0 to a3, 4 to 8 are b0
        // to b4.
        content = {.entries = clips(u"a"_s, 4) + clips(u"b"_s, 5), .hasTitles = true};
        grid.resize(620, 500);  // three columns
        grid.display(content);
        grid.show();
    }
    QRect cell(int index) const { return grid.visualRect(grid.model()->index(index, 0)); }
    void press(std::initializer_list<Qt::Key> keys) {
        for (const Qt::Key key : keys) {
            QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
            QApplication::sendEvent(&grid, &event);
        }
    }

    void mouse(QEvent::Type type, int index) {
        const QPointF place = cell(index).center();
        // Qt expects here the buttons that are down after the event, so a release has none.
        const auto buttons = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
        QMouseEvent event(type, place, grid.viewport()->mapToGlobal(place), Qt::LeftButton, buttons,
                          Qt::NoModifier);
        // A scrolling view gets its mouse events through the viewport, in whose coordinates
        // visualRect() answers; keys go to the grid itself.
        QApplication::sendEvent(grid.viewport(), &event);
    }

    ClipGrid grid{[](const BrowseEntry&) { return Picture(); }};
    ClipGridContent content;
    QStringList said;
};

}  // namespace

TEST_F(ClipGridTests, TheArrowKeysGoThroughAllGroups) {
    // The rows are a0 a1 a2, a3, b0 b1 b2, b3 b4. The first Right selects a0 since nothing is
    // selected yet. The last Down finds no row below b3 and reports nothing, so eight keys give
    // seven names.
    press({Qt::Key_Right, Qt::Key_Right, Qt::Key_Right, Qt::Key_Down, Qt::Key_Down, Qt::Key_Down,
           Qt::Key_Down, Qt::Key_Up});
    // The second row of the first group has one clip.
    EXPECT_EQ(said, QStringList({"a0.mov", "a1.mov", "a2.mov", "a3.mov", "b0.mov", "b3.mov", "b0.mov"}));
}

TEST_F(ClipGridTests, ReturnOpensAndSpacePlays) {
    press({Qt::Key_Return, Qt::Key_Space});
    EXPECT_EQ(said, QStringList()) << "nothing is selected";
    // End selects b4, at index 8, and scrolls to it; the other two keys then act on that
    // selection.
    press({Qt::Key_End, Qt::Key_Return, Qt::Key_Space});
    EXPECT_EQ(said, QStringList({"b4.mov", "open b4.mov", "play b4.mov"}));
    EXPECT_TRUE(grid.viewport()->rect().contains(cell(8)));
}

TEST_F(ClipGridTests, ADoubleClickOpensWhatTheFirstClickSelects) {
    // This is how Qt delivers a double click: the second press comes as MouseButtonDblClick. It
    // must open the clip without selecting it a second time.
    for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease, QEvent::MouseButtonDblClick,
                            QEvent::MouseButtonRelease})
        mouse(type, 1);
    EXPECT_EQ(said, QStringList({"a1.mov", "open a1.mov"}));
}

TEST_F(ClipGridTests, WhatIsSelectedStaysInViewWhenTheColumnsChange) {
    press({Qt::Key_End});
    // Fewer columns mean more rows, so the last clip moves further down and would drop out of view
    // without renewed scrolling.
    grid.resize(300, 500);
    QCoreApplication::processEvents();
    EXPECT_TRUE(grid.viewport()->rect().contains(cell(8)));
}

TEST_F(ClipGridTests, WantsThePicturesInViewFirst) {
    content.entries = clips(u"a"_s, 5000);
    grid.display(content);
    const auto wanted = grid.wanted();
    EXPECT_EQ(wanted.first().name, u"a0.mov"_s);
    // The list covers what is around the view and not all 5000 clips, or each folder would load
    // its pictures as a whole.
    EXPECT_LT(wanted.size(), 40);
    press({Qt::Key_End});
    // After the jump to the end the list has moved along with the view.
    EXPECT_EQ(grid.wanted().last().name, u"a4999.mov"_s);
}
