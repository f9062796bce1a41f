/*
 * Checks how the state of a card is judged from two sources: the records of its copies in the
 * history, and the sights, which tell what was on a card when somebody last saw it. The fixture
 * writes both into the history of one test queue and then asks the controller's standings for the
 * situation of a record, or the controller for the worst status of all. A sight that shows more
 * than the copies hold speaks against them until it is settled, left out or covered by a later
 * copy. Order matters, as records and sights take their numbers from the same run of events.
 */
#include "Automation/CardStandings.h"

#include <gtest/gtest.h>

#include "Cards/ShootDay.h"
#include "History/FileDates.h"
#include "Kit/Eventually.h"
#include "Kit/TestQueue.h"
#include "Support/IssueCode.h"

namespace {

class CardStandingsTests : public testing::Test {
protected:
    // Stores a record that counts as safe by itself: verified, read a second time, and with copies
    // on two different physical drives. Every record gets the volume id CARD, so two calls with
    // different rolls stand for one card that was copied twice.
    CardRecord copied(const QStringList& clips, const QString& roll = "A001") {
        CardRecord record{.projectID = queue.project.id,
                          .cardVolumeUUID = "CARD",
                          .cardName = "CARD",
                          .fingerprint = clips.join(','),
                          .roll = roll,
                          .status = CardStatus::verified,
                          .copies = {{.volumeName = "A", .physicalIdentity = "A"},
                                     {.volumeName = "B", .physicalIdentity = "B"}},
                          .files = listing(clips),
                          .secondReadDone = true,
                          .begunAs = history.nextEvent()};
        history.upsert(record);
        return record;
    }
    // Every clip has 1000 bytes, and the index has as many bytes as there are clips. So {"1.mov"}
    // gives INDEX.XML with 1 and 1.mov with 1000, and the index changes whenever the number of
    // clips does.
    static QMap<QString, quint64> listing(const QStringList& clips) {
        QMap<QString, quint64> files{{"INDEX.XML", clips.size()}};
        for (const QString& clip : clips) files[clip] = 1000;
        return files;
    }
    // Without clips the sight counts as not read, which is not the same as a card that was read
    // and found empty. The returned sight carries the id by which a test can settle it or leave it
    // out.
    CardSight see(const std::optional<QStringList>& clips, CardFate fate = CardFate::removed) {
        CardSight sight{.volumeUUID = "CARD", .name = "CARD", .day = today, .fate = fate};
        sight.isRead = clips.has_value();
        sight.files = listing(clips.value_or(QStringList()));
        history.seen.see(sight);
        return sight;
    }
    // Fetches the record from the history by its id, so a change to the test's own record counts
    // only after an upsert. The record has to be in the history, as the result is dereferenced.
    CardSituation of(const CardRecord& record) {
        return queue.controller.standings().of(*history.record(record.id)).situation;
    }

    TestQueue queue;
    // Refers into the queue's context, so the queue has to be declared before it.
    History& history = *queue.context->history;
    const QString today = ShootDay::today();
};

}  // namespace

TEST_F(CardStandingsTests, ADriveHoldsClipsWhenSomebodyHasSeenThem) {
    const auto holdsClips = [&] { return queue.controller.standings().holdsClips({.uuid = u"CARD"_s}); };
    history.seen.see({.volumeUUID = "CARD", .name = "CARD"});  // it has only come
    EXPECT_FALSE(holdsClips());
    const CardSight sight = see({{"1.mov"}}, CardFate::inserted);
    EXPECT_TRUE(holdsClips());
    history.seen.leaveOut(sight.id, today);
    EXPECT_FALSE(holdsClips());
}

