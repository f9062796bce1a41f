/*
 * Writes the end of a copy and changes in drive speed to the application's log. A finished result
 * becomes one summary line covering its destinations, followed by its warnings and errors up to a
 * limit. Slow drives are found by comparing new progress with what the card still holds, so that
 * call has to come before the card takes the new progress over.
 */
#include "Automation/CopyLog.h"

#include "Files/AppLog.h"
#include "Support/ByteFormat.h"

namespace {

constexpr qsizetype mostIssues = 50;  // a pulled card has one for each file, and the log's length is limited

QString outcome(const DestinationState& drive, qsizetype files) {
    const auto verified =
        std::count_if(drive.files.begin(), drive.files.end(),
                      [](const DestFileState& file) { return file.status == DestFileStatus::verified; });
    // Gives, for example, “Shuttle” 118/120 verified, dropped out, for an offline drive to which
    // nothing was written.
    QString text = u"“%1” %2/%3 verified"_s.arg(drive.volumeName).arg(verified).arg(files);
    // A drive without written bytes gets no speed. Bytes without measured time give 0 instead of a
    // division by zero.
    if (drive.bytesWritten > 0)
        text += u", "_s + ByteFormat::speed(
                              drive.writeSeconds > 0 ? double(drive.bytesWritten) / drive.writeSeconds : 0);
    return drive.offline ? text + u", dropped out"_s : text;
}

}  // namespace

void CopyLog::result(const PipelineResult& result, bool stoppedByUser) {
    QStringList drives;
    for (const DestinationState& drive : result.job.destinations)
        drives << outcome(drive, result.job.files.size());
    AppLog::write(u"card %1 finished: %2%3, %4"_s.arg(result.record.roll, rawValue(result.record.status),
                                                      stoppedByUser ? u" (stopped by the user)"_s : QString(),
                                                      drives.join(u"; "_s)));
    QList<Issue> issues = result.issues;
    // Removed before the limit is applied, so that mere information does not use up the lines
    // meant for problems.
    issues.removeIf([](const Issue& issue) { return issue.severity == Severity::info; });
    for (const Issue& issue : std::as_const(issues).mid(0, mostIssues))
        AppLog::write(u"  %1 %2: %3"_s.arg(issue.severity == Severity::error ? u"error"_s : u"warning"_s,
                                           issue.code, issue.message.en));
    // With 53 issues, 50 are written and this line says “and 3 more”.
    if (issues.size() > mostIssues) AppLog::write(u"  and %1 more"_s.arg(issues.size() - mostIssues));
}

void CopyLog::slowDrives(const CardState& card, const CopyProgress& now) {
    // Without earlier progress the map is empty, so each drive that is slow now counts as newly
    // slow.
    const auto before = card.progress ? card.progress->slowDrives : QMap<QString, double>();
    // Only the keys are compared: a slow drive whose speed merely changes writes no new line.
    if (!card.prepared || before.keys() == now.slowDrives.keys()) return;
    for (const MountedDestination& drive : card.prepared->destinations) {
        // Has to be formed like the keys of slowDrives, or a drive's change goes unnoticed here.
        const QString key = drive.volume.uuid.value_or(drive.volume.name);
        const bool isSlow = now.slowDrives.contains(key);
        if (isSlow == before.contains(key)) continue;
        AppLog::write(isSlow
                          ? u"drive “%1” writes only %2 and slows %3 down"_s.arg(
                                drive.volume.name, ByteFormat::speed(now.slowDrives[key]), card.logName())
                          : u"drive “%1” no longer slows %2 down"_s.arg(drive.volume.name, card.logName()));
    }
}
