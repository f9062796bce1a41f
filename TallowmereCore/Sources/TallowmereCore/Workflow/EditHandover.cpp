/*
 * Builds the folder that editors take away after a shooting day, or renews one made earlier. A
 * single object does one run: it picks the folder, decides which cards and clips belong to the day
 * and where their originals can be found, then writes the lists, copies reports and proxies, and
 * ends with a note. Each stage leaves its findings in fields that later ones read, so the stages
 * cannot be swapped freely. Reading and writing in the folder goes through one wrapper with a time
 * limit. A failed list or day report ends the run, while a card report or proxy that cannot be
 * copied is logged and passed over.
 */
#include "Workflow/EditHandover.h"

#include <QDir>
#include <QFileInfo>
#include <cerrno>

#include "Cards/ClipFileNames.h"
#include "Files/AppLog.h"
#include "Files/WholeFile.h"
#include "History/CardDays.h"
#include "MHL/OwnCopies.h"
#include "Planning/CardListing.h"
#include "Planning/DestinationPicker.h"
#include "Platform/Mounts.h"
#include "Projects/FolderTemplate.h"
#include "Proxies/ProxyMaker.h"
#include "Reports/LocalReports.h"
#include "Reports/MetadataExport.h"
#include "Reports/ReportWriter.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Volumes/VolumeFolder.h"
#include "Workflow/CopySearch.h"

namespace {

// Two is the least width, not the most: 7 becomes 07, 12 stays 12 and 123 stays 123.
QString twoDigits(qint64 number) {
    return u"%1"_s.arg(number, 2, 10, QLatin1Char('0'));
}

// For the editors, always in German.
QString readMe(const EditHandover::Day& day, qint64 clips, const QStringList& avidLogs) {
    // The first log is the Avid.ale that the text below names outright. With a second one such as
    // Avid_25fps.ale this line names that one, and with a single log it is left out.
    const QString further =
        avidLogs.size() < 2
            ? QString()
            : u"           Clips mit anderer Bildrate stehen in %1, ebenso importieren.\n"_s.arg(
                  avidLogs.mid(1).join(u", "_s));
    // All three values go in with one call of arg, which fills the places in a single pass: a
    // project name that itself holds %2 is not filled in again.
    return OwnCopies::handoverTitle +
           u" %1, Drehtag %2 (%3)\n"_s.arg(day.project.name, QString::number(day.dayNumber), day.day) +
           QString::number(clips) +
           u" Clips. Originale liegen auf der Backup-Platte (Pfade in den Listen).\n"
           "\n"
           "Avid:      Avid.ale importieren (Bin > Import), dann mit den Originalen oder Proxys verknüpfen.\n"_s +
           further +
           u"Premiere:  Premiere_FCP7.xml importieren (Datei > Importieren).\n"
           "Resolve:   Clips importieren, dann Resolve.csv über \"Import Metadata\" (Media Pool) einlesen.\n"
           "Proxys:    im Ordner Proxys/<Rolle>, gleiche Namen wie die Originale.\n"
           "Berichte:  Tagesbericht.pdf und Kartenberichte/ (Prüfsummen, Clips, Standbilder).\n"
           "Prüflisten: Die ASC-MHL-Prüflisten liegen auf den Backup-Platten nicht im Kartenordner, sondern\n"
           "           unter <Drehtag>/Z_Kopierbericht/Prüfsummen/<Kamera>/<Rolle>/ascmhl. Wer einen Kartenordner\n"
           "           weitergibt, sollte diesen Ordner mitgeben. Programme wie Silverstack oder \"ascmhl verify\"\n"
           "           erwarten den Ordner ascmhl direkt im Kartenordner; dorthin kopiert, passen die Pfade.\n"
           "\n"
           "Erstellt von Vasterline."_s;
}

// Read back by chooseFolder to tell whose folder it is, so it has to keep the name under which it
// was written.
const QString clipList = u"Clipliste.csv"_s;
// Read back too: placeOf finds in it the paths to a drive that is away.
const QString placeList = u"Resolve.csv"_s;

// A clip is the same one wherever its card was copied.
QString identity(const CardReport::Clip& clip) {
    // Without a checksum the result is empty, which takeKnown treats as no identity: such a clip
    // is not taken for a repeated one, even if path and size agree.
    return clip.hash ? clip.meta.path + u'\n' + *clip.hash + u'\n' + QString::number(clip.size) : QString();
}

class Handover {
    // Throws when the target does not answer.
    template <class Work>
    auto onTarget(Work work) const {
        // Nothing comes back when the work has been silent for too long. That becomes ETIMEDOUT,
        // the number by which tryToCopy recognises a drive that hangs. The work passed in here
        // holds its own copies of paths and of the folder pointer instead of reaching into this
        // object.
        auto done = callWhileAlive(patience, std::move(work));
        if (!done) throw TMError::io(u"write "_s + result.folder, ETIMEDOUT);
        return *done;
    }

public:
    Handover(const EditHandover::Day& day, const QList<VolumeInfo>& volumes, const QString& target,
             std::chrono::duration<double> patience)
        : day(day), volumes(volumes), target(QDir::cleanPath(target)), patience(patience) {}