TEST_F(CardStandingsTests, ADriveIsLeftOutAsLongAsItsClipsAreThere) {
    CardBoard board(queue.context, CardSteps());
    // 1,000 of the 10,000 bytes are in use, which is just the one clip that is found on it.
    const VolumeInfo drive{.uuid = u"SSD"_s, .capacity = 10'000, .available = 9'000};
    const auto findOn = [&](const char* clip) { return board.see(drive, {{clip, 1000}}, QUuid()); };
    const QUuid sight = findOn("A001.braw");
    history.seen.leaveOut(sight, today);
    // The same clip leads to the same sight, and so the decision to leave it out still holds. A
    // new sight would bring the question back each time the drive is looked at.
    EXPECT_EQ(findOn("A001.braw"), sight);
    EXPECT_FALSE(queue.controller.standings().holdsClips(drive));
    findOn("A002.braw");  // as many bytes as before
    EXPECT_TRUE(queue.controller.standings().holdsClips(drive));
}

// Somebody has deleted them elsewhere. They stay open, and the drive can be chosen.
TEST_F(CardStandingsTests, ADriveHoldsNoClipsThatWereDeletedSince) {
    see({{"1.mov"}});
    CardBoard board(queue.context, {});
    const CardStandings standings(board);
    const VolumeInfo drive{.mountPath = "/media/SSD", .uuid = "CARD"};
    EXPECT_TRUE(standings.holdsClips(drive)) << "it has only just gone";
    // The standings were made before this line and still answer differently after it, as they look
    // at the board anew for each question.
    board.disks["sdb1"] = {.volumeUUID = "CARD", .mountPath = "/media/SSD"};
    EXPECT_FALSE(standings.holdsClips(drive));
    queue.context->projects->mutate(queue.project.id, [](Project& project) {
        project.destinations = {ProjectDestination{.volumeUUID = "CARD"}};
    });
    // The drive is a destination of the project by now, and the card seen on it must not vanish
    // from today's list for that.
    queue.controller.refreshProtected();
    EXPECT_EQ(queue.controller.cards().today().size(), 1);
}

TEST_F(CardStandingsTests, WhatWasSeenOfACardSinceCounts) {
    const CardRecord record = copied({"1.mov", "2.mov"});
    EXPECT_EQ(of(record), CardSituation::safe);
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::safe);
    struct Case {
        const char* what;
        std::optional<QStringList> clips;
        CardSituation expected;
    };
    // The record knows 1.mov and 2.mov. A sight that shares a clip with it and has 3.mov besides
    // shows that the card holds more. 9.mov shares nothing, so the record stays safe, but the
    // worst status does not, since nobody has copied 9.mov.
    for (const Case& one :
         {Case{"new clips", {{"1.mov", "2.mov", "3.mov"}}, CardSituation::holdsMore},
          Case{"one clip of before is enough", {{"2.mov", "3.mov"}}, CardSituation::holdsMore},
          Case{"nobody could read it", std::nullopt, CardSituation::unread},
          Case{"another roll on the same card", {{"9.mov"}}, CardSituation::safe}}) {
        const CardSight sight = see(one.clips);
        EXPECT_EQ(of(record), one.expected) << one.what;
        EXPECT_NE(queue.controller.worstStatus(), TrafficLight::safe) << one.what;
        // It is known at the next start.
        history.flush();
        // A second object reads the file that the first has written, so the flush has to come
        // before.
        EXPECT_EQ(SeenCards(queue.folder.path("seen-cards.json")).cards(), history.seen.cards()) << one.what;
        // Each case has to end with a safe record, or the next one would be judged by two sights.
        history.seen.settle(sight.id);
        EXPECT_EQ(of(record), CardSituation::safe) << one.what;
    }

    // What could be read is known, and that is not all.
    CardBoard board(queue.context, {});
    const auto item = std::make_shared<CardItem>("/media/CARD", std::nullopt);
    item->change([&](CardState& card) {
        card.volume = VolumeInfo{.name = "CARD", .uuid = "CARD"};
        // The sight gets the id of the item, which is why settling item->id() below closes it.
        card.sight = card.id;
        card.prepared = PreparedCard{.scan = {.files = {{.relativePath = "1.mov", .size = 1000}}}};
        // 1.mov is in the record with the same size, so only the unreadable folder keeps the card
        // from being safe.
        card.prepared->scan.unreadable = {"DCIM"};
        card.prepared->plan.previous = record;
        card.prepared->plan.fingerprint = record.fingerprint;
    });
    board.noteContent(item);
    EXPECT_EQ(of(record), CardSituation::reading);
    history.seen.settle(item->id());

    // The record and its copies are as good as before. What is lost could have told of more clips,
    // so no card of that day may be called safe.
    history.seen.noteLoss({today, currentDate()});
    EXPECT_EQ(of(record), CardSituation::doubtful) << "nobody knows what else the history knew";
}

