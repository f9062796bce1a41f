/*
 * Rechecks the copies of a card against their hash lists and follows what the result says and what
 * the history keeps. The fixture makes two folders that pose as drives A and B, each with a copy
 * and its list, and stores the card's record. check() starts a recheck, waits for its end and
 * returns the result, while stored() reads the record afresh from the history. The cases are two
 * sound copies, a drive that is gone, a damaged copy and an eject in the middle.
 */
#include "Model/CardRecheck.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Kit/Eventually.h"
#include "Kit/TestHashLists.h"
#include "Kit/TestQueue.h"
#include "Model/AppSettings.h"
#include "Model/Maintenance.h"
#include "Model/Notifier.h"
#include "Platform/DriveReader.h"
#include "Platform/Preferences.h"

using namespace std::chrono_literals;

namespace {

const TestFile clip{.path = u"A001C001.MXF"_s, .size = 100'000};

class CardRecheckTests : public testing::Test {
protected:
    CardRecheckTests() {
        // The tests compare English texts. The preference outlives the fixture, so the destructor
        // removes it again.
        Preferences::set(u"app.language"_s, u"en"_s);
        drives.showScreenshotDemo({drive(u"A"_s), drive(u"B"_s)});
        card.copies = {copy(u"A"_s), copy(u"B"_s)};
        // check() fetches the record from the history by its id, so it has to be there first.
        queue.context->history->upsert(card);
    }
    ~CardRecheckTests() override { Preferences::remove(u"app.language"_s); }

    VolumeInfo drive(const QString& name) const {
        // One name serves as uuid and identity too, and copyIn() uses the same, so a copy and its
        // drive match.
        return {.mountPath = queue.folder.path(name), .name = name, .uuid = name, .physicalIdentity = name};
    }
    // With its hash list, as after a copy.
    VerifiedCopy copy(const QString& drive) const {
        const QString folder = u"A001"_s;
        const QString root = queue.folder.path(drive + u'/' + folder);
        TestFiles::make(root, {clip});
        // The list is made from the same description as the file; later changes to the file
        // therefore show as a mismatch.
        TestHashLists::write(root, {clip});
        return copyIn(drive, folder);
    }
    VerifiedCopy copyIn(const QString& drive, const QString& folder) const {
        return {.volumeUUID = drive,
                .volumeName = drive,
                .physicalIdentity = drive,
                .rollPath = queue.folder.path(drive + u'/' + folder),
                .pathInVolume = folder,
                .verifiedAt = currentDate()};
    }
    CardRecheck::Result check() {
        recheck.start(*queue.context->history->record(card.id));
        // Running from the moment start() returns, and no second check may start until it has
        // ended.
        EXPECT_EQ(recheck.running(), card.id);
        EXPECT_FALSE(recheck.canStart());
        EXPECT_TRUE(happens([&] { return !recheck.running(); }));
        EXPECT_TRUE(recheck.canStart());
        // If there is no result, an empty one makes the caller's comparison fail instead of
        // reading an empty optional.
        return recheck.result().value_or(CardRecheck::Result());
    }
    CardRecord stored() const { return *queue.context->history->record(card.id); }

    // Each member is built from those above it, so their order cannot be changed freely.
    TestQueue queue;
    DriveList drives{queue.controller};
    AppSettings settings{queue.settings, queue.controller};
    Notifier notifier{settings};
    BackgroundWork work;
    Maintenance maintenance{queue.controller, drives, settings, work, notifier};
    CardRecheck recheck{queue.context, drives, work, maintenance};
    CardRecord card{.roll = u"A001"_s, .files = {{clip.path, quint64(clip.size)}}};
};

}  // namespace

TEST_F(CardRecheckTests, CallsAllCopiesUnchangedOnlyWhenAllWereRead) {
    EXPECT_EQ(check().text, u"✓ All copies are unchanged."_s);
    EXPECT_TRUE(stored().lastMHLCheck);
    drives.showScreenshotDemo({drive(u"A"_s)});
    // The folder goes away together with the volume, so nothing can be read at the old path. The
    // result then has to be incomplete, though A is still sound.
    ASSERT_TRUE(QDir().rename(queue.folder.path(u"B"_s), queue.folder.path(u"away"_s)));
    const auto partly = check();
    EXPECT_FALSE(partly.isComplete);
    EXPECT_TRUE(partly.text.startsWith(u"“B” is not connected"_s)) << partly.text.toStdString();
}

TEST_F(CardRecheckTests, TheHistoryLearnsOfDamage) {
    // Written again with the same size and time, so only reading the content can reveal the
    // damage.
    TestFiles::make(card.copies[1].rollPath, {{clip.path, clip.size, clip.modified, 7}});
    EXPECT_EQ(check().text, u"A001 on B: 1 mismatched, 0 missing"_s);
    // The damage is noted for B alone, and the card gets no date of a passed check.
    EXPECT_FALSE(stored().copies[0].damagedAt);
    EXPECT_TRUE(stored().copies[1].damagedAt);
    EXPECT_FALSE(stored().lastMHLCheck);
}

TEST_F(CardRecheckTests, EndsWhenADriveIsEjectedAndBlamesNoCopyForIt) {
    const QString large = queue.folder.path(u"B/large"_s);  // takes hours to read
    constexpr quint64 size = 1ULL << 40;
    QDir().mkpath(large);
    QFile file(large + u'/' + clip.path);
    // resize() sets the length of 1 TiB without writing the data, so where the file system
    // supports holes it takes hardly any space.
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.resize(qint64(size)));
    // The hash need not fit the file, since the check is not to reach its end.
    TestHashLists::writeEntries(
        large,
        {{.path = clip.path, .size = size, .hashes = {{HashAlgorithm::xxh64, u"0123456789abcdef"_s}}}});
    card.copies[1] = copyIn(u"B"_s, u"large"_s);
    // The stored record still points to the small copy on B and has to be replaced before the
    // start.
    queue.context->history->upsert(card);

    recheck.start(card);
    // Expects the check to be still running after a second, so that the eject falls into the
    // reading.
    EXPECT_FALSE(happens([&] { return !recheck.running(); }, 1s));
    ASSERT_TRUE(happens([&] {
        // Stands inside the condition, so the drive is asked for again in each round until the
        // check has stopped.
        DriveReader::sendAway({queue.folder.path(u"B"_s)});
        return !recheck.running();
    }));
    EXPECT_EQ(recheck.result()->text, u"Not checked to the end: a drive was ejected."_s);
    // A reading that was cut short proves neither damage nor soundness, so neither date may be
    // set.
    EXPECT_FALSE(stored().copies[1].damagedAt);
    EXPECT_FALSE(stored().lastMHLCheck);
}
