/*
 * Checks which cards the list names today, at the end of a day and in its line of open copies, and
 * which traffic light goes with them. A test puts a record into the history with copied(), or a
 * sight of a card into history.seen with pulled(), changes it, and reads the result through the
 * queue's controller or a CardList on a board of its own. Records and sights meet through the
 * volume UUID and the clips, both made from the names a test passes. The steps of a test work on
 * one history, so their order is part of what is tested.
 */
#include "Automation/CardList.h"

#include <gtest/gtest.h>

#include "Cards/ShootDay.h"
#include "History/FileDates.h"
#include "Kit/TestQueue.h"
#include "Support/IssueCode.h"

using namespace std::chrono_literals;

namespace {

// Cards of several days, as the files of the application remember them.
class CardListTests : public testing::Test {
protected:
    // Counts backwards: day(3) is three days ago, day(-3) three days ahead.
    static QString day(int daysAgo) { return ShootDay::day(currentDate() - 24h * daysAgo); }
    // Every clip gets 1000 bytes and the date 100. The same name in two listings therefore means
    // the same clip, unless a test changes the date by hand.
    static std::pair<QMap<QString, quint64>, QString> listing(const QStringList& clips) {
        QMap<QString, quint64> files;
        QMap<QString, qint64> dates;
        for (const QString& clip : clips) {
            files[clip] = 1000;
            dates[clip] = 100;
        }
        return {files, FileDates::pack(dates)};
    }
    // A card that lies on so many drives.
    CardRecord copied(const QString& roll, int daysAgo, int drives = 2, const QStringList& clips = {}) {
        // The roll also serves as volume UUID and card name, so pulled() with the same name means
        // the same card. The fingerprint adds the clips, which keeps two fillings of one card
        // apart.
        CardRecord record{.projectID = queue.project.id,
                          .cardVolumeUUID = roll,
                          .cardName = roll,
                          .fingerprint = roll + clips.join(u','),
                          .roll = roll,
                          .day = day(daysAgo),
                          .createdAt = currentDate() - 24h * daysAgo,
                          .status = CardStatus::verified,
                          .secondReadDone = true,
                          .begunAs = history.nextEvent()};
        for (const char* drive : {"A", "B"})
            if (record.copies.size() < drives)
                record.copies << VerifiedCopy{
                    .volumeUUID = drive, .volumeName = drive, .physicalIdentity = drive};
        std::tie(record.files, record.fileDates) =
            listing(clips.isEmpty() ? QStringList(roll + ".mov") : clips);
        history.upsert(record);
        // Returns a copy of what the history holds now. It does not follow later changes, so a
        // test that needs the present state asks the history again by id.
        return *history.record(record.id);
    }
    // No clips means that the card was pulled before anybody had read it: isRead is false, and
    // what it held is unknown.
    CardSight pulled(const QString& card, int daysAgo, const QStringList& clips) {
        CardSight sight{.volumeUUID = card,
                        .name = card,
                        .day = day(daysAgo),
                        .fate = CardFate::removed,
                        .isRead = !clips.isEmpty()};
        std::tie(sight.files, sight.fileDates) = listing(clips);
        history.seen.see(sight);
        return sight;
    }
    static QStringList names(const QList<KnownCard>& cards) {
        QStringList names;
        for (const KnownCard& card : cards) names << card.name();
        names.sort();
        return names;
    }
    QStringList today() { return names(queue.controller.cards().today()); }
    QStringList atEnd(int daysAgo = 0) {
        return names(queue.controller.cards().atEndOf(day(daysAgo), day(daysAgo)));
    }
    QStringList line() {
        QStringList rolls;
        for (const SharedRecord& card : queue.controller.cards().inOneLine()) rolls << card->roll;
        return rolls;
    }
    TrafficLight light() { return queue.controller.worstStatus(); }
    void change(const CardRecord& record, const std::function<void(CardRecord&)>& edit) {
        history.modify(record.id, edit);
    }