    EditHandover::Result make() {
        // Comes before anything is created on the drive.
        refuseCard();
        // Has to run before findCards and writeLists: it reads the earlier Resolve.csv, which the
        // one needs and the other replaces.
        chooseFolder();
        findCards();
        // Shared, so that each piece of work can hold the folder by its own pointer. Until now the
        // pointer is empty, so write, makeFolder and copy must not be called earlier.
        folder = onTarget([path = result.folder](Heartbeat&) {
            return std::make_shared<const HeldFolder>(VolumeFolder::make(path, {}));
        });
        writeLists();
        // A path to a report that does not exist is passed over. One that exists has to arrive:
        // copy is called directly here, so its error leaves make.
        if (day.dayReport && QFileInfo::exists(*day.dayReport)) {
            copy(*day.dayReport, u"Tagesbericht.pdf"_s, true);
            result.files << result.folder + u"/Tagesbericht.pdf"_s;
        }
        copyCardReports();
        for (const Card& card : std::as_const(cards))
            if (card.report.kind == CardKind::video) copyProxies(card.report);
        // Needs the clip count and the names of the Avid logs, both of which are set in
        // writeLists.
        write(OwnCopies::handoverNote, readMe(day, result.clips, avidLogs));
        return result;
    }

private:
    void refuseCard() const {
        // The drive that holds the target is compared with each volume given. A volume without a
        // UUID cannot be looked up among the known cards and does not stop the hand-over.
        const auto drive = Mounts::driveRoot(target);
        for (const VolumeInfo& volume : volumes)
            if (drive == volume.mountPath && volume.uuid && DestinationPicker::isKnownCard(*volume.uuid))
                throw TMError::message(text("„%1“ ist eine Kamerakarte. Darauf wird nichts geschrieben.",
                                            "“%1” is a camera card. Nothing is written to it.", volume.name));
    }

    // An earlier one of this day is brought up to date. That of another computer, or of a project with the
    // same name, stays.
    void chooseFolder() {
        const QString usual =
            target + u'/' + EditHandover::folderName(day.project.name, day.dayNumber, day.day);
        // Tried first, then the same name with _2, _3 and so on, up to the first folder whose list
        // is not that of others. This can be a folder of this day, one whose list has no clips, or
        // one that does not exist yet.
        result.folder = usual;
        for (int number = 2; isOfOthers(result.folder + u'/' + clipList); ++number)
            result.folder = usual + u"_%1"_s.arg(number);
        earlierPlaces = read(result.folder + u'/' + placeList);
    }

    // Nothing where there is no such file.
    QString read(const QString& file) const {
        // The check and the reading are one piece of work, so a drive that hangs in either of them
        // ends in the same error.
        return onTarget([file](Heartbeat&) {
            return QFileInfo::exists(file) ? QString::fromUtf8(readFile(file, ReportWriter::largestReport))
                                           : QString();
        });
    }

