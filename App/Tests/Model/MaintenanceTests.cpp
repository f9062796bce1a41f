/*
 * Looks at the upkeep of a project's drives: which one is due for a check, which cards lack a
 * copy, when a reminder is shown and when a check may run by itself. The tests set the age of the
 * last checks and the history, then call maintenance(), which the program otherwise does on a
 * timer. Whether the computer is idle is answered by a fake login service on D-Bus. Checks run in
 * the background and give way to cards and other work, so the tests wait for their beginning and
 * end.
 */
#include "Model/Maintenance.h"

#include <gtest/gtest.h>

#include "Kit/DesktopNotices.h"
#include "Kit/Eventually.h"
#include "Kit/FakeDisks.h"
#include "Kit/TestQueue.h"
#include "Model/AppSettings.h"
#include "Model/BackgroundWork.h"
#include "Model/CardRecords.h"
#include "Model/Notifier.h"
#include "Platform/Preferences.h"

namespace {

class MaintenanceTests : public testing::Test {
protected:
    MaintenanceTests() {
        // The day's reminder is remembered in the preferences, which outlast a run. Without this a
        // second run on the same day would show none.
        Preferences::remove("reminder." + CardRecords::today());
        for (const char* name : {"ONE", "TWO"})
            queue.volumes->set({.mountPath = queue.folder.path(name), .name = name, .uuid = name});
        drives.refreshVolumes();
        EXPECT_TRUE(happens([&] { return drives.volume("TWO").has_value(); }));
    }

    // The project's drives, checked so many days ago.
    void setDrives(const QList<std::pair<QString, int>>& daysAgo) {
        queue.context->projects->mutate(queue.project.id, [&](Project& project) {
            project.destinations.clear();
            for (const auto& [name, days] : daysAgo)
                project.destinations << ProjectDestination{
                    .volumeUUID = name,
                    .name = name,
                    .lastMHLCheck = currentDate() - std::chrono::days(days)};
        });
    }
    // An empty string means that no drive is due.
    QString next() const {
        const auto drive = maintenance.driveToCheck(*queue.context->projects->active());
        return drive ? drive->name : QString();
    }
    // The program asks every ten minutes whether anybody is there. On a busy machine an answer can come too
    // late, and then it takes somebody to be.
    template <class Condition>
    bool happensWhenAsked(Condition holds) {
        for (int asked = 0; asked < 12; ++asked) {
            maintenance.maintenance();
            if (happens(holds, std::chrono::seconds(10))) return true;
        }
        return false;
    }

    DesktopNotices desktop;
    // Read by the service's handler while tests change it, hence atomic. It stands before the
    // service because the handler must not outlive it.
    std::atomic<int> minutes = 11;  // for which nobody has touched the computer
    const FakeService login{
        "org.freedesktop.login1", [this](const QDBusMessage& call) {
            // The login service gives the start of idleness in microseconds on the monotonic
            // clock, so the steady clock is used and not the time of day. With 11 minutes this is
            // 660,000,000 microseconds before now.
            const auto since =
                std::chrono::steady_clock::now().time_since_epoch() - std::chrono::minutes(minutes.load());
            const quint64 microseconds = std::chrono::duration_cast<std::chrono::microseconds>(since).count();
            return call.createReply(
                QVariant(QVariantMap{{"IdleHint", true}, {"IdleSinceHintMonotonic", microseconds}}));
        }};
    TestQueue queue;
    DriveList drives{queue.controller};
    AppSettings settings{queue.settings, queue.controller};
    Notifier notifier{settings};
    BackgroundWork backgroundWork;
    Maintenance maintenance{queue.controller, drives, settings, backgroundWork, notifier};
};

}  // namespace

TEST_F(MaintenanceTests, ChoosesTheDriveThatNeedsItMost) {
    // Six days are not enough for a check, while the eight below are. AWAY is long overdue but not
    // connected, so it cannot be chosen.
    setDrives({{"ONE", 6}, {"TWO", 6}, {"AWAY", 60}});
    EXPECT_EQ(next(), "");
    setDrives({{"ONE", 8}, {"TWO", 9}});
    EXPECT_EQ(next(), "ONE");
    // A damaged copy is only repaired by such a check, however new the last one is.
    queue.context->history->upsert({.copies = {{.volumeUUID = "TWO", .damagedAt = currentDate()}}});
    // TWO was checked today and still goes before ONE, because of the damaged copy recorded above.
    setDrives({{"ONE", 8}, {"TWO", 0}});
    EXPECT_EQ(next(), "TWO");
}

// They were copied while one drive was in the hotel, longer ago than the cards that Today lists.
TEST_F(MaintenanceTests, NamesCardsThatLackTheirSecondCopy) {
    EXPECT_FALSE(maintenance.openCards());
    for (int number = 1; number <= 14; ++number)
        queue.context->history->upsert({.projectID = queue.project.id,
                                        .roll = QString("A%1").arg(number, 3, 10, QChar('0')),
                                        .createdAt = currentDate() - std::chrono::days(9),
                                        .status = CardStatus::verified,
                                        .copies = {{.volumeUUID = "ONE", .physicalIdentity = "ONE"}}});
    ASSERT_TRUE(maintenance.openCards());
    EXPECT_TRUE(
        maintenance.openCards()->en.startsWith("Not backed up twice yet, do not format: A001, A002, "));
    // Twelve of the fourteen cards are named and the other two only counted, which keeps the
    // sentence short.
    EXPECT_TRUE(maintenance.openCards()->en.contains("A012 and 2 more. Connect both drives"));
}

