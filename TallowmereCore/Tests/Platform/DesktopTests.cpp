#include "Platform/Desktop.h"

#include <gtest/gtest.h>

#include "Kit/FakeService.h"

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
    ASSERT_EQ(asked.size(), 2);
    EXPECT_EQ(asked[0].toStringList(), (QStringList{"file:///media/RAID%201/A001", "file:///media/B/A%231"}));
}