    // It has clips, and none of ours.
    bool isOfOthers(const QString& listFile) const {
        const QString list = read(listFile);
        // An empty report gives the table without clips. writeLists joins one table per card, so
        // this text can stand in the list several times; remove takes out each of them. A missing
        // file reads as empty and so belongs to nobody.
        const QString head = MetadataExport::clipCSV(CardReport());
        if (QString(list).remove(head).isEmpty()) return false;
        // One common clip is enough to make the folder ours. A clip with a checksum is looked for
        // by that alone, since another card may well use the same path.
        for (const CardReport& report : day.reports)
            for (const CardReport::Clip& clip : report.clips)
                if (list.contains(clip.hash.value_or(clip.meta.path))) return false;
        return true;
    }

    // A report with the place from which its clips are handed over. Without a place it still
    // counts for Clipliste.csv, but not for the lists that lead to files.
    struct Card {
        CardReport report;  // with the clips that no other card has
        std::optional<QString> copy;
        bool isRepeated = false;  // all of its clips are those of others
    };

    // A card that goes on for days brings each clip once.
    bool isOfOtherDay(const CardReport& report, const QString& clip) const {
        // If the report's record is not among those of the day, nothing tells when its clips were
        // shot, and all of them stay.
        for (const CardRecord& record : day.records)
            if (record.id == report.recordID) return !CardDays(day.day, day.until).contain(record, clip);
        return false;
    }

    void findCards() {
        // Each report is taken as a copy, because its clips are thinned out here while the day
        // stays as it was given.
        for (CardReport report : day.reports) {
            const auto others = report.clips.removeIf(
                [&](const CardReport::Clip& clip) { return isOfOtherDay(report, clip.meta.path); });
            // A card that has clips of other days only is dropped without being named as left out.
            // One that had no clips from the start stays.
            if (others > 0 && report.clips.isEmpty()) continue;
            // An unknown camera gets no place even when its copy is connected. That is what keeps
            // its clips out of the lists with paths.
            cards << Card{report, report.kind == CardKind::unknown ? std::nullopt : placeOf(report)};
        }
        // One that was copied again as another card has two reports. Its clips are handed over once.
        QSet<QString> known;
        // Removes the clips that an earlier card has brought and notes the new ones. If one card
        // has clips 1 and 2, a second with 1 and 2 ends up empty and repeated, while a third with
        // 1, 2 and 3 keeps 3. A card that was empty before is not repeated, since nothing was
        // removed.
        const auto takeKnown = [&](Card& card) {
            const auto count = card.report.clips.removeIf([&](const CardReport::Clip& clip) {
                const QString id = identity(clip);
                const bool isKnown = known.contains(id);
                if (!id.isEmpty()) known << id;
                return isKnown;
            });
            card.isRepeated = count > 0 && card.report.clips.isEmpty();
        };
        // Cards with a place go first. Otherwise a card that is away could claim a clip, and the
        // connected card that also has it would lose it, leaving the clip without a path.
        for (Card& card : cards)
            if (card.copy) takeKnown(card);
        for (Card& card : cards)
            if (!card.copy) takeKnown(card);
        cards.removeIf([](const Card& card) { return card.isRepeated; });

        for (const Card& card : std::as_const(cards))
            if (!card.copy)
                leaveOut(card.report.roll, card.report.kind == CardKind::unknown
                                               ? EditHandover::LeftOut::unknownCamera
                                               : EditHandover::LeftOut::notConnected);
        for (const CardRecord& record : day.records) {
            // A copy that failed is no loss when the next one was made.
            const bool hasReport = std::ranges::any_of(day.reports, [&](const CardReport& report) {
                // A report covers a record if it is of that record, or if the roll is the same and
                // either the report names no record or the record has no copies. So when a first
                // try at roll A001 copied nothing and a second one has a report, the first is not
                // named.
                const bool isSameRoll = report.roll == record.roll;
                return report.recordID == record.id ||
                       (isSameRoll && (!report.recordID || record.copies.isEmpty()));
            });
            // A card without a report that is still being copied is not named either.
            if (hasReport || record.status == CardStatus::copying) continue;
            leaveOut(record.roll, record.copies.isEmpty() ? EditHandover::LeftOut::notCopied
                                                          : EditHandover::LeftOut::noReport);
        }
    }

