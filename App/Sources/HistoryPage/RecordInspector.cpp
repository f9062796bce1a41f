/*
 * Shows a RecordInspectorContent as one scrolling column, with a bar for unsaved notes fixed below
 * it. The constructor builds the fixed parts, and display refills them and keeps the content in
 * shown, whose id tells the next call whether the card has changed. Notes come in separately
 * through displayNotes. Unlocking leads from the button through a question to a signal, and its
 * result returns through noteUnlock; until then the card is kept in unlocking.
 */
#include "HistoryPage/RecordInspector.h"

#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>

#include "ClipNotes/ClipNotesEditor.h"
#include "Components/SectionLabel.h"
#include "Components/StatusBadge.h"
#include "Components/StillThumb.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Card.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/Sheet.h"
#include "Design/SymbolView.h"

// One copy of the card, with its drive.
class CopyEntry : public QWidget {
public:
    CopyEntry()
        : symbol(new SymbolView(14)),
          drive(new Label(DS::body, DS::textPrimary, Label::Fit::shortened)),
          folder(new Label(DS::dataSmall, DS::textTertiary, Label::Fit::wrapped)),
          problem(new Label(DS::caption, DS::error, Label::Fit::wrapped)) {
        auto* column = columnIn(this, 2);
        auto* title = new QHBoxLayout;
        title->setSpacing(6);
        title->addWidget(symbol);
        title->addWidget(drive, 1);
        column->addLayout(title);
        column->addWidget(problem);
        column->addWidget(folder);
    }
    void display(const RecordInspectorContent::Copy& copy) {
        // An empty problem means that the copy counts. Otherwise symbol and drive turn to the
        // error color and the problem gets a line of its own.
        const bool counts = copy.problem.isEmpty();
        symbol->display({Symbol::drive, counts ? Symbol::Badge::none : Symbol::Badge::cross},
                        counts ? DS::textSecondary : DS::error);
        drive->display(copy.drive, counts ? DS::textPrimary : DS::error);
        folder->display(copy.folder);
        problem->display(copy.problem);
        // A hidden label takes neither height nor spacing in the column, so entries without a
        // problem stay compact.
        problem->setVisible(!counts);
    }

private:
    SymbolView* symbol;
    Label* drive;
    Label* folder;
    Label* problem;
};

// One clip with its still, and whether it can be played.
class ClipCell : public QWidget {
public:
    ClipCell()
        : still(new StillThumb),
          name(new Label(DS::dataSmall, DS::textPrimary, Label::Fit::shortened)),
          result(new Label(DS::caption)) {
        auto* column = columnIn(this, 2);
        column->addWidget(still);
        column->addWidget(name);
        column->addWidget(result);
    }
    void display(const RecordInspectorContent::Clip& clip) {
        still->display(clip.still, clip.isDefective);
        name->display(clip.name);
        result->display(clip.result, clip.color);
    }

private:
    StillThumb* still;
    Label* name;
    Label* result;
};

