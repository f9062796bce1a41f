/*
 * Shows a finished card and offers its report, notes and folders, and the resuming or removal of
 * an interrupted copy. display fills in the texts, while arrange alone decides what is visible,
 * from the content shown last and three flags: expanded, report missing, removing. Whoever changes
 * a flag has to call arrange afterwards. Clicks leave as signals, and the answers return through
 * noteReport, noteFolder, askToRemove and noteRemoval.
 */
#include "CardRows/DoneRow.h"

#include "CardRows/CopyLine.h"
#include "Components/StatusBadge.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Sheet.h"
#include "Design/Spinner.h"
#include "Design/SymbolView.h"

// Each list takes a layout made just before it, so the header has to keep declaring the layout
// first. Copies and issues are made by functions of the row because their signals need connecting;
// the plain notices need none.
DoneRow::DoneRow()
    : kind(new SymbolView(18)),
      roll(new Label(DS::data)),
      camera(new Label(DS::body, DS::textSecondary, Label::Fit::shortened)),
      size(new Label(DS::caption, DS::textTertiary)),
      badge(new StatusBadge),
      report(new Button(Button::Kind::quiet)),
      notes(new Button(Button::Kind::quiet)),
      more(new Button(Button::Kind::quiet)),
      reportNote(new NoticeLine),
      resume(new QWidget),
      resumeMessage(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)),
      removal(new QWidget),
      removalResult(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)),
      removalSpinner(new Spinner),
      remove(new Button(ui(u"Abgebrochene Kopie entfernen …"_s, u"Remove interrupted copy …"_s))),
      missingCopies(new QVBoxLayout),
      missingCopyList(missingCopies),
      details(new QWidget),
      copies(new QVBoxLayout),
      copyList(copies, [this](const DoneRowContent::Copy& copy) { return makeCopy(copy.id); }),
      noCopy(new Label(ui(u"Noch keine geprüfte Kopie."_s, u"No verified copy yet."_s), DS::caption,
                       DS::textSecondary)),
      secondRead(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)),
      attention(new QWidget),
      reason(new Label(DS::body, DS::textPrimary, Label::Fit::wrapped)),
      hideCard(new Button(ui(u"Ausblenden"_s, u"Hide"_s), Button::Kind::link, {},
                          ui(u"Nicht mehr an diese Karte erinnern. Ihre Kopien und ihr Verlauf bleiben."_s,
                             u"No longer remind of this card. Its copies and its history stay."_s))),
      issues(new QVBoxLayout),
      issueList(issues, [this](const Issue&) { return makeIssue(); }),
      moreIssues(new Label(DS::caption, DS::textSecondary)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(16, 12, 16, 12);
    column->setSpacing(8);
    column->addLayout(makeHeader());
    column->addWidget(reportNote);
    column->addWidget(makeResume());
    column->addWidget(makeRemoval());
    missingCopies->setSpacing(4);
    column->addLayout(missingCopies);

    // Details and attention each have a widget of their own, so that arrange can show or hide all
    // of their content at once.
    auto* inDetails = columnIn(details, 8);
    copies->setSpacing(4);
    inDetails->addLayout(copies);
    inDetails->addWidget(noCopy);
    inDetails->addWidget(secondRead);
    column->addWidget(details);

    auto* inAttention = columnIn(attention, 8);
    auto* said = new QHBoxLayout;
    said->setSpacing(12);
    said->addWidget(reason, 1);
    // Keeps the link beside the first line when the reason wraps to several.
    said->addWidget(hideCard, 0, Qt::AlignTop);
    inAttention->addLayout(said);
    connect(hideCard, &QPushButton::clicked, this, &DoneRow::hidden);
    inAttention->addLayout(issues);
    inAttention->addWidget(moreIssues);
    column->addWidget(attention);
}

