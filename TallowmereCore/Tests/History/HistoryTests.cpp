/*
 * Tests a store that keeps card records, camera names and reader mismatch counts in one JSON file.
 * Most tests build a record with the fixture's helpers, store it, change their own copy as a later
 * run would, store that again and compare what the history then holds. Much of it turns on which
 * copies count: one that no longer matches the card drops out of the record's copies but stays
 * listed among the earlier ones, so that its folder remains protected. Other tests open a second
 * history on the same path after the first is destroyed, because that is when changes must have
 * reached the disk.
 */
#include "History/History.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "Files/AppPaths.h"
#include "Files/JSONStore.h"
#include "Files/SaveProblems.h"
#include "History/FileDates.h"
#include "History/FootageIndex.h"
#include "Kit/TestFolder.h"
#include "Scan/Fingerprint.h"
#include "Support/IssueCode.h"
#include "Support/Paths.h"

namespace {

// GoogleTest builds a new fixture object for each test, so project and path are fresh each time
// and no test reads the file of another.
class HistoryTest : public testing::Test {
protected:
    const QUuid project = QUuid::createUuid();
    const QString path = TestFolder::unused("history") + "/history.json";

    // Calling this twice with one volume gives the same fingerprint but two records with different
    // ids; a test that wants the same record again must copy the object. The status is left at its
    // default, which is stored as "copying".
    CardRecord card(const QString& volume, const QMap<QString, quint64>& files = {}) const {
        return {.projectID = project,
                .cardVolumeUUID = volume,
                .cardName = "Card",
                .fingerprint = "fp-" + volume,
                .kind = CardKind::video,
                .family = CardFamily::sonyXDCAM,
                .letter = "A",
                .cameraName = "A-Cam",
                .roll = "A001",
                .day = "2026-12-31",
                .dayNumber = 1,
                .files = files};
    }
    // Everything is derived from the drive's name, so two calls with "A" describe the same copy.
    // Tests change single fields afterwards to make another drive or another mount point.
    static VerifiedCopy copy(const QString& drive) {
        return {.volumeUUID = "uuid-" + drive,
                .volumeName = drive,
                .physicalIdentity = "disk:" + drive,
                .rollPath = "/media/" + drive + "/A001",
                .pathInVolume = "A001"};
    }
    // Without their order.
    static QList<VerifiedCopy> copies(CardRecord record) {
        // The record was passed by value, so the caller's copies keep their provedAs. Clearing it
        // lets stored copies compare equal to those made by copy(), which leaves it unset.
        for (VerifiedCopy& copy : record.copies) copy.provedAs.reset();
        return record.copies;
    }
    // Holds names and sizes without dates, in the order of the map's keys.
    static ScanResult scan(const QMap<QString, quint64>& files) {
        ScanResult result;
        for (auto file = files.begin(); file != files.end(); ++file)
            result.files << ScannedFile{
                .relativePath = file.key(), .size = file.value(), .modificationDate = {}};
        return result;
    }
    // Keeps the order of the copies, which the tests compare as well: those of the latest run come
    // first, then those kept from before.
    static QList<QString> drives(const CardRecord& record) {
        QList<QString> names;
        for (const VerifiedCopy& copy : record.copies) names << copy.volumeName;
        return names;
    }
};

TEST_F(HistoryTest, ComesBackFromItsFile) {
    HistoryData before;
    {
        History history(path);
        // The file name holds a quote, a line break and the text of an empty card list, so a
        // reader that looks for the list by its text alone would stop in the wrong place.
        history.upsert(card("1", {{"a\n\"cards\": [].mov", 5}}));
        history.upsert(card("2"));
        history.setCameraName("Ä", std::nullopt, "card");
        history.setCameraName("B", "serial", "other");
        EXPECT_EQ(history.recordReaderMismatch("reader"), 1);
        EXPECT_EQ(history.recordReaderMismatch("reader"), 2);
        before = history.data();
        // The name given together with a serial number must not be filed under the card as well,
        // so of the two names one is counted here.
        EXPECT_EQ(before.cameraNamesByCard.size(), 1);
    }
    // Nothing was flushed by hand: the history's destructor has to write what is pending before
    // the file is read here.
    EXPECT_EQ(JSONStore::load<HistoryData>(path), before);
    QList<QString> noted;
    const History again(path, [&](const QList<QString>& volumes) { noted = volumes; });
    EXPECT_EQ(again.data(), before);
    // The callback gets the volumes of the loaded cards, in their order in the file.
    EXPECT_EQ(noted, (QList<QString>{"1", "2"}));
}

// A lost file must not make a card safe that came back with new clips.
TEST_F(HistoryTest, KnowsThatItsSeenCardsAreLost) {
    {
        History history(path);
        EXPECT_FALSE(history.hasLostSeenCards());
        history.upsertKeepingUserEdits(card("A"));
        history.flush();
    }
    EXPECT_FALSE(History(path).hasLostSeenCards()) << "no card was seen";
    // The history file with its card stays. That tells a lost file from a first start, where
    // neither file exists and nothing may be reported lost.
    QFile::remove(Paths::sibling(path, "seen-cards.json"));
    EXPECT_TRUE(History(path).hasLostSeenCards());
}

// The file is read card by card; that must accept and refuse exactly what reading it whole does.
TEST_F(HistoryTest, ReadsTheFileLikeAnyOther) {
    HistoryData data;
    // These file names hold the list's own key and an opening bracket with an escaped quote.
    // Brackets and keys inside strings must not be taken for structure.
    data.cards = {card("1", {{"cards", 5}, {"[{\\\"", 6}}), card("2")};
    Json json = toJSON(data);
    // An unknown field must be skipped, even if it holds a list under the name of the real one.
    json["cards"][0]["unknown"] = {{"cards", {1, 2}}};
    // The compact form is needed for the replacements below, whose patterns contain no white
    // space.
    const QByteArray good = jsonText(json, false);
    struct Case {
        QByteArray text;
        bool reads;
    };
    // replace() returns the text unchanged if the pattern is missing, and the case would then test
    // the good file. The check names the pattern that no longer fits.
    const auto with = [&](const char* from, const char* to) {
        EXPECT_TRUE(good.contains(from)) << from;
        return QByteArray(good).replace(from, to);
    };
    // After the two good layouts come a missing comma, a doubled one, a number among the cards, a
    // comma after the last card, an unknown status, a missing last brace, an object without the
    // expected fields and text after the end.
    for (const Case& test : {Case{good, true},
                             {jsonText(json), true},
                             {with("},{", "}{"), false},
                             {with("},{", "},,{"), false},
                             {with("},{", "},1,{"), false},
                             {with("}],\"mhlChecks", "},],\"mhlChecks"), false},
                             {with("\"copying\"", "\"lost\""), false},
                             {good.chopped(1), false},
                             {"{}", false},
                             {good + "x", false}}) {
        QFile file(path);
        QDir().mkpath(QFileInfo(path).path());
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(test.text);
        file.close();
        // A refused file yields no cards at all, not those before the fault. With the "x" at the
        // end both cards are well formed, and still the list must be empty.
        EXPECT_EQ(History(path).cards(), test.reads ? data.cards : QList<CardRecord>())
            << test.text.toStdString();
    }
}

TEST_F(HistoryTest, ARerunKeepsWhatTheUserDid) {
    History history(path);
    CardRecord first = card("1");
    first.notes = "mine";
    first.issues = {Issue(Severity::warning, "clip-gap", {"", "clips 3 to 4 missing"}, {}, true),
                    Issue(Severity::warning, "tc-zero", {"", "old words"}, "a.mov", true),
                    Issue(Severity::warning, "roll-exists", {"", "x"}, {}, true)};
    history.upsert(first);
    for (const Issue& issue : first.issues)
        history.acknowledge(first.id, issue.id, "Ann", dateFromSeconds(5));
    const ClipNote good{.good = true, .scene = {}, .take = {}, .comment = {}};
    history.setClipNotes(first.id, {{"a.mov", good}, {"b.mov", good}});
    // An empty note removes the one for b.mov, while a.mov, which is not mentioned, keeps its own.
    history.setClipNotes(first.id, {{"b.mov", {}}});

    CardRecord second = first;
    second.notes = "the pipeline's";
    second.issues = {first.issues[2],
                     Issue(Severity::warning, "clip-gap", {"", "clips 9 to 12 missing"}, {}, true),
                     Issue(Severity::warning, "clip-gap", {"", "clips 3 to 4 missing"}, {}, true),
                     Issue(Severity::warning, "tc-zero", {"", "new words"}, "a.mov", true),
                     Issue(Severity::warning, "tc-zero", {"", "old words"}, "b.mov", true)};
    history.upsertKeepingUserEdits(second);

    const CardRecord stored = *history.record(first.id);
    EXPECT_EQ(stored.notes, "mine");
    EXPECT_EQ(stored.clipNotes->keys(), QList<QString>{"a.mov"});
    QList<bool> open;
    for (const Issue& issue : stored.issues) open << issue.isOpen();
    // In order: the same roll-exists stays confirmed; the gap 9 to 12 is new and open; the gap 3
    // to 4 was confirmed before; tc-zero on a.mov stays confirmed despite new words; tc-zero on
    // b.mov is open despite the old words. So an issue with a file is matched by its file, and one
    // without by its text.
    EXPECT_EQ(open, (QList{false, true, false, false, true}));
    EXPECT_EQ(history.cards().size(), 1);

    // Another clip takes the name: what was confirmed of the old one does not hold for it.
    for (const char* checksum : {"11", "11", "22"}) {
        CardRecord next = second;
        next.issues = {Issue(Severity::warning, "still-mismatch", {"", "differs"}, "a.mov", true)};
        history.upsertKeepingUserEdits(next);  // while it runs, the checksums are those of the last time
        next.fileHashes = {{"a.mov", checksum}};
        history.upsertKeepingUserEdits(next);
        EXPECT_EQ(history.record(next.id)->issues[0].isOpen(), second.fileHashes != next.fileHashes);
        history.acknowledge(next.id, next.issues[0].id, "Ann", dateFromSeconds(5));
        second = next;
    }
}

// More is shot on a card that already lies on two drives, and only one of them is connected for the next
// copy.
TEST_F(HistoryTest, AnOldCopyNeverMakesNewClipsLookSafe) {
    History history(path);
    CardRecord record = card("1", {{"a.mov", 1}});
    record.status = CardStatus::verified;
    record.secondReadDone = true;
    record.copies = {copy("A"), copy("B")};
    history.upsert(record);
    // The later checks mean something only if two verified copies were enough to begin with.
    ASSERT_TRUE(record.safeToFormat());

    record.copies = {copy("A")};
    history.upsertKeepingUserEdits(record);  // the same files: the copy on B still counts
    EXPECT_EQ(drives(*history.record(record.id)), (QList<QString>{"A", "B"}));

    record.files = {{"a.mov", 1}, {"b.mov", 2}};
    for (int stage = 0; stage < 2; ++stage) {  // the pipeline stores its record several times
        history.upsertKeepingUserEdits(record);
        const CardRecord stored = *history.record(record.id);
        // The copy on B lacks b.mov, so it moves to the earlier copies. The second round shows
        // that storing the same state again neither brings it back nor lists it twice.
        EXPECT_EQ(drives(stored), QList<QString>{"A"});
        EXPECT_FALSE(stored.safeToFormat());
        ASSERT_EQ(stored.earlierCopies->size(), 1);
    }
    EXPECT_EQ(history.copyPathsByVolume().keys(), (QList<QString>{"uuid-A", "uuid-B"}));  // B stays protected

    record.copies = {copy("B")};
    history.upsertKeepingUserEdits(record);
    // Now B was copied with both files, and A, which already had them, is kept behind it. B's
    // earlier entry is dropped, since the new copy replaces it.
    EXPECT_EQ(drives(*history.record(record.id)), (QList<QString>{"B", "A"}));
    EXPECT_FALSE(history.record(record.id)->earlierCopies);
    EXPECT_TRUE(history.record(record.id)->safeToFormat());
}

// A card on the drives A and B, after which something goes wrong with B: from then on only A counts, but B
// stays protected.
TEST_F(HistoryTest, ACopyThatNoLongerHoldsTheCardDoesNotCount) {
    History history(path);
    // Stores a new record with its own id on each call, so the cases below do not build on each
    // other's copies.
    const auto onTwoDrives = [&] {
        CardRecord record = card("1", {{"a.mov", 1}});
        record.fileHashes = {{"a.mov", "11"}};
        record.status = CardStatus::verified;
        record.secondReadDone = true;
        record.copies = {copy("A"), copy("B")};
        history.upsert(record);
        return record;
    };
    const auto expectOnlyA = [&](const QUuid& id, const char* what) {
        const CardRecord stored = *history.record(id);
        EXPECT_EQ(drives(stored), QList<QString>{"A"}) << what;
        EXPECT_FALSE(stored.safeToFormat()) << what;
        EXPECT_TRUE(history.copyPathsByVolume().contains("uuid-B")) << what;
        // copyPathsByVolume() looks at the whole history. Without this, the earlier copy of one
        // case would let the check for B pass in the next, even if that one had lost it.
        history.modify(id, [](CardRecord& card) { card.earlierCopies.reset(); });
    };

    CardRecord record = onTwoDrives();
    record.copies = {copy("A")};
    VerifiedCopy elsewhere = copy("B");  // it is mounted under another path by now
    elsewhere.rollPath = "/media/B 1/A001";
    // The damaged place has the same volume and path within it but another mount point, so it must
    // be matched by volume and not by rollPath.
    history.upsertKeepingUserEdits(record, {elsewhere.place()});
    history.upsertKeepingUserEdits(record);  // the next stage knows nothing of it
    expectOnlyA(record.id, "found damaged");

    record = onTwoDrives();
    // The record still lists B among its own copies, so the damage has to strike it from there as
    // well.
    history.upsertKeepingUserEdits(record, {copy("B").place()});  // stopped before its copies were renewed
    expectOnlyA(record.id, "found damaged in a run that was stopped");

    record = onTwoDrives();
    record.copies = {copy("A")};
    // Name and size are unchanged, and only the checksum shows that B holds the clip "11" and not
    // "22".
    record.fileHashes = {{"a.mov", "22"}};
    history.upsertKeepingUserEdits(record);
    expectOnlyA(record.id, "another clip of the same name and size");

    record = onTwoDrives();
    history.modify(record.id, [](CardRecord& card) { card.fileHashes.clear(); });
    record.copies = {copy("A")};
    history.upsertKeepingUserEdits(record);
    expectOnlyA(record.id, "nobody knows whether it is the same clip");

    // The drive A is mounted where B was. That says nothing about B.
    record = onTwoDrives();
    VerifiedCopy moved = copy("A");
    moved.rollPath = copy("B").rollPath;
    record.copies = {moved};
    history.upsertKeepingUserEdits(record);
    // Both copies have the same rollPath but different volumes, so the new one must not replace
    // that of B.
    EXPECT_EQ(copies(*history.record(record.id)), (QList{moved, copy("B")}));
}

// What a check of a drive found, in all the ways in which the checked folder can lie to the roll folder.
TEST_F(HistoryTest, ADamagedCopyDoesNotCountUntilItIsFoundIntact) {
    History history(path);
    CardRecord record = card("1", {{"CLIP/a.mov", 1}});
    record.status = CardStatus::verified;
    record.secondReadDone = true;
    record.copies = {copy("A"), copy("B")};
    history.upsert(record);
    // Reports a check of a folder on B, which is mounted elsewhere than when it was copied, and
    // returns whether the card still counts as safe.
    const auto safeAfter = [&](const QString& folder, const QList<QString>& damaged, bool passed = false) {
        history.noteCheck({.folder = {"uuid-B", folder, "/media/B 1/" + folder},
                           .startedAt = currentDate(),
                           .damaged = damaged,
                           .passed = passed});
        return history.record(record.id)->safeToFormat();
    };
    EXPECT_TRUE(safeAfter("A001", {"notes.txt"})) << "no file of the card";
    EXPECT_TRUE(safeAfter("A002", {"CLIP/a.mov"})) << "another roll";
    // The three pairs name the same file on the volume, A001/CLIP/a.mov, as seen from the roll
    // folder, from above it and from below it.
    for (const auto& [folder, damaged] :
         {std::pair{"A001", "CLIP/a.mov"}, {"", "A001/CLIP/a.mov"}, {"A001/CLIP", "a.mov"}}) {
        EXPECT_FALSE(safeAfter(folder, {damaged})) << folder;
        EXPECT_FALSE(safeAfter("", {}, true)) << "a list above the roll clears nothing";
        EXPECT_FALSE(safeAfter("A001", {})) << "neither does a check that did not read all";
        history.upsertKeepingUserEdits(record);  // of a run that knows nothing of the check
        EXPECT_FALSE(history.record(record.id)->safeToFormat());
        // A full check of the roll folder clears the damage, so the next round starts with a safe
        // card again.
        EXPECT_TRUE(safeAfter("A001", {}, true)) << folder;
    }

    safeAfter("A001", {"CLIP/a.mov"});
    // The new date lies after the start of the check that found the damage. In the loop above the
    // same copy with its old date was not enough.
    record.copies[1].verifiedAt = currentDate();
    history.upsertKeepingUserEdits(record);  // copied anew
    EXPECT_TRUE(history.record(record.id)->safeToFormat());

    // Reports that the copy on B was looked for and not found. The record stored next carries the
    // date from before that look, so it must not make B count again.
    history.noteLooks({{record.id, history.record(record.id)->copies[1], false}});
    history.upsertKeepingUserEdits(record);  // of a run that does not know that it is gone
    EXPECT_FALSE(history.record(record.id)->safeToFormat());
}

// Copying a backup to a third drive takes an hour. Meanwhile the card comes again, with more on it.
TEST_F(HistoryTest, AFurtherCopyOfAnOldStateDoesNotCount) {
    History history(path);
    const CardRecord before = card("1", {{"a.mov", 1}});
    CardRecord now = before;
    now.files.insert("b.mov", 2);
    now.status = CardStatus::verified;
    now.secondReadDone = true;
    now.copies = {copy("A")};
    history.upsert(now);
    // The record passed along says which state was copied. C got a.mov alone while the card
    // already has b.mov too, so C is protected but does not count.
    history.addCopy(before, copy("C"));
    EXPECT_FALSE(history.record(now.id)->safeToFormat());
    EXPECT_TRUE(history.copyPathsByVolume().contains("uuid-C"));

    history.addCopy(now, copy("C"));
    EXPECT_TRUE(history.record(now.id)->safeToFormat());
    EXPECT_FALSE(history.record(now.id)->earlierCopies);
}

TEST_F(HistoryTest, DrivesOfOneNameAreTwoCopies) {
    History history(path);
    const CardRecord record = card("1");
    history.upsert(record);
    VerifiedCopy second = copy("A"), unknown = copy("A");
    second.volumeUUID = "another drive";
    unknown.volumeUUID.reset();
    for (const VerifiedCopy& added : {copy("A"), second, copy("A"), unknown}) history.addCopy(record, added);
    // Four additions leave two entries. The second drive shares name, path and physical identity
    // with the first, yet its UUID sets it apart. The repeated copy renews its entry, and the one
    // without a UUID takes the first drive's place.
    EXPECT_EQ(copies(*history.record(record.id)), (QList{unknown, second}));
}

TEST_F(HistoryTest, RecognisesACardThatComesAgain) {
    History history(path);
    CardRecord finished = card("1", {{"a.mov", 1}}), stopped = card("1"),
               otherCard = card("2", {{"a.mov", 1}});
    finished.status = CardStatus::failed;
    finished.fileDates = FileDates::pack({{"a.mov", 0}});
    stopped.status = CardStatus::partial;
    stopped.startedFiles = QMap<QString, quint64>{{"x.mov", 9}};
    stopped.startedDates = FileDates::pack({{"x.mov", 0}});
    for (const CardRecord& record : {finished, stopped, otherCard}) history.upsert(record);

    // Gives the id of the record found, or a null id if the card is not recognised.
    const auto found = [&](const QMap<QString, quint64>& files, const char* volume = "1") {
        const auto record = history.previousRecord(project, QString(volume), scan(files));
        return record ? record->id : QUuid();
    };
    // A card that has grown is still the same one, but below, a.mov with size 2 instead of 1 is
    // not.
    EXPECT_EQ(found({{"a.mov", 1}, {"b.mov", 2}}), finished.id);
    EXPECT_EQ(found({{"a.mov", 2}}), QUuid());
    EXPECT_EQ(found({{"x.mov", 9}, {"y.mov", 1}}), stopped.id);
    EXPECT_EQ(found({{"a.mov", 1}}, "3"), QUuid());
    EXPECT_FALSE(history.previousRecord(QUuid::createUuid(), QString("1"), scan({{"a.mov", 1}})));
    // Without a volume UUID no record may be found, even though the files fit.
    EXPECT_FALSE(history.previousRecord(project, std::nullopt, scan({{"a.mov", 1}})));

    stopped.startedFiles.reset();
    // With no files and no started files, the fingerprint is all that can match, so it is computed
    // from the same scan and volume that are looked up.
    stopped.fingerprint = Fingerprint::compute(scan({{"z.mov", 1}}), QString("1"));
    history.upsert(stopped);
    EXPECT_EQ(found({{"z.mov", 1}}), stopped.id);
}

TEST_F(HistoryTest, FindsAnotherBackupOfAStoppedCopy) {
    History history(path);
    CardRecord stopped = card("1"), later = card("1", {{"a.mov", 1}, {"b.mov", 2}, {"index.xml", 20}});
    stopped.status = CardStatus::partial;
    stopped.begunAs = 1;
    later.status = CardStatus::verified;
    later.fingerprint = "other";
    later.fileDates = FileDates::pack({{"a.mov", 100}, {"b.mov", 200}, {"index.xml", 200}});
    later.begunAs = 2;
    // Changes the stopped record in place without storing it, so what is set on it between the
    // calls, such as begunAs, stays in force.
    const auto isBackedUp = [&](const QMap<QString, quint64>& files, const QMap<QString, qint64>& dates) {
        stopped.startedFiles = files;
        stopped.startedDates = FileDates::pack(dates);
        return history.backupOf(stopped).has_value();
    };
    history.upsert(later);
    EXPECT_FALSE(isBackedUp({{"a.mov", 1}}, {{"a.mov", 100}}));  // nothing was copied
    history.addCopy(later, copy("A"));
    EXPECT_FALSE(isBackedUp({{"a.mov", 1}}, {{"a.mov", 100}}));  // one copy is no backup
    history.addCopy(later, copy("B"));
    EXPECT_TRUE(isBackedUp({{"a.mov", 1}}, {{"a.mov", 100}}));
    // The clip must agree exactly, but the index may have been rewritten since: it had 10 bytes at
    // 100 and has 20 at 200 in the later record.
    EXPECT_TRUE(isBackedUp({{"b.mov", 2}, {"index.xml", 10}}, {{"b.mov", 200}, {"index.xml", 100}}));
    EXPECT_FALSE(isBackedUp({{"a.mov", 3}}, {{"a.mov", 100}}));
    // c.mov is not in the later record, so part of the stopped copy has no backup.
    EXPECT_FALSE(isBackedUp({{"a.mov", 1}, {"c.mov", 1}}, {{"a.mov", 100}, {"c.mov", 1}}));
    EXPECT_FALSE(isBackedUp({{"a.mov", 1}}, {{"a.mov", 5000}}));  // the camera began again
    // Name and size alone prove nothing; without dates the clip could be another one of the same
    // name.
    EXPECT_FALSE(isBackedUp({{"a.mov", 1}}, {}));

    stopped.begunAs = 3;  // nothing was new when it was put in again
    EXPECT_TRUE(isBackedUp({{"a.mov", 1}}, {{"a.mov", 100}}));
    stopped.fingerprint = "other";  // the very same content
    EXPECT_TRUE(history.backupOf(stopped));
    // A copy that is still running is not a stopped one, whatever the other fields say.
    stopped.status = CardStatus::copying;
    EXPECT_FALSE(history.backupOf(stopped));
}

// In the camera, and then a third drive took part that never had it.
TEST_F(HistoryTest, RemembersADeletedClip) {
    History history(path);
    CardRecord record = card("1", {{"a.mov", 1}, {"b.mov", 2}, {"index.xml", 3}});
    record.copies = {copy("A"), copy("B")};
    history.upsert(record);
    record.files = {{"b.mov", 2}, {"c.mov", 4}};
    record.copies << copy("C");
    // The second run stores the same record again, which must neither add earlier copies nor lose
    // those there are.
    for (int run = 0; run < 2; ++run) {
        history.upsertKeepingUserEdits(record);
        const CardRecord stored = *history.record(record.id);
        EXPECT_EQ(stored.driveCount(), 3);
        ASSERT_EQ(stored.earlierCopies.value().size(), 2);
        // index.xml is gone from the card too, yet only the clip is remembered.
        EXPECT_EQ(stored.earlierCopies->first().files, (QMap<QString, quint64>{{"a.mov", 1}}));
        const auto hits = FootageIndex::search("a.mov", {stored}, {}, {}, true, 9, false, nullptr);
        ASSERT_EQ(hits.size(), 1);
        // The places are A and B. C joined after a.mov was deleted and must not be named as
        // holding it.
        EXPECT_EQ(hits[0].places.size(), 2);
    }
}

TEST_F(HistoryTest, ClosesInterruptedOffloadsOnly) {
    {
        History history(path);
        history.closeInterrupted();
        // With nothing to close, no file may be written.
        EXPECT_FALSE(QFile::exists(path));
        history.upsert(card("1"));
    }
    // A second history on the same file stands for the next start of the program, which finds the
    // card still marked as copying.
    History history(path);
    history.closeInterrupted();
    EXPECT_EQ(history.cards()[0].status, CardStatus::partial);
}

TEST_F(HistoryTest, EightThreadsLoseNothing) {
    {
        History history(path);
        std::vector<std::thread> threads;
        for (int thread = 0; thread < 8; ++thread) {
            // The number is captured by value, because the loop changes it while the threads run.
            threads.emplace_back([&, thread] {
                for (int i = 0; i < 10; ++i) {
                    // Gives each card its own volume, from 0 to 9 in the first thread up to 700 to
                    // 709 in the last, so 80 different cards must remain.
                    CardRecord record = card(QString::number(thread * 100 + i));
                    record.status = CardStatus::failed;
                    history.upsert(record);
                    EXPECT_FALSE(history.backupOf(record));
                    // Holds however the threads interleave: this thread has just stored a card,
                    // and all cards have the same roll.
                    EXPECT_EQ(history.usedRolls(project), QSet<QString>{"A001"});
                    EXPECT_FALSE(history.cards(project).isEmpty());
                    history.addCopy(record, copy("A"));
                    history.recordReaderMismatch("reader");
                }
            });
        }
        // The threads use the history by reference, so they must end before the block destroys it
        // and the file is read.
        for (std::thread& thread : threads) thread.join();
    }
    const auto data = JSONStore::load<HistoryData>(path);
    EXPECT_EQ(data.cards.size(), 80);
    EXPECT_EQ(data.readerMismatches["reader"], 80);
    for (const CardRecord& record : data.cards) EXPECT_EQ(record.copies.size(), 1);
}

TEST_F(HistoryTest, AFailedSaveIsShown) {
    const QString folder = TestFolder::unused("folder");
    // A plain file stands where the folder should be, so the history file cannot be created below
    // it.
    QFile blocker(folder);
    ASSERT_TRUE(blocker.open(QIODevice::WriteOnly));
    History history(folder + "/history.json");
    history.upsert(card("1"));
    history.flush();
    // The failed save must not cost the card in memory, from which the next attempt is written.
    EXPECT_EQ(history.cards().size(), 1);
    EXPECT_FALSE(SaveProblems::all().isEmpty());
    blocker.remove();
    // No card changes after the blocker is gone, so the save is asked for. Its success has to
    // clear the problem from the list, which is shared by the whole process.
    history.save();
    history.flush();
    EXPECT_TRUE(SaveProblems::all().isEmpty());
}

}  // namespace

