#include "Kit/FilmSet.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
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

FilmSet::Files footage(const QString& folder) {
    FilmSet::Files found = TestFiles::listing(folder);
    found.removeIf([](const auto& file) { return !MediaTypes::isFootage(file.key()); });
    return found;
}

int number(const char* name, int standard) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : standard;
}

QString keptImage(const TestDrive& disk) {
    return disk.image() + u".kept"_s;
}

int fewestDrives(const FilmSet::Files& files, const std::vector<FilmSet::Drive>& drives,
                 QSet<QString> FilmSet::Drive::*held) {
    int fewest = int(drives.size());
    for (const QString& file : files)
        fewest = std::min(fewest, int(std::ranges::count_if(drives, [&](const FilmSet::Drive& drive) {
                              return (drive.*held).contains(file);
                          })));
    return fewest;
}

}  // namespace

FilmSet::FilmSet(unsigned seed, const Options& options) : options(options), generator(seed) {
    for (const auto model : {Camera::Model::fx3, Camera::Model::gopro, Camera::Model::photo}) {
        cards.push_back(
            {std::make_unique<TestDrive>(TestDrive::Options{
                 .name = u"CARD%1"_s.arg(cards.size() + 1), .fileSystem = "exfat", .connected = false}),
             std::make_unique<Camera>(model, Camera::Options{.playable = options.playable})});
        inCamera(cards.back(), [](Camera& camera, const QString& path) {
            camera.format(path);
            camera.shoot(path, 2);
        });
    }
    for (const char* name : {"FILM_A", "FILM_B", "FILM_C"})
        drives.push_back({.disk = std::make_unique<TestDrive>(TestDrive::Options{.name = name})});
}

FilmSet::~FilmSet() {
    TestClock::reset();
}

// The application may eject it again as soon as it is copied.
void FilmSet::insert(const Card& card) {
    card.medium->connect();
    const auto volume = SystemVolumeProvider().volumeFor(card.medium->path());
    if (!volume || !volume->uuid) throw std::runtime_error("A card has no id");
    volumes[card.medium->image()] = *volume->uuid;
    seen[*volume->uuid] = {footage(card.medium->path()), ShootDay::today()};
}

void FilmSet::inCamera(Card& card, const std::function<void(Camera&, const QString&)>& use) {
    card.camera->now = std::max(card.camera->now, currentDate());
    card.medium->inCamera([&](const QString& path) { use(*card.camera, path); });
}

void FilmSet::look(Drive& drive) {
    if (!drive.disk->isConnected()) return;
    const QStringList files = TestFiles::listing(drive.disk->path()).values();
    drive.holds = {files.begin(), files.end()};
    drive.everHeld += drive.holds;
}

void FilmSet::look() {
    for (Drive& drive : drives) look(drive);
}

void FilmSet::keepMoment(const std::function<void()>& meanwhile) {
    QList<TestDrive*> frozen;
    const auto thaw = qScopeGuard([&] {
        for (TestDrive* disk : std::as_const(frozen)) disk->freeze(false);
    });
    // First all of them: what is written on one may follow from what lies on another.
    for (const Drive& drive : drives) {
        if (!drive.disk->isConnected()) continue;
        drive.disk->freeze();
        frozen << drive.disk.get();
    }
    for (const TestDrive* disk : std::as_const(frozen))
        runTool(u"cp"_s, {u"--sparse=always"_s, disk->image(), keptImage(*disk)});
    meanwhile();
}

void FilmSet::goBack() {
    for (const Drive& drive : drives) {
        const QString kept = keptImage(*drive.disk);
        if (!QFile::exists(kept)) continue;
        drive.disk->eject();
        runTool(u"mv"_s, {kept, drive.disk->image()});
        drive.disk->connect();
    }
}

void FilmSet::connectAll() {
    for (const Drive& drive : drives) drive.disk->connect();
    for (const Card& card : cards)
        if (!card.medium->isConnected()) insert(card);
}

void FilmSet::pull(TestDrive& disk) {
    try {
        disk.pull();
    } catch (const std::runtime_error&) {
        disk.eject();  // the application has ejected it already
    }
}

QStringList FilmSet::cardsSince(const QString& day) const {
    QStringList found = mountedCards();
    for (auto card = seen.begin(); card != seen.end(); ++card)
        if (card->day >= day && !found.contains(card.key())) found << card.key();
    return found;
}

bool FilmSet::isInserted(const QString& volumeUUID) const {
    return std::ranges::any_of(cards, [&](const Card& card) {
        return card.medium->isConnected() && volumes.value(card.medium->image()) == volumeUUID;
    });
}

QStringList FilmSet::mountedCards() const {
    QStringList mounted;
    for (const Mount& mount : Mounts::all())
        for (const Card& card : cards)
            if (card.medium->isConnected() && mount.source == card.medium->partition())
                mounted << volumes.value(card.medium->image());
    return mounted;
}

int FilmSet::drivesWith(const Files& files) const {
    return fewestDrives(files, drives, &Drive::holds);
}

bool FilmSet::wasBackedUp(const Files& files) const {
    return fewestDrives(files, drives, &Drive::everHeld) >= 2;
}

bool FilmSet::wasCopied(const QString& checksum) const {
    return std::ranges::any_of(drives, [&](const Drive& drive) { return drive.everHeld.contains(checksum); });
}

QString FilmSet::goOn() {
    if (options.movesClock && ++steps % 8 == 0) {  // no run is over on its first day
        TestClock::move(24h);
        return u"a day passes"_s;
    }
    Card& card = any(cards);
    Drive& drive = any(drives);
    const bool isInserted = card.medium->isConnected(), isConnected = drive.disk->isConnected();
    const QString name = card.medium->path().section(u'/', -1),
                  driveName = drive.disk->path().section(u'/', -1);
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
            if (random(2) == 0) card.medium->format();  // with a new id
            inCamera(card, [](Camera& camera, const QString& path) {
                camera.renumber();
                camera.format(path);
                camera.shoot(path, 2);
            });
            return name + u" is formatted and shot again with the same names"_s;
        case 10:
        case 11:
            if (!isConnected) {
                drive.disk->connect();
                return driveName + u" comes"_s;
            }
            look(drive);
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
            return driveName + u" is erased on another computer"_s;
        case 14:
        case 15: {
            const int hours = random(13) - 6;
            TestClock::move(std::chrono::hours(hours));
            return u"the clock is corrected by %1 h"_s.arg(hours);
        }
        case 16:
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
    for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) {
        const QString what = step();
        if (what.isEmpty()) continue;
        day << what;
        if (isWatched) printf("%4lld s  %s\n", since.elapsed() / 1000, qUtf8Printable(what)), fflush(stdout);
        afterwards(what);
    }
    return day;
}

unsigned FilmSet::seed() {
    return unsigned(number("FILM_SET_SEED", 1));
}