// The lists are handed the layouts copies, issues and clips while the members are being
// initialized. That follows the order of declaration in the class, so each layout must stay
// declared before its list, or the list gets an unset pointer.
RecordInspector::RecordInspector()
    : page(new QScrollArea),
      roll(new Label(DS::Font{22, QFont::DemiBold, true}, DS::textPrimary, Label::Fit::shortened)),
      badge(new StatusBadge),
      camera(new Label(DS::body, DS::textSecondary, Label::Fit::wrapped)),
      reason(new Label(DS::body, DS::textPrimary, Label::Fit::wrapped)),
      report(new Button),
      copiesFolder(new Button),
      check(new Button),
      unlock(new Button(ui(u"Entsperren …"_s, u"Unlock …"_s))),
      missing(new NoticeLine),
      checkResult(new NoticeLine),
      unlockResult(new NoticeLine),
      notes(new ClipNotesEditor(false, Button::Kind::prominent)),
      copies(new QVBoxLayout),
      copyList(copies),
      issuesTitle(new SectionLabel(ui(u"Hinweise und Fehler"_s, u"Notices and errors"_s))),
      issues(new QVBoxLayout),
      issueList(issues,
                [this] {
                    auto* row = new WarningRow;
                    // Connected where the row is made, so a row that the list adds later passes on
                    // its signal as well.
                    connect(row, &WarningRow::acknowledged, this, &RecordInspector::acknowledged);
                    return row;
                }),
      moreIssues(new Label(DS::caption, DS::textSecondary)),
      clips(new ColumnLayout(128, 8, 8)),
      clipList(clips, [] { return new ClipCell; }) {
    page->setFrameShape(QFrame::NoFrame);
    page->setWidgetResizable(true);
    page->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setMinimumWidth(leastWidth);
    setMaximumWidth(mostWidth);

    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(16, 16, 16, 16);
    column->setSpacing(16);
    column->addLayout(makeHeader());
    column->addLayout(makeButtons());
    column->addWidget(notes);
    // Title, entries and an optional last line stand 8 apart in a layout of their own, while the
    // sections keep the 16 of the column between them.
    const auto addSection = [column](QWidget* title, QLayout* section, QWidget* end = nullptr) {
        auto* inSection = new QVBoxLayout;
        inSection->setSpacing(8);
        inSection->addWidget(title);
        inSection->addLayout(section);
        if (end) inSection->addWidget(end);
        column->addLayout(inSection);
    };
    copies->setSpacing(10);
    issues->setSpacing(12);
    addSection(new SectionLabel(ui(u"Kopien"_s, u"Copies"_s)), copies);
    addSection(issuesTitle, issues, moreIssues);
    addSection(new SectionLabel(u"Clips"_s), clips);
    // Takes the height that is left over, so a short record stays at the top instead of being
    // spread out.
    column->addStretch();
    page->setWidget(content);
    // Must come after setWidget, which turns the filling of the background on. With both fills
    // off, the color from paintEvent shows through.
    content->setAutoFillBackground(false);
    page->viewport()->setAutoFillBackground(false);
    auto* whole = columnIn(this, 0);
    // The reminder lies outside the scroll area, so it keeps its place while the content scrolls.
    whole->addWidget(page, 1);
    whole->addWidget(makeReminder());
    connect(notes, &ClipNotesEditor::saved, this, &RecordInspector::notesSaved);
}

QLayout* RecordInspector::makeHeader() {
    auto* column = new QVBoxLayout;
    column->setSpacing(6);
    auto* title = new FlowLayout(12, 6);  // the badge goes below a long roll
    title->addWidget(roll);
    title->addWidget(badge);
    column->addLayout(title);
    column->addWidget(camera);
    column->addWidget(reason);
    return column;
}

QLayout* RecordInspector::makeButtons() {
    auto* column = new QVBoxLayout;
    column->setSpacing(8);
    auto* buttons = new FlowLayout(8, 8);
    for (Button* button : {report, copiesFolder, check, unlock}) buttons->addWidget(button);
    column->addLayout(buttons);
    for (NoticeLine* line : {missing, checkResult, unlockResult}) column->addWidget(line);
    connect(report, &QPushButton::clicked, this, &RecordInspector::reportRequested);
    connect(copiesFolder, &QPushButton::clicked, this, &RecordInspector::copiesRequested);
    connect(check, &QPushButton::clicked, this, &RecordInspector::checkRequested);
    connect(unlock, &QPushButton::clicked, this, &RecordInspector::askToUnlock);
    unlockResult->display({});
    return column;
}

// Notes are in no report before they are saved. So that is said where one sees it, however long the list of
// clips is.
Card* RecordInspector::makeReminder() {
    auto* bar = new Card({.fill = DS::accentSoft, .line = DS::accentSoft.faded(0), .radius = 0});
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins(16, 8, 16, 8);
    row->setSpacing(8);
    row->addWidget(new Label(ui(u"Nicht gespeichert"_s, u"Not saved"_s), DS::bodyStrong, DS::textPrimary,
                             Label::Fit::wrapped),
                   1);
    // The editor makes this button, but the layout moves it into the bar, so it is shown and
    // hidden together with the bar.
    row->addWidget(notes->saveButton);
    bar->hide();
    connect(notes, &ClipNotesEditor::changed, bar, [this, bar] {
        // Nothing to do if the bar is right already: hidden without edits (true == true) or shown
        // with edits (false == false). Otherwise each key typed would lay out and scroll again.
        if (bar->isHidden() == !notes->isEdited()) return;
        bar->setVisible(notes->isEdited());
        if (bar->isHidden()) return;
        // The bar has just taken height from the page. Without this the new height would come
        // later, and the next line would scroll by the old one.
        layout()->activate();
        if (auto* field = page->focusWidget()) page->ensureWidgetVisible(field);  // the bar may lie over it
    });
    return bar;
}

