/*
 * Searches the files of card records for words and tells on which drives each one lies. A search
 * first settles which words the card itself answers, then looks for the rest in each file's path,
 * note and earlier drives. Matches become hits in the order of the cards, newest shooting day
 * first, with a place for each copy that holds the file. If wanted, the connected drives are then
 * asked whether the files are still there. Hits can be written out as a table for spreadsheets.
 */
#include "History/FootageIndex.h"

#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>

#include "Cards/MediaTypes.h"
#include "Support/Text.h"
#include "Support/TimedProbe.h"

using namespace std::chrono_literals;

namespace {

using FootageIndex::Hit;
using FootageIndex::Place;

// The mounted drives, by id and by name. If two report the same id, the first one counts. Names
// serve only for copies that were recorded without an id.
struct Mounted {
    QHash<QString, VolumeInfo> byUUID;
    QSet<QString> names;

    explicit Mounted(const QList<VolumeInfo>& volumes) {
        for (const VolumeInfo& volume : volumes) {
            names.insert(volume.name);
            if (volume.uuid && !byUUID.contains(*volume.uuid)) byUUID.insert(*volume.uuid, volume);
        }
    }
};

// A path without a slash is its own last component, since lastIndexOf then gives -1. The view
// points into the path, which has to outlive it.
QStringView lastComponent(const QString& path) {
    return QStringView(path).mid(path.lastIndexOf(u'/') + 1);
}

// Texts are searched in one form: file systems and keyboards differ in how they write "ü".
QString searchable(const QString& text) {
    return Text::composed(text.toLower());
}

// The copies of an earlier state of the card that hold this very file.
QList<VerifiedCopy> earlierCopies(const CardRecord& card, const QString& path, quint64 size) {
    QList<VerifiedCopy> copies;
    if (!card.earlierCopies) return copies;
    for (const EarlierCopy& earlier : *card.earlierCopies) {
        // The path alone is not enough: a file of the same name with another size is another state
        // of it, and that copy would not hold what the hit shows.
        const auto file = earlier.files.constFind(path);
        if (file != earlier.files.constEnd() && *file == size) copies << earlier.copy;
    }
    return copies;
}

// What all files of a card have in common. Shooting day 3 is written "DT03", so "dt03" finds it
// and "dt3" does not. Drives of earlier copies are missing here, because they may hold only some
// of the files; matches asks for them file by file.
QString cardText(const CardRecord& card, const QMap<QUuid, QString>& projectNames) {
    QStringList volumes;
    for (const VerifiedCopy& copy : card.copies) volumes << copy.volumeName;
    const QStringList parts{card.roll,
                            card.cameraName,
                            card.model.value_or(QString()),
                            card.day,
                            u"DT%1"_s.arg(card.dayNumber, 2, 10, QLatin1Char('0')),
                            card.cardName,
                            projectNames.value(card.projectID),
                            volumes.join(u' ')};
    return searchable(parts.join(u' '));
}

// A good clip is found by the German and the English word, whatever language the reports have.
QString noteText(const ClipNote& note) {
    return searchable(note.scene + u' ' + note.take + u' ' + note.comment + u' ' +
                      (note.good ? u"gut good"_s : QString()));
}

// Which of these files are there; nothing when their drive does not answer.
std::optional<QList<bool>> lookAt(const QString& drive, const QStringList& files) {
    // One probe serves all calls, so it has to be static. The list of files is copied into the
    // question, which therefore does not depend on the caller's list.
    static TimedProbe<QList<bool>> drives(5min);
    return drives.ask(drive, 5s, [files] {
        QList<bool> found;
        for (const QString& file : files) found << QFileInfo::exists(file);
        return std::optional(found);
    });
}

// Each drive is asked for many files at once, and no longer once it is silent.
void checkFiles(QList<Hit>& hits, const std::function<bool()>& isCancelled) {
    // Fills in `present` for places on connected drives. It stays unset where a drive is away or
    // silent, or the search was cancelled, which is not the same as a missing file. 250 files on
    // one drive are asked for as 100, 100 and 50.
    constexpr qsizetype atOnce = 100;
    QMap<QString, QList<Place*>> drives;
    // The pointers lead into `hits`, so the list must not grow or shrink until the answers are
    // written back.
    for (Hit& hit : hits)
        for (Place& place : hit.places)
            if (place.connected) drives[place.volumeUUID.value_or(place.volumeName)] << &place;
    for (auto drive = drives.begin(); drive != drives.end(); ++drive)
        for (qsizetype start = 0; start < drive->size(); start += atOnce) {
            if (isCancelled && isCancelled()) return;
            const QList<Place*> places = drive->mid(start, atOnce);
            QStringList files;
            for (const Place* place : places) files << place->path;
            const auto found = lookAt(drive.key(), files);
            // Ends the questions to this drive only; the next drive still gets its turn.
            if (!found) break;
            for (qsizetype i = 0; i < places.size(); ++i) places[i]->present = found->at(i);
        }
}

// Where the clip lies in this copy, and whether its drive is connected. Whether the file itself is
// there is left to checkFiles.
Place placeOf(const VerifiedCopy& copy, const QString& clip, const Mounted& mounted) {
    Place place{.volumeName = copy.volumeName,
                .volumeUUID = copy.volumeUUID,
                .path = copy.rollPath + u'/' + clip,
                .verifiedAt = copy.verifiedAt,
                .state = copy.state()};
    if (copy.volumeUUID) {
        const auto volume = mounted.byUUID.constFind(*copy.volumeUUID);
        place.connected = volume != mounted.byUUID.constEnd();
        // The drive may be mounted under another name now.
        if (place.connected && copy.pathInVolume) {
            // A volume mounted at "/" gets an empty root, or the path would begin with two
            // slashes. With the root "/Volumes/A", the folder "Day1/A001" and the clip "C1.mov",
            // the path is "/Volumes/A/Day1/A001/C1.mov".
            const QString root = volume->mountPath == QLatin1String("/") ? QString() : volume->mountPath;
            const QString folder = copy.pathInVolume->isEmpty() ? root : root + u'/' + *copy.pathInVolume;
            place.path = folder + u'/' + clip;
        }
    } else {
        // Without an id, another drive of the same name could be taken for this one, so the roll
        // folder has to be there as well. A drive that does not answer counts as not connected.
        // The name is tested first, so that no drive is asked in vain.
        place.connected = mounted.names.contains(copy.volumeName) &&
                          lookAt(copy.volumeName, {copy.rollPath}).value_or(QList{false}).first();
    }
    return place;
}

Hit hitFor(const CardRecord& card, const QString& path, quint64 size, const Mounted& mounted) {
    Hit hit;
    hit.recordID = card.id;
    hit.projectID = card.projectID;
    hit.path = path;
    hit.name = lastComponent(path).toString();
    hit.size = size;
    hit.roll = card.roll;
    hit.camera = card.cameraName;
    hit.model = card.model;
    hit.day = card.day;
    hit.dayNumber = card.dayNumber;
    if (card.clipNotes && card.clipNotes->contains(path)) hit.note = card.clipNotes->value(path);
    // Copies in `copies` hold every current file, so they need no look at their contents. A file
    // that was since deleted on the card is not in `files` and gets places from earlier copies
    // only.
    if (card.files.contains(path))
        for (const VerifiedCopy& copy : card.copies) hit.places << placeOf(copy, path, mounted);
    for (const VerifiedCopy& copy : earlierCopies(card, path, size))
        hit.places << placeOf(copy, path, mounted);
    return hit;
}

// Lower-cases a path into a buffer that is used again for the next one: a search looks at millions.
void lowerCase(const QString& path, QString& buffer) {
    buffer.resize(path.size());
    QChar* to = buffer.data();
    for (const QChar c : path) {
        if (c.unicode() >= 0x80) {
            // Beyond ASCII, lower case and composed letters need the full way, and the whole path
            // is done again from the start. Both ways must give the same form as the words of the
            // query, or contains would miss them.
            buffer = searchable(path);
            return;
        }
        *to++ = c >= u'A' && c <= u'Z' ? QChar(c.unicode() | 0x20) : c;
    }
}

// Also the files that were deleted on the card since, where a copy still has them.
QMap<QString, quint64> everyFile(const CardRecord& card) {
    // The current size wins over earlier ones. Among earlier copies, the first that names a file
    // gives its size.
    QMap<QString, quint64> files = card.files;
    if (card.earlierCopies)
        for (const EarlierCopy& earlier : *card.earlierCopies)
            for (auto file = earlier.files.begin(); file != earlier.files.end(); ++file)
                if (!files.contains(file.key())) files.insert(file.key(), *file);
    return files;
}

struct Match {
    QString path;
    quint64 size;
};

// The matching files of one card in path order. No word holds a blank and the parts of a clip's text are
// joined by blanks, so each part can be asked by itself: the card's words once for all its files.
QList<Match> matches(const CardRecord& card, const QStringList& words,
                     const QMap<QUuid, QString>& projectNames, bool onlyClips,
                     const std::function<bool()>& stopped) {
    // The words that the card's own text does not answer. For "a001 c002" and a card of roll A001,
    // only "c002" is left to be found in each file. If none is left, every file that passes the
    // filter below matches, as it does for an empty query.
    QStringList open;
    if (!words.isEmpty()) {
        const QString text = cardText(card, projectNames);
        for (const QString& word : words)
            if (!text.contains(word)) open << word;
    }
    QList<Match> found;
    QString path;
    const QMap<QString, quint64> files = everyFile(card);
    for (auto file = files.begin(); file != files.end() && !stopped(); ++file) {
        const QStringView name = lastComponent(file.key());
        // Hidden files are never hits, even when the search is not limited to clips.
        if (name.startsWith(u'.') || (onlyClips && !MediaTypes::ofFile(name).is(MediaUse::found))) continue;
        if (!open.isEmpty()) {
            lowerCase(file.key(), path);
            QString more;
            if (card.clipNotes && card.clipNotes->contains(file.key()))
                more = noteText(card.clipNotes->value(file.key()));
            // The blank in front keeps a drive's name from running together with the note or the
            // name before it, which could make up a word that stands in neither.
            for (const VerifiedCopy& copy : earlierCopies(card, file.key(), file.value()))
                more += u' ' + searchable(copy.volumeName);
            const auto occurs = [&](const QString& word) {
                return path.contains(word) || more.contains(word);
            };
            if (!std::all_of(open.begin(), open.end(), occurs)) continue;
        }
        found.append({file.key(), file.value()});
    }
    const auto byPath = [](const Match& a, const Match& b) { return Text::precedes(a.path, b.path); };
    // The map is in the order of QString's own comparison, which may differ from the one used for
    // display. Mostly testing is enough, and the sort is spared.
    if (!std::is_sorted(found.begin(), found.end(), byPath))
        std::stable_sort(found.begin(), found.end(), byPath);
    return found;
}

}  // namespace

