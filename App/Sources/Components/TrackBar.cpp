/*
 * Turns the measured state of one drive into the texts, colours and fractions of its row, and lays
 * out that row: symbol and name, track, status. trackBar() does the deciding and touches no
 * widget, while TrackBar::display() only passes the finished content on to its child widgets.
 */
#include "Components/TrackBar.h"

#include <cmath>

#include "Components/ProgressTrack.h"
#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

TrackBarContent trackBar(const TrackBarState& drive) {
    // While verifying, the copied share is ignored: copy 1.0 and verify 0.3 give 0.3, so the row
    // does not claim 100 % early.
    const double done = drive.isVerifying ? drive.verify : std::max(drive.copy, drive.verify);
    // Casting a NaN or infinity to int is undefined, so those count as 0. The cast cuts off, so
    // 0.999 shows 99 and 100 needs a full 1.0.
    const int percent = std::isfinite(done) ? int(std::clamp(done, 0.0, 1.0) * 100) : 0;
    TrackBarContent content{.id = drive.id,
                            .name = drive.name,
                            .symbol = drive.symbol,
                            .copy = drive.copy,
                            .verify = drive.verify,
                            .failed = drive.offline,
                            .statusColor = DS::textSecondary};
    // The order ranks the states: a drive that is offline and also slow or busy shows only as
    // disconnected, and slow hides busy.
    if (drive.offline) {
        content.status = ui(u"Getrennt, setzt fort"_s, u"Disconnected, will resume"_s);
        content.statusColor = DS::error;
        content.help = ui(
            u"macOS meldet die Platte nicht mehr. Meist Kabel, Hub oder Stromversorgung. Sobald sie wieder da ist, setzt die Kopie fort."_s,
            u"macOS no longer reports the drive. Usually cable, hub or power. The copy resumes once it is back."_s);
    } else if (drive.slow) {
        content.status = ui(u"Langsam · %1"_s, u"Slow · %1"_s, Fmt::speed(*drive.slow));
        content.statusColor = DS::warn;
    } else if (drive.busy) {
        content.status = ui(u"Ausgelastet · %1 %"_s, u"Busy · %1 %"_s, percent);
        content.statusColor = DS::warn;
        content.help = ui(
            u"Die Platte ist angeschlossen, antwortet unter voller Last aber langsam. Die Kopie läuft weiter."_s,
            u"The drive is connected but answers slowly under full load. The copy continues."_s);
    } else if (drive.rate <= 0 && done >= 1) {
        content.status = u"100 %"_s;  // a speed of 0 would look like a fault
    } else {
        content.status = u"%1  %2 %"_s.arg(Fmt::speed(drive.rate)).arg(percent);
    }
    return content;
}

TrackBar::TrackBar()
    : symbol(new SymbolView(13)),
      name(new Label(DS::caption, DS::textPrimary, Label::Fit::shortened)),
      track(new ProgressTrack(8)),
      status(new Label(DS::data)) {
    auto* row = rowIn(this, 12);
    auto* drive = new QWidget;
    drive->setFixedWidth(130);
    auto* driveRow = rowIn(drive, 4);
    driveRow->addWidget(symbol);
    driveRow->addWidget(name, 1);
    row->addWidget(drive);
    row->addWidget(track, 1);
    status->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    row->addWidget(status);
}

void TrackBar::display(const TrackBarContent& content) {
    symbol->display(content.symbol, DS::textSecondary);
    name->display(content.name);
    track->display(content.copy, content.verify, content.failed);
    // The floor of 150, or 190 for the longer text of a failed drive, keeps the track's length
    // steady while short status texts change.
    status->setMinimumWidth(std::max(content.failed ? 190 : 150, status->minimumSizeHint().width()));
    status->display(content.status, content.statusColor);
    setHelp(status, content.help);
}
