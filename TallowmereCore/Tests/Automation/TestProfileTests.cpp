/*
 * While a Profile object lives, the stores, the mounted volumes and the remote port come from it;
 * without one, the usual stores and volumes apply and no port is given. The tests look at both
 * states, so the scope of each Profile decides what an expectation sees.
 */
#include "Automation/TestProfile.h"

#include <gtest/gtest.h>

#include "Kit/Profile.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"

namespace {

QStringList mounted() {
    QStringList paths;
    for (const VolumeInfo& volume : TestProfile::volumeProvider()->mountedVolumes())
        paths << volume.mountPath;
    return paths;
}

}  // namespace

TEST(TestProfile, MovesTheStoresOnlyWhileItIsOn) {
    const QString usual = AppPaths::support();
    TestProfile::prepareStorage();
    EXPECT_EQ(AppPaths::support(), usual);
    const TemporaryFolder folder;
    const Profile profile(folder.path());
    // The same call left the path alone above; it moves the stores now because a Profile exists.
    TestProfile::prepareStorage();
    EXPECT_EQ(AppPaths::support(), folder.path("Support"));
}

TEST(TestProfile, SeesOnlyItsOwnDiskImages) {
    NEEDS_DISKS();
    const TestDrive drive;
    EXPECT_TRUE(mounted().contains("/"));
    {
        // The trailing slash checks that the drive is found however the folder's path is written.
        const Profile profile(TestFolder::path() + '/');
        EXPECT_EQ(mounted(), QStringList{drive.path()});
        EXPECT_FALSE(TestProfile::volumeProvider()->info("/"));
    }
    const TemporaryFolder elsewhere;
    const Profile profile(elsewhere.path());
    EXPECT_EQ(mounted(), QStringList());
}

TEST(TestProfile, TakesThePortFromTheArguments) {
    EXPECT_EQ(TestProfile::remotePort({"app", "-testRemotePort", "9100"}), std::nullopt);
    const Profile profile("/tmp");
    // 70000 does not fit into 16 bits, whose largest value is 65535, so it falls back to 8797 just
    // as an absent or empty value does.
    const QList<std::pair<QStringList, quint16>> cases{{{"app", "-testRemotePort", "9100"}, 9100},
                                                       {{"app", "-testRemotePort", "+81"}, 81},
                                                       {{"app"}, 8797},
                                                       {{"app", "-testRemotePort"}, 8797},
                                                       {{"app", "-testRemotePort", "70000"}, 8797},
                                                       {{"app", "-testRemotePort", ""}, 8797}};
    for (const auto& [arguments, port] : cases)
        EXPECT_EQ(TestProfile::remotePort(arguments), port) << arguments.join(' ').toStdString();
}
