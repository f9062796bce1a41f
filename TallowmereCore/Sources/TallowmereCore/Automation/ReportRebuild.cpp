#include "Automation/ReportRebuild.h"

#include <QFile>

#include "Metadata/ClipMetadataReader.h"
#include "Reports/DayClose.h"
#include "Reports/ReportHTML.h"
#include "Reports/ReportWriter.h"
#include "Stills/Stills.h"
#include "Support/JSON.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"

namespace {

constexpr qint64 largestReport = 500'000'000;
constexpr qint64 largestStill = 20'000'000;

bool isLocal(const QString& file) {
    return Paths::liesIn(file, ReportWriter::localRoot());
}

// What the card's last report knew of its clips.
std::optional<QList<ClipMetadata>> clipsOfReport(const CardRecord& record) {
    for (const QString& file : record.reportFiles) {
        if (!isLocal(file) || !file.endsWith(QLatin1String(".json"))) continue;
        try {
            const auto report =
                fromJSON<CardReport>(parseJSON(readFile(file, largestReport)), DateForm::iso8601);
            if (report.recordID != record.id) continue;
            QList<ClipMetadata> clips;
            for (const CardReport::Clip& clip : report.clips) clips << clip.meta;
            return clips;
        } catch (const TMError&) {  // then the copies have to tell
        }
    }
    return std::nullopt;
}

QList<ClipMetadata> clipsOfCopy(const CardRecord& record, const QList<VolumeInfo>& volumes) {
    for (const VerifiedCopy& copy : record.copies) {
        const auto folder = DayClose::locate(copy, volumes);
        if (!folder) continue;
        QList<ClipMetadata> clips;
        for (const ClipTestResult& test : record.clipTests)
            clips << ClipMetadataReader::read({.name = Paths::name(test.path), .mediaPath = test.path},
                                              *folder);
        return clips;
    }
    return {};
}

QMap<QString, QByteArray> stillsOf(const CardRecord& record, const Project& project,
                                   const QList<CardRecord>& cards, const QList<ClipMetadata>& clips) {
    const QString folder = Stills::cardFolder(record, project.name, cards);
    QMap<QString, QByteArray> stills;
    for (const ClipMetadata& clip : clips) {
        try {
            stills[clip.path] = readFile(Stills::clipFile(folder, clip.path), largestStill);
        } catch (const TMError&) {  // a clip without a picture
        }
    }
    return stills;
}

// Where a file of the record lies now: its drive may be mounted elsewhere. None while the drive is away.
std::optional<QString> presentPath(const QString& file, const CardRecord& record,
                                   const QList<VolumeInfo>& volumes) {
    for (const VerifiedCopy& copy : record.copies) {
        const QString below = u'/' + copy.pathInVolume.value_or(QString());
        if (!copy.volumeUUID || below.size() == 1 || !copy.rollPath.endsWith(below)) continue;
        const auto path = Paths::below(file, copy.rollPath.chopped(below.size()));
        if (!path) continue;
        for (const VolumeInfo& volume : volumes)
            if (volume.uuid == copy.volumeUUID) return volume.mountPath + u'/' + *path;
        return std::nullopt;
    }
    // Nothing tells which drive it was. With the file on it, it is this one.
    return QFile::exists(file) ? std::optional(file) : std::nullopt;
}

}  // namespace

bool ReportRebuild::run(const TallowmereContext& context, const QUuid& id) {
    const auto record = context.history->record(id);
    if (!record || record->jobIDs.isEmpty() || record->status == CardStatus::copying) return false;
    const auto project = context.projects->project(record->projectID);
    const auto job = context.jobs->load(record->jobIDs.last());
    if (!project || !job) return false;

    const QList<VolumeInfo> volumes = context.volumes->mountedVolumes();
    const auto known = clipsOfReport(*record);
    const QList<ClipMetadata> clips = known ? *known : clipsOfCopy(*record, volumes);
    const CardReport report = CardReport::build(*project, *record, *job, clips, record->clipTests,
                                                stillsOf(*record, *project, context.history->cards(), clips),
                                                record->stillComparisons.value_or(QList<StillComparison>()),
                                                std::nullopt, context.clock->now());
    const auto pdf = context.pdfRenderer ? context.pdfRenderer(ReportHTML::card(report)) : std::nullopt;

    QStringList folders;           // on the drives that are there
    QMap<QString, QString> files;  // the folder of each earlier file, where it is now
    for (const QString& file : record->reportFiles) {
        const auto path = isLocal(file) ? file : presentPath(file, *record, volumes);
        if (!path) continue;
        files[file] = Paths::parent(*path);
        if (!isLocal(file) && !folders.contains(files[file])) folders << files[file];
    }
    const WrittenReport written = ReportWriter::writeCard(report, folders, project->name, pdf);

    QSet<QString> renewed;
    for (const QString& file : written.files) renewed << Paths::parent(file);
    context.history->modify(id, [&](CardRecord& stored) {
        QList<QString> kept;  // on drives that are away, or could not be written
        for (const QString& file : std::as_const(stored.reportFiles))
            if (!renewed.contains(files.value(file))) kept << file;
        QMap<QString, QString> hashes = written.sha256;
        for (const QString& file : std::as_const(kept))
            if (const auto hash = stored.reportSHA256.find(file); hash != stored.reportSHA256.end())
                hashes[file] = *hash;
        stored.reportFiles = written.files + kept;
        stored.reportSHA256 = hashes;
    });
    return true;
}
