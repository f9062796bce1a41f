/*
 * Checks what a CardRecord says about itself: whether the card may be formatted, why not, and why
 * there is no report. The formatting tests start from safeCard, which meets the conditions, and
 * change little at a time, so that a wrong answer points to one rule. Issues also go through JSON
 * and back, because their codes have to keep their meaning in stored records. The one-line form of
 * a ClipNote comes last.
 */
#include "History/CardRecord.h"

#include <gtest/gtest.h>

#include "Support/IssueCode.h"
#include "Support/JSON.h"

namespace {

// Verified, read a second time, and with two copies on different disks; take one of these away and
// the card is no longer safe.
CardRecord safeCard() {
    CardRecord card;
    card.status = CardStatus::verified;
    card.secondReadDone = true;
    card.copies = {{.volumeName = "A", .physicalIdentity = "disk:1"},
                   {.volumeName = "B", .physicalIdentity = "disk:2"}};
    return card;
}

// Sets only the date, because the date makes an issue acknowledged and a name in acknowledgedBy
// does not.
Issue acknowledged(Issue issue) {
    issue.acknowledgedAt = currentDate();
    return issue;
}

TEST(SafeToFormat, EveryConditionCounts) {
    struct Case {
        const char* what;
        std::function<void(CardRecord&)> change;
        const char* reason;  // in English; empty: safe
    };
    const LText text{"Grund", "reason"};
    // The reasons have an order: a failed card without copies says that the copy failed, not that
    // 0 of 2 are verified. Copies are counted by disk, so a third one on a known disk neither
    // helps nor harms.
    const Case cases[] = {
        {"safe", [](CardRecord&) {}, ""},
        {"a third copy on a known disk", [](CardRecord& c) { c.copies << c.copies[0]; }, ""},
        {"failed", [](CardRecord& c) { c.status = CardStatus::failed, c.copies.clear(); }, "copy failed"},
        {"partial", [](CardRecord& c) { c.status = CardStatus::partial; }, "not finished yet"},
        {"running", [](CardRecord& c) { c.status = CardStatus::copying; }, "not finished yet"},
        {"no copies", [](CardRecord& c) { c.copies.clear(); }, "only 0 of 2 copies verified"},
        {"two copies on one disk", [](CardRecord& c) { c.copies[1].physicalIdentity = "disk:1"; },
         "only 1 of 2 copies verified"},
        {"a copy on a set of drives that has the other one",
         [](CardRecord& c) { c.copies[0].physicalIdentity = "disk:1+disk:2"; },
         "only 1 of 2 copies verified"},
        {"images with a plus in their names",
         [](CardRecord& c) {
             // Split at the plus, both would share image:/a and count as one copy. Only for disks
             // does the plus join the members of a set.
             c.copies[0].physicalIdentity = "image:/a+b";
             c.copies[1].physicalIdentity = "image:/a+c";
         },
         ""},
        {"no second read", [](CardRecord& c) { c.secondReadDone = false; },
         "second read of the card missing"},
        {"an acknowledged block",
         [&](CardRecord& c) { c.issues = {acknowledged(Issue(Severity::info, "verify-failed", text))}; },
         "reason"},
        {"a block before the second read",
         [&](CardRecord& c) {
             // The missing second read would be a reason too, but the unfinished clip goes first,
             // with a text of its own in place of the issue's. The clip-gap ahead of it asks for
             // no answer and is passed over.
             c.secondReadDone = false;
             c.issues = {Issue(Severity::info, "clip-gap", text),
                         Issue(Severity::info, "incomplete-clip", text)};
         },
         "Unfinished clip on the card. Restore it in the camera."},
        {"an open notice",
         [&](CardRecord& c) { c.issues = {Issue(Severity::info, "clip-gap", text, {}, true)}; },
         "notices not yet acknowledged"},
        {"acknowledged by somebody, never",
         [&](CardRecord& c) {
             c.issues = {Issue(Severity::info, "clip-gap", text, {}, true)};
             c.issues[0].acknowledgedBy = "Ann";
         },
         "notices not yet acknowledged"},
        {"an acknowledged notice",
         [&](CardRecord& c) {
             // Severity error does not matter here: clip-gap blocks only as long as its answer is
             // missing, unlike verify-failed above.
             c.issues = {acknowledged(Issue(Severity::error, "clip-gap", text, {}, true))};
         },
         ""},
        {"an error that needs no answer",
         [&](CardRecord& c) { c.issues = {Issue(Severity::error, "clip-gap", text)}; }, ""},
        {"only earlier copies on the second disk",
         [](CardRecord& c) {
             // Moves the second copy from one list to the other, so the disk still stands in the
             // record but no longer counts.
             c.earlierCopies = QList<EarlierCopy>{{c.copies.takeLast(), {}}};
         },
         "only 1 of 2 copies verified"},
    };
    for (const Case& test : cases) {
        CardRecord card = safeCard();
        test.change(card);
        // An empty reason in the table means safe. A safe record gives no reason at all, which
        // value_or turns into an empty text, so both answers are checked against each other.
        EXPECT_EQ(card.safeToFormat(), !*test.reason) << test.what;
        EXPECT_EQ(card.notSafeReason().value_or(LText()).en, test.reason) << test.what;
    }
}

// These names stand in the histories of all users.
TEST(SafeToFormat, HoldsForWhatIsStoredToo) {
    // Severity is error and requiresAck is false unless asked for, so that in the loop below only
    // the code can block the card.
    const auto stored = [](const QString& code, bool requiresAck = false) {
        Issue issue;
        issue.severity = Severity::error;
        issue.code = code;
        issue.requiresAck = requiresAck;
        CardRecord card = safeCard();
        card.issues = {fromJSON<Issue>(toJSON(issue))};
        return card;
    };
    // An unknown code blocks nothing by itself, so a code renamed in the program would let old
    // records with these names pass as safe.
    for (const char* code :
         {"incomplete-clip", "clip-defective", "second-read-mismatch", "source-changed", "verify-failed",
          "dest-write", "source-count", "previous-changed", "zero-byte", "second-read-hung"})
        EXPECT_FALSE(stored(code).safeToFormat()) << code;
    // Another release may have written others.
    EXPECT_TRUE(stored("of another release").safeToFormat());
    EXPECT_FALSE(stored("of another release", true).safeToFormat());
}

TEST(CardRecord, SaysWhyThereIsNoReport) {
    CardRecord card = safeCard();
    EXPECT_TRUE(card.noReportReason()->en.startsWith("The report has not been written yet"));
    // Partial has two texts: with copies the report could not be made, and without any, as below,
    // the copy was merely stopped.
    card.status = CardStatus::partial;
    EXPECT_TRUE(card.noReportReason()->en.startsWith("No report: the copy could not"));
    card.copies.clear();
    EXPECT_TRUE(card.noReportReason()->en.startsWith("No report yet: the copy was stopped"));
    EXPECT_TRUE(card.isUnfinishedCopy());
    // A report file settles the question, although the card is still partial and has no copies.
    card.reportFiles << "/a.pdf";
    EXPECT_FALSE(card.noReportReason());
}

TEST(ClipNote, FitsOnOneLine) {
    EXPECT_EQ((ClipNote{true, "12", "3", "Fokus"}.line(ReportLanguage::de)),
              "★ Gut · Szene 12 · Take 3 · Fokus");
    // Empty parts leave no separator behind, and the mark appears only for a good clip.
    EXPECT_EQ((ClipNote{false, "", "2", ""}.line(ReportLanguage::en)), "Take 2");
    // A single space as comment is enough for the note not to count as empty.
    EXPECT_FALSE((ClipNote{false, "", "", " "}.isEmpty()));
}

}  // namespace