    TestQueue queue;
    // Refers into the queue's context, so queue has to be declared first: members are initialised
    // in the order of their declaration.
    History& history = *queue.context->history;
};

}  // namespace

TEST_F(CardListTests, WhatIsOpenStaysOpenUntilItIsBackedUpOrHidden) {
    copied("TODAY", 0);
    struct Case {
        const char* what;
        std::function<CardRecord()> happened;
        bool needsCard;
    };
    // Only makes the function; the card comes into being when the loop calls happened(). drives
    // and edit are captured by value, because the arguments are gone by then.
    const auto after = [this](int drives, const std::function<void(CardRecord&)>& edit) {
        return [=, this] {
            const CardRecord record = copied("A001", 30, drives);
            change(record, edit);
            return record;
        };
    };
    const auto lose = [](CardRecord& card) { card.copies.last().lostAt = currentDate(); };
    for (const Case& one : {
             Case{"a copy failed", after(0, [](CardRecord& card) { card.status = CardStatus::failed; }),
                  true},
             Case{"it was stopped", after(1, [](CardRecord& card) { card.status = CardStatus::partial; }),
                  true},
             Case{"the only copy is gone", after(1, lose), true},
             Case{"it got new clips whose copy was stopped",
                  after(2,
                        [](CardRecord& card) {
                            // The copy was begun with one file more than the record holds. The two
                            // drives do not help here, as new.mov is only on the card.
                            card.startedFiles = card.files;
                            card.startedFiles->insert("new.mov", 1);
                        }),
                  true},
             Case{"the second drive was in the hotel", after(1, [](CardRecord&) {}), false},
             Case{"a drive was erased", after(2, lose), false},
         }) {
        SCOPED_TRACE(one.what);
        const CardRecord record = one.happened();
        const QStringList both{"A001", "TODAY"};
        // A card that is needed again has a row, today and at the end of the day; one that merely
        // lacks a second drive goes into the line. No case appears in both places.
        EXPECT_EQ(today(), one.needsCard ? both : QStringList("TODAY"));
        EXPECT_EQ(atEnd(), one.needsCard ? both : QStringList("TODAY"));
        EXPECT_EQ(line(), one.needsCard ? QStringList() : QStringList("A001"));
        EXPECT_NE(light(), TrafficLight::safe);

        queue.controller.hide({record.id});
        EXPECT_EQ(today() + line(), QStringList("TODAY"));
        EXPECT_EQ(light(), TrafficLight::safe);
        // Fewer drives have it than somebody knows.
        if (history.record(record.id)->driveCount() > 0) {
            // Hiding holds for the drives known at that moment. When the remaining copies are lost
            // too, the card comes back in the one place or the other, which makes two names with
            // TODAY.
            change(record, [](CardRecord& card) {
                for (VerifiedCopy& copy : card.copies) copy.lostAt = currentDate();
            });
            EXPECT_EQ((today() + line()).size(), 2);
        }
        // Takes away the card of this case, the last one in the history, so that the next case
        // starts with TODAY alone again.
        history.update([&](HistoryData& data) { data.cards.removeLast(); });
    }
}

TEST_F(CardListTests, AnyBackupOfTheCardWillDo) {
    const CardRecord half = copied("A001", 20, 1);
    EXPECT_EQ(line(), QStringList("A001"));
    CardRecord whole = copied("B007", 40, 2, {"A001.mov", "other.mov"});  // earlier, for another project
    // Now both records are of one card volume, though roll and project differ. A001.mov is in both
    // listings, so the two copies of the whole card cover the half one.
    whole.cardVolumeUUID = whole.cardName = half.cardName;
    whole.projectID = QUuid::createUuid();
    history.upsert(whole);
    EXPECT_EQ(line(), QStringList());
    change(whole, [](CardRecord& card) {
        // The date goes from 100 to 900 while name and size stay, and that already makes it a
        // different clip.
        card.fileDates = FileDates::pack({{"A001.mov", 900}, {"other.mov", 100}});
    });
    EXPECT_EQ(line(), QStringList("A001")) << "another clip of that name and size";
}

