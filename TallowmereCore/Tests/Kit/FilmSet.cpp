/*
 * Plays the media of a film set, cards with their cameras and drives for the copies, and keeps an
 * account of its own of what lies on them. inCamera() records what a card holds, insert() adds
 * that to seen, and noteRead() marks it as read once the application knows it. look() lists the
 * drives, and drivesWith() compares these lists with the footage. goOn() does one random thing at
 * a time, and the generator behind it starts from the seed, so that a run can be repeated.
 */
#include "Kit/FilmSet.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QScopeGuard>

#include "Cards/MediaTypes.h"
#include "Cards/ShootDay.h"
#include "Kit/Command.h"
#include "Kit/TestClock.h"
#include "Kit/TestFiles.h"
#include "Platform/Mounts.h"
#include "Volumes/SystemVolumeProvider.h"

using namespace std::chrono_literals;

namespace {

constexpr qint64 driveSize = 64LL << 30;  // smaller ones are taken for sticks
const QString dock = u"DOCK"_s;

int number(const char* name, int standard) {
    // A variable that is set but is no number gives 0, not the standard.
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : standard;
}

QString keptImage(const TestDrive& disk) {
    return disk.image() + u".kept"_s;
}

}  // namespace

FilmSet::FilmSet(unsigned seed, const Options& options) : options(options), generator(seed) {
    // Both are shared on purpose: batch by the two BATCH cards, driveID by FILM_B and, in one of
    // two cases, the SSD.
    const quint32 batch = generator(), driveID = generator();
    const auto addCard = [&](Camera::Model model, TestDrive::Options medium) {
        const int number = int(cards.size()) + 1;  // or two cameras would record the same
        cards.push_back({std::make_shared<TestDrive>(std::move(medium)),
                         std::make_unique<Camera>(
                             model, Camera::Options{.number = number, .playable = options.playable})});
    };
    QList<Camera::Model> models{Camera::Model::fx3, Camera::Model::gopro, Camera::Model::photo};
    if (options.hasTwins) models << Camera::Model::gopro;
    for (const auto model : models) {
        const bool isOfBatch = options.hasTwins && model == Camera::Model::gopro;
        addCard(model, {.name = isOfBatch ? u"BATCH"_s : u"CARD%1"_s.arg(cards.size() + 1),
                        .fileSystem = "exfat",
                        .connected = false,
                        .volumeID = isOfBatch ? std::optional(batch) : std::nullopt});
        cards.back().isOfBatch = isOfBatch;
        inCamera(cards.back(), [](Camera& camera, const QString& path) {
            camera.format(path);
            camera.shoot(path, 2);
        });
    }
    for (const char* name : {"FILM_A", "FILM_B", "FILM_C"}) {
        TestDrive::Options drive{.name = name};
        if (options.hasTwins) {
            drive.size = driveSize;
            drive.serial = name;
            if (drives.size() == 1) drive.volumeID = driveID;
        }
        drives.push_back({.disk = std::make_shared<TestDrive>(drive)});
    }
    if (!options.hasTwins) return;
    // Empty at first. It has the number of a drive, or takes the place of one that is away.
    addCard(Camera::Model::blackmagic, {.name = "SSD",
                                        .size = driveSize,
                                        .connected = false,
                                        .volumeID = random(2) == 0 ? std::optional(driveID) : std::nullopt,
                                        .serial = "SSD"});
    ssd = cards.back().medium.get();
    // The same medium is in cards and in drives: it is inserted like a card, and what lies on it
    // is listed like a drive's. It comes after the three project drives, which keep the indexes 0
    // to 2.
    drives.push_back({.disk = cards.back().medium});
    // Changes nothing on the medium, but records it as empty.
    inCamera(cards.back(), [](Camera&, const QString&) {});

    editors = std::make_unique<TestDrive>(
        TestDrive::Options{.name = "EDIT", .fileSystem = "exfat", .size = driveSize, .serial = "EDIT"});
    TestFiles::make(editors->path(), {{"Film_DT01/Proxys/A001/A001C001_260301AB_proxy.mov", 5000}});
    TestFiles::write(editors->path("Film_DT01/LIESMICH.txt"),
                     "Schnittübergabe Film, Drehtag 1 (2026-03-01)\n");
    handedOver = TestFiles::listing(editors->path());
    editors->eject();
}

