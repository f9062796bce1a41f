/*
 * Renders the report of a day, writes it to this computer and beside the copies on connected
 * drives, and sums up where it ended up. write first locates the copies to collect the target
 * folders, hands these to ReportWriter in one call, and then compares the files that were written
 * with the drives that should have one. A missing local file counts as the failure; a drive
 * without a file is listed by name.
 */
#include "Workflow/DayPapers.h"

#include "Reports/LocalReports.h"
#include "Reports/ReportHTML.h"
#include "Reports/ReportWriter.h"
#include "Support/Paths.h"
#include "Volumes/VolumeHolding.h"
#include "Workflow/CopySearch.h"

QString DayPapers::folderFor(const QString& rollFolder, const QString& driveRoot, ReportLanguage language) {
    // Two levels up from the roll: “/Volumes/X/Film/Day 1/A/A001” gives “/Volumes/X/Film/Day 1”.
    // With “/Volumes/X/A001” that would be “/Volumes”, outside the drive, so the root is taken
    // instead.
    const QString day = Paths::parent(Paths::parent(rollFolder));
    const QString folder = Paths::liesIn(day, driveRoot) ? day : driveRoot;
    return Paths::child(folder, FolderTemplates::reportFolderName(language));
}

DayPapers::Result DayPapers::write(const DayReport& report, const QList<CardRecord>& cards,
                                   const QList<VolumeInfo>& mounted, const TallowmereContext& context) {
    const auto pdf = context.pdfRenderer ? context.pdfRenderer(ReportHTML::day(report)) : std::nullopt;
    const QList<VolumeInfo> volumes = context.cameraDrives->leaveOut(context, mounted);
    const CopySearch search{volumes};
    QStringList folders;
    QMap<QString, QString> drives;  // the names of those that hold copies, by mount path
    for (const CardRecord& card : cards)
        for (const VerifiedCopy& copy : card.copies) {
            // Noted before the copy is looked for, so a drive whose roll folder can't be found
            // still shows up in withoutReport. The first test keeps a volume and a copy that both
            // lack a UUID from matching.
            for (const VolumeInfo& volume : volumes)
                if (volume.uuid && volume.uuid == copy.volumeUUID) drives[volume.mountPath] = volume.name;
            const auto roll = search.locate(copy);
            const auto drive = roll ? volumeHolding(*roll, volumes) : std::nullopt;
            if (!drive) continue;
            const QString folder = folderFor(*roll, drive->mountPath, report.language);
            // Several rolls of a day usually share one folder, which is to be written once.
            if (!folders.contains(folder)) folders << folder;
        }

    const auto local = LocalReports::folder(cards.isEmpty() ? QUuid() : cards.first().projectID,
                                            report.project, report.day, cards);
    const WrittenReport written = ReportWriter::writeDay(report, folders, local, pdf);
    Result result;
    for (const QString& file : written.files) {
        const auto drive = volumeHolding(file, volumes);
        // Files on the startup volume, or on none of the listed volumes, get no drive name and so
        // count as lying on this computer.
        result.files << File{file,
                             drive && !drive->isRootFileSystem ? std::optional(drive->name) : std::nullopt};
    }
    const auto isWrittenIn = [&](const QString& folder) {
        return std::ranges::any_of(written.files,
                                   [&](const QString& file) { return Paths::liesIn(file, folder); });
    };
    for (auto drive = drives.begin(); drive != drives.end(); ++drive)
        if (!isWrittenIn(drive.key())) result.withoutReport << *drive;
    // The local file alone decides about failure. Trouble on a drive is told through
    // withoutReport.
    if (local && isWrittenIn(*local)) return result;
    result.failure =
        text("Der Tagesbericht ließ sich nicht sichern.", "The day report could not be saved.").current();
    // Adds the first reason that concerns the local folder. Failures on drives are skipped, as
    // they would not explain this message.
    for (auto failure = written.failures.begin(); failure != written.failures.end(); ++failure)
        if (local && Paths::liesIn(failure.key(), *local)) {
            result.failure = u"%1 %2"_s.arg(*result.failure, *failure);
            break;
        }
    return result;
}