    void leaveOut(const QString& roll, EditHandover::LeftOut reason) {
        // Several records can share a roll; each roll is named once per reason.
        if (!result.leftOut[reason].contains(roll)) result.leftOut[reason] << roll;
    }

    void writeLists() {
        QList<ExportClip> clips, picture;
        QString table;
        for (const auto& [report, copy, isRepeated] : std::as_const(cards)) {
            table += MetadataExport::clipCSV(report);
            if (!copy) continue;
            for (const CardReport::Clip& clip : report.clips) {
                const ExportClip entry{.meta = clip.meta,
                                       .file = *copy + u'/' + clip.meta.path,
                                       .roll = report.roll,
                                       .cameraName = report.cameraName,
                                       .day = day.day,
                                       .dayNumber = day.dayNumber,
                                       .model = report.model};
                clips << entry;
                // The Avid logs get the clips of video cards alone, the Premiere and Resolve lists
                // those of other kinds as well.
                if (report.kind == CardKind::video) picture << entry;
            }
        }
        result.clips = clips.size();
        writeAvidLogs(picture);
        write(u"Premiere_FCP7.xml"_s, MetadataExport::fcp7XML(clips, u"DT"_s + twoDigits(day.dayNumber)));
        write(placeList, MetadataExport::resolveCSV(clips));
        // Comes after the other lists: if one of them fails in a new folder, no clip list is there
        // yet, and the next run takes the same folder again instead of one with _2.
        write(clipList, table);
    }

    void writeAvidLogs(const QList<ExportClip>& clips) {
        for (const auto& log : MetadataExport::ale(clips)) {
            avidLogs << u"Avid"_s + log.ending;
            write(avidLogs.last(), log.content);
        }
        // Of a frame rate that an earlier hand-over had beside the first.
        onTarget([folder = folder, names = avidLogs](Heartbeat&) {
            for (const QString& name : QDir(folder->heldPath()).entryList({u"Avid_*fps.ale"_s}, QDir::Files))
                if (!names.contains(name)) folder->removeFile(name);
        });
    }

    // A drive may be away when the hand-over is made again. Where its lists have led to the card, they go on
    // doing so.
    std::optional<QString> placeOf(const CardReport& report) const {
        if (const auto copy = copyOf(report)) return copy;
        for (const CardRecord& record : day.records)
            for (const VerifiedCopy& copy : record.copies) {
                // Here only the report's own record counts, not another one with the same roll,
                // and only a copy that is proved.
                if (record.id != report.recordID || copy.state() != CopyState::proved) continue;
                const bool isListed = std::ranges::any_of(report.clips, [&](const CardReport::Clip& clip) {
                    // The folder is looked for as a whole cell, between commas or in quotes.
                    // Without these bounds /Volumes/A/R1 would also be found in /Volumes/A/R10.
                    // One listed clip is enough for the whole card.
                    const QString folder = Paths::parent(copy.rollPath + u'/' + clip.meta.path);
                    return earlierPlaces.contains(u',' + folder + u',') ||
                           earlierPlaces.contains(u'"' + folder + u'"');
                });
                if (isListed) return copy.rollPath;
            }
        return std::nullopt;
    }

    // Where the editors find the card's files. A roll may have several records: some offloads failed.
    std::optional<QString> copyOf(const CardReport& report) const {
        // If the report's own record is there, its answer is final, even when it is none. Rolls
        // are compared only when that record is not in the day.
        for (const CardRecord& record : day.records)
            if (record.id == report.recordID) return copyOf(record);
        for (const CardRecord& record : day.records) {
            if (record.roll != report.roll) continue;
            if (const auto copy = copyOf(record)) return copy;
        }
        return std::nullopt;
    }