FilmSet::~FilmSet() {
    TestClock::reset();
}

// The application may eject it again as soon as it is copied.
void FilmSet::insert(const Card& card) {
    card.medium->connect();
    const auto volume = SystemVolumeProvider().volumeFor(card.medium->path());
    if (!volume || !volume->uuid) throw std::runtime_error("A card has no id");
    // A copy of the last record, with the number and the day of this insertion. It goes to the end
    // of seen, where lastInsertion() looks first.
    Footage now = lastOn(card);
    now.volumeID = *volume->uuid;
    now.day = ShootDay::today();
    seen << now;
}

void FilmSet::inCamera(Card& card, const std::function<void(Camera&, const QString&)>& use) {
    // The time of a camera does not go back with the test clock: after a correction by -6 h it
    // stays where it was, so new clips do not get earlier dates.
    card.camera->now = std::max(card.camera->now, currentDate());
    card.medium->inCamera([&](const QString& path) {
        use(*card.camera, path);
        Footage now{.medium = card.medium.get(), .allFiles = TestFiles::listing(path)};
        QMap<QString, quint64> sizes;
        QMap<QString, qint64> dates;
        for (auto file = now.allFiles.cbegin(); file != now.allFiles.cend(); ++file) {
            // allFiles keeps everything for writtenTo(), while files and clips take only footage
            // that this camera made.
            if (!MediaTypes::isFootage(file.key()) || !card.camera->hasMade(file.key())) continue;
            const QFileInfo info(path + u'/' + file.key());
            now.files[file.key()] = *file;
            sizes[file.key()] = quint64(info.size());
            dates[file.key()] = info.lastModified().toSecsSinceEpoch();
        }
        now.clips = clipsOf(sizes, dates);
        recorded[now.medium] = now;
    });
}

// Names a clip by path, size and second: a/1.mov with 500 bytes at second 90 becomes "a/1.mov 500
// 90". The same path recorded at another time is therefore another clip. A missing date counts as
// 0.
QSet<QString> FilmSet::clipsOf(const QMap<QString, quint64>& sizes, const QMap<QString, qint64>& dates) {
    QSet<QString> clips;
    for (auto file = sizes.begin(); file != sizes.end(); ++file)
        if (MediaTypes::isFootage(file.key()))
            clips << u"%1 %2 %3"_s.arg(file.key()).arg(*file).arg(dates.value(file.key()));
    return clips;
}

// Marks an insertion as read and drops the entries it replaces. A card read with clips 1 and 2
// that comes back with 2 and 3 stays one entry. If it was formatted and now has 4 and 5, the old
// entry that was read stays beside the new one, as its clips still need copies. The entry moves to
// the end, so earlier indexes into seen no longer hold.
void FilmSet::noteRead(qsizetype insertion) {
    Footage now = seen.takeAt(insertion);
    now.isRead = true;
    seen.removeIf([&](const Footage& other) {
        const bool isSame = other.medium == now.medium;
        // The same card goes on. Somebody may have deleted clips there.
        if (isSame && (other.clips.isEmpty() || other.clips.intersects(now.clips))) {
            // Being taken off passes on only if the clips are exactly the same; with a new or a
            // deleted one the card counts again.
            if (other.clips == now.clips && other.takenOffAt) now.takenOffAt = other.takenOffAt;
            return true;
        }
        // Unread entries with the same number go as well, also those of a twin that is away, since
        // the number alone does not tell them apart.
        return !other.isRead && other.volumeID == now.volumeID && (isSame || !other.medium->isConnected());
    });
    seen << now;
}

void FilmSet::noteAllRead() {
    for (const Card& card : cards) {
        const qsizetype last = lastInsertion(card.medium.get());
        if (card.medium->isConnected() && last >= 0 && !seen[last].isRead) noteRead(last);
    }
}

qsizetype FilmSet::lastInsertion(const TestDrive* medium) const {
    qsizetype index = seen.size() - 1;
    while (index >= 0 && seen[index].medium != medium) --index;
    // This is -1 if seen has no entry of the medium.
    return index;
}

void FilmSet::noteTakenOff(const std::function<bool(const Footage&)>& isMeant) {
    for (Footage& footage : seen)
        if (isMeant(footage)) footage.takenOffAt = drivesWith(footage);
}