// Factories give whole batches of cards one id.
TEST_F(CardStandingsTests, ATwinThatIsReadWholeSaysNothingOfWhatWasReadInPart) {
    const CardRecord first = copied({"1.mov"});
    // The first pass finds a clip that the record has, the second one that no record has. Both
    // have to stay open.
    for (const char* clip : {"1.mov", "new.mov"}) {  // the other one could not be read
        CardSight part = see({{clip}});
        part.isRead = false;
        // Goes in again under the same id, now as read in part and with a later number than the
        // copy.
        part.seenAs = history.nextEvent();
        history.seen.see(part);
        const CardSight whole = see({{"9.mov"}});
        const CardRecord twin = copied({"9.mov"}, "A002");
        // Settles only the sight that was read whole. The one read in part is still open, and it
        // is what the first record is judged by.
        history.seen.settle(whole.id);
        EXPECT_EQ(of(first), CardSituation::unread) << clip;
        EXPECT_EQ(of(twin), CardSituation::safe) << clip;
        history.seen.settle(part.id);
        // Takes the twin out again, which is the last record in the list, so that the second pass
        // starts with the first record alone.
        history.update([](HistoryData& data) { data.cards.removeLast(); });
    }
}

TEST_F(CardStandingsTests, ClipsOfAnUnknownKindCountToo) {
    const CardRecord record = copied({"1.xyz", "2.xyz"});
    // The ending is of no known kind. 3.xyz still counts as a clip without a copy.
    see(QStringList{"1.xyz", "2.xyz", "3.xyz"});
    EXPECT_EQ(of(record), CardSituation::holdsMore);
}

TEST_F(CardStandingsTests, OneCopyIsNoBackup) {
    const CardRecord record = copied({"1.mov"});
    // Works on a copy of the record and asks for the situation of that alone. Neither the history
    // nor a sight has a say here, and the changes don't add up.
    const auto after = [&](auto change) {
        CardRecord changed = record;
        change(changed);
        return situationOf(changed);
    };
    EXPECT_EQ(after([](CardRecord& card) { card.copies.removeLast(); }), CardSituation::incomplete);
    // A damaged copy counts as none: two less one leaves one, as in the line above.
    EXPECT_EQ(after([](CardRecord& card) { card.copies.last().damagedAt = currentDate(); }),
              CardSituation::incomplete);
    // Both copies are still there, so this is not incomplete, but an open warning is enough to
    // keep the card from being safe.
    EXPECT_EQ(after([](CardRecord& card) {
                  card.issues << Issue(Severity::warning, IssueCode("clip-gap"), {}, {}, true);
              }),
              CardSituation::notices);
}

TEST_F(CardStandingsTests, ALaterCopyOfTheCardHasToBeWhole) {
    const CardRecord first = copied({"1.mov"});
    CardRecord second = copied({"1.mov", "2.mov"}, "A002");
    // The later record knows 2.mov but has no copy of it. That speaks against the first record
    // too, as it holds only 1.mov.
    second.status = CardStatus::partial;
    second.copies.clear();
    history.upsert(second);
    EXPECT_EQ(of(first), CardSituation::holdsMore);
    EXPECT_EQ(of(second), CardSituation::incomplete);
    second = copied({"1.mov", "2.mov"}, "A002");
    EXPECT_EQ(of(second), CardSituation::safe);
}