void RecordInspector::display(const RecordInspectorContent& content) {
    // Must be compared before shown is replaced. A redraw of the same card skips this, so it keeps
    // the scroll position and the message about unlocking.
    if (content.id != shown.id) {  // what was said about another card
        unlockResult->display({});
        // If A is still being unlocked, its button is disabled. Choosing B enables it, and going
        // back to A disables it again.
        unlock->setEnabled(!unlocking.contains(content.id));
        page->verticalScrollBar()->setValue(0);
    }
    shown = content;
    roll->display(content.roll);
    badge->display(content.state);
    camera->display(content.camera);
    reason->display(content.reason, content.state.color());
    QStringList reasons;
    for (const auto& [button, action] : {std::pair(report, &content.report),
                                         {copiesFolder, &content.copiesFolder},
                                         {check, &content.check}}) {
        button->display(action->text, Symbol::none, action->help);
        button->setEnabled(action->isEnabled);
        // Two buttons can have the same reason. Without any copy, showing the folder and checking
        // both say "No verified copy yet.", and the notice lists it once.
        if (!action->help.isEmpty() && !reasons.contains(action->help)) reasons << action->help;
    }
    // Has to follow the loop, which sets the empty help of an enabled button. The shortcut is no
    // obstacle, so it stays out of the reasons.
    if (content.report.isEnabled) setHelp(report, ui(u"Strg+R"_s, u"Ctrl+R"_s));  // from the menu
    missing->display({.text = reasons.join(u'\n')});
    unlock->setVisible(content.canUnlock);
    checkResult->display(content.checkResult);
    copyList.display(content.copies);
    issuesTitle->setVisible(!content.issues.isEmpty());
    issueList.display(content.issues);
    moreIssues->display(content.moreIssues);
    clipList.display(content.clips);
}

void RecordInspector::displayNotes(const CardRecord& record) {
    notes->display(record);
}

void RecordInspector::askToUnlock() {
    Sheet* question = Sheet::alert(
        ui(u"Karte %1 entsperren?"_s, u"Unlock card %1?"_s, shown.roll),
        ui(u"Die Karte muss eingesteckt sein. Danach kann sie in der Kamera formatiert werden."_s,
           u"The card must be inserted. Afterwards it can be formatted in the camera."_s),
        window());
    question->addButton(ui(u"Entsperren"_s, u"Unlock"_s), Button::Kind::prominent, [this, question] {
        question->accept();
        // Both are set before the signal. If the result came while the signal is still being
        // delivered, noteUnlock could then undo them; the other way round the button would stay
        // disabled.
        unlock->setEnabled(false);
        unlocking << shown.id;
        emit unlockConfirmed();
    });
    question->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::plain,
                        [question] { question->reject(); });
    // The buttons of the question use this inspector, so the question must not stay open after it
    // is gone.
    connect(this, &QObject::destroyed, question, &QDialog::reject);
    question->open();
}

void RecordInspector::noteUnlock(const QUuid& card, const QString& result) {
    // Done for a card that is not shown as well, or its button would be disabled the next time it
    // is displayed. The result text is shown for the current card alone.
    unlocking.remove(card);
    if (card != shown.id) return;
    unlock->setEnabled(true);
    unlockResult->display({.text = result});
}

void RecordInspector::startOver() {
    // With the empty id, the next display counts as another card even if it is the same one: the
    // message goes and the page scrolls to the top. unlocking is kept, since an unlock may still
    // be running.
    shown = {};
    notes->save();
}

void RecordInspector::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(rect(), DS::bgRaised);
}
