/*
 * Wraps an archive run as a task for LongWork and puts its result into words. While Archive::run
 * works, the task tells which roll is being copied; afterwards it hands each local report PDF to
 * the caller together with its path in the cloud, and returns the summary as its last text.
 */
#include "Drives/ArchiveWork.h"

#include "Design/Fmt.h"

namespace {

// Words for one roll. A copied roll keeps its ✓ even if some backup drives were damaged, and those
// are then named behind it. A roll that was there already gets neither ✓ nor ✕.
QString lineOf(const Archive::Line& line) {
    using Kind = BackupCopier::Outcome::Kind;
    switch (line.outcome.kind) {
        case Kind::copied:
            if (!line.outcome.damagedDrives.isEmpty())
                return ui(u"%1: ✓ (beschädigt auf: %2)"_s, u"%1: ✓ (damaged on: %2)"_s, line.roll,
                          line.outcome.damagedDrives.join(u", "_s));
            return u"%1: ✓"_s.arg(line.roll);
        case Kind::backupDiffers:
            return ui(u"%1: ✕ %2 Datei(en) auf dem Backup weichen ab"_s,
                      u"%1: ✕ %2 file(s) on the backup differ"_s, line.roll, line.outcome.files);
        case Kind::backupIncomplete:
            return ui(u"%1: ✕ Backup unvollständig (%2 Datei(en) fehlen)"_s,
                      u"%1: ✕ backup incomplete (%2 file(s) missing)"_s, line.roll, line.outcome.files);
        case Kind::failed:
            // Both values go in with a single arg() call, so a "%2" within the roll's name is not
            // taken for the place of the reason.
            return u"%1: ✕ %2"_s.arg(line.roll, line.outcome.reason);
        case Kind::alreadyThere:
            return ui(u"%1: liegt schon auf dieser Platte"_s, u"%1: already on this drive"_s, line.roll);
        case Kind::noBackupConnected:
            return ui(u"%1: ✕ keine Backup-Platte angeschlossen"_s, u"%1: ✕ no backup drive connected"_s,
                      line.roll);
    }
    // Only for a value outside the enum. The switch has no default, so compilers can warn when a
    // new kind is not handled.
    return {};
}

}  // namespace

LongWork::Task ArchiveWork::task(const ContextPtr& context, const Project& project,
                                 const QList<CardRecord>& cards, const VolumeInfo& drive,
                                 const OnReport& onReport, const std::optional<QString>& day) {
    // Copies all that it needs, since the task runs after this function has returned and its
    // reference parameters may be gone.
    return [=](const LongWork::Tell& tell, const std::shared_ptr<CancelToken>& cancel) {
        // The index counts from zero: index 0 of 3 reads "1 of 3". Without a roll the text is
        // cleared.
        const auto progress = [&](qsizetype index, qsizetype total, const QString& roll) {
            tell(roll.isEmpty() ? QString()
                                : ui(u"Archiviert %1 (%2 von %3) …"_s, u"Archiving %1 (%2 of %3) …"_s, roll,
                                     index + 1, total));
        };
        const Archive::Result result = Archive::run(cards, project, drive, context, cancel, progress, day);
        // Comes after the run, and does not depend on whether the archive became complete.
        for (const auto& report : Archive::localReportPDFs(project, cards))
            onReport(report.file, Archive::cloudPath(project.name, report.day, report.file));
        return summary(result);
    };
}

// The verdict comes first, then the rolls, those not copied and the number of reports, for example
// "A001: ✓ · A002: ✕ not copied yet · 3 reports copied".
QString ArchiveWork::summary(const Archive::Result& result) {
    QStringList lines;
    for (const Archive::Line& line : result.lines) lines << lineOf(line);
    for (const QString& roll : result.notCopied)
        lines << ui(u"%1: ✕ noch nicht kopiert"_s, u"%1: ✕ not copied yet"_s, roll);
    lines << ui(u"%1 Berichte kopiert"_s, u"%1 reports copied"_s, result.reportsCopied.size());
    const QString verdict = result.ok() ? ui(u"Archiv vollständig. %1"_s, u"Archive complete. %1"_s)
                                        : ui(u"Archiv unvollständig. %1"_s, u"Archive incomplete. %1"_s);
    // The verdict still holds its %1 here. Filling it last, in one step, keeps percent signs in
    // the joined lines as they are.
    return verdict.arg(lines.join(u" · "_s));
}
