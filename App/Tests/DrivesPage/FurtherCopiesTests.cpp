// What the page says of copies to further drives, with real ones.
#include <gtest/gtest.h>

#include "Drives/ArchiveWork.h"
#include "Drives/ThirdCopy.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "Platform/Preferences.h"

namespace {

class FurtherCopiesTests : public testing::Test {
protected:
    FurtherCopiesTests() { Preferences::set("app.language", QString("en")); }
    ~FurtherCopiesTests() override { Preferences::remove("app.language"); }

    // Calls the task directly, so it has ended when this returns. The steps of an earlier run are
    // cleared first, and `steps` tells of the last one alone.
    QStringList run(const LongWork::Task& task) {
        steps.clear();
        return task([this](const QString& step) { steps << step; }, std::make_shared<CancelToken>())
            .split('\n');
    }
    // The drive has to be mounted and known by now, as the result is taken without a look whether
    // there is one.
    VolumeInfo volume(const TestDrive& drive) const { return *film.context->volumes->info(drive.path()); }

    TestProduction film;
    QStringList steps;
};

}  // namespace

TEST_F(FurtherCopiesTests, TellCardByCardWhatCameOfThem) {
    NEEDS_DISKS();
    TestDrive one({.name = "ONE"}), two({.name = "TWO"}), third({.name = "THREE"});
    QList<CardRecord> cards;
    for (const char* name : {"B001", "A001"}) {
        const TestDrive card({.name = name});
        TestFiles::make(card.path(), {{"DCIM/" + QString(name) + ".MOV", 100'000}});
        cards << film.offload(card.path(), {one.path(), two.path()}).record;
        ASSERT_TRUE(cards.last().copies.size() == 2);
    }
    const QStringList rolls{cards[0].roll, cards[1].roll};
    // The cards were copied with B001 first, but the task goes through them by roll, so its steps
    // and lines are expected in sorted order.
    const QString first = std::min(rolls[0], rolls[1]), second = std::max(rolls[0], rolls[1]);
    const QStringList lines = run(ThirdCopy::task(film.context, cards, volume(third)));
    EXPECT_EQ(steps, QStringList({"Copying " + first + " (1 of 2) …", "Copying " + second + " (2 of 2) …"}));
    EXPECT_EQ(lines,
              QStringList({first + ": ✓ verified", second + ": ✓ verified", "2 report(s) are with them"}));

    QStringList uploads;
    // Only notes the cloud path of each upload; nothing is sent.
    const auto archive =
        ArchiveWork::task(film.context, film.project(), cards, volume(third),
                          [&](const QString&, const QString& cloudPath) { uploads << cloudPath; });
    // The third drive has held both cards since the task above, so the archive finds them there
    // and copies nothing but the reports.
    const QString there = ": already on this drive · ";
    EXPECT_EQ(run(archive).first(),
              "Archive complete. " + first + there + second + there + "2 reports copied");
    EXPECT_EQ(uploads.size(), 2);

    // Nothing could be copied without these two. The answer still comes, because a card that is
    // already on the target needs no source.
    one.eject();
    two.eject();
    EXPECT_EQ(run(ThirdCopy::task(film.context, cards, volume(third))).first(),
              first + ": already on “THREE”");
}
