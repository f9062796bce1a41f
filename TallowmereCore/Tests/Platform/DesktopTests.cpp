/*
 * Checks two things that Desktop does through the desktop's own conventions: it asks the file
 * manager on the session bus to show files, and it keeps an autostart entry in the user's
 * configuration folder.
 */
#include "Platform/Desktop.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QStandardPaths>

#include "Kit/FakeService.h"
#include "Kit/TestFiles.h"
#include "Support/Program.h"

TEST(Desktop, ShowsFilesInTheFileManager) {
    QVariantList asked;
    const FakeService files(
        "org.freedesktop.FileManager1",
        [&](const QDBusMessage& call) {
            asked = call.arguments();
            return call.createReply();
        },
        FakeService::Bus::session);
    Desktop::show({"/media/RAID 1/A001", "/media/B/A#1"});
    // Nothing waits here, so the call must have reached the service by the time show returns.
    ASSERT_EQ(asked.size(), 2);
    // The space becomes %20 and the # becomes %23; a bare # would cut the address off at "A".
    EXPECT_EQ(asked[0].toStringList(), (QStringList{"file:///media/RAID%201/A001", "file:///media/B/A%231"}));
}

TEST(Desktop, KnowsWhetherItStartsTheProgram) {
    const QString entry = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) +
                          "/autostart/" + Program::identifier() + ".desktop";
    EXPECT_FALSE(Desktop::startsAtLogin());
    TestFiles::write(entry, "[Desktop Entry]\nExec=vasterline\n");
    EXPECT_TRUE(Desktop::startsAtLogin());
    TestFiles::write(entry,
                     "[Desktop Entry]\nExec=vasterline\nHidden = true\n");  // by the desktop's settings
    EXPECT_FALSE(Desktop::startsAtLogin());
    // The hidden entry counts as off already, yet switching off must still remove its file.
    EXPECT_EQ(Desktop::setStartsAtLogin(false), std::nullopt);
    EXPECT_FALSE(QFile::exists(entry));
}
