/*
 * Writes card reports, day reports and the editors' lists. A report is made in several forms: the
 * local folder gets all of them, a drive gets the PDF or, without one, the HTML. The name is
 * chosen before writing, so that reports of others are not replaced. Whose a file is follows from
 * its checksum, from the local JSON and from the names already given out. Work on a drive has a
 * limited wait, and a file that fails is noted while the rest goes on.
 */
#include "Reports/ReportWriter.h"

#include <errno.h>

#include <QDir>

#include "Engine/AppleDouble.h"
#include "Files/AppLog.h"
#include "Files/AppPaths.h"
#include "Files/WholeFile.h"
#include "Hashing/Hashing.h"
#include "Projects/FolderTemplate.h"
#include "Reports/ReportHTML.h"
#include "Support/JSON.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Volumes/VolumeFolder.h"

namespace {

using Patience = std::chrono::duration<double>;

struct File {
    QString ending;  // of its name
    QByteArray content;
};

void logFailure(const QString& file, const QString& reason) {
    AppLog::write(u"report "_s + file + u" not written: "_s + reason);
}

// Replaces an earlier one. Gives the reason when that fails.
std::optional<QString> save(const QString& folder, const QString& name, const QByteArray& content,
                            Patience patience) {
    // A drive that wakes up much later must not replace a newer report.
    const auto isAwaited = std::make_shared<std::atomic<bool>>(true);
    const QString path = folder + u'/' + name;
    QString failure;
    try {
        // Everything is captured by copy, as the work can outlast the wait and with it this
        // function.
        const auto isWritten = callWithin(patience, [=] {
            const HeldFolder place = VolumeFolder::make(folder, {});
            WholeFile file(place, name);
            file.write(content);
            file.flush();
            // Asked as late as possible: after a timeout the new file is not put in place, and an
            // earlier report of this name remains.
            if (*isAwaited) file.putInPlace(true);
        });
        *isAwaited = false;
        if (isWritten) return std::nullopt;
        failure = TMError::io(u"write "_s + path, ETIMEDOUT).description();
    } catch (const std::exception& error) {
        failure = errorDescription(error);
    }
    logFailure(path, failure);
    return failure;
}

void write(const QList<File>& files, const QString& base, const QList<QString>& folders, Patience patience,
           WrittenReport& written) {
    for (const File& file : files) {
        // One checksum serves all folders. It is that of the content in memory, not of a file read
        // back.
        const QString hash = SHA256::hex(file.content);
        for (const QString& folder : folders) {
            const QString name = base + file.ending;
            const QString path = folder + u'/' + name;
            if (const auto failure = save(folder, name, file.content, patience)) {
                written.failures[path] = *failure;
                continue;
            }
            written.files << path;
            written.sha256[path] = hash;
            // The report is in place by now, so the outcome of this tidying is not looked at. The
            // drive can still stall, hence the limit.
            callWithin(patience, [folder] {
                AppleDouble::sweep(folder, false);
                AppleDouble::sweepAncestors(folder);
            });
        }
    }
}

// A name that still fits with what is added to it.
QString stem(const QString& name) {
    return Paths::shortened(FolderTemplate::sanitize(name), 200);
}

template <class Report>
void addJSON(const Report& report, QList<File>& files) {
    try {
        files << File{u".json"_s, jsonText(toJSON(report, DateForm::iso8601))};
    } catch (const TMError& error) {  // then an earlier file stays as it is
        logFailure(u".json"_s, error.description());
    }
}

// People get one file on each drive, the local folder gets all of them.
WrittenReport writeAll(QList<File> files, const std::optional<QByteArray>& pdf, const QString& base,
                       const QList<QString>& reportDirs, const std::optional<QString>& local,
                       Patience patience) {
    // Positions matter: the PDF goes to the end, and callers have to put the HTML first, because
    // the file for the drives is picked as the last or the first one.
    if (pdf) files << File{u".pdf"_s, *pdf};
    WrittenReport written;
    write({pdf ? files.last() : files.first()}, base, reportDirs, patience, written);
    if (local) write(files, base, {*local}, patience, written);
    return written;
}

// subject() and inOtherLanguages() recognise reports by these endings. When one is changed,
// reports written before are no longer found.
QString suffix(ReportWriter::Kind kind, ReportLanguage language) {
    if (kind == ReportWriter::Kind::card) return LText{u"_Kartenbericht"_s, u"_Card_Report"_s}.text(language);
    return LText{u"_Tagesbericht"_s, u"_Day_Report"_s}.text(language);
}

// "A001" for "A001_Card_Report.pdf". None for other files.
std::optional<QString> subject(ReportWriter::Kind kind, const QString& fileName) {
    // A001_2_Card_Report.pdf gives A001_2. All languages are tried, since a report can be older
    // than the present choice of language.
    const QString name = fileName.left(fileName.lastIndexOf(u'.'));
    for (const ReportLanguage language : allCases<ReportLanguage>())
        if (const QString end = suffix(kind, language); name.endsWith(end)) return name.chopped(end.size());
    return std::nullopt;
}

std::optional<QString> checksum(const QString& file) {
    try {
        return SHA256::hex(readFile(file, ReportWriter::largestReport));
    } catch (const TMError&) {
        return std::nullopt;
    }
}

// The names that reports of others have on these drives: known are the checksums of our own.
QSet<QString> namesOfOthers(ReportWriter::Kind kind, const QString& start, const QList<QString>& folders,
                            const QSet<QString>& own, Patience patience) {
    const auto others = [=](const QString& folder) {
        QSet<QString> names;
        for (const QString& file : QDir(folder).entryList(QDir::Files | QDir::Hidden, QDir::Unsorted)) {
            const auto name = subject(kind, file);
            // The start is a loose filter that lets A0012 through for A001. The callers then ask
            // for exact names. Only the two forms that go to drives count.
            if (!name || !name->startsWith(start) || !(file.endsWith(u".pdf"_s) || file.endsWith(u".html"_s)))
                continue;
            const auto hash = checksum(folder + u'/' + file);
            // In doubt the name is avoided: a file that cannot be read counts as another's.
            if (!hash || !own.contains(*hash)) names << *name;
        }
        return names;
    };
    QSet<QString> names;
    // A drive that does not answer in time adds no names.
    for (const QString& folder : folders)
        if (const auto found = callWithin(patience, [=] { return others(folder); })) names += *found;
    return names;
}

// A day has one report, also when its language was changed. Those of others stay: `own` are the checksums of
// ours, and without them all are.
void removeEarlierDays(const QString& folder, const QList<QString>& newest,
                       const std::optional<QSet<QString>>& own) {
    callWithin(devicePatience, [=] {
        QSet<QString> names;
        for (const QString& file : newest) names << QFileInfo(file).completeBaseName();
        for (const QString& file : QDir(folder).entryList(QDir::Files, QDir::Unsorted)) {
            const QString path = folder + u'/' + file;
            if (!subject(ReportWriter::Kind::day, file) || newest.contains(path)) continue;
            // Without a PDF this time, the last one stays on this computer.
            if (!own && names.contains(QFileInfo(file).completeBaseName())) continue;
            const auto hash = checksum(path);
            // remove() compares the content with this checksum once more before it deletes, so a
            // file that was replaced in between stays.
            if (hash && (!own || own->contains(*hash))) ReportWriter::remove(path, {*hash});
        }
    });
}

// Two cameras with the same letter bring two cards A001 on one day, and two computers may write to the same
// drives. The second one's reports are called A001_2, and stay so: the JSON in the local folder says whose a
// name is, and on a drive the content does.
class CardNames {
public:
    QString choose(const CardReport& report, const QString& local, const QList<QString>& drives,
                   const QSet<QString>& own, Patience patience) {
        const QString roll = stem(report.roll);
        // Without an ID the card cannot be told from others, so the roll is used as it is and no
        // name is reserved.
        if (!report.recordID) return roll;
        // Done before the lock is taken, as slow drives would otherwise hold up another card.
        const QSet<QString> ofOthers = namesOfOthers(ReportWriter::Kind::card, roll, drives, own, patience);
        const std::lock_guard guard(lock);
        // Roll A001 tries A001, then A001_2, then A001_3. The name has to be free in the local
        // folder and on all drives, so that the card is called the same everywhere.
        for (int number = 1;; ++number) {
            const QString name = number == 1 ? roll : roll + u"_%1"_s.arg(number);
            QStringList paths{local + u'/' + name};
            for (const QString& drive : drives) paths << drive + u'/' + name;
            const auto isTaken = [&](const QString& path) {
                // A path without an entry yields this card's own ID and so counts as free, like
                // one that this card took earlier.
                return taken.value(path, *report.recordID) != *report.recordID;
            };
            if (ofOthers.contains(name) || std::ranges::any_of(paths, isTaken) ||
                ownerOf(paths.first()).value_or(*report.recordID) != *report.recordID)
                continue;
            // Reserved before any file is written, so a card that finishes at the same time
            // already finds the name taken.
            for (const QString& path : std::as_const(paths)) taken[path] = *report.recordID;
            return name;
        }
    }

private:
    // The JSON can have the ending of any language. One that is missing, damaged or without a
    // record ID leads on to the next.
    static std::optional<QUuid> ownerOf(const QString& path) {
        for (const ReportLanguage language : allCases<ReportLanguage>()) {
            try {
                const Json report =
                    parseJSON(readFile(path + suffix(ReportWriter::Kind::card, language) + u".json"_s,
                                       ReportWriter::largestReport));
                if (report.contains("recordID")) return fromJSON<QUuid>(report["recordID"]);
            } catch (const TMError&) {  // no report, or none that says whose it is
            }
        }
        return std::nullopt;
    }