    // Best on the very drive that they get. One that is known to be damaged is only better than none.
    std::optional<QString> copyOf(const CardRecord& record) const {
        const auto drive = Mounts::driveRoot(target);
        std::optional<QString> first, damaged;
        // With a damaged copy on drive A, a proved one on B and a proved one on the target's
        // drive, the last is returned at once. Without it B wins, and A is used only if B is not
        // found either.
        for (const VerifiedCopy& copy : record.copies) {
            const auto found = CopySearch{volumes, patience}.locate(copy);
            const bool isProved = copy.state() == CopyState::proved;
            if (found && isProved && drive && Paths::liesIn(*found, *drive)) return found;
            // The first find of each sort stays. A copy that is not found leaves the slot empty
            // for the next one.
            auto& best = isProved ? first : damaged;
            if (!best) best = found;
        }
        return first ? first : damaged;
    }

    void copyCardReports() {
        const QString place = u"Kartenberichte"_s;
        const QList<QString> reports = LocalReports::pdfs(day.project, day.day, day.records);
        if (!reports.isEmpty()) makeFolder(place);
        QSet<QString> names;
        for (const QString& report : reports) {
            // Cards of two days can have the same name.
            QString name = Paths::name(report);
            // Each number is put on the original name and not on the one tried before, so the
            // numbers do not pile up.
            for (int number = 2; names.contains(name); ++number)
                name = ReportWriter::numbered(Paths::name(report), number);
            names << name;
            tryToCopy(report, place + u'/' + name, true);
        }
        // Those in another language that an earlier hand-over has brought.
        for (const QString& name : names)
            for (const QString& other : ReportWriter::inOtherLanguages(name))
                if (!names.contains(other))
                    onTarget([folder = folder, file = place + u'/' + other](Heartbeat&) {
                        folder->removeFile(file);
                    });
    }

    // A card that goes on for days has the proxies of all of them in one folder.
    void leaveOutOtherDays(const CardReport& report, QStringList& proxies) const {
        QSet<QString> ofDay, others;
        for (const CardRecord& record : day.records) {
            // A record without later clips is not split over days, so none of its proxies are
            // taken out.
            if (record.id != report.recordID || !record.laterClips) continue;
            const auto names = ClipFileNames::of(CardListing::clipsOf(record));
            for (auto name = names.begin(); name != names.end(); ++name)
                (isOfOtherDay(report, name.key()) ? others : ofDay)
                    << Paths::name(ProxyMaker::proxyFile(*name, {}));
        }
        // Proxies are told apart by file name only. If a clip of this day and one of another lead
        // to the same name, the proxy stays, as does a file that belongs to no known clip.
        others -= ofDay;
        proxies.removeIf([&](const QString& proxy) { return others.contains(proxy); });
    }

    QString proxiesOf(const CardReport& report) const {
        // A matching record without a proxy folder does not end the search; the next one that
        // matches may have one.
        for (const CardRecord& record : day.records)
            if (report.recordID ? record.id == report.recordID : record.roll == report.roll)
                if (const QString folder = day.proxyFolders.value(record.id); !folder.isEmpty())
                    return folder;
        return {};
    }

    void copyProxies(const CardReport& report) {
        const QString from = proxiesOf(report);
        // An empty path is not put into this map, so cards without a proxy folder get past this
        // line and are counted below.
        if (proxyFolders.contains(from)) return;  // that of two cards with one name
        auto names =
            from.isEmpty() ? std::nullopt : callWithin(patience, [from]() -> std::optional<QStringList> {
                                                if (!QFileInfo::exists(from)) return std::nullopt;
                                                return QDir(from).entryList(QDir::Files);
                                            }).value_or(std::nullopt);
        if (!names) {
            // Counts the clips that are still in the report, so those of other days and repeated
            // ones are not reported as missing.
            result.missingProxies += report.clips.size();
            return;
        }
        leaveOutOtherDays(report, *names);
        const QString usual = u"Proxys/"_s + FolderTemplate::sanitize(report.roll);
        QString place = usual;
        // Two cards with roll A001 and different proxy folders give Proxys/A001 and Proxys/A001_2.
        for (int number = 2; proxyFolders.values().contains(place); ++number)
            place = usual + u"_%1"_s.arg(number);
        makeFolder(place);
        proxyFolders[from] = place;
        // Each card starts anew, because its proxies may lie on another drive than those of the
        // card before.
        isSilent = false;
        for (const QString& name : *names)
            ++(tryToCopy(from + u'/' + name, place + u'/' + name, false) ? result.proxies
                                                                         : result.missingProxies);
    }

