/*
 * Checks that readers are called off before their drive is unmounted or ejected, and that
 * unmounting waits for them to leave. Two threads read on drives whose paths begin alike, and a
 * shared counter shows who is still there.
 */
#include "Platform/DriveReader.h"

#include <gtest/gtest.h>

#include "Kit/FakeDisks.h"
#include "Support/CancelToken.h"

using namespace std::chrono_literals;

TEST(DriveReader, LetsGoBeforeItsDriveIsUnmounted) {
    FakeDisks disks;
    disks.add({.name = "sdb1", .mountPath = "/media/A"});
    disks.add({.name = "sdc1", .mountPath = "/media/AB"});
    // The ones count readers that were started, the tens those that have registered. Two at work
    // make 22, and each takes 11 away when it leaves.
    std::atomic<int> reading = 0;
    const auto read = [&](const QString& path) {
        const auto cancel = std::make_shared<CancelToken>();
        ++reading;
        return std::thread([=, &reading] {
            const DriveReader reader(path, [cancel] { cancel->cancel(); });
            reading += 10;
            while (!cancel->isCancelled()) std::this_thread::sleep_for(1ms);
            // Happens before the reader is destroyed, so whoever waits for that sees the new
            // count.
            reading -= 11;
        });
    };
    std::thread here = read("/media/A/Day1"), elsewhere = read("/media/AB");
    while (reading != 22) std::this_thread::sleep_for(1ms);
    Disks::current()->unmount("sdb1", 1s);
    // Only the reader in /media/A/Day1 has left. /media/AB merely begins with the same letters.
    EXPECT_EQ(reading, 11);
    Disks::current()->eject("/media/AB", 1s);
    EXPECT_EQ(reading, 0);
    here.join();
    elsewhere.join();

    // Nobody waits for long.
    const DriveReader stubborn("/media/A", [] {});
    const auto start = std::chrono::steady_clock::now();
    DriveReader::sendAway({"/media/A"});
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
}