void FilmSet::look(Drive& drive) {
    // A drive that is away keeps what was last seen on it.
    if (!drive.disk->isConnected()) return;
    const QStringList files = TestFiles::listing(drive.disk->path()).values();
    // The values of the listing are taken, not its paths, so a clip counts wherever it lies on the
    // drive. believed adds what an erased drive is still credited with.
    drive.holds = QSet<QString>(files.begin(), files.end()) + drive.believed;
    drive.everHeld += drive.holds;
}

void FilmSet::look() {
    for (Drive& drive : drives) look(drive);
}

void FilmSet::keepMoment(const std::function<void()>& meanwhile) {
    QList<TestDrive*> frozen;
    // Set up before the first freeze, so the disks thaw even if a copy fails.
    const auto thaw = qScopeGuard([&] {
        for (TestDrive* disk : std::as_const(frozen)) disk->freeze(false);
    });
    // First all of them: what is written on one may follow from what lies on another.
    for (const Drive& drive : drives) {
        if (!drive.disk->isConnected()) continue;
        drive.disk->freeze();
        frozen << drive.disk.get();
    }
    // Holes in the images stay holes; otherwise each copy would take up the full size, 64 GiB with
    // twins.
    for (const TestDrive* disk : std::as_const(frozen))
        runTool(u"cp"_s, {u"--sparse=always"_s, disk->image(), keptImage(*disk)});
    // The drives are still frozen, so this must not wait for anything to be written there.
    meanwhile();
}

void FilmSet::goBack() {
    for (const Drive& drive : drives) {
        const QString kept = keptImage(*drive.disk);
        // A drive that was away in keepMoment() has no kept image and stays as it is. Moving uses
        // the image up, so each moment can be gone back to once.
        if (!QFile::exists(kept)) continue;
        drive.disk->eject();
        runTool(u"mv"_s, {kept, drive.disk->image()});
        drive.disk->connect();
    }
}

void FilmSet::connectAll() {
    // The SSD is left to the next loop, where insert() also gives it an entry in seen.
    for (const Drive& drive : drives)
        if (!isSSD(drive.disk.get())) drive.disk->connect();
    for (const Card& card : cards)
        if (!card.medium->isConnected()) insert(card);
    if (editors) editors->connect();
}

void FilmSet::pull(TestDrive& disk) {
    if (!disk.isConnected()) return;
    // look() needs the drive connected, so this is the last chance to note what was copied to it.
    for (Drive& drive : drives)
        if (drive.disk.get() == &disk) look(drive);
    // An insertion that the application knows by now becomes read. If it does not know it, a card
    // keeps its unread entry and still needs copies.
    if (const qsizetype last = lastInsertion(&disk); last >= 0 && !seen[last].isRead) {
        if (isKnown(seen[last]))
            noteRead(last);
        else if (isSSD(&disk))
            seen.removeAt(last);  // a drive that nobody has read is nobody's concern
    }
    try {
        disk.pull();
    } catch (const std::runtime_error&) {
        disk.eject();  // the application has ejected it already
    }
}

QList<const TestDrive*> FilmSet::mountedCards() const {
    QList<const TestDrive*> mounted;
    // Being connected is not enough: the application may have unmounted a card, so the system's
    // mounts decide.
    for (const Mount& mount : Mounts::all())
        for (const Card& card : cards)
            if (card.medium->isConnected() && mount.source == card.medium->partition())
                mounted << card.medium.get();
    return mounted;
}

int FilmSet::drivesWith(const Footage& footage, QSet<QString> Drive::*held) const {
    // The clip with the fewest copies decides: with three clips on 2, 2 and 1 drives the answer is
    // 1. Footage without files gives the number of all drives.
    int fewest = int(drives.size());
    for (const QString& clip : footage.files)
        fewest = std::min(fewest, int(std::ranges::count_if(drives, [&](const Drive& drive) {
                              // What lies on the medium itself is no copy, which matters for the
                              // SSD, as it is among the drives.
                              return drive.disk.get() != footage.medium && (drive.*held).contains(clip);
                          })));
    return fewest;
}

bool FilmSet::isTakenOff(const Footage& footage) const {
    // Whoever takes a card off accepts the copies there are at that moment. Taken off with 2
    // drives and now on 1, it counts again; with 2 or 3 it stays off. Unread footage stays off in
    // any case.
    return footage.takenOffAt && (!footage.isRead || drivesWith(footage) >= *footage.takenOffAt);
}