// Whoever reads that a copy is gone believes that the other one is still there.
TEST_F(MaintenanceTests, TellsCardsWithoutAnyCopyFromThoseThatLostOne) {
    CardRecord card{.projectID = queue.project.id,
                    .createdAt = currentDate() - std::chrono::days(9),
                    .status = CardStatus::verified,
                    .copies = {{.volumeUUID = "ONE", .physicalIdentity = "ONE", .lostAt = currentDate()},
                               {.volumeUUID = "TWO", .physicalIdentity = "TWO"}},
                    .secondReadDone = true};
    for (const char* roll : {"A001", "A002"}) {
        // With the same id the second card would replace the first one in the history.
        card.id = QUuid::createUuid();
        card.roll = roll;
        queue.context->history->upsert(card);
        // Counts for the next round only: A001 is stored with the copy on ONE lost, A002 with both
        // lost.
        card.copies.last().lostAt = currentDate();
    }
    ASSERT_TRUE(maintenance.openCards());
    EXPECT_EQ(maintenance.openCards()->en,
              "Were backed up twice, and a copy is no longer on its drive: A001. "
              "Were backed up twice, and no copy is on its drive any more: A002.");
}

TEST_F(MaintenanceTests, RemindsOnceADay) {
    for (const char* name : {"ONE", "TWO"})
        queue.context->history->upsert({.projectID = queue.project.id, .copies = {{.volumeUUID = name}}});
    // 31 days call for a reminder and 29 do not, so only ONE is named.
    setDrives({{"ONE", 31}, {"TWO", 29}});
    maintenance.maintenance();
    // The second call on the same day adds neither a reminder nor a notice.
    maintenance.maintenance();
    EXPECT_EQ(maintenance.reminders().size(), 1);
    ASSERT_TRUE(happens([&] { return !desktop.all().isEmpty(); }));
    EXPECT_EQ(desktop.all().size(), 1);
    EXPECT_EQ(desktop.all().first().body, "ONE");
}

TEST_F(MaintenanceTests, ChecksADriveWhileNobodyUsesTheComputer) {
    // Nine minutes without a touch are too few for a check to begin, and the eleven further down
    // are enough.
    minutes = 9;
    FakeDisks disks;
    disks.add({.name = "sda1", .volumeUUID = "ONE", .mountPath = queue.folder.path("ONE")});
    setDrives({{"ONE", 8}});
    bool hasBegun = false;
    // Remembers that the check has begun. There is little to read on this drive, so a check could
    // start and end between two looks at idleCheckRunning().
    QObject::connect(&maintenance, &Observable::changed,
                     [&] { hasBegun = hasBegun || maintenance.idleCheckRunning() == "ONE"; });
    maintenance.maintenance();
    EXPECT_FALSE(happens([&] { return hasBegun; }, std::chrono::seconds(1)));
    minutes = 11;
    // Counts as running work for as long as the handle is held. Idle time alone is now sufficient,
    // so this is what keeps the check from beginning until reset().
    auto thirdCopy = backgroundWork.begin();  // which the check would slow down
    maintenance.maintenance();
    EXPECT_FALSE(happens([&] { return hasBegun; }, std::chrono::seconds(1)));
    thirdCopy.reset();
    EXPECT_TRUE(happensWhenAsked([&] { return hasBegun && !maintenance.idleCheckRunning(); }));
    const Date checked = *queue.context->projects->active()->destinations.first().lastMHLCheck;
    // The check has replaced the date of eight days ago with the present one.
    EXPECT_LT(currentDate() - checked, std::chrono::hours(1));
    // Not again today, whatever it found.
    setDrives({{"ONE", 8}});
    EXPECT_EQ(next(), "");
}

TEST_F(MaintenanceTests, ACheckGivesWayToACard) {
    FakeDisks disks;
    disks.add({.name = "sda1", .volumeUUID = "ONE", .mountPath = queue.folder.path("ONE")});
    // Keeps the check open until answer(), so that the card surely arrives in the middle of it.
    disks.hang("sda1");  // the check lasts
    setDrives({{"ONE", 8}});
    ASSERT_TRUE(happensWhenAsked([&] { return maintenance.idleCheckRunning() == "ONE"; }));
    const auto card = queue.add({.name = "A001"});
    // The check can only notice the card and end once the disk has answered.
    disks.answer();
    ASSERT_TRUE(happens([&] { return !maintenance.idleCheckRunning(); }));
    // While the card waits no other check begins, and then this one is made up for, also on the same day.
    maintenance.maintenance();
    EXPECT_FALSE(
        happens([&] { return maintenance.idleCheckRunning().has_value(); }, std::chrono::seconds(1)));
    // An interrupted check does not count as today's, so ONE is still due.
    EXPECT_EQ(next(), "ONE");
    // With the card gone the check may begin again, and this time it gets to its end, after which
    // no drive is due.
    queue.controller.cancel(card, false);
    EXPECT_TRUE(happensWhenAsked([&] { return next().isEmpty(); }));
}
