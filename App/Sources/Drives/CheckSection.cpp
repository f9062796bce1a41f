/*
 * Works out what the check section shows, and shows it. checkSection() turns a plain state into
 * content without touching a widget: first the rows, the buttons and the running folder, then,
 * only when nothing is being checked or copied, the summary and the findings. CheckSection
 * displays that content and reports ticks and clicks as signals. A run has no result until it has
 * ended, so the second half relies on the early return before it.
 */
#include "Drives/CheckSection.h"

#include "Components/DamagedCopies.h"
#include "Components/SafeBanner.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Spinner.h"
#include "Drives/Explanation.h"
#include "Drives/PassedFolders.h"
#include "Support/ByteFormat.h"
#include "Support/Paths.h"

namespace {

// The drives that are there, and those of the last check that have gone since.
QList<DriveCheckRowContent> rows(const CheckSectionState& state, bool canTick) {
    QList<DriveCheckRowContent> rows;
    QSet<QString> connected;
    for (const VolumeInfo& drive : state.drives) {
        const QString id = DriveChecks::idOf(drive);
        const auto check = std::ranges::find(state.checks, id, &DriveChecks::Run::id);
        // A drive that was checked shows its run, another one only how much of it is used.
        rows << (check == state.checks.end() ? driveCheckRow(drive) : driveCheckRow(*check, state.now));
        // The mounted volume has the last word on the name, as the run keeps the one it was
        // started with.
        rows.last().name = drive.name;
        rows.last().isTicked = state.ticked.contains(id);
        rows.last().canTick = canTick;
        connected << id;
    }
    // Drives that have gone follow after the mounted ones. They keep the defaults for isTicked and
    // canTick, so they can be read but not chosen.
    for (const DriveChecks::Run& check : state.checks)
        if (!connected.contains(check.id)) rows << driveCheckRow(check, state.now);
    return rows;
}

// One verdict over several runs, each of which must have its result. The worst counts: if one
// drive has mismatches and another was not read to the end, the summary speaks of mismatches.
// Files and bytes are added up over all folders, whatever the verdict. Without a run there is
// nothing to say.
std::optional<CheckSectionContent::Summary> summaryOf(const QList<DriveChecks::Run>& checks) {
    if (checks.isEmpty()) return std::nullopt;
    // The neutral values for the |= and &= below: one run with differences, or one that is
    // incomplete, is enough to turn them.
    bool hasDifferences = false, isComplete = true;
    qint64 files = 0;
    quint64 bytes = 0;
    for (const DriveChecks::Run& check : checks) {
        hasDifferences |= check.result->hasDifferences();
        isComplete &= check.result->isComplete();
        for (const MHLVerifyResult& folder : check.result->folders) {
            files += folder.checkedFiles;
            bytes += folder.checkedBytes;
        }
    }
    const QString detail = ui(u"%1 Dateien · %2"_s, u"%1 files · %2"_s, files, ByteFormat::string(bytes));
    if (hasDifferences)
        return {{{CardVisualState::error}, ui(u"Abweichungen gefunden"_s, u"Mismatches found"_s), detail}};
    if (!isComplete)
        return {{{CardVisualState::warning},
                 ui(u"Nicht alles geprüft"_s, u"Not everything was checked"_s),
                 detail}};
    return {{{CardVisualState::safe},
             ui(u"Alle Dateien sind unverändert"_s, u"All files are unchanged"_s),
             detail}};
}

}  // namespace

CheckSectionContent checkSection(const CheckSectionState& state) {
    // A check by somebody else is left out here, because it blocks less: results stay visible and
    // drives can still be ticked, but no new check can start.
    const bool isFree = !state.isChecking && !state.isCopying;
    CheckSectionContent content{.drives = rows(state, isFree),
                                .canChoose = isFree && !state.isOtherReading,
                                .canCancel = state.isChecking};
    // Asks the rows and not state.ticked, which may still hold the id of a drive that has gone.
    // Such an id alone does not enable the button.
    content.canCheck =
        content.canChoose && std::ranges::any_of(content.drives, &DriveCheckRowContent::isTicked);
    if (isFree && state.isOtherReading)
        content.busy = ui(u"Gerade liest eine andere Prüfung die Platten."_s,
                          u"Another check is reading the drives right now."_s);
    // Only the check of a chosen folder is named here; ticked drives show their progress in their
    // rows. Until the first folder is known, the name of the run stands in.
    if (state.folder && !state.folder->result)
        content.reading = state.folder->progress.folder.isEmpty()
                              ? state.folder->name
                              : Paths::name(state.folder->progress.folder);
    if (state.folder) {
        // Problems show up while the check still runs. Once there is a result, its list takes
        // over.
        const auto& known =
            state.folder->result ? state.folder->result->problems : state.folder->progress.problems;
        QStringList problems;
        for (const LText& problem : known) problems << problem.current();
        content.error = problems.join(u'\n');
    }
    // Below, results are used without asking whether they exist, which would be undefined for a
    // run that has not ended. A copy to a third drive ends here too, so the verdict is hidden for
    // that time.
    if (!isFree) return content;

    QList<DriveChecks::Run> checks = state.checks;
    // In front, so that the findings of the chosen folder come before those of the drives.
    if (state.folder) checks.prepend(*state.folder);
    content.summary = summaryOf(checks);
    // A folder that passed but holds unlisted files goes to the findings, with the symbol of a
    // safe folder and the note about these files. Only folders without any remark are reduced to
    // their title.
    for (const DriveChecks::Run& check : std::as_const(checks))
        for (const MHLVerifyResult& folder : check.result->folders)
            if (folder.passed() && folder.notInMHL.isEmpty())
                content.passed << checkFinding(folder).title;
            else
                content.findings << checkFinding(folder);
    // Goes through the drives only: the problems of the chosen folder are already in content.error
    // and would appear twice.
    for (const DriveChecks::Run& check : state.checks)
        for (const LText& problem : check.result->problems)
            content.findings << checkFinding(check.name, problem);
    // One hint at the end, however many runs have differences.
    if (std::ranges::any_of(checks, [](const auto& check) { return check.result->hasDifferences(); }))
        content.findings << CheckFindingContent{
            .symbol = Symbol::info, .color = DS::textSecondary, .title = damagedCopiesHelp()};
    // Numbered when the list is complete, so that each id is unique and equals the position: three
    // findings get 0, 1 and 2.
    for (int i = 0; i < content.findings.size(); ++i) content.findings[i].id = i;
    return content;
}