QStringList FilmSet::writtenTo() const {
    QStringList changed;
    const auto compare = [&](const QString& name, const TestDrive& disk, const Files& before) {
        const Files now = TestFiles::listing(disk.path());
        // Goes through the files of both listings. The two defaults differ from each other, so a
        // file that was added or deleted is reported like one with other contents.
        for (const QString& file :
             QSet<QString>(now.keyBegin(), now.keyEnd()) + QSet<QString>(before.keyBegin(), before.keyEnd()))
            if (now.value(file, u"gone"_s) != before.value(file, u"new"_s))
                changed << u"%1 on %2"_s.arg(file, name);
    };
    const auto mounted = mountedCards();
    for (const Card& card : cards)
        if (const Footage footage = lastOn(card);
            mounted.contains(footage.medium) && !footage.clips.isEmpty())
            compare(nameOf(footage.medium), *card.medium, footage.allFiles);
    if (editors && editors->isConnected()) compare(u"the editors' drive"_s, *editors, handedOver);
    return changed;
}

QString FilmSet::nameOf(const TestDrive* medium) const {
    if (isSSD(medium)) return u"the SSD"_s;
    const auto card =
        std::ranges::find_if(cards, [&](const Card& card) { return card.medium.get() == medium; });
    return u"card %1"_s.arg(card - cards.begin() + 1);
}

QStringList FilmSet::state() const {
    QStringList lines;
    for (const Footage& footage : seen) {
        QStringList places;
        for (const Drive& drive : drives) {
            const auto isThere = [&](const QString& clip) { return drive.holds.contains(clip); };
            places << u"%1 on %2%3"_s.arg(std::ranges::count_if(footage.files, isThere))
                          .arg(drive.disk->path().section(u'/', -1),
                               drive.disk->isConnected() ? QString() : u" (away)"_s);
        }
        lines << u"%1 had %2 clips, %3%4: %5"_s.arg(
            nameOf(footage.medium) + u' ' + footage.volumeID.left(8), QString::number(footage.files.size()),
            footage.isRead ? u"read"_s : u"unread"_s, isTakenOff(footage) ? u", taken off"_s : QString(),
            places.join(u", "_s));
    }
    return lines;
}

// Two drives are used in turn in one dock, and sometimes without it.
QString FilmSet::changeDock(Drive& drive) {
    if (!options.hasTwins || &drive == &drives[0]) return {};
    const bool isInDock = random(2) == 0;
    // Once set, this stays, as goOn() asks for it when the drive is erased later. The callers have
    // the drive disconnected before it changes its place.
    drive.changesDocks |= isInDock;
    drive.disk->putInto(isInDock ? dock : drive.disk->path().section(u'/', -1));
    return isInDock ? u" in the dock"_s : QString();
}

// Those that something else can be taken for.
QString FilmSet::exchangeTwins() {
    // Number 0 means the editors' drive, 1 and 2 a project drive other than the first, 3 to 5 the
    // SSD, and 6 and 7 the first card of the batch. All this needs twins, so goOn() asks for them
    // before it calls.
    const int what = random(8);
    if (what == 0) {
        const bool comes = !editors->isConnected();
        comes ? editors->connect() : editors->eject();
        return comes ? u"the editors' drive comes"_s : u"the editors' drive goes"_s;
    }
    if (what < 3) {
        Drive& drive = drives[1 + random(projectDrives - 1)];
        pull(*drive.disk);
        const QString place = changeDock(drive);
        drive.disk->connect();
        return drive.disk->path().section(u'/', -1) + u" comes again"_s + place;
    }
    Card& card = what < 6 ? cards.back() : *std::ranges::find_if(cards, &Card::isOfBatch);
    pull(*card.medium);
    // 0 only formats, 1 formats and shoots, 2 and 3 only shoot.
    const int use = random(4);
    inCamera(card, [&](Camera& camera, const QString& path) {
        if (use < 2) camera.format(path);
        if (use > 0) camera.shoot(path);
    });
    const bool comes = random(4) > 0;
    if (comes) insert(card);
    return nameOf(card.medium.get()) + u" was in its camera"_s +
           (use < 2 ? u" and was formatted"_s : QString()) + (use > 0 ? u" and has new clips"_s : QString()) +
           (comes ? u", and comes"_s : QString());
}