TEST_F(CardListTests, ACardThatWentBeforeItsCopyIsNamedEachDay) {
    copied("TODAY", 0);
    const CardSight sight = pulled("PULLED", 3, {"1.mov"});
    EXPECT_EQ(today(), QStringList({"PULLED", "TODAY"}));
    EXPECT_EQ(light(), TrafficLight::error);
    history.seen.noteNamed(day(3));  // the end of a day settles nothing
    EXPECT_EQ(atEnd(), QStringList({"PULLED", "TODAY"}));

    // Whoever takes it off the list hears of it at the end of that day, and then no more.
    queue.controller.takeOff(sight.id);
    EXPECT_EQ(today(), QStringList("TODAY"));
    // Taking the card off ends the error but does not make the light safe, since its clip still
    // has no backup.
    EXPECT_EQ(light(), TrafficLight::idle);
    EXPECT_EQ(atEnd(), QStringList({"PULLED", "TODAY"}));
    history.seen.noteNamed(day(0));
    EXPECT_EQ(atEnd(), QStringList({"PULLED", "TODAY"})) << "the last sentence of the day stays as it was";
    EXPECT_EQ(atEnd(-1), QStringList());

    // A second clip makes the card more than what was taken off, so the error returns. It ends
    // with a record whose files include both clips.
    pulled("PULLED", 0, {"1.mov", "2.mov"});  // it was there again
    EXPECT_EQ(light(), TrafficLight::error);
    copied("PULLED", 0, 2, {"1.mov", "2.mov"});
    EXPECT_EQ(light(), TrafficLight::safe);

    // However many come after it. Only those that somebody has taken off are forgotten.
    const QUuid open = pulled("OPEN", 0, {"1.mov"}).id, off = pulled("OFF", 0, {"1.mov"}).id;
    queue.controller.takeOff(off);
    for (int i = 0; i < 200; ++i) pulled(QString::number(i), 0, {"1.mov"});
    EXPECT_TRUE(history.seen.card(open));
    EXPECT_FALSE(history.seen.card(off));
}

TEST_F(CardListTests, NamesACardOnceByItsRoll) {
    // The record knows 1.mov, while the card held 2.mov as well. Record and sight together give
    // one row, whose situation is holdsMore.
    const QUuid record = copied("A001", 8, 2, {"1.mov"}).id;
    CardSight sight = pulled("A001", 0, {"1.mov", "2.mov"});
    const QList<KnownCard> cards = queue.controller.cards().today();
    ASSERT_EQ(names(cards), QStringList("A001"));
    EXPECT_EQ(cards.first().standing.situation, CardSituation::holdsMore);

    // The line of open copies tells of nothing else. The row does, but not of what is in a reader.
    queue.controller.hide({record});
    EXPECT_EQ(today(), QStringList("A001"));
    // While the sight says inserted, hideCard changes nothing; the same call works once the card
    // is pulled.
    sight.fate = CardFate::inserted;
    history.seen.see(sight);
    queue.controller.hideCard(record);
    EXPECT_EQ(today(), QStringList("A001"));
    history.seen.pull(sight.id);
    queue.controller.hideCard(record);
    EXPECT_EQ(today(), QStringList());
}

// A clock was ahead. When its date comes, nobody has to hide or to take off anything again.
TEST_F(CardListTests, ACardThatIsDatedAheadCanBeHiddenAtOnce) {
    CardRecord record = copied("AHEAD", 1);
    // Created yesterday but dated today, failed and without a copy. Once hidden it leaves both row
    // and line, while the end of the day still names it.
    change(record, [](CardRecord& card) {
        card.day = day(0);
        card.status = CardStatus::failed;
        card.copies.clear();
    });
    const QList<KnownCard> cards = queue.controller.cards().today();
    ASSERT_EQ(names(cards), QStringList("AHEAD"));
    EXPECT_TRUE(cards.first().canBeHidden);
    queue.controller.hide({record.id});
    EXPECT_EQ(today() + line(), QStringList());
    EXPECT_EQ(atEnd(), QStringList("AHEAD")) << "the last sentence of a day leaves no card out";

    // Taken off on a day that lies three days ahead. The light must not be safe on account of
    // that, although TODAY has both its copies.
    history.seen.takeOff(pulled("PULLED", 0, {"1.mov"}).id, day(-3));
    copied("TODAY", 0);
    EXPECT_NE(light(), TrafficLight::safe);
    pulled("NEXT", 0, {"2.mov"});
    EXPECT_EQ(history.seen.cards().first().day, day(0));
}