QLayout* DoneRow::makeHeader() {
    auto* row = new QHBoxLayout;
    row->setSpacing(12);
    row->addWidget(kind);
    row->addWidget(roll);
    row->addWidget(camera);
    row->addWidget(size);
    row->addStretch(1);
    row->addWidget(badge);
    row->addWidget(report);
    row->addWidget(notes);
    row->addWidget(more);
    connect(report, &QPushButton::clicked, this, &DoneRow::reportRequested);
    connect(notes, &QPushButton::clicked, this, &DoneRow::notesRequested);
    connect(more, &QPushButton::clicked, this, [this] { setExpanded(!isExpanded); });
    return row;
}

// Fills the widget made by the constructor and returns it for the column. The button needs no
// member, since it is only ever shown or hidden together with the whole part.
QWidget* DoneRow::makeResume() {
    auto* row = rowIn(resume, 12);
    row->addWidget(resumeMessage, 1);
    row->addStretch();
    auto* button = new Button(
        ui(u"Kopie fortsetzen"_s, u"Resume copy"_s), Button::Kind::prominent, Symbol::resume,
        ui(u"Was schon auf den Platten liegt und stimmt, bleibt. Nur der Rest wird kopiert, nichts wird überschrieben."_s,
           u"Whatever is already on the drives and correct stays. Only the rest is copied, nothing is overwritten."_s));
    row->addWidget(button);
    connect(button, &QPushButton::clicked, this, &DoneRow::resumeRequested);
    return resume;
}

QWidget* DoneRow::makeRemoval() {
    auto* row = rowIn(removal, 12);
    row->addWidget(removalResult, 1);
    row->addStretch();
    row->addWidget(removalSpinner);
    row->addWidget(remove);
    connect(remove, &QPushButton::clicked, this, [this] {
        // The flag is set before the signal goes out. If the answer came back at once through
        // askToRemove and the flag were set only afterwards, the spinner would go on turning.
        isRemoving = true;
        arrange();
        emit removalPlanRequested();
    });
    return removal;
}

CopyLine* DoneRow::makeCopy(int id) {
    auto* line = new CopyLine;
    // The line itself does not say which copy it is, so its id is added here. noteFolder finds the
    // line again by the same id.
    connect(line, &CopyLine::folderRequested, this, [this, id] { emit folderRequested(id); });
    return line;
}

WarningRow* DoneRow::makeIssue() {
    auto* row = new WarningRow;
    // Passed on as it is: the warning sends the id of its issue along.
    connect(row, &WarningRow::acknowledged, this, &DoneRow::acknowledged);
    return row;
}

void DoneRow::display(const DoneRowContent& content) {
    // Kept because arrange also runs between two displays, after clicks and answers, and reads the
    // content from here.
    shown = content;
    setAccessibleName(content.roll);
    kind->display(content.kind, DS::textPrimary);
    roll->display(content.roll);
    camera->display(content.camera);
    size->display(content.size);
    badge->display(content.state);
    const QString openReport = ui(u"Bericht öffnen"_s, u"Open report"_s);
    // An empty noReport means that there is a report to open. Otherwise it says why not, and takes
    // the place of the help text while the button is disabled. The button has no text, so screen
    // readers get a name that stays the same in both cases.
    report->display({}, Symbol::report, content.noReport.isEmpty() ? openReport : content.noReport);
    report->setAccessibleName(openReport);
    report->setEnabled(content.noReport.isEmpty());
    const QString notesHelp = ui(u"Clip-Notizen (gute Takes, Szene, Take, Kommentar)"_s,
                                 u"Clip notes (good takes, scene, take, comment)"_s);
    // noClips works like noReport above. The plus on the symbol tells that the card has notes
    // already.
    notes->display({}, {Symbol::note, content.hasClipNotes ? Symbol::Badge::plus : Symbol::Badge::none},
                   content.noClips.isEmpty() ? notesHelp : content.noClips);
    notes->setAccessibleName(ui(u"Clip-Notizen"_s, u"Clip notes"_s));
    notes->setEnabled(content.noClips.isEmpty());
    resumeMessage->display(content.resumeMessage);
    missingCopyList.display(content.missingCopies);
    copyList.display(content.copies);
    secondRead->display(content.secondRead);
    reason->display(content.reason, content.state.color());
    issueList.display(content.issues);
    moreIssues->display(content.moreIssues);
    arrange();
}

