/*
 * Describes one drive of the check list and draws it. One driveCheckRow() is for a drive without a
 * check, the other for a run that is going on or has ended; both leave the ticks to the caller.
 * display() puts the status beside the name or behind the bar, depending on whether there is a
 * bar.
 */
#include "Drives/DriveCheckRow.h"

#include "Components/ProgressTrack.h"
#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/Symbol.h"
#include "Support/ByteFormat.h"

namespace {

// Fixed, so that the columns line up from row to row.
constexpr int nameWidth = 180, statusWidth = 310;

// The speed is the average since the start, and counts as zero during the first second, when it
// would say little. With 30 of 120 GB read after 60 seconds, this gives 25 %, 500 MB/s and 180
// seconds left.
QString statusOfReading(const DriveCheck::Progress& progress, double fraction, double seconds) {
    const double speed = seconds > 1 ? double(progress.done) / seconds : 0;
    const QString text = u"%1 % · %2"_s.arg(int(fraction * 100)).arg(Fmt::speed(speed));
    // Without a speed the time left would be a division by zero, and at the end there is none
    // left.
    if (speed <= 0 || progress.done >= progress.total) return text;
    const QString left = Fmt::duration(double(progress.total - progress.done) / speed);
    return text + ui(u" · noch %1"_s, u" · %1 left"_s, left);
}

}  // namespace

DriveCheckRowContent driveCheckRow(const VolumeInfo& drive) {
    const quint64 used = drive.used();
    return {.id = DriveChecks::idOf(drive),
            .name = drive.name,
            .status = ui(u"%1 belegt"_s, u"%1 used"_s, ByteFormat::string(used))};
}

DriveCheckRowContent driveCheckRow(const DriveChecks::Run& check, DriveChecks::Clock::time_point now) {
    using Bar = DriveCheckRowContent::Bar;
    const DriveCheck::Progress& progress = check.progress;
    DriveCheckRowContent row{.id = check.id, .name = check.name, .bar = Bar::reading};
    // Stays 0 while the total is unknown. The limit keeps the bar in range if more is read than
    // was expected.
    if (progress.total > 0) row.fraction = std::min(1.0, double(progress.done) / double(progress.total));
    if (!check.result) {
        row.status = statusOfReading(progress, row.fraction,
                                     std::chrono::duration<double>(now - check.started).count());
        row.color = DS::textSecondary;
        return row;
    }
    const DriveCheck::Result& result = *check.result;
    // Being stopped is no failure: a run that was cancelled without differences keeps its bar
    // where it was. One that is incomplete for another reason fails.
    if (result.hasDifferences() || (!result.isComplete() && !result.isStopped)) row.bar = Bar::failed;
    // The order decides which text wins. A problem goes before mismatches, and only the last one
    // fits here. Mismatches go before the stop, so damage that was found before cancelling is
    // still named.
    if (!result.problems.isEmpty()) {
        row.status = result.problems.last().current();
        row.color = result.isStopped ? DS::warn : DS::error;
    } else if (result.hasDifferences()) {
        row.status = ui(u"✕ Abweichungen"_s, u"✕ mismatches"_s);
        row.color = DS::error;
    } else if (result.isStopped) {
        row.status = ui(u"Abgebrochen"_s, u"Cancelled"_s);
        row.color = DS::warn;
    } else {
        row.status = ui(u"✓ unverändert"_s, u"✓ unchanged"_s);
        row.color = DS::safe;
        row.fraction = 1;  // also when it holds files that no list names
    }
    return row;
}

DriveCheckRow::DriveCheckRow()
    : name(new QCheckBox),
      used(new Label(DS::caption, DS::textTertiary)),
      bar(new ProgressTrack(8)),
      status(new Label(DS::data, DS::textSecondary, Label::Fit::wrapped)) {
    auto* row = rowIn(this, 12);
    name->setFixedWidth(nameWidth);
    name->setIcon(Symbol(Symbol::drive).icon(DS::textSecondary));
    row->addWidget(name);
    row->addWidget(used);
    row->addWidget(bar, 1);
    status->setFixedWidth(statusWidth);
    status->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    row->addWidget(status);
    row->addStretch();
    // Not toggled, which setChecked() in display() would also set off.
    connect(name, &QCheckBox::clicked, this, &DriveCheckRow::ticked);
}

void DriveCheckRow::display(const DriveCheckRowContent& drive) {
    const int room = nameWidth - 56;  // beside the box and the symbol
    const QString shortened = name->fontMetrics().elidedText(drive.name, Qt::ElideMiddle, room);
    // Qt takes a single & in the text of a checkbox for a shortcut key and hides it. It is doubled
    // after shortening, in a copy, because the next lines compare the shortened name with the full
    // one.
    name->setText(QString(shortened).replace(u'&', u"&&"_s));
    name->setAccessibleName(drive.name);
    // The full name is offered as help only if it was cut; an empty text takes older help away.
    setHelp(name, shortened == drive.name ? QString() : drive.name);
    name->setChecked(drive.isTicked);
    name->setEnabled(drive.canTick);

    const bool hasBar = drive.bar != DriveCheckRowContent::Bar::none;
    const bool hasFailed = drive.bar == DriveCheckRowContent::Bar::failed;
    bar->setVisible(hasBar);
    // A failed run that got to 40 % passes 1 and 0, a reading one 0 and 0.4.
    bar->display(hasFailed ? 1 : 0, hasFailed ? 0 : drive.fraction, hasFailed);
    // The same status goes to one of the two labels and the other is emptied, so it is never there
    // twice.
    used->display(hasBar ? QString() : drive.status);
    status->display(hasBar ? drive.status : QString(), drive.color);
}