// The data folder was restored for another user.
TEST_F(HistoryTest, FindsWhatLiesBesideItWhereverThatWas) {
    const QString before = "/home/mia/.local/share/Tallowmere", now = "/home/tom/Tallowmere";
    // The last path lies on a drive and merely contains the program's name. It does not begin with
    // the old data folder and must stay as it is.
    const QString report = "/Berichte/Film/2026-12-31/A001.pdf", still = "/Berichte/Film/A001/first.jpg",
                  sectors = "/Kartensperre/A001_1",
                  onDrive = "/media/mia/FILM/Tallowmere/Z_Kopierbericht/A001.pdf";
    CardRecord stored = card("A");
    stored.reportFiles = {onDrive, before + report};
    // The paths are keys here, so they have to be moved along with the list of reports, or a
    // report would no longer find its checksum.
    stored.reportSHA256 = {{onDrive, "1"}, {before + report, "2"}};
    stored.lockBackupPath = before + sectors;
    stored.stillComparisons = {{.stills = {{"Card", before + still}}}};
    {
        History history(path);
        history.upsert(stored);
        history.flush();
    }
    // Set after the first history has written the old paths and before the next one loads them. It
    // is reset ahead of the checks, so that other tests in the process do not inherit it.
    AppPaths::setOverride(now);
    // value(0) gives an empty record if nothing was loaded, so the checks below fail instead of
    // reading past the end.
    const CardRecord found = History(path).cards().value(0);
    AppPaths::setOverride(std::nullopt);
    EXPECT_EQ(found.reportFiles, QList<QString>({onDrive, now + report}));
    EXPECT_EQ(found.reportSHA256, (QMap<QString, QString>{{onDrive, "1"}, {now + report, "2"}}));
    EXPECT_EQ(found.lockBackupPath, now + sectors);
    EXPECT_EQ(found.stillComparisons->first().stills["Card"], now + still);
}