    std::mutex lock;  // guards what follows: two cards may finish at once
    QMap<QString, QUuid> taken;
};

}  // namespace

QString ReportWriter::localRoot() {
    return AppPaths::support() + u"/Berichte"_s;
}

std::optional<QString> ReportWriter::dayFolder(const QString& project, const QString& day) {
    QList<QString> names{FolderTemplate::sanitize(project), day};
    // A project name of which nothing is left gets no folder of its own, and the day lies directly
    // in the root.
    if (names.first().isEmpty()) names.removeFirst();
    try {
        return FolderTemplate::resolve(localRoot(), names);
    } catch (const TMError& error) {
        AppLog::write(u"no local report folder: "_s + error.description());
        return std::nullopt;
    }
}

WrittenReport ReportWriter::writeCard(const CardReport& report, const QList<QString>& reportDirs,
                                      const std::optional<QString>& local,
                                      const std::optional<QByteArray>& pdf, const QSet<QString>& own,
                                      Patience patience) {
    // Static, because later calls and other threads have to see the names that were given out.
    static CardNames names;
    const QString name = names.choose(report, local.value_or(QString()), reportDirs, own, patience);
    QList<File> files{{u".html"_s, ReportHTML::card(report).toUtf8()}};
    // The HTML above was made with the stills. The JSON comes from a copy without them, and the
    // caller's report keeps its own.
    CardReport withoutStills = report;
    for (CardReport::Clip& clip : withoutStills.clips) clip.stillJPEG.reset();
    addJSON(withoutStills, files);
    files << File{u".csv"_s, MetadataExport::clipCSV(report).toUtf8()};
    WrittenReport written =
        writeAll(files, pdf, name + suffix(Kind::card, report.language), reportDirs, local, patience);
    written.cardName = name;
    return written;
}