QString FilmSet::goOn() {
    // Calls in which nothing was possible count too, so a day passes on each eighth call.
    if (options.movesClock && ++steps % 8 == 0) {  // no run is over on its first day
        TestClock::move(24h);
        return u"a day passes"_s;
    }
    Card& card = any(cards);
    Drive& drive = drives[random(projectDrives)];
    const bool isInserted = card.medium->isConnected(), isConnected = drive.disk->isConnected();
    const QString name = nameOf(card.medium.get()), driveName = drive.disk->path().section(u'/', -1);
    if (options.hasTwins && random(3) == 0) return exchangeTwins();
    // Cases 14 to 16 can only be drawn if the clock may move. A case that does not fit the present
    // state gives an empty text and changes nothing.
    switch (random(options.movesClock ? 17 : 14)) {
        case 0:
        case 1:
        case 2:
            if (isInserted) return {};
            insert(card);
            return name + u" is inserted"_s;
        case 3:
        case 4:
            if (!isInserted) return {};
            pull(*card.medium);
            return name + u" is pulled"_s;
        case 5:
        case 6:
        case 7:
            if (isInserted) return {};
            inCamera(card, [](Camera& camera, const QString& path) {
                camera.insert(path);
                camera.shoot(path);
            });
            return u"the camera goes on with "_s + name;
        case 8:
            if (isInserted) return {};
            inCamera(card, [](Camera& camera, const QString& path) {
                if (const QStringList clips = camera.footage(path); !clips.isEmpty())
                    camera.erase(path, clips[0]);
            });
            return u"a clip is deleted on "_s + name;
        case 9:
            if (isInserted) return {};
            // Cards of the batch keep their number, or they would be no twins any more.
            if (!card.isOfBatch && random(2) == 0) card.medium->format();  // with a new id
            inCamera(card, [](Camera& camera, const QString& path) {
                camera.renumber();
                camera.format(path);
                camera.shoot(path, 2);
            });
            return name + u" is formatted and shot again with the same names"_s;
        case 10:
        case 11:
            if (!isConnected) {
                const QString place = changeDock(drive);
                drive.disk->connect();
                return driveName + u" comes"_s + place;
            }
            pull(*drive.disk);
            return driveName + u" goes"_s;
        case 12: {
            if (!isConnected) return {};
            QStringList folders = QDir(drive.disk->path()).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
            folders.removeAll(u"lost+found"_s);
            if (folders.isEmpty()) return {};
            const QString folder = any(folders);
            QDir(drive.disk->path(folder)).removeRecursively();
            return u"%1 is deleted on %2"_s.arg(folder, driveName);
        }
        case 13:
            if (isConnected) return {};
            drive.disk->format();
            // holds is from the last look(), before the drive was erased. For a drive that was in
            // the dock it goes on counting, since each later look() adds believed.
            if (drive.changesDocks) drive.believed = drive.holds;
            return driveName + u" is erased on another computer"_s;
        case 14:
        case 15: {
            const int hours = random(13) - 6;
            TestClock::move(std::chrono::hours(hours));
            return u"the clock is corrected by %1 h"_s.arg(hours);
        }
        case 16:
            // Together with the draw of the case, a week passes in about one of 51 draws.
            if (random(3) != 0) return {};
            TestClock::move(24h * 7);
            return u"a week passes"_s;
    }
    return {};
}

QStringList FilmSet::live(int usualSteps, const std::function<QString()>& step,
                          const std::function<void(const QString& what)>& afterwards) {
    const int steps = number("FILM_SET_STEPS", usualSteps);
    const bool isWatched = steps > usualSteps;
    QElapsedTimer since;
    since.start();
    QStringList day;
    // Ends at the first failed check, so the list that comes back leads up to it. Steps that were
    // not possible use up a turn but are not listed.
    for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) {
        const QString what = step();
        if (what.isEmpty()) continue;
        day << what;
        // Printed and flushed before afterwards() runs, so the last line names the step at which a
        // long run got stuck.
        if (isWatched) printf("%4lld s  %s\n", since.elapsed() / 1000, qUtf8Printable(what)), fflush(stdout);
        afterwards(what);
    }
    return day;
}

unsigned FilmSet::seed() {
    return unsigned(number("FILM_SET_SEED", 1));
}
