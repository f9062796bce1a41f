/*
 * Checks a finished card's row at two levels: the content computed from a DoneRowState, and the
 * DoneRow widget that displays it. The content tests edit one shared state step by step and ask
 * for fresh content after an edit, so expectations depend on the edits before them. The widget
 * tests put a row into a window, feed it through display, and then act as its owner by answering
 * its signals and reporting results back. Expected texts are English because the fixture sets the
 * language preference for the duration of a test.
 */
#include "CardRows/DoneRow.h"

#include <gtest/gtest.h>

#include "CardRows/CopyLine.h"
#include "Design/Button.h"
#include "Design/Label.h"
#include "Design/Sheet.h"
#include "Platform/Preferences.h"
#include "SampleCards.h"
#include "Support/IssueCode.h"

namespace {

class DoneRowTests : public testing::Test {
protected:
    DoneRowTests() { Preferences::set(u"app.language"_s, u"en"_s); }
    ~DoneRowTests() override { Preferences::remove(u"app.language"_s); }

    // Derives the standing anew on each call, because the record may have been edited since the
    // last one and the standing has to match it.
    DoneRowContent content() {
        state.standing = standingOf(state.record);
        return doneRow(state);
    }
    void stopCopy() {
        record.status = CardStatus::partial;
        record.copies.clear();
        record.files.clear();
        record.reportFiles.clear();
    }

    DoneRowState state{.record = SampleCards::done(), .volumes = SampleCards::drives()};
    // An alias into state, so it must be declared after it. Edits made through record reach
    // doneRow without being copied back.
    CardRecord& record = state.record;
};

// Takes the first match by accessible name. Without a match it records a failure and returns null,
// so the result may be dereferenced only where the button must exist.
Button* button(const QWidget& window, const QString& text) {
    for (auto* button : window.findChildren<Button*>())
        if (button->accessibleName() == text) return button;
    ADD_FAILURE() << "no button " << text.toStdString();
    return nullptr;
}

bool says(const QWidget& window, const QString& beginning) {
    const auto labels = window.findChildren<Label*>();
    return std::any_of(labels.begin(), labels.end(), [&](const Label* label) {
        // isVisibleTo does not require the window itself to be shown, but a label inside a hidden
        // part of the row does not count.
        return label->isVisibleTo(&window) && label->text().startsWith(beginning);
    });
}

}  // namespace

TEST_F(DoneRowTests, ListsAFewOfManyIssuesAndAllThatWaitForAnAnswer) {
    for (int file = 0; file < 600; ++file) record.issues << Issue(Severity::error, "source-read", {});
    for (int clip = 0; clip < 9; ++clip) record.issues << Issue(Severity::warning, "clip-gap", {}, {}, true);
    // All 9 warnings that wait for an answer are listed, plus 3 of the 600 errors. That makes 12
    // of 609 and leaves 597.
    EXPECT_EQ(content().issues.size(), 12);
    EXPECT_EQ(content().moreIssues, u"and 597 more"_s);
}

TEST_F(DoneRowTests, SaysWhyACardIsNotSafe) {
    EXPECT_TRUE(content().reason.isEmpty() && !content().needsAttention);
    EXPECT_EQ(content().size, u"38 Clips · 187.3 GB"_s);

    record.issues = {Issue(Severity::info, "copy-resumed", {}),
                     Issue(Severity::warning, "clip-gap", {}, {}, true)};
    EXPECT_EQ(content().reason, u"notices not yet acknowledged"_s);
    // The info issue needs no answer and is left out, so the list holds just the warning.
    EXPECT_EQ(content().issues, QList{record.issues.last()});
    EXPECT_TRUE(content().needsAttention);
    record.issues.last().acknowledgedAt = currentDate();
    EXPECT_FALSE(content().needsAttention);
    record.status = CardStatus::partial;  // a drive dropped out, and a further copy was made since
    EXPECT_TRUE(content().reason.endsWith(u"Please insert the card and resume the copy."_s));
    record.status = CardStatus::verified;

    record.issues << Issue(Severity::warning, "zero-byte", {u"leer"_s, u"empty: A.MP4"_s}, u"A.MP4"_s, true);
    // The advice depends on the kind of issue: an empty clip has to be dealt with in the camera,
    // so acknowledging is not what the text asks for.
    EXPECT_EQ(content().reason,
              u"empty: A.MP4. Restore or delete it in the camera, then insert the card again."_s);

    record.copies.removeLast();  // “backed up”, but only once
    // The zero-byte warning is still unanswered here, so this also shows that a missing copy takes
    // precedence as the reason.
    EXPECT_EQ(content().reason, u"only 1 of 2 copies verified"_s);
    EXPECT_TRUE(content().needsAttention);

    stopCopy();
    EXPECT_TRUE(content().needsAttention && content().size.isEmpty() && !content().noReport.isEmpty());
    // An interrupted copy can be removed only while its card is inserted, as the next two lines
    // show.
    EXPECT_FALSE(content().canRemove);
    state.isCardInserted = true;
    EXPECT_TRUE(content().canRemove);
    state.backedUpAs = u"A007"_s;
    EXPECT_EQ(content().reportNote.text,
              u"This copy was stopped. The same card is fully backed up as A007."_s);
}