TEST_F(CardStandingsTests, AFurtherCopyForAnotherProjectLeavesTheFirstAsItIs) {
    CardRecord record = copied({"1.mov"});
    record.fingerprint = "f";
    history.upsert(record);
    const CardItemPtr card = queue.add({.name = "CARD"});  // has the same, and a record of its own
    queue.controller.startNow(card);
    ASSERT_TRUE(happens([&] { return queue.isCopying(card); }));
    // Asked in the middle of the second copy, whose own record is not finished yet. It must not
    // pull down the record that is.
    EXPECT_EQ(of(record), CardSituation::safe);
    queue.finish(card, CardStatus::verified);
}

// As before the program was started again, when the queue still knew how its copy had ended.
TEST_F(CardStandingsTests, ACardThatWaitsForAClickIsAsItsCopyHasLeftIt) {
    CardRecord record = copied({"1.mov"});
    queue.add({.name = "CARD", .previous = record});
    EXPECT_NE(queue.controller.worstStatus(), TrafficLight::error);
    // The item still carries the verified record it was added with. The status has to come from
    // the history, where this one replaces it under the same id.
    record.status = CardStatus::failed;
    history.upsert(record);
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::error);
}

// Somebody has chosen the next project, and puts the card in once more.
TEST_F(CardStandingsTests, ACardOfAnotherProjectIsAsItsCopies) {
    CardRecord record = copied({"1.mov"});
    record.projectID = QUuid::createUuid();
    history.upsert(record);
    const CardItemPtr item = queue.add({.name = "CARD"});
    // Nothing ties the card to the record yet. It takes the volume and the fingerprint set below.
    EXPECT_EQ(queue.controller.standings().of(item).situation, CardSituation::waiting);
    item->change([&](CardState& card) {
        card.volume = VolumeInfo{.name = record.cardName, .uuid = record.cardVolumeUUID};
        card.prepared->plan.fingerprint = record.fingerprint;
    });
    EXPECT_EQ(queue.controller.standings().of(item).situation, CardSituation::known);
    // With one copy less the card is no longer backed up, and the reason shown for it is the
    // record's own.
    record.copies.removeLast();
    history.upsert(record);
    EXPECT_EQ(queue.controller.standings().of(item).reason, record.notSafeReason());
}

// Without an id, nobody can tell that it was the same card which was copied later, with more on it.
TEST_F(CardStandingsTests, ASightThatIsBackedUpSpeaksAgainstNoCopy) {
    CardRecord first = copied({"1.mov"}), later = copied({"1.mov", "2.mov", "3.mov"}, "A002");
    for (CardRecord* record : {&first, &later}) {
        // Both records are in the history already, still with the volume id CARD. Each of these
        // changes counts only from its upsert on, so the later copy can't speak for the sight
        // before that.
        record->cardVolumeUUID.reset();
        record->cardName = "UNTITLED";
        QMap<QString, qint64> dates;
        for (const QString& file : record->files.keys()) dates[file] = 100;
        record->fileDates = FileDates::pack(dates);
    }
    history.upsert(first);
    CardSight pulled{.name = "UNTITLED", .day = today, .fate = CardFate::removed, .isRead = true};
    pulled.files = listing({"1.mov", "2.mov"});
    // The index differs from that of the later copy, with 2 bytes against 3 and date 90 against
    // 100. It must not matter: the clips 1.mov and 2.mov agree in name, size and date, and that is
    // enough.
    pulled.fileDates = FileDates::pack({{"1.mov", 100}, {"2.mov", 100}, {"INDEX.XML", 90}});
    history.seen.see(pulled);
    EXPECT_EQ(of(first), CardSituation::holdsMore);
    EXPECT_NE(queue.controller.worstStatus(), TrafficLight::safe);
    history.upsert(later);
    EXPECT_EQ(of(first), CardSituation::safe);
    EXPECT_EQ(queue.controller.worstStatus(), TrafficLight::safe);
    // Another clip of the same name and size is no copy of it.
    pulled.fileDates = FileDates::pack({{"1.mov", 100}, {"2.mov", 5000}, {"INDEX.XML", 90}});
    // 2.mov still has 1000 bytes, but its date is now 5000, against 100 in the later copy.
    history.seen.see(pulled);
    EXPECT_EQ(of(first), CardSituation::holdsMore);
}