WrittenReport ReportWriter::writeDay(const DayReport& report, const QList<QString>& reportDirs,
                                     const std::optional<QString>& local,
                                     const std::optional<QByteArray>& pdf) {
    // Read before anything is written, as the new JSON can replace the one with the earlier
    // checksums. Without a local folder the set is empty: then nothing is removed from the drives,
    // and any report there with this name counts as another's.
    const QSet<QString> own = local ? writtenForDay(*local) : QSet<QString>();
    // Day number 3 on 2024-05-07 gives DT03_2024-05-07, and DT03_2024-05-07_2 when others have
    // that name.
    const QString day = stem(u"DT%1_"_s.arg(report.dayNumber, 2, 10, QLatin1Char('0')) + report.day);
    const QSet<QString> ofOthers = namesOfOthers(Kind::day, day, reportDirs, own, devicePatience);
    QString name = day;
    for (int number = 2; ofOthers.contains(name); ++number) name = day + u"_%1"_s.arg(number);

    QList<File> files{{u".html"_s, ReportHTML::day(report).toUtf8()}};
    DayReport stored = report;
    // Adds the checksum of the one form that goes to the drives to all earlier ones. From the
    // JSON, the next writeDay() learns which reports on the drives are ours.
    stored.writtenSHA256 = own.values() << SHA256::hex(pdf.value_or(files.first().content));
    addJSON(stored, files);
    const WrittenReport written =
        writeAll(files, pdf, baseName(Kind::day, name, report.language), reportDirs, local, devicePatience);
    // Clearing comes last and goes by what was really written. A drive is cleared only when its
    // new report is there, under each name that a report folder can have. The local folder is
    // cleared only when the new JSON is there, since it carries on the checksums of the files that
    // go.
    for (const QString& file : written.files)
        if (Paths::parent(file) != local)
            for (const QString& folder : FolderTemplates::reportFolderNames())
                removeEarlierDays(Paths::sibling(Paths::parent(file), folder), written.files, own);
        else if (file.endsWith(u".json"_s))
            removeEarlierDays(*local, written.files, std::nullopt);
    return written;
}