// The program runs for days, and the camera has formatted the card meanwhile.
TEST_F(CardListTests, AStoppedCopyCanBeHiddenWhileTheQueueStillHasIt) {
    const CardRecord record = copied("A001", 1);
    change(record, [](CardRecord& card) { card.status = CardStatus::failed; });
    // A board of its own, filled by hand. Standings and lists refer to it and see what is inserted
    // later, so it has to outlive them.
    CardBoard board(queue.context, {});
    const CardStandings standings(board);
    const auto item = std::make_shared<CardItem>(u"/media/A001"_s, std::nullopt);
    item->change([&](CardState& card) {
        card.stage = PipelineStage::failed;
        // Read from the history again, because record is still the verified version from before
        // change().
        card.result = PipelineResult{.record = *history.record(record.id)};
    });
    board.insert(item, std::nullopt);
    const auto canBeHidden = [&] { return CardList(board, standings).today().first().canBeHidden; };
    EXPECT_FALSE(canBeHidden()) << "it is in its reader";
    // Nothing but isMounted changes: the item stays on the board with its failed result, and that
    // alone no longer keeps the card from being hidden.
    board.notes(item).isMounted = false;
    EXPECT_TRUE(canBeHidden());
}

// The camera has formatted the card of yesterday, which has the same name and id in the reader today.
TEST_F(CardListTests, AnOldRollIsNotInTheReaderBecauseItsCardIs) {
    const CardRecord record = copied("A001", 1);
    change(record, [](CardRecord& card) { card.copies.last().lostAt = currentDate(); });
    CardBoard board(queue.context, {});
    const CardStandings standings(board);
    const CardList cards(board, standings);
    const auto insert = [&](const CardRecord& record) {
        const auto item = std::make_shared<CardItem>(u"/media/A001"_s, std::nullopt);
        item->change([&](CardState& card) {
            card.stage = PipelineStage::done;
            card.result = PipelineResult{.record = *history.record(record.id)};
        });
        board.insert(item, std::nullopt);
    };
    // Both items have the path /media/A001. While the first carries the record of A001, that roll
    // is named as the card in the reader. Once the second brings the record of A002, A001 goes
    // back to the line, as it has lost one of its two copies.
    insert(record);
    EXPECT_EQ(names(cards.today()), QStringList("A001"));
    insert(copied("A002", 0));
    EXPECT_EQ(names(cards.today()), QStringList("A002"));
    EXPECT_EQ(names(cards.atEndOf(day(0), day(0))), QStringList("A002"));
    EXPECT_EQ(cards.inOneLine().size(), 1);
}

// Somebody has chosen the next project, and leaves the card out there.
TEST_F(CardListTests, TheEndOfADayNamesACardInItsReaderWhoseCopiesAreGone) {
    const CardRecord record = copied("A001", 3);
    change(record, [](CardRecord& lost) {
        lost.projectID = QUuid::createUuid();
        for (VerifiedCopy& copy : lost.copies) copy.lostAt = currentDate();
    });
    const CardItemPtr item = queue.add({.name = "A001"});
    item->change([&](CardState& card) {
        // Makes the item in the reader the card of that record: same volume UUID and name, same
        // fingerprint.
        card.volume = VolumeInfo{.name = record.cardName, .uuid = record.cardVolumeUUID};
        card.prepared->plan.fingerprint = record.fingerprint;
    });
    history.seen.settle(*item->state().sight);  // the record knows all that is on it
    queue.controller.cancel(item, false);
    EXPECT_EQ(atEnd(), QStringList("A001"));
}

