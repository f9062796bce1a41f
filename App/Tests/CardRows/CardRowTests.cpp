/*
 * Checks which texts, notices and buttons a card's row gets from its state, and what its widgets
 * send back. The first tests change the fixture's state and let cardRow() compute the content
 * anew, without a window. Later ones give that content to a CardRow, press keys and buttons, and
 * collect the signals. Edits arrive as functions, which the tests apply to their own PlanOverrides
 * or PipelineOptions to see the effect. Several tests lead one card through many states, so the
 * order of their lines matters: what was set earlier still holds further down.
 */
#include "CardRows/CardRow.h"

#include <gtest/gtest.h>

#include <QKeyEvent>
#include <QLineEdit>

#include "CardRows/CardHeader.h"
#include "Design/Sheet.h"
#include "Design/Switch.h"
#include "Platform/Preferences.h"
#include "SampleCards.h"
#include "Support/IssueCode.h"

namespace {

using Stage = PipelineStage;

class CardRowTests : public testing::Test {
protected:
    // The tests compare English texts, so the language is fixed for the length of one test and
    // removed again in the destructor.
    CardRowTests() { Preferences::set(u"app.language"_s, u"en"_s); }
    ~CardRowTests() override { Preferences::remove(u"app.language"_s); }

    // Computed from the state at every call, so a test can change the card and ask again at once.
    CardRowContent content() const { return cardRow(state); }
    QStringList notices() const {
        QStringList texts;
        for (const Notice& notice : content().notices) texts << notice.text;
        return texts;
    }
    QStringList buttons() const {
        QStringList texts;
        // A button that is shown but can't be pressed gets a mark, as in “Copy anyway (off)”. One
        // comparison so covers the titles, their order and whether they are enabled.
        for (const CardButton& button : content().buttons)
            texts << button.text + (button.isEnabled ? QString() : u" (off)"_s);
        return texts;
    }

    // Has to stand before the two references, which point into it. plan belongs to what prepared
    // holds at the start; the tests that assign a whole new card don't use it.
    CardRowState state{.card = SampleCards::waiting(), .volumes = SampleCards::drives()};
    CardState& card = state.card;
    CardPlan& plan = card.prepared->plan;
};

// A folder named like its drive, in which the given number of 10 files has the same checksum.
ExistingCopies::Match match(const QString& drive, qint64 matched) {
    return {drive, u"/"_s + drive, matched, 10, drive};
}

// Sends both halves of a key stroke, because Qt's buttons click on Space only when the key is
// released. The event goes straight to the widget, whether or not its window is active.
void press(QWidget* widget, Qt::Key key) {
    for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        QKeyEvent event(type, key, Qt::NoModifier);
        QCoreApplication::sendEvent(widget, &event);
    }
}

// Looks for the exact title, so “Cancel copy” doesn't find “Cancel copy …”. isVisibleTo() asks
// whether the button would be seen with the window open, which leaves out those in hidden parts.
Button* button(const QWidget& window, const QString& text) {
    for (auto* button : window.findChildren<Button*>())
        if (button->text() == text && button->isVisibleTo(&window)) return button;
    ADD_FAILURE() << "no button " << text.toStdString();
    return nullptr;
}

}  // namespace

TEST_F(CardRowTests, ShowsACardThatIsNotReadYet) {
    card = SampleCards::inserted();
    card.volume.reset();
    EXPECT_EQ(content().roll, u"–"_s);
    EXPECT_EQ(content().camera, QString());
    // The name is there although card.volume was emptied above, so it must not depend on it.
    EXPECT_EQ(content().volume, u"FX3_B"_s);
    EXPECT_TRUE(content().facts.isEmpty() && !content().details && !content().progress);
    EXPECT_EQ(notices(), QStringList{u"Reading card …"_s});
    card.stage = Stage::failed;  // it never could be read
    EXPECT_EQ(notices(), QStringList());
}

TEST_F(CardRowTests, ReadsACardAgainThatGoesOn) {
    // Taken while the card is still fully read, to compare with after its files are forgotten.
    const QString roll = content().roll;
    card.stage = Stage::done;
    card.forgetFiles();
    card.stage = Stage::detected;
    EXPECT_EQ(content().roll, roll);
    EXPECT_TRUE(content().facts.isEmpty() && !content().details);  // not: 0 clips
    EXPECT_EQ(notices(), QStringList{u"Reading card …"_s});
}