CheckSection::CheckSection()
    : none(new Label(ui(u"Keine Platte angeschlossen."_s, u"No drive connected."_s), DS::body,
                     DS::textTertiary)),
      drives(new ListBox<DriveCheckRow, DriveCheckRowContent>(
          lines(8), [this](const DriveCheckRowContent& drive) { return makeDrive(drive.id); })),
      check(new Button(ui(u"Ausgewählte prüfen"_s, u"Check selected"_s), Button::Kind::prominent)),
      choose(new Button(ui(u"Ordner wählen …"_s, u"Choose folder …"_s))),
      cancel(new Button(ui(u"Abbrechen"_s, u"Cancel"_s))),
      spinner(new Spinner),
      reading(new Label(DS::caption, DS::textSecondary, Label::Fit::shortened)),
      error(new Label(DS::body, DS::error, Label::Fit::wrapped)),
      summary(new SafeBanner),
      findings(new ListBox<CheckFinding, CheckFindingContent>(lines(12))),
      passed(new PassedFolders) {
    auto* column = columnIn(this, 24);
    column->addWidget(new Label(ui(u"Platten prüfen"_s, u"Check drives"_s), DS::title1));
    column->addWidget(new Explanation(
        {ui(u"Beim Kopieren legt Vasterline neben jede Rolle eine Prüfliste mit dem Fingerabdruck jeder Datei. „Platten prüfen“ liest alle Dateien auf der Platte noch einmal und vergleicht sie mit dieser Liste. So merkst du, ob eine Platte mit der Zeit Daten verliert oder Dateien fehlen."_s,
            u"When copying, Vasterline puts a checksum list with the fingerprint of every file next to each roll. “Check drives” reads every file on the drive again and compares it with that list. That shows whether a drive is losing data over time or files are missing."_s),
         ui(u"Mehrere Platten werden gleichzeitig geprüft. Das dauert etwa so lange wie das Lesen der vollen Platte. Die Platten werden dabei nicht verändert."_s,
            u"Several drives are checked at the same time. It takes about as long as reading the full drive. Nothing on the drives is changed."_s)}));
    column->addWidget(none);
    column->addWidget(drives);
    auto* buttons = new QHBoxLayout;
    buttons->setSpacing(8);
    // The type is spelled out because the pointers are of different classes, from which none could
    // be deduced.
    for (QWidget* part : std::initializer_list<QWidget*>{check, choose, cancel, spinner})
        buttons->addWidget(part);
    // The label takes the spare width of the row; a long folder name is shortened instead of
    // pushing the buttons away.
    buttons->addWidget(reading, 1);
    buttons->addStretch();
    column->addLayout(buttons);
    column->addWidget(error);
    column->addWidget(summary);
    column->addWidget(findings);
    column->addWidget(passed);
    connect(check, &QPushButton::clicked, this, &CheckSection::checkRequested);
    connect(choose, &QPushButton::clicked, this, &CheckSection::folderRequested);
    connect(cancel, &QPushButton::clicked, this, &CheckSection::cancelled);
}

// The row's own signal says only whether it is ticked, so the id is added here. It is bound for
// the life of the row, which therefore must not be given to another drive.
DriveCheckRow* CheckSection::makeDrive(const QString& id) {
    auto* drive = new DriveCheckRow;
    connect(drive, &DriveCheckRow::ticked, this, [this, id](bool isTicked) { emit ticked(id, isTicked); });
    return drive;
}

void CheckSection::display(const CheckSectionContent& content) {
    none->setVisible(content.drives.isEmpty());
    drives->display(content.drives);
    check->setEnabled(content.canCheck);
    choose->setEnabled(content.canChoose);
    cancel->setVisible(content.canCancel);
    // Turns only for a chosen folder. Ticked drives leave content.reading empty, and have bars of
    // their own.
    spinner->setVisible(!content.reading.isEmpty());
    // One label serves both texts, and the folder being read goes first.
    reading->display(content.reading.isEmpty() ? content.busy : content.reading);
    error->display(content.error);
    summary->setVisible(content.summary.has_value());
    // An empty summary must not be dereferenced. The banner then keeps its old text, but is
    // hidden.
    if (content.summary)
        summary->display(content.summary->state, content.summary->title, content.summary->detail);
    findings->display(content.findings);
    passed->display(content.passed);
}