// Collects the checksums of the local day reports in all forms and languages, and those that their
// JSON remembers from earlier versions. Drives get the same bytes, so a match there marks a report
// as ours.
QSet<QString> ReportWriter::writtenForDay(const QString& local) {
    QSet<QString> hashes;
    for (const QString& file : QDir(local).entryList(QDir::Files, QDir::Unsorted)) {
        if (!subject(Kind::day, file)) continue;
        const QString path = local + u'/' + file;
        if (const auto hash = checksum(path)) hashes << *hash;
        if (!file.endsWith(u".json"_s)) continue;
        try {
            const Json report = parseJSON(readFile(path, largestReport));
            if (report.contains("writtenSHA256"))
                for (const QString& hash : fromJSON<QList<QString>>(report["writtenSHA256"])) hashes << hash;
        } catch (const TMError& error) {
            AppLog::write(u"day report not read: "_s + error.description());
        }
    }
    return hashes;
}

// Gives only the paths that were written; save() has logged the others. The bin in the XML keeps
// the name as given, while the files use its sanitized stem.
QList<QString> ReportWriter::writeExports(const QList<ExportClip>& clips, const QList<QString>& dirs,
                                          const QString& name) {
    QList<File> lists{{u"_Resolve.csv"_s, MetadataExport::resolveCSV(clips).toUtf8()}};
    for (const auto& log : MetadataExport::ale(clips)) lists << File{log.ending, log.content.toUtf8()};
    lists << File{u"_Premiere_FCP7.xml"_s, MetadataExport::fcp7XML(clips, name).toUtf8()};
    const QString base = stem(name);
    QList<QString> written;
    for (const QString& folder : dirs)
        for (const File& list : lists)
            if (!save(folder, base + list.ending, list.content, devicePatience))
                written << folder + u'/' + base + list.ending;
    return written;
}

QString ReportWriter::baseName(Kind kind, const QString& name, ReportLanguage language) {
    return stem(name) + suffix(kind, language);
}

QString ReportWriter::numbered(const QString& fileName, int number) {
    if (number == 1) return fileName;
    qsizetype end = fileName.lastIndexOf(u'.');
    for (const Kind kind : {Kind::card, Kind::day})
        if (const auto name = subject(kind, fileName)) end = name->size();
    return fileName.left(end) + u"_%1"_s.arg(number) + fileName.mid(end);
}

// A001_Card_Report.pdf gives A001_Kartenbericht.pdf. The kind and the file type stay, and a name
// that is not a report's gives an empty list.
QStringList ReportWriter::inOtherLanguages(const QString& fileName) {
    const qsizetype dot = fileName.lastIndexOf(u'.');
    QStringList names;
    for (const Kind kind : {Kind::card, Kind::day})
        for (const ReportLanguage language : allCases<ReportLanguage>()) {
            if (!QStringView(fileName).left(dot).endsWith(suffix(kind, language))) continue;
            for (const ReportLanguage other : allCases<ReportLanguage>())
                if (other != language)
                    names << fileName.left(dot - suffix(kind, language).size()) + suffix(kind, other) +
                                 fileName.mid(dot);
        }
    return names;
}

void ReportWriter::remove(const QString& file, const QSet<QString>& own, Patience patience) {
    try {
        // The content is compared in the same call that deletes. A file with any other checksum
        // stays, and the caller is not told.
        callWithin(patience, [=] {
            if (own.contains(SHA256::hex(readFile(file, ReportWriter::largestReport))))
                HeldFolder(Paths::parent(file)).removeFile(Paths::name(file));
        });
    } catch (const std::exception&) {  // it is gone already
    }
}
