/*
 * Lays out the widgets once and afterwards only mirrors the content handed to display(). It keeps
 * no choice of its own: what the user does leaves as a signal, and whoever listens answers by
 * calling display() with the new content.
 */
#include "Drives/ThirdCopySection.h"

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Drives/Explanation.h"

ThirdCopySection::ThirdCopySection()
    : wholeDay(new QCheckBox(ui(u"Alle Karten von heute"_s, u"All of today's cards"_s))),
      card(new Picker(ui(u"Rolle"_s, u"Roll"_s), 260)),
      drive(new Picker(ui(u"Auf Platte oder NAS"_s, u"To drive or NAS"_s), 280)),
      copy(new Button(ui(u"Kopieren"_s, u"Copy"_s))),
      log(new Label(DS::caption, DS::textPrimary, Label::Fit::wrapped)) {
    auto* column = columnIn(this, 12);
    column->addWidget(new Label(ui(u"Dritte Platte befüllen"_s, u"Fill a third drive"_s), DS::title2));
    column->addWidget(new Explanation({ui(
        u"Spiegelt schon gesicherte Karten von einer Backup-Platte auf eine weitere Platte oder ein NAS, mit Prüfsummen und Prüfliste. Die Karte wird dafür nicht mehr gebraucht."_s,
        u"Mirrors cards already backed up from a backup drive to another drive or a NAS, with checksums and checksum list. The card is not needed for this."_s)}));
    column->addWidget(wholeDay, 0, Qt::AlignLeft);
    auto* row = new FlowLayout(16, 8);
    // The picker together with its name, kept so that both can be hidden at once.
    row->addWidget(oneCard = card->withName());
    row->addWidget(drive->withName());
    row->addWidget(copy);
    column->addLayout(row);
    column->addWidget(log);
    // clicked comes from the user alone. toggled would also fire on setChecked() in display() and
    // report a choice that nobody made.
    connect(wholeDay, &QCheckBox::clicked, this, &ThirdCopySection::wholeDayChosen);
    connect(card, &Picker::chosen, this, &ThirdCopySection::cardChosen);
    connect(drive, &Picker::chosen, this, &ThirdCopySection::driveChosen);
    connect(copy, &QPushButton::clicked, this, &ThirdCopySection::copyRequested);
}

void ThirdCopySection::display(const ThirdCopyContent& content) {
    wholeDay->setChecked(content.isWholeDay);
    card->display(content.cards, content.card);
    // The picker is filled even while hidden, so it is up to date as soon as the whole day is no
    // longer chosen.
    oneCard->setVisible(!content.isWholeDay);
    drive->display(content.drives, content.drive);
    copy->setEnabled(content.canCopy);
    log->display(content.log);
}