TEST_F(CardRowTests, SaysWhyAnUnknownCardDoesNotStart) {
    EXPECT_EQ(notices(), QStringList());
    card.prepared->plan.unknownCamera = true;
    const QStringList unknown{u"Unknown card: check camera and roll, then start."_s};
    EXPECT_EQ(notices(), unknown);
    // The warning asks the user to check and start; once that has happened it has to go, although
    // the camera is still unknown.
    card.queued = true;  // the user has started it
    EXPECT_EQ(notices(), QStringList());
}

TEST_F(CardRowTests, SaysThatTheAutomationIsOff) {
    state.isAutomationOn = false;
    EXPECT_EQ(notices(), QStringList{u"Automation is off. The card only starts on click."_s});
    card.foundAtLaunch = true;  // it would not start in any case, and that is said already
    EXPECT_EQ(notices().size(), 1);
    card.foundAtLaunch = false;
    card.queued = true;
    EXPECT_EQ(notices(), QStringList());
}

// With last year's films on it. Nobody who starts in a hurry shall make a card of it.
TEST_F(CardRowTests, SaysHowABackupDriveWithClipsBecomesOne) {
    // The notice names the button to click, so each stage is asked for the title that it offers at
    // that moment.
    const auto hint = [&](const QString& button) {
        return notices().contains(
            u"Is this a drive for your backups? Then click “%1”, and after that “Use as destination” above."_s
                .arg(button));
    };
    plan.card.family = CardFamily::unknown;
    // An unknown family alone is not enough: the hint also needs isDrive, which is set next.
    EXPECT_FALSE(hint(u"Don't copy"_s));
    state.isDrive = true;
    EXPECT_TRUE(hint(u"Don't copy"_s));
    card.stage = Stage::failed;  // no drive is there yet
    EXPECT_TRUE(hint(u"Remove"_s));
    card.stage = Stage::copying;
    EXPECT_FALSE(hint(u"Cancel copy …"_s));
    card.stage = Stage::waiting;
    plan.card.family = CardFamily::braw;
    // isDrive is still true here. A family that is known is enough to take the hint away.
    EXPECT_FALSE(hint(u"Don't copy"_s));
}

// Whoever starts it by a click shall know, as whoever sees it count down.
TEST_F(CardRowTests, SaysThatACardGoesToOneDriveOnly) {
    card.prepared->destinations.resize(1);
    card.prepared->destinations.first().destination.name = u"FILM_A"_s;
    EXPECT_EQ(notices(),
              QStringList{u"Only “FILM_A” is connected as a destination. The card needs two drives."_s});
    card.countdown = 5;
    // The countdown names the single drive itself, so the notice would say the same thing twice.
    EXPECT_EQ(notices(), QStringList());
    EXPECT_EQ(content().countdown, u"Copy starts in 5 s, only to “FILM_A”"_s);
}

// Somebody has chosen three.
TEST_F(CardRowTests, SaysThatAFullDriveGetsNoCopy) {
    const Issue full(Severity::warning, "space", {u"Zu voll: FILM_A"_s, u"Too full: FILM_A"_s});
    card.prepared->preflight.issues << full;
    // The warning has to stay once the copy runs, not only while the card waits.
    for (const Stage stage : {Stage::waiting, Stage::copying}) {
        card.stage = stage;
        EXPECT_EQ(notices(), QStringList{full.message.en});
    }
}