    // --- writing. All paths are relative to the folder.

    void write(const QString& name, const QString& content) {
        onTarget([folder = folder, name, content = content.toUtf8()](Heartbeat&) {
            WholeFile::save(*folder, name, content);
        });
        result.files << result.folder + u'/' + name;
    }

    void makeFolder(const QString& path) const {
        onTarget([folder = folder, path](Heartbeat&) { folder->makeFolder(path); });
    }

    void copy(const QString& file, const QString& path, bool replace) const {
        onTarget([folder = folder, file, path, replace](Heartbeat& heart) {
            // For a proxy, the dates decide. If source and copy are both of 10:00, the copy stays.
            // A source made again at 11:00 replaces it, and a copy that was written to at 12:00
            // stays. With replace set, as for reports, dates do not matter.
            const auto made = RawIO::stat(file);
            // A proxy that was made again is newer. One into which the editors' program has written is, too.
            if (const auto present = folder->stat(path);
                present && !replace && !(made && ProxyMaker::isOlder(*present, *made)))
                return;
            // The beats show that the copy goes on, so the limit applies to silence and not to the
            // time a large file takes.
            WholeFile::copy(file, *folder, path, true, [&heart] { heart.beat(); });
            // Gives the copy the date of its source, which the comparison above relies on at the
            // next hand-over. It has to follow the copying, since writing changes the date.
            if (made && !replace)
                RawIO::setDates(RawIO::File(folder->openRead(path)).fd(),
                                dateFromSeconds(double(made->st_mtim.tv_sec)), std::nullopt);
        });
    }

    bool tryToCopy(const QString& file, const QString& path, bool replace) {
        if (isSilent) return false;
        try {
            copy(file, path, replace);
            return true;
        } catch (const TMError& error) {
            AppLog::write(u"not handed over: "_s + error.description());
            // Only a drive that does not answer makes the following calls give up at once. A file
            // that fails for another reason costs just itself.
            isSilent = error.errorNumber() == ETIMEDOUT;
            return false;
        }
    }

    // A reference: the caller's day has to outlive this object. EditHandover::make uses the object
    // within a single expression.
    const EditHandover::Day& day;
    const QList<VolumeInfo> volumes;
    const QString target;
    const std::chrono::duration<double> patience;
    std::shared_ptr<const HeldFolder> folder;
    EditHandover::Result result;
    QString earlierPlaces;  // the list of the hand-over that is brought up to date
    QList<Card> cards;
    QStringList avidLogs;                 // the names of these files
    QMap<QString, QString> proxyFolders;  // those that were copied, and where they are now
    bool isSilent = false;                // one drive that hangs is not waited for with every file
};

}  // namespace

EditHandover::Result EditHandover::make(const Day& day, const QList<VolumeInfo>& volumes,
                                        const QString& target, std::chrono::duration<double> patience) {
    return Handover(day, volumes, target, patience).make();
}

QString EditHandover::folderName(const QString& project, qint64 dayNumber, const QString& day) {
    // Only the project name is shortened. Number and day, which tell the folders of one project
    // apart, are not cut here. Day 7 gives _DT07_ in the middle of the name.
    return u"%1_DT%2_%3_Schnitt"_s.arg(Paths::shortened(FolderTemplate::sanitize(project), 200),
                                       twoDigits(dayNumber), FolderTemplate::sanitize(day));
}
