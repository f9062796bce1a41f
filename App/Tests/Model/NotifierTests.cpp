/*
 * Checks the title, body, tag and kind of the messages that a Notifier hands to its push callback,
 * and besides that spoken roll names and the bytes of a generated tone. The fixture replaces push
 * with a lambda that keeps the latest message in told. finish() builds a completed card around a
 * record, passes it to notifier.finished and returns what was kept. Expected texts are German and
 * English pairs.
 */
#include "Model/Notifier.h"

#include <gtest/gtest.h>

#include "Design/Fmt.h"
#include "Kit/TestQueue.h"
#include "Model/AppSettings.h"
#include "Model/Tones.h"
#include "Support/IssueCode.h"

namespace {

class NotifierTests : public testing::Test {
protected:
    NotifierTests() {
        notifier.push = [this](Notifier::Push kind, const QString& title, const QString& body,
                               const QString& tag) {
            told = {kind, title, body, tag};
        };
    }

    struct Told {
        Notifier::Push kind = Notifier::Push::cardSafe;
        QString title, body, tag;
    };
    // Puts the same issues into the record and into the result. Without a standing of its own, the
    // card gets the one that standingOf works out, so its result has to be set first. told isn't
    // cleared between calls: if finished pushed nothing, the previous message would come back.
    Told finish(CardRecord record, const QList<Issue>& issues, const JobState& job = {},
                const std::optional<CardStanding>& standing = std::nullopt) {
        record.roll = "A001";
        record.issues = issues;
        CardState card;
        card.stage = PipelineStage::done;
        card.result = PipelineResult{.record = record, .job = job, .issues = issues};
        notifier.finished(*card.result, standing.value_or(standingOf(card)));
        return told;
    }

    // The order of these members matters: settings is built from queue, and notifier from
    // settings.
    TestQueue queue;
    AppSettings settings{queue.settings, queue.controller};
    Notifier notifier{settings};
    Told told;
    // Two verified copies with different physical identities and a second read. Tests add issues,
    // or a standing, to this record to show what changes the verdict.
    const CardRecord safe{.status = CardStatus::verified,
                          .copies = {{.volumeName = "A", .physicalIdentity = "A"},
                                     {.volumeName = "B", .physicalIdentity = "B"}},
                          .files = {{"clip", 1}},
                          .totalBytes = 2'000'000'000,
                          .secondReadDone = true};
};

}  // namespace

TEST_F(NotifierTests, SaysWhetherTheCardMayBeFormatted) {
    JobState job;
    job.copyStarted = dateFromSeconds(0);
    job.copyEnded = dateFromSeconds(100);
    // The time in the message runs from the start of the copy to the end of the check: 187 s is 3
    // min 7 s. Up to copyEnded it would be only 1 min 40 s.
    job.verifyEnded = dateFromSeconds(187);
    const Told good = finish(safe, {}, job);
    EXPECT_EQ(good.title, ui("A001 darf formatiert werden", "A001 is safe to format"));
    EXPECT_EQ(good.body, ui("2 Kopien geprüft · 2 GB · 3 min 7 s", "2 copies verified · 2 GB · 3 min 7 s"));
    EXPECT_EQ(good.tag, "card-A001");

    // The third issue has the code of the second. It is neither counted in the title nor named in
    // the body.
    const Told notices = finish(safe, {Issue(Severity::info, "copy-resumed", {"eins", "one"}),
                                       Issue(Severity::warning, "clip-gap", {"zwei", "two"}, {}, true),
                                       Issue(Severity::warning, "clip-gap", {"drei", "three"})});
    EXPECT_EQ(notices.title, ui("A001 gesichert, 2 Hinweise", "A001 backed up, 2 notices"));
    EXPECT_EQ(notices.body, ui("eins, zwei", "one, two"));

    // A failed card with a destination that went offline as full is told as driveFull. The same
    // record with an empty job gives copyFailed.
    job.destinations = {{.offline = true, .offlineReason = "drive full"}};
    const Told bad = finish({.status = CardStatus::failed}, {}, job);
    EXPECT_EQ(bad.title, ui("A001 nicht formatieren", "Do not format A001"));
    EXPECT_EQ(bad.kind, Notifier::Push::driveFull);
    EXPECT_FALSE(bad.body.isEmpty());
    EXPECT_EQ(finish({.status = CardStatus::failed}, {}).kind, Notifier::Push::copyFailed);

    // Both copies are good, but the rest of a clip may lie on the card alone.
    for (const IssueCode code : {IssueCode("incomplete-clip"), IssueCode("zero-byte")}) {
        const Told clip = finish(safe, {Issue(Severity::warning, code, {"Clip", "clip"}, {}, true)});
        EXPECT_EQ(clip.title, ui("A001 nicht formatieren", "Do not format A001"));
        EXPECT_EQ(clip.kind, Notifier::Push::needsAttention);
    }

    // It was taken out, filled further and plugged in again while its report was written.
    const Told back = finish(
        safe, {}, {}, CardStanding{CardSituation::waiting, text("kann mehr enthalten", "may hold more")});
    EXPECT_EQ(back.title, ui("A001 nicht formatieren", "Do not format A001"));
    EXPECT_EQ(back.kind, Notifier::Push::needsAttention);
    EXPECT_TRUE(back.body.contains(ui("kann mehr enthalten", "may hold more"))) << back.body.toStdString();
}

TEST_F(NotifierTests, SaysWhatABlockedCardNeeds) {
    CardState card;
    card.volume = VolumeInfo{.name = "CARD"};
    card.message = LText{"Karte unlesbar", "unreadable"};
    // Without issues the card's own message becomes the body. Below, the full drive decides both
    // title and body, although another error without a text comes first in the list.
    notifier.blocked(card, {});
    EXPECT_EQ(told.title, ui("CARD braucht dich", "CARD needs you"));
    EXPECT_EQ(told.body, ui("Karte unlesbar", "unreadable"));
    notifier.blocked(card, {Issue(Severity::error, "unreadable", {}),
                            Issue(Severity::error, "fixed-full", {"Platte A voll", "Drive A full"})});
    EXPECT_EQ(told.title, ui("Zu wenig Platz für CARD", "Not enough space for CARD"));
    EXPECT_EQ(told.body, ui("Platte A voll", "Drive A full"));
}

TEST_F(NotifierTests, SpellsRollsOut) {
    // The digits are read as one number without the leading zero. Names that aren't one letter
    // followed by digits only come back unchanged, the empty one included.
    EXPECT_EQ(Notifier::spoken("A012"), ui("A zwölf", "A twelve"));
    for (const QString& name : {u""_s, u"B"_s, u"TON"_s, u"A1b"_s}) EXPECT_EQ(Notifier::spoken(name), name);
}

TEST(Tones, AreWaveFiles) {
    // 0.03 s at 44100 samples per second are 1323 samples of two bytes each, after a header of 44
    // bytes.
    const QByteArray tone = Tones::wav({{2200.0, 0.03}}, 44100, 0.18);
    EXPECT_EQ(tone.size(), 44 + 2 * 1323);
    // The size field counts what follows its own end: 36 + 2646 = 2682 bytes, 0x0A7A, low byte
    // first. The length 16 is passed because the literal contains zero bytes.
    EXPECT_EQ(tone.first(16), QByteArray("RIFF\x7a\x0a\0\0WAVEfmt ", 16));
    EXPECT_EQ(tone.mid(44, 2), QByteArray(2, 0));
}