TEST_F(CardRowTests, OffersWhatCanBeDoneNow) {
    EXPECT_EQ(buttons(), QStringList({u"Don't copy"_s, u"Start now"_s}));
    // The share is cut and not rounded: 0.995 has to read 99 %, so that an unfinished check
    // doesn't claim 100 %.
    card.checkingExisting = 0.995;
    EXPECT_EQ(buttons(), QStringList({u"Don't copy"_s, u"Start without check"_s}));
    EXPECT_EQ(notices(),
              QStringList{u"Checking by checksum whether the card is already on the drives … 99 %"_s});
    card.checkingExisting.reset();
    // 4 of 10 files on a single drive are enough to turn “Start now” into “Copy anyway”.
    card.existing = ExistingCopies::Result{{match(u"A"_s, 4)}};
    EXPECT_EQ(buttons(), QStringList({u"Don't copy"_s, u"Copy anyway"_s}));
    // Started already, the card has nothing left to start, and only the way out remains.
    card.queued = true;
    EXPECT_EQ(buttons(), QStringList{u"Don't copy"_s});

    // The card stays queued and keeps its match from above during the whole loop, so neither may
    // add a button in these stages. An empty list means that the stage can be neither stopped nor
    // skipped.
    const std::pair<Stage, QStringList> stages[] = {
        {Stage::detected, {u"Don't copy"_s}},
        {Stage::preflight, {u"Cancel copy …"_s}},
        {Stage::copying, {u"Cancel copy …"_s}},
        {Stage::secondRead, {u"Cancel copy …"_s}},
        {Stage::mhl, {}},
        {Stage::analysing, {u"Skip analysis"_s}},
        {Stage::reports, {}},
        {Stage::done, {u"Remove"_s}},
        {Stage::cancelled, {u"Remove"_s}},
    };
    for (const auto& [stage, texts] : stages) {
        card.stage = stage;
        EXPECT_EQ(buttons(), texts) << int(stage);
    }
}

TEST_F(CardRowTests, ExplainsACardThatWasCopiedBefore) {
    plan.previous = SampleCards::done();
    EXPECT_TRUE(notices().first().startsWith(u"Known card (A004): no new file names."_s));
    // The number of new files decides between the two wordings; the card is known in both cases.
    card.prepared->newFiles = 12;
    EXPECT_TRUE(notices().first().startsWith(u"Known card (A004): 12 new files"_s));
    card.foundAtLaunch = true;
    // The second notice is about the card being there at launch. Allowing the duplicate takes one
    // of the two away again.
    EXPECT_EQ(notices().size(), 2);
    card.allowDuplicate = true;
    EXPECT_EQ(notices().size(), 1);
    card.allowDuplicate = false;

    // Nothing has changed since: the copies count, and only once they were looked for.
    plan.fingerprint = plan.previous->fingerprint = u"same"_s;
    EXPECT_EQ(buttons(), QStringList({u"Hide"_s, u"Copy anyway (off)"_s}));
    card.backup = BackupCheck();
    // A check that has run is enough to enable the button, even one without any result in it.
    EXPECT_EQ(buttons(), QStringList({u"Hide"_s, u"Copy anyway"_s}));
    EXPECT_EQ(notices().size(), 1);  // not also that it was there at the start
    // An empty check has found no copy, so the notice must not appear in the colour for safe.
    EXPECT_NE(content().notices.first().color, DS::safe);
}

// A single drive is no backup, even when it holds the whole card.
TEST_F(CardRowTests, SaysOnlyOfTwoDrivesThatTheyHoldTheCard) {
    const auto headline = [&] { return content().existingCopies->headline.text; };
    card.existing = ExistingCopies::Result{{match(u"A"_s, 10)}};
    EXPECT_EQ(headline(), u"Parts of this card are already on “A”: 10 of 10 files with the same checksum."_s);
    // Now there are two complete matches, but both on A, and B lacks one file. Drives count here,
    // not matches, so it is still only parts.
    card.existing->matches << match(u"A"_s, 10) << match(u"B"_s, 9);
    EXPECT_TRUE(headline().startsWith(u"Parts"_s));
    // C is the second drive with 10 of 10, and together with A that makes the card fully copied.
    card.existing->matches << match(u"C"_s, 10) << match(u"D"_s, 9);
    EXPECT_TRUE(headline().startsWith(u"This card is already fully on the drives"_s));
    // Complete folders come first, and otherwise the order stays as found: C moves ahead of B. The
    // list ends after four of the five matches, so D is missing.
    EXPECT_EQ(content().existingCopies->folders,
              QStringList({u"A: /A · 10/10"_s, u"A: /A · 10/10"_s, u"C: /C · 10/10"_s, u"B: /B · 9/10"_s}));
}

