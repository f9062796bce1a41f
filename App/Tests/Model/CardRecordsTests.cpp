/*
 * Tests the model that answers for cards already copied: how each one stands, which day it belongs
 * to, its reports, its lock and its open warnings. The tests put records into the history of a
 * test queue, change a queued card, a drive or a file, and then read the outcome from the model or
 * from the history. Work that ends later is awaited with happens, so an answer that comes through
 * a callback is kept in an optional until it is there.
 */
#include "Model/CardRecords.h"

#include <gtest/gtest.h>

#include <QDesktopServices>
#include <QTextBrowser>

#include "Files/AppPaths.h"
#include "Hashing/Hashing.h"
#include "Kit/Eventually.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"
#include "Model/AppSettings.h"
#include "Platform/Host.h"
#include "Support/IssueCode.h"

namespace {

// The queue stands first because the drives, the settings and the records are all built from its
// controller. Reordering the members would hand them an object that does not exist yet.
class CardRecordsTests : public testing::Test {
protected:
    // Stores the record as well as returning it, so a test that changes its copy has to upsert it
    // again. Two copies with different physical identities and a finished second read make it
    // safe. The time is noon UTC on 1 March, which is that same date from UTC-12 to UTC+11, while
    // the day is 1 January.
    CardRecord safeRecord() {
        const CardRecord record{.projectID = queue.project.id,
                                .cardVolumeUUID = "CARD",
                                .fingerprint = "f",
                                .day = "2026-01-01",
                                .createdAt = dateFromSeconds(1'772'366'400),  // 2026-03-01
                                .status = CardStatus::verified,
                                .copies = {{.volumeName = "A", .physicalIdentity = "A"},
                                           {.volumeName = "B", .physicalIdentity = "B"}},
                                .files = {{"clip", 1}},
                                .secondReadDone = true};
        queue.context->history->upsert(record);
        return record;
    }
    CardVisualState::Kind state(const CardRecord& record) const { return records.state(record).kind; }

    TestQueue queue;
    DriveList drives{queue.controller};
    AppSettings settings{queue.settings, queue.controller};
    CardRecords records{queue.controller, drives, settings};
};

}  // namespace

TEST_F(CardRecordsTests, ACardThatIsBeingCopiedTellsHowFarItIs) {
    const CardItemPtr card = queue.add({.name = "A001"});
    const CardPlan& plan = card->state().prepared->plan;
    // The shared ID ties this record to the queued card. As long as they match, the live card
    // decides the state, not the status stored here.
    CardRecord record{.id = plan.recordID, .status = CardStatus::copying};
    EXPECT_EQ(records.state(record).fraction, 0);
    card->change([](CardState& card) {
        card.stage = PipelineStage::copying;
        card.progress = CopyProgress{.bytesDone = 1, .bytesTotal = 2};
    });
    EXPECT_EQ(records.state(record), CardVisualState::of(standingOf(card->state())));
    EXPECT_GT(records.state(record).fraction, 0);
    card->change([](CardState& card) { card.stage = PipelineStage::verifying; });
    EXPECT_EQ(state(record), CardVisualState::verifying);
    // Its copies are proved, but the reports are still written, and the card may be locked after them.
    CardRecord proved = safeRecord();
    // The record alone would be safe. Under the ID of a card that is still writing reports it must
    // not show that yet.
    proved.id = record.id;
    EXPECT_EQ(standingOf(proved).situation, CardSituation::safe);
    card->change([](CardState& card) { card.stage = PipelineStage::reports; });
    EXPECT_EQ(state(proved), CardVisualState::verifying);
    // No queued card has this ID, so the record's own status, copying, is all that is left to go
    // by.
    record.id = QUuid::createUuid();
    EXPECT_EQ(state(record), CardVisualState::copying);
}

TEST_F(CardRecordsTests, ListsOfOtherProjectsOnlyWhatNeedsAHand) {
    CardRecord record = safeRecord();
    record.day = CardRecords::today();
    record.createdAt = currentDate();
    // Upserting under the same ID replaces the record, so the count is 1 or 0 and does not grow
    // with each call.
    const auto listed = [&] {
        queue.context->history->upsert(record);
        return queue.controller.cards().today().size();
    };
    EXPECT_EQ(listed(), 1);
    record.projectID = QUuid::createUuid();
    EXPECT_EQ(listed(), 0);
    // With one copy left the card is unfinished, which brings it into the list in spite of its
    // foreign project.
    record.copies.removeLast();
    EXPECT_EQ(listed(), 1);
}

TEST_F(CardRecordsTests, RenewsReportsOnDrivesThatWereAway) {
    AppPaths::setOverride(queue.folder.path("support"));
    const VolumeInfo drive{.mountPath = queue.folder.path("FILM_A"), .name = "FILM_A", .uuid = "FILM_A"};
    const QString report = drive.mountPath + "/Film/A001_Kartenbericht.html";
    TestFiles::write(report, "old");
    JobState job;
    queue.context->jobs->save(job, true);
    CardRecord card = safeRecord();
    card.roll = "A001";
    card.jobIDs = {job.id};
    card.copies[0] = {.volumeUUID = drive.uuid,
                      .volumeName = drive.name,
                      .physicalIdentity = "A",
                      .rollPath = drive.mountPath + "/Film/A001",
                      .pathInVolume = "Film/A001"};
    card.reportFiles = {report};
    // The stored hash matches the old text, so a changed hash later shows that the report was
    // written anew and recorded.
    card.reportSHA256[report] = SHA256::hex("old");
    // Something was acknowledged right before the program ended.
    card.reportDue = 1;
    queue.context->history->upsert(card);
    // The drive is not among the volumes yet, though its folder exists on disk. Further reports
    // have to appear elsewhere, while the one on the absent drive keeps its old text.
    drives.refreshVolumes();
    const auto stored = [&] { return *queue.context->history->record(card.id); };
    ASSERT_TRUE(happens([&] { return stored().reportFiles.size() > 1; }));
    EXPECT_EQ(TestFiles::read(report), "old");

    queue.volumes->set(drive);
    drives.refreshVolumes();
    EXPECT_TRUE(happens([&] { return stored().reportSHA256.value(report) != SHA256::hex("old"); }));
    EXPECT_TRUE(TestFiles::read(report).contains("A001"));
    // The override holds for the whole process and would lead later tests into this test's folder.
    AppPaths::setOverride(std::nullopt);
}

// The record is found under its day, 1 January, and under the date it was copied, 1 March, but not
// a day later.
TEST_F(CardRecordsTests, ADayHoldsItsCardsAndThoseCopiedThen) {
    safeRecord();
    EXPECT_EQ(records.records().size(), 1);
    EXPECT_EQ(records.records("2026-01-01").size(), 1);
    EXPECT_EQ(records.records("2026-03-01").size(), 1);
    EXPECT_EQ(records.records("2026-03-02").size(), 0);
}

TEST_F(CardRecordsTests, UnlocksOnlyTheVeryCard) {
    queue.volumes->set({.mountPath = "/media/other", .name = "OTHER"});  // has no UUID
    // In the first round neither the record nor the connected volume has a UUID. Two absent IDs
    // must not count as a match. In the second round the card has an ID that no volume carries.
    for (const auto& card : {std::optional<QString>(), std::optional<QString>("CARD")}) {
        std::optional<QString> answer;
        records.unlockCard({.cardVolumeUUID = card, .roll = "A001", .lockBackupPath = "/nowhere"},
                           [&](const QString& text) { answer = text; });
        EXPECT_TRUE(happens([&] { return answer.has_value(); }));
        EXPECT_TRUE(answer->contains("A001")) << answer->toStdString();  // please insert it
    }
}

TEST_F(CardRecordsTests, UnlocksNoCardWithTheSameIDAndOtherClips) {
    const QString clip = "DCIM/C0001.MP4";
    const auto insert = [&](const QString& name, qint64 size) {
        TestFiles::make(queue.folder.path(name), {{clip, size}});
        queue.volumes->set({.mountPath = queue.folder.path(name), .name = name, .uuid = "CARD"});
    };
    const auto isAskedFor = [&] {
        std::optional<QString> answer;
        records.unlockCard({.cardVolumeUUID = "CARD",
                            .roll = "A001",
                            .files = {{clip, 1000}},
                            .lockBackupPath = queue.folder.path("nowhere")},
                           [&](const QString& text) { answer = text; });
        EXPECT_TRUE(happens([&] { return answer.has_value(); }));
        return answer->contains("A001");
    };
    // The ID fits but the clip has 2000 bytes instead of the recorded 1000, so this is another
    // card and the right one is asked for. With 1000 bytes the answer no longer asks for A001.
    insert("A", 2000);
    EXPECT_TRUE(isAskedFor());
    insert("B", 1000);
    EXPECT_FALSE(isAskedFor());
}

TEST_F(CardRecordsTests, AcknowledgesInTheUsersName) {
    CardRecord record = safeRecord();
    record.issues = {Issue(Severity::warning, "clip-gap", {}, {}, true),
                     Issue(Severity::warning, "tc-zero", {}, {}, true)};
    queue.context->history->upsert(record);
    settings.setUserName("Mia");
    records.acknowledge(record.id, record.issues[0].id);
    // An empty name falls back to the login name. The first warning keeps "Mia", since the name is
    // taken when the warning is acknowledged.
    settings.setUserName("");
    records.acknowledge(record.id, record.issues[1].id);
    const auto stored = queue.context->history->record(record.id)->issues;
    EXPECT_EQ(stored[0].acknowledgedBy, "Mia");
    EXPECT_EQ(stored[1].acknowledgedBy, Host::loginName());
}

TEST_F(CardRecordsTests, OpensThePDFBeforeThePage) {
    QTextBrowser opener;  // in place of the desktop's programs
    QDesktopServices::setUrlHandler("file", &opener, "setSource");
    const QString page = queue.folder.path("a.html"), pdf = queue.folder.path("a.pdf");
    // Returns the path that reached the browser, or an empty string if nothing was opened. With
    // neither file there nothing opens, with the page alone it is the page, and with both it is
    // the PDF, although it comes second in the list.
    const auto open = [&] {
        std::optional<bool> opened;
        records.openReport({.reportFiles = {page, pdf}}, [&](bool isOpen) { opened = isOpen; });
        EXPECT_TRUE(happens([&] { return opened.has_value(); }));
        return *opened ? opener.source().toLocalFile() : QString();
    };
    EXPECT_EQ(open(), QString());
    TestFiles::write(page, "page");
    EXPECT_EQ(open(), page);
    TestFiles::write(pdf, "pdf");
    EXPECT_EQ(open(), pdf);
    // The handler is registered for the whole process, and the browser it points to ends with this
    // test.
    QDesktopServices::unsetUrlHandler("file");
}