// What is there depends on the user too.
void DoneRow::arrange() {
    const Notice missing{
        .text = ui(
            u"Der Bericht wurde nicht gefunden. Liegt er nur auf den Platten, bitte eine davon anschließen."_s,
            u"The report was not found. If it is only on the drives, please connect one of them."_s),
        .symbol = Symbol::warning,
        .color = DS::warn};
    // A note that comes with the content goes first; the hint about the missing report is used
    // only when there is none.
    const bool saysMissing = isReportMissing && shown.reportNote.text.isEmpty();
    reportNote->display(saysMissing ? missing : shown.reportNote);
    more->display({}, isExpanded ? Symbol::chevronUp : Symbol::chevron,
                  ui(u"Details ein- oder ausblenden"_s, u"Show or hide details"_s));
    resume->setVisible(shown.canResume);
    // An interrupted copy can be removed from the open details. After an error the offer shows in
    // a closed row too.
    removal->setVisible(shown.canRemove && (isExpanded || shown.state.kind == CardVisualState::error));
    // Spinner and button follow the same flag, so a second click cannot ask again while an answer
    // is awaited.
    removalSpinner->setVisible(isRemoving);
    remove->setEnabled(!isRemoving);
    details->setVisible(isExpanded);
    hideCard->setVisible(shown.canHide);
    noCopy->setVisible(shown.copies.isEmpty());
    // Opens with the details, or by itself when the card needs attention. A closed row that needs
    // attention and has one issue shows it; with neither reason nor issues the block stays hidden
    // even in an open row.
    attention->setVisible((isExpanded || shown.needsAttention) &&
                          (!shown.reason.isEmpty() || !shown.issues.isEmpty()));
}

void DoneRow::setExpanded(bool expanded) {
    isExpanded = expanded;
    arrange();
}

// display leaves this flag alone, so the hint stays until a later answer says that the report was
// found.
void DoneRow::noteReport(bool wasFound) {
    isReportMissing = !wasFound;
    arrange();
}

void DoneRow::noteFolder(int copy, bool wasFound) {
    // The copy may have left the list before the answer arrives; then there is nothing to update.
    if (CopyLine* line = copyList.find(copy)) line->noteFolder(wasFound);
}

// The answer to removalPlanRequested. The spinner rests while the question is open and starts
// again only when the user confirms, so canceling needs no cleaning up.
void DoneRow::askToRemove(const PartialCopyCleaner::Plan& plan) {
    isRemoving = false;
    arrange();
    Sheet* question = Sheet::alert(removalTitle(shown.roll), removalMessage(plan), window());
    // open() below returns at once, so the button works on its own copy of the plan; the reference
    // may be gone by the time it is clicked.
    question->addButton(ui(u"In den Papierkorb der Platten"_s, u"Move to the drives' Trash"_s),
                        Button::Kind::plain, [this, question, plan] {
                            question->accept();
                            isRemoving = true;
                            arrange();
                            emit removalConfirmed(plan);
                        });
    question->addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::prominent,
                        [question] { question->reject(); });
    // The button's function uses this row. If the row is destroyed while the question is open, the
    // question closes with it, and no click can reach a row that is gone.
    connect(this, &QObject::destroyed, question, &QDialog::reject);
    question->open();
}

// Ends the wait that confirming began: the spinner goes and the button can be used again. The
// result stays beside it until the next one, since display does not change it.
void DoneRow::noteRemoval(const QString& result) {
    isRemoving = false;
    removalResult->display(result);
    arrange();
}