TEST_F(CardRowTests, FollowsTheCopyOnEachDrive) {
    card = SampleCards::copying(0.5);
    // Bytes per second, shown in decimal megabytes: 50e6 becomes 50 MB/s. Both drives have to
    // appear in one sentence.
    card.progress->slowDrives = {{u"uuid of SHOOT_A"_s, 50e6}, {u"uuid of SHOOT_B"_s, 60e6}};
    EXPECT_TRUE(content().progress->slowDrives.text.startsWith(
        u"“SHOOT_A” is writing at only 50 MB/s right now, “SHOOT_B” is writing at only 60 MB/s right now and slows"_s));
    // Only the drive that is no longer among the volumes counts as failed; the other goes on.
    state.volumes.removeLast();
    EXPECT_FALSE(content().progress->drives.first().failed);
    EXPECT_TRUE(content().progress->drives.last().failed);

    state.volumes = SampleCards::drives();
    card.stage = Stage::verifying;
    card.progress->perDestination = {0.25};  // the second drive has not answered yet
    // slowDrives is still filled, but it speaks of writing, and the drives are only being read
    // now.
    EXPECT_TRUE(content().progress->slowDrives.text.isEmpty());
    EXPECT_EQ(content().progress->drives.first().status, u"153 MB/s  25 %"_s);
    // There is one value for two drives. The first shows its own 25 %, and the second falls back
    // to 0.5, the share that the sample was made with.
    EXPECT_EQ(content().progress->drives.last().verify, 0.5);
    EXPECT_FALSE(content().progress->secondRead);
    card.stage = Stage::reports;
    card.progress->phase = JobPhase::verifying;
    card.progress->bytesDone = card.progress->bytesTotal;
    // The second drive still has no value of its own. With all bytes done, it has to read 100 %
    // too.
    EXPECT_EQ(content().progress->drives.last().status, u"100 %"_s);
    card.progress = CopyProgress{.phase = JobPhase::verifying, .perDestination = {1, 1}};  // it was pulled
    EXPECT_EQ(content().progress->drives.last().copy, 0);
    // The new progress names only the phase and the shares. Both bars have to stay at 0, although
    // perDestination says 1 for this drive.
    EXPECT_EQ(content().progress->drives.last().verify, 0);
    card.stage = Stage::done;
    EXPECT_FALSE(content().progress);
}

TEST_F(CardRowTests, SaysWhenACopyHangs) {
    card = SampleCards::copying();
    card.progressAt = dateFromSeconds(1000);
    state.now = dateFromSeconds(1060);
    // Exactly 60 seconds without progress are still fine; the notice comes with the 61st.
    EXPECT_EQ(notices().size(), 0);
    state.now = dateFromSeconds(1061);
    EXPECT_EQ(notices().size(), 1);
    card.stage = Stage::analysing;
    // The progress is just as old here, but only a copy can hang in this sense.
    EXPECT_EQ(notices().size(), 0);
}