// The same path may occur on many cards, so the record's id comes first.
QString FootageIndex::Hit::id() const {
    return recordID.toString(QUuid::WithoutBraces).toUpper() + u'/' + path;
}

QList<FootageIndex::Hit> FootageIndex::search(const QString& query, const QList<CardRecord>& cards,
                                              const QMap<QUuid, QString>& projectNames,
                                              const QList<VolumeInfo>& mounted, bool onlyClips,
                                              qsizetype limit, bool looksAtFiles,
                                              const std::function<bool()>& isCancelled) {
    // With Unicode properties, no-break and other wide blanks also separate words.
    static const QRegularExpression blanks(u"\\s+"_s, QRegularExpression::UseUnicodePropertiesOption);
    const QStringList words = searchable(query).split(blanks, Qt::SkipEmptyParts);
    const Mounted volumes(mounted);

    QList<const CardRecord*> ordered;
    for (const CardRecord& card : cards) ordered.append(&card);
    // Newest day first, and within a day the highest roll. Days are written "yyyy-MM-dd", so their
    // order as text is their order in time. Cards that agree in both stay as they were given.
    std::stable_sort(ordered.begin(), ordered.end(), [](const CardRecord* a, const CardRecord* b) {
        if (!Text::equal(a->day, b->day)) return Text::precedes(b->day, a->day);
        return Text::precedes(b->roll, a->roll);
    });

    // All cores look through the cards, in batches that grow: a search that finds much ends after the first
    // few cards, and one that finds little has everything read at once.
    QList<Hit> hits;
    std::atomic<bool> cancelled = false;
    // Batches hold 8, 32, 128 cards and so on: 100 cards are read as 8, 32 and 60. The limit is
    // only looked at between batches, so a batch that was begun is read to its end unless it is
    // cancelled.
    for (qsizetype start = 0, batch = 8; start < ordered.size() && hits.size() < limit && !cancelled;
         start += batch, batch *= 4) {
        if (isCancelled && isCancelled()) break;
        const qsizetype end = std::min(start + batch, ordered.size());
        std::vector<QList<Match>> found(size_t(end - start));
        std::atomic<qsizetype> next = start;
        const auto work = [&](const std::function<bool()>& stopped) {
            // Each thread draws the next card from the counter, so no card is read twice. It
            // writes only to that card's own slot in `found`, which is why no lock is needed.
            for (qsizetype i = next++; i < end && !cancelled; i = next++)
                found[size_t(i - start)] = matches(*ordered[i], words, projectNames, onlyClips, stopped);
        };
        std::vector<std::thread> helpers;
        // The first batch is done by the calling thread alone. Later ones get one helper less than
        // there are cores, as the caller works too. If the number of cores is unknown, it is 0,
        // and there are no helpers.
        for (unsigned i = 1; batch > 8 && i < std::thread::hardware_concurrency(); ++i)
            helpers.emplace_back(work, [&] { return cancelled.load(); });
        // Only the calling thread calls isCancelled, so it need not be thread-safe. The helpers
        // learn of it through the flag.
        work([&] {
            if (isCancelled && isCancelled()) cancelled = true;
            return cancelled.load();
        });
        // The helpers use `found`, `next` and `work` by reference, so they must have ended before
        // the results are read and these go out of scope.
        for (std::thread& helper : helpers) helper.join();

        // Taken in the order of the cards, whichever thread was done first. Places are worked out
        // only for hits within the limit, because that may mean asking a drive. After a
        // cancellation, what was found so far is still given back.
        for (qsizetype i = start; i < end; ++i)
            for (const Match& match : found[size_t(i - start)])
                if (hits.size() < limit) hits << hitFor(*ordered[i], match.path, match.size, volumes);
    }
    if (looksAtFiles && !cancelled) checkFiles(hits, isCancelled);
    return hits;
}