// The last record of the card is of another project, and says that the first one holds all of it.
TEST_F(CardListTests, AnotherBackupSaysNothingOfWhatWasSeenSince) {
    copied("CARD", 3);
    // The later record has a single copy and comes from another project. The light is safe
    // nevertheless, since the first record has the same clip on two drives.
    CardRecord half = copied("CARD", 1, 1);
    change(half, [](CardRecord& card) { card.projectID = QUuid::createUuid(); });
    copied("TODAY", 0);
    EXPECT_EQ(light(), TrafficLight::safe);
    // Pulled without being read: something may have been added since, so neither record can vouch
    // for the card.
    pulled("CARD", 0, {});
    EXPECT_EQ(today(), QStringList({"CARD", "TODAY"}));
    EXPECT_EQ(light(), TrafficLight::error);
}

// Two cards of one batch have the same volume UUID.
TEST_F(CardListTests, TheTwinOfACardSettlesNothing) {
    // The two share the volume UUID but no clip, so the backup of 9.mov must not settle the card
    // with 1.mov.
    pulled("CARD", 0, {"1.mov"});
    copied("CARD", 0, 2, {"9.mov"});
    EXPECT_EQ(today().size(), 2);
    pulled("CARD", 0, {});  // one of them, and nobody has read it
    EXPECT_EQ(today().size(), 2) << "one row tells of both";
    // The clips decide which sight is meant: 9.mov is the card with the backup, 1.mov with 2.mov
    // is the first one, which has gone on filming. Neither adds a third sight.
    pulled("CARD", 0, {"9.mov"});
    EXPECT_EQ(history.seen.cards().size(), 2);
    EXPECT_EQ(light(), TrafficLight::error);
    pulled("CARD", 0, {"1.mov", "2.mov"});
    EXPECT_EQ(history.seen.cards().size(), 2) << "it is the first one";
}

TEST_F(CardListTests, TheMorningAfterChangesNoSentenceOfTheNight) {
    copied("NIGHT", 1);
    copied("MORNING", 0, 0);
    // The last record is MORNING. It fails today and must not show up in the sentence for
    // yesterday.
    change(history.cards().last(), [](CardRecord& card) { card.status = CardStatus::failed; });
    EXPECT_EQ(atEnd(1), QStringList("NIGHT"));
    // A clock was wrong when this one was seen.
    pulled("AHEAD", -5, {"1.mov"});
    // AHEAD is dated five days from now and is named even for yesterday, so a wrong date does not
    // make an open card vanish.
    EXPECT_EQ(atEnd(1), QStringList({"AHEAD", "NIGHT"}));
}

TEST_F(CardListTests, AHistoryOfAnEarlierReleaseBringsNoOldRows) {
    copied("LONG_AGO", 9, 0);
    copied("HALF", 9, 1);
    copied("RECENT", 3, 0);
    for (const CardRecord& card : history.cards())
        if (card.copies.isEmpty()) change(card, [](CardRecord& card) { card.status = CardStatus::failed; });
    CardSight old = pulled("OLD", 9, {"1.mov"});
    // Somebody's drive with clips.
    history.seen.see({.volumeUUID = "DRIVE",
                      .name = "DRIVE",
                      .day = day(3),
                      .seenAt = currentDate(),
                      .fate = CardFate::removed,
                      .isRead = true});
    // Starting the controller settles what is old: failed cards and sights of nine days ago give
    // no row, the failed card of three days ago does, and HALF stays in the line despite its age.
    // DRIVE gives no row either: it was read and held no files, which pulled() cannot express.
    queue.controller.start(false);
    EXPECT_EQ(today(), QStringList("RECENT"));
    EXPECT_EQ(line(), QStringList("HALF"));
}