TEST_F(CardRowTests, AsksBeforeItStopsACopy) {
    QWidget window;
    auto* row = new CardRow;
    (new QVBoxLayout(&window))->addWidget(row);
    QList<CardCommand> commands;
    QObject::connect(row, &CardRow::commanded, [&](CardCommand command) { commands << command; });
    card = SampleCards::copying();
    row->display(content());
    window.show();

    // Both answers in one go. The row has to ask again after the first, so it must not remember
    // that it was refused.
    for (const QString& answer : {u"Keep copying"_s, u"Cancel copy"_s}) {
        button(window, u"Cancel copy …"_s)->click();
        // The click alone sends nothing. In the second round this also proves that “Keep copying”
        // sent nothing.
        EXPECT_TRUE(commands.isEmpty());
        button(*window.findChild<Sheet*>(), answer)->click();
        // A sheet that deletes itself later would still be a child of the window, and findChild()
        // could return the old one in the next round.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    EXPECT_EQ(commands, QList{CardCommand::stop});
}

TEST_F(CardRowTests, KeepsWhatIsTypedUntilItIsPlanned) {
    QWidget window;
    auto* row = new CardRow;
    (new QVBoxLayout(&window))->addWidget(row);
    // Counts only the hold commands; other commands add 0.
    int holds = 0;
    PlanOverrides overrides;
    QString named;
    QObject::connect(row, &CardRow::commanded,
                     [&](CardCommand command) { holds += command == CardCommand::hold; });
    QObject::connect(row, &CardRow::planEdited, [&](const PlanEdit& edit) { edit(overrides); });
    QObject::connect(row, &CardRow::cameraNamed, [&](const QString& name) { named = name; });
    row->display(content());
    window.show();
    // Lets the window really open, so that fields can take the focus below.
    QApplication::processEvents();

    auto* header = row->findChild<CardHeader*>();
    EXPECT_EQ(header->accessibleName(), u"A005, A-Cam, Waiting"_s);
    header->setFocus();
    press(header, Qt::Key_Space);  // opens the details
    QLineEdit* camera = nullptr;
    for (auto* field : row->findChildren<QLineEdit*>())
        if (field->accessibleName() == u"Camera"_s) camera = field;
    // ASSERT and not EXPECT: the lines below use the pointer, so the test has to end here when the
    // field is missing.
    ASSERT_TRUE(camera && camera->isVisible());
    EXPECT_EQ(camera->text(), u"A-Cam"_s);
    // Looking at the details holds nothing; only the focus in a field does.
    EXPECT_EQ(holds, 0);
    camera->setFocus();
    EXPECT_EQ(holds, 1);  // nothing starts while somebody types

    camera->setText(u"Drone"_s);
    row->display(content());
    // The content still says A-Cam. Displaying it again must not overwrite what is being typed.
    EXPECT_EQ(camera->text(), u"Drone"_s);
    press(camera, Qt::Key_Return);
    // Compares the whole struct, so Return in this field must not put a roll or a day into the
    // overrides as well.
    EXPECT_EQ(overrides, (PlanOverrides{.cameraName = u"Drone"_s}));
    EXPECT_EQ(named, u"Drone"_s);
    card.stage = Stage::detected;  // it is planned again
    row->display(content());
    EXPECT_EQ(camera->text(), u"Drone"_s);
    // The fields have to outlast the planning. If the row built them anew, the focus would be lost
    // in the middle of typing.
    EXPECT_TRUE(camera->hasFocus());
    card.stage = Stage::waiting;
    plan.cameraName = u"Drone 2"_s;  // what the planner made of it
    row->display(content());
    // With a new plan the typed text has done its work, and the field takes over the name from
    // there.
    EXPECT_EQ(camera->text(), u"Drone 2"_s);

    // What was typed counts, also for somebody who forgets the Return key.
    camera->end(false);
    camera->insert(u"5"_s);
    QApplication::processEvents();
    // Typing alone edits nothing yet: the field reads “Drone 25”, the overrides still have the
    // name from the last Return.
    EXPECT_EQ(overrides.cameraName, u"Drone"_s);
    // click() doesn't move the focus, so no loss of focus can hand in the text. The row has to do
    // that itself when the card is started.
    button(*row, u"Start now"_s)->click();
    EXPECT_EQ(overrides.cameraName, u"Drone 25"_s);
}

TEST_F(CardRowTests, OnlyAClickChangesTheCardsOptions) {
    CardRow row;
    PipelineOptions options;
    QObject::connect(&row, &CardRow::optionsEdited, [&](const OptionsEdit& edit) { edit(options); });
    state.global.lockCards = true;
    row.display(content());
    row.setExpanded(true);
    // Displaying the content and opening the details set the switches too. That must not count as
    // an edit, or the global settings would be written into the card.
    EXPECT_EQ(options, PipelineOptions());
    for (auto* choice : row.findChildren<Switch*>()) {
        EXPECT_TRUE(choice->isChecked());
        choice->click();
    }
    // Each click turns off one option that was on. The inner parentheses keep the macro from
    // splitting the initializer at its comma.
    EXPECT_EQ(options, (PipelineOptions{.lockCard = false, .ejectCard = false}));
}

// What is said before the copy can only be acknowledged when there is a record to keep that.
TEST_F(CardRowTests, TheDetailsHaveNoButtonThatDoesNothing) {
    plan.issues << Issue(Severity::warning, "clip-gap", {u"Lücke"_s, u"Gap"_s}, std::nullopt, true);
    CardRow row;
    row.display(content());
    row.setExpanded(true);
    QStringList texts, titles;
    // The row is never opened as a window, so isVisible() would be false for all its parts;
    // isVisibleTo() asks only about the parts themselves.
    for (const auto* label : row.findChildren<QLabel*>())
        if (label->isVisibleTo(&row)) texts << label->text();
    for (const auto* one : row.findChildren<Button*>())
        if (one->isVisibleTo(&row)) titles << one->text();
    EXPECT_TRUE(texts.contains(u"Gap"_s));
    EXPECT_FALSE(titles.contains(u"Acknowledge"_s)) << titles.join(u", "_s).toStdString();
}

TEST_F(CardRowTests, TheKeyboardWalksDownTheRow) {
    Sheet window(u"Today"_s, nullptr);
    auto* row = new CardRow;
    window.content()->addWidget(row);
    // Brings the “Hold” button into the row and the seconds into the header's name, which the list
    // below expects.
    card.countdown = 7;
    row->display(content());
    row->setExpanded(true);
    window.show();
    QApplication::processEvents();
    // The first name stands at the end again: Tab has to return to the header after the last
    // button.
    const char* const way[] = {"A005, A-Cam, Starts in 7 s",
                               "Hold",
                               "Camera",
                               "Roll",
                               "Shoot day",
                               "Lock card",
                               "Eject when safe",
                               "Don't copy",
                               "Start now",
                               "A005, A-Cam, Starts in 7 s"};
    row->findChild<CardHeader*>()->setFocus();
    for (const char* name : way) {
        const QWidget* widget = window.focusWidget();
        // A switch is compared by its text, the other widgets by their accessible names.
        const auto* choice = qobject_cast<const Switch*>(widget);
        EXPECT_EQ((choice ? choice->text() : widget->accessibleName()).toStdString(), name);
        press(window.focusWidget(), Qt::Key_Tab);
    }
}

TEST(CardDetails, PutsEditsIntoThePlan) {
    using Fact = CardDetails::Fact;
    // A sign is allowed, but no letter and no space. An empty text and a number too large for
    // qint64 give no day either.
    const std::pair<QString, std::optional<qint64>> days[] = {{u"+7"_s, 7},  {u"12"_s, 12},
                                                              {u"7a"_s, {}}, {u" 7"_s, {}},
                                                              {u""_s, {}},   {u"99999999999999999999"_s, {}}};
    for (const auto& [text, day] : days) {
        // Starts with a day that is set, so a text that is no number has to clear it and not leave
        // the 3 in place.
        PlanOverrides overrides{.dayNumber = 3};
        applyEdit(overrides, Fact::day, text);
        EXPECT_EQ(overrides.dayNumber, day) << text.toStdString();
    }
}

TEST(ExistingFolderChoiceView, TakesAnOwnName) {
    ExistingFolderChoiceView view;
    PlanOverrides overrides;
    int edits = 0;
    QObject::connect(&view, &ExistingFolderChoiceView::chosen, [&](const PlanEdit& edit) {
        edit(overrides);
        ++edits;
    });
    auto* name = view.findChild<QLineEdit*>();
    // Only spaces: no name is left after trimming, so Return must not choose anything.
    name->setText(u"  "_s);
    press(name, Qt::Key_Return);
    EXPECT_EQ(edits, 0);
    // The spaces around the name go, those inside it stay.
    name->setText(u" A005 second half "_s);
    press(name, Qt::Key_Return);
    EXPECT_EQ(overrides, (PlanOverrides{.existingFolder = ExistingFolderChoice::newFolder,
                                        .folderName = u"A005 second half"_s}));
    view.findChildren<Button*>().first()->click();
    // The click also has to clear the folder name from before, as the comparison allows nothing
    // but the choice.
    EXPECT_EQ(overrides, PlanOverrides{.existingFolder = ExistingFolderChoice::addMissing});
}