namespace {

// As spreadsheets read it: a quotation mark at the beginning would take in everything up to the next one, and
// one of these signs would begin a formula. An invisible space keeps that text a text.
QString tsvCell(QString text) {
    // A tab or line break inside a cell would begin a new cell or row.
    text.replace(u'\t', u' ').replace(u'\n', u' ');
    if (!text.isEmpty() && u"=+-@"_s.contains(text.front())) text.prepend(QChar(0x200b));
    if (!text.startsWith(u'"')) return text;
    // Quotation marks within are doubled, so "A" cam becomes """A"" cam". A text with one only
    // further on, such as 5" disk, is left as it is.
    return u'"' + text.replace(u'"', u"\"\""_s) + u'"';
}

}  // namespace

QString FootageIndex::tsv(const QList<Hit>& hits, const QMap<QUuid, QString>& projectNames) {
    QString text = u"Clip\tPfad\tRolle\tKamera\tDrehtag\tProjekt\tBytes\tPlatten\tNotiz\n"_s;
    for (const Hit& hit : hits) {
        QStringList drives;
        // A copy that is recorded as gone is named only if its file was just seen there. Without a
        // look at the drives `present` is unset, and such a copy is left out. Damaged copies are
        // named.
        for (const Place& place : hit.places)
            if (place.state != CopyState::gone || place.present == true) drives << place.volumeName;
        QStringList note;
        if (hit.note) {
            note = {hit.note->good ? u"★"_s : QString(), hit.note->scene, hit.note->take, hit.note->comment};
            note.removeAll(QString());
        }
        // These have to stay in the order of the headings above.
        QStringList cells{hit.name,
                          hit.path,
                          hit.roll,
                          hit.camera,
                          hit.day,
                          projectNames.value(hit.projectID),
                          QString::number(hit.size),
                          drives.join(u", "_s),
                          note.join(u' ')};
        for (QString& cell : cells) cell = tsvCell(cell);
        text += cells.join(u'\t') + u'\n';
    }
    return text;
}
