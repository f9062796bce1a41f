#include "Model/CardRecheck.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Hashing/Hashing.h"
#include "Kit/Eventually.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"
#include "MHL/MHLWriter.h"
#include "Model/AppSettings.h"
#include "Model/Maintenance.h"
#include "Model/Notifier.h"
#include "Platform/Preferences.h"

namespace {

const TestFile clip{.path = u"A001C001.MXF"_s, .size = 100'000};

class CardRecheckTests : public testing::Test {
protected:
    CardRecheckTests() {
        Preferences::set(u"app.language"_s, u"en"_s);
        drives.showScreenshotDemo({drive(u"A"_s), drive(u"B"_s)});
        card.copies = {copy(u"A"_s), copy(u"B"_s)};
        queue.context->history->upsert(card);
    }
    ~CardRecheckTests() override { Preferences::remove(u"app.language"_s); }

    VolumeInfo drive(const QString& name) const {
        return {.mountPath = queue.folder.path(name), .name = name, .uuid = name, .physicalIdentity = name};
    }
    // With its hash list, as after a copy.
    VerifiedCopy copy(const QString& drive) const {
        const QString root = queue.folder.path(drive + u"/A001"_s);
        TestFiles::make(root, {clip});
        const QByteArray content = TestFiles::read(root + u'/' + clip.path);
        const SystemClock clock;
        MHLWriter{{}, clock, QTimeZone::utc()}.writeGeneration(
            root,
            {{clip.path,
              quint64(clip.size),
              {},
              {{HashAlgorithm::xxh64, Hashing::hash(content, HashAlgorithm::xxh64)}},
              MHLAction::original,
              {}}},
            {}, u"transfer"_s);
        return {.volumeUUID = drive,
                .volumeName = drive,
                .physicalIdentity = drive,
                .rollPath = root,
                .pathInVolume = u"A001"_s,
                .verifiedAt = currentDate()};
    }
    CardRecheck::Result check() {
        recheck.start(*queue.context->history->record(card.id));
        EXPECT_EQ(recheck.running(), card.id);
        EXPECT_FALSE(recheck.canStart());
        EXPECT_TRUE(happens([&] { return !recheck.running(); }));
        EXPECT_TRUE(recheck.canStart());
        return recheck.result().value_or(CardRecheck::Result());
    }
    CardRecord stored() const { return *queue.context->history->record(card.id); }

    TestQueue queue;
    DriveList drives{queue.controller};
    AppSettings settings{
        std::make_shared<GlobalSettingsStore>(queue.folder.path(u"settings.json"_s), std::nullopt),
        queue.controller};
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
    ASSERT_TRUE(QDir().rename(queue.folder.path(u"B"_s), queue.folder.path(u"away"_s)));
    const auto partly = check();
    EXPECT_FALSE(partly.isComplete);
    EXPECT_TRUE(partly.text.startsWith(u"“B” is not connected"_s)) << partly.text.toStdString();
}

TEST_F(CardRecheckTests, TheHistoryLearnsOfDamage) {
    TestFiles::make(card.copies[1].rollPath, {{clip.path, clip.size, clip.modified, 7}});
    EXPECT_EQ(check().text, u"A001 on B: 1 mismatched, 0 missing"_s);
    EXPECT_FALSE(stored().copies[0].damagedAt);
    EXPECT_TRUE(stored().copies[1].damagedAt);
    EXPECT_FALSE(stored().lastMHLCheck);
}