TEST_F(DoneRowTests, NamesTheCopiesThatAreGone) {
    using Kind = BackupCheck::State::Kind;
    state.check = BackupCheck{.copies = {{.driveName = u"A"_s, .state = {Kind::present}},
                                         {.driveName = u"B"_s, .state = {Kind::missing, 3, 9}}},
                              .recordSafe = true};
    // The loss is entered in the record as well as in the check: lostAt makes the copy count as
    // gone, while the check supplies the numbers 3 of 9.
    record.copies.last().lostAt = currentDate();
    ASSERT_EQ(content().missingCopies.size(), 1);
    EXPECT_TRUE(content().missingCopies.first().text.endsWith(u"3 of 9 files are missing on the drive"_s));
    EXPECT_EQ(content().copies.last().checked, u"files are missing on the drive"_s);
    EXPECT_NE(content().copies.last().color, DS::safe);
    // The check still says missing at this point, so the empty list proves that lostAt decides.
    record.copies.last().lostAt.reset();  // it is back
    EXPECT_TRUE(content().missingCopies.isEmpty());

    record.copies.first().damagedAt = currentDate();
    // Taking away the last volume disconnects the second copy's drive. The damaged first copy can
    // still be shown, because its drive is there.
    state.volumes.removeLast();
    EXPECT_NE(content().copies.first().color, DS::safe);
    EXPECT_TRUE(content().copies.first().canShow && !content().copies.last().canShow);
}

TEST_F(DoneRowTests, RemovesAnInterruptedCopyOnlyWhenAsked) {
    QWidget window;
    // Adding the row to the window's layout makes the window its parent, which then deletes it.
    auto* row = new DoneRow;
    (new QVBoxLayout(&window))->addWidget(row);
    int plans = 0;
    QList<qsizetype> removals;
    QObject::connect(row, &DoneRow::removalPlanRequested, [&] { ++plans; });
    QObject::connect(row, &DoneRow::removalConfirmed,
                     [&](const PartialCopyCleaner::Plan& plan) { removals << plan.remove.size(); });
    stopCopy();
    state.isCardInserted = true;
    row->display(content());
    window.show();

    Button* remove = button(*row, u"Remove interrupted copy …"_s);
    ASSERT_TRUE(remove->isVisible());
    // Two rounds on the same row: the first answer must leave everything as it was, so that the
    // second can ask again.
    for (const QString& answer : {u"Cancel"_s, u"Move to the drives' Trash"_s}) {
        remove->click();
        // The button stays disabled from the click until askToRemove delivers the plan, so a
        // second request cannot overlap the first.
        EXPECT_FALSE(remove->isEnabled());
        row->askToRemove({.remove = {{u"/a"_s, 5'000'000}, {u"/b"_s, 1'000'000}}});
        EXPECT_TRUE(remove->isEnabled());
        button(*window.findChild<Sheet*>(), answer)->click();
        // No event loop runs here, so deferred deletions have to be carried out by hand. Otherwise
        // findChild could return the first round's sheet in the second round.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(plans, 2);
    // One entry of value 2: a single confirmation, for a plan with two files. Cancel added
    // nothing.
    EXPECT_EQ(removals, QList<qsizetype>{2});
    // After a confirmation the button is disabled again, until noteRemoval reports the outcome.
    EXPECT_FALSE(remove->isEnabled());
    row->noteRemoval(u"2 file(s) moved"_s);
    EXPECT_TRUE(remove->isEnabled());
    EXPECT_TRUE(says(window, u"2 file(s) moved"_s));
}

TEST_F(DoneRowTests, SaysWhatWouldBeRemoved) {
    PartialCopyCleaner::Plan plan{.remove = {{u"/a"_s, 5'000'000}}};
    EXPECT_TRUE(removalMessage(plan).startsWith(u"1 file(s), 5 MB, that Vasterline wrote"_s));
    EXPECT_TRUE(removalMessage(plan).endsWith(u"No other file is touched."_s));
    // Files that are kept change the closing sentence, so the user learns that something stays
    // behind and why.
    plan.kept = {u"/b"_s};
    EXPECT_TRUE(removalMessage(plan).endsWith(
        u"touched (1 file(s) stay because it is not certain they come from Vasterline)."_s));
}

TEST_F(DoneRowTests, RemembersWhatWasNotFound) {
    QWidget window;
    auto* row = new DoneRow;
    (new QVBoxLayout(&window))->addWidget(row);
    row->display(content());
    row->setExpanded(true);
    window.show();
    const QString missing = u"The report was not found."_s;
    row->noteReport(false);
    // Displaying the content again must not wipe out the note, since it is kept by the row and is
    // not part of the content.
    row->display(content());
    EXPECT_TRUE(says(window, missing));
    row->noteReport(true);
    EXPECT_FALSE(says(window, missing));

    // The index refers to the copy: a folder not found for copy 1 disables that line's button and
    // leaves copy 0 alone.
    row->noteFolder(1, false);
    row->display(content());
    const auto lines = row->findChildren<CopyLine*>();
    EXPECT_TRUE(button(*lines[0], u"Show in Finder"_s)->isEnabled());
    EXPECT_FALSE(button(*lines[1], u"Show in Finder"_s)->isEnabled());
}
