/*
 * Builds the archive controls and fills them from an ArchiveContent. What the user clicks or picks
 * leaves as a signal. Whoever listens works out new content and hands it to display(), which sets
 * each control that can change, so the order of earlier calls does not matter.
 */
#include "Drives/ArchiveSection.h"

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Drives/Explanation.h"

ArchiveSection::ArchiveSection()
    : onlyToday(new QCheckBox(ui(u"Nur heute"_s, u"Today only"_s))),
      drive(new Picker(ui(u"Archivplatte"_s, u"Archive drive"_s), 280)),
      start(new Button),
      stop(new Button(ui(u"Stopp"_s, u"Stop"_s))),
      log(new Label(DS::caption, DS::textPrimary, Label::Fit::wrapped)) {
    auto* column = columnIn(this, 12);
    column->addWidget(new Label(ui(u"Langzeitarchiv"_s, u"Long-term archive"_s), DS::title2));
    column->addWidget(new Explanation({ui(
        u"Kopiert das Projekt von den Backup-Platten auf eine Archivplatte (Ordner „Archiv“), mit Prüfsummen und Prüfliste, dazu alle Berichte. Ist ein Konto verbunden, gehen die Berichte zusätzlich in die Cloud. Die Karten werden nicht gebraucht."_s,
        u"Copies the project from the backup drives to an archive drive (folder “Archiv”), with checksums and checksum list, plus all reports. With an account, the reports also go to the cloud. The cards are not needed."_s)}));
    auto* row = new FlowLayout(16, 8);
    row->addWidget(onlyToday);
    row->addWidget(drive->withName());
    row->addWidget(start);
    row->addWidget(stop);
    column->addLayout(row);
    column->addWidget(log);
    // Qt emits clicked only when the user acts, not on setChecked(). With toggled, display() would
    // send its own change back as a new choice.
    connect(onlyToday, &QCheckBox::clicked, this, &ArchiveSection::onlyTodayChosen);
    connect(drive, &Picker::chosen, this, &ArchiveSection::driveChosen);
    connect(start, &QPushButton::clicked, this, &ArchiveSection::startRequested);
    connect(stop, &QPushButton::clicked, this, &ArchiveSection::stopRequested);
}

void ArchiveSection::display(const ArchiveContent& content) {
    onlyToday->setChecked(content.isOnlyToday);
    drive->display(content.drives, content.drive);
    // While the work runs, the start button stays in place and its text tells of the work; the
    // stop button is there only for that time.
    start->display(content.isRunning ? ui(u"Archiviert …"_s, u"Archiving …"_s)
                                     : ui(u"Archivieren"_s, u"Archive"_s));
    // Taken as given: the rules for starting, such as a chosen drive and an active project, are
    // checked where the content is made.
    start->setEnabled(content.canStart);
    stop->setVisible(content.isRunning);
    log->display(content.log);
}
