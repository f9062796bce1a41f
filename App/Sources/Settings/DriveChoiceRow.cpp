/*
 * Lays out one drive as title, sign and switch above a caption, and passes the user's clicks on.
 */
#include "Settings/DriveChoiceRow.h"

#include "Design/Boxes.h"
#include "Design/Label.h"
#include "Design/Switch.h"
#include "Design/SymbolView.h"

DriveChoiceRow::DriveChoiceRow()
    : sign(new SymbolView),
      title(new Label(DS::body, DS::textPrimary, Label::Fit::shortened)),
      caption(new Label(DS::caption, DS::textTertiary, Label::Fit::wrapped)),
      tick(new Switch) {
    auto* column = columnIn(this, 2);
    auto* row = new QHBoxLayout;
    row->addWidget(title, 1);
    row->addWidget(sign);
    row->addWidget(tick);
    column->addLayout(row);
    column->addWidget(caption);
    // Qt buttons do not emit clicked for setChecked(), so a redraw is not mistaken for a choice by
    // the user.
    connect(tick, &Switch::clicked, this, &DriveChoiceRow::ticked);
}

void DriveChoiceRow::display(const DriveChoice& drive) {
    title->display(drive.title, drive.isPossible ? DS::textPrimary : DS::textSecondary);
    caption->display(drive.caption);
    sign->display(drive.isPossible ? Symbol::none : Symbol::forbidden, DS::textTertiary);
    // An impossible drive shows the forbidden sign in place of the switch.
    tick->setVisible(drive.isPossible);
    tick->setChecked(drive.isTicked);
    tick->setAccessibleName(drive.title);
}
