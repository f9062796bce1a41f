/*
 * Works the application's queue, at random or towards a green light, and checks its words against
 * the FilmSet. act() does one thing, settle() lets the event loop run until the queue is calm and
 * brings the set's knowledge up to date, and falseWords() compares both sides. Records, sights and
 * footage are matched by the texts that FilmSet::clipsOf() makes of path, size and date. What the
 * crew takes off is noted in the set as well, since a green light may ignore it.
 */
#include "Kit/FilmCrew.h"

#include <QFile>

#include "Automation/BackupLook.h"
#include "Cards/ShootDay.h"
#include "History/FileDates.h"
#include "Kit/Eventually.h"
#include "Kit/TestClock.h"

using namespace std::chrono_literals;

namespace {

QString today() {
    return ShootDay::today();
}

QString nameOf(CardSituation situation) {
    return QString::number(int(situation));
}

QSet<QString> clipsOf(const QMap<QString, quint64>& files, const std::optional<QString>& dates) {
    return FilmSet::clipsOf(files, FileDates::of(files, dates));
}

// Includes startedFiles, so a record is about those clips too, not only about what is in files.
QSet<QString> clipsOf(const CardRecord& record) {
    return clipsOf(record.files, record.fileDates) +
           clipsOf(record.startedFiles.value_or(QMap<QString, quint64>()), record.startedDates);
}

QSet<QString> clipsOf(const CardSight& sight) {
    return clipsOf(sight.files, sight.fileDates);
}

}  // namespace

// running() must give a queue here, as the projects are asked at once. The set keeps a function
// that refers to this object, so it must not ask isKnown after the crew is gone.
FilmCrew::FilmCrew(FilmSet& set, std::function<AutomationController*()> running)
    : set(set), running(std::move(running)) {
    // act() takes the second project without looking whether there is one.
    if (projects().projects().size() < 2) projects().add(Project(u"Second unit"_s), false);
    // Without a queue, as during a restart, nothing is known. The member is reached through this
    // because the parameter of the same name has been moved from.
    set.isKnown = [this](const FilmSet::Footage& footage) { return this->running() && isKnown(footage); };
}

bool FilmCrew::isAbout(const CardRecord& record, const FilmSet::Footage& footage) {
    return clipsOf(record).intersects(footage.clips);
}

// One record or sight has to hold all the clips; two with half of them each do not count. Footage
// without clips is known as soon as there is any record or sight.
bool FilmCrew::isKnown(const FilmSet::Footage& footage) const {
    const auto lists = [&](const auto& known) { return clipsOf(known).contains(footage.clips); };
    return std::ranges::any_of(history().cards(), lists) ||
           std::ranges::any_of(history().seen.cards(), lists);
}

// A card that is in a reader has come into the queue, and whatever is connected has been read.
bool FilmCrew::isEachCardKnown() const {
    const bool isAnyUnread = std::ranges::any_of(
        history().seen.cards(), [&](const CardSight& sight) { return !sight.isRead && sight.isInserted(); });
    return !isAnyUnread && std::ranges::all_of(set.cards, [&](const FilmSet::Card& card) {
        const TestDrive* medium = card.medium.get();
        // Cards that are not mounted or were taken out of the list are not waited for.
        if (!set.mountedCards().contains(medium) || takenOut.contains(medium)) return true;
        // Until the exchange of a card is noticed, there is an item of what it held before.
        const bool isInQueue = std::ranges::any_of(queue().items(), [&](const CardItemPtr& item) {
            return item->state().mountPath == medium->path() && queue().isThere(item);
        });
        // The SSD gets into the queue only by hand, so no item is demanded for it, but its present
        // clips must be known like those of a card.
        return (isInQueue || set.isSSD(medium)) && isKnown(set.lastOn(card));
    });
}

// Waits for half a second in which no device is in use and the revision stays the same, and only
// then asks whether each card is known. If one is not, the half second starts again: calm since
// 0.0 s, asked at 0.5 s, asked again at about 1.0 s. After the time limit it only warns and goes
// on.
void FilmCrew::settle() {
    qint64 revision = -1;
    auto quietSince = std::chrono::steady_clock::now();
    const bool isQuiet = happens([&] {
        const auto now = std::chrono::steady_clock::now();
        if (queue().devicesInUse() || revision != queue().revision()) quietSince = now;
        revision = queue().revision();
        if (now - quietSince < 500ms) return false;
        if (!isEachCardKnown()) quietSince = now;
        // The two are equal if a card was not known, as the check has just set them so.
        return quietSince != now;
    });
    // Once a card has left its reader, it is expected in the queue again when it comes back.
    takenOut.removeIf([&](const TestDrive* card) { return !set.mountedCards().contains(card); });
    set.noteAllRead();
    noticeLosses();
    if (!isQuiet) qWarning("The queue finds no rest:\n%s", qUtf8Printable(state()));
    // Comes last, so that the drives are listed with the copies that were finished while waiting.
    set.look();
}

// The application looks at the copies every minute. Nobody waits for that here.
void FilmCrew::noticeLosses() {
    // Only connected drives can show a loss: a copy on a drive that is away does not count as
    // gone.
    QList<VolumeInfo> connected;
    for (const FilmSet::Drive& drive : set.drives)
        if (const auto volume = queue().context()->volumes->volumeFor(drive.disk->path());
            drive.disk->isConnected() && volume)
            connected << *volume;
    const auto isGone = [&](const VerifiedCopy& copy) {
        return std::ranges::any_of(connected, [&](const VolumeInfo& drive) {
            // A copy without a path in the volume asks for the mount path itself, which exists, so
            // it is not gone.
            if (drive.id() == copy.volumeUUID)
                return !QFile::exists(drive.mountPath + u'/' + copy.pathInVolume.value_or(QString()));
            return BackupLook::isOnDriveOf(drive, copy.volumeUUID.value_or(QString()), copy.volumeName,
                                           copy.physicalIdentity);  // it was erased since
        });
    };
    const auto isNoticed = [&](const CardRecord& record) {
        return std::ranges::all_of(record.copies,
                                   [&](const VerifiedCopy& copy) { return copy.lostAt || !isGone(copy); });
    };
    // Starts at the clock's origin, so the first pass asks for a recheck at once and later ones
    // about once a second. The wait ends after 30 s, noticed or not.
    auto asked = std::chrono::steady_clock::time_point();
    happens(
        [&] {
            if (std::ranges::all_of(history().cards(), isNoticed)) return true;
            if (std::chrono::steady_clock::now() - asked > 1s) {
                queue().recheckBackups(0);
                asked = std::chrono::steady_clock::now();
            }
            return false;
        },
        30s);
}

// Each project has two of the three drives. One that was erased has to be chosen again.
void FilmCrew::useDrives() {
    const auto project = projects().active();
    // The first project gets drives 0 and 1, the other one drives 1 and 2, so the middle one
    // serves both.
    const size_t first = project->id == projects().projects().first().id ? 0 : 1;
    for (const size_t drive : {first, first + 1}) {
        const auto volume = queue().context()->volumes->volumeFor(set.drives[drive].disk->path());
        if (volume && std::ranges::find(project->destinations, volume->id(),
                                        &ProjectDestination::volumeUUID) == project->destinations.end())
            queue().useAsDestination(*volume);
    }
}

void FilmCrew::copyAll() {
    set.connectAll();
    // The destinations are chosen before anything is started. If the SSD is added by hand, a
    // second settle() lets it reach the queue, so that startAll() comes after it.
    useDrives();
    settle();
    if (copyFromSSD()) settle();
    queue().startAll();
}

// As the button at its tile does.
bool FilmCrew::copyFromSSD() {
    for (const FilmSet::Card& card : set.cards) {
        if (!set.isSSD(card.medium.get()) || !card.medium->isConnected()) continue;
        const auto drive = queue().context()->volumes->volumeFor(card.medium->path());
        if (!drive || !queue().standings().holdsClips(*drive)) return false;
        queue().addManually(drive->mountPath);
        return true;
    }
    return false;
}

qsizetype FilmCrew::holdAll() {
    const qint64 usual = queue().countdownSeconds();
    // An hour is far longer than settle() waits, so no countdown runs out before it is stopped.
    // The usual length comes back once all are held.
    queue().setCountdownSeconds(3600);
    set.connectAll();
    useDrives();
    settle();
    QList<CardItemPtr> counting = queue().items();
    counting.removeIf([](const CardItemPtr& item) { return !item->state().countdown; });
    for (const CardItemPtr& item : std::as_const(counting)) queue().stopCountdown(item);
    queue().setCountdownSeconds(usual);
    return counting.size();
}

void FilmCrew::acknowledgeAll() {
    for (const CardRecord& record : history().cards())
        for (const Issue& issue : record.issues)
            queue().context()->history->acknowledge(record.id, issue.id, u"Ada"_s, currentDate());
}

// Tells the set which footage somebody has taken off. It is meant if it shares a clip with the
// record or the sight. Unread footage is also matched by its volume number, since the application
// may not know its clips yet.
void FilmCrew::noteTakenOff(const std::optional<CardRecord>& record, const std::optional<CardSight>& sight) {
    set.noteTakenOff([&](const FilmSet::Footage& footage) {
        const bool isOfNumber = (record && record->cardVolumeUUID == footage.volumeID) ||
                                (sight && sight->volumeUUID == footage.volumeID);
        return (record && isAbout(*record, footage)) ||
               (sight && clipsOf(*sight).intersects(footage.clips)) || (!footage.isRead && isOfNumber);
    });
}

void FilmCrew::takeOffRest() {
    for (const KnownCard& card : queue().cards().today()) {
        if (!card.wasNotCopied() && !card.canBeHidden) continue;
        noteTakenOff(card.record, card.sight);
        // A card that was not copied is taken off by its sight, any other is hidden by its record,
        // so the one that is used must be there.
        card.wasNotCopied() ? queue().takeOff(card.sight->id) : queue().hideCard(card.record->id);
    }
    QList<QUuid> line;
    for (const SharedRecord& card : queue().cards().inOneLine()) {
        noteTakenOff(*card, std::nullopt);
        line << card->id;
    }
    queue().hide(line);
}

QString FilmCrew::endInGreen() {
    // Two rounds, one now and one a day later. Each puts new clips on each card, so that all of
    // them have something to copy, whatever was decided about them before.
    for (const auto wait : {0h, 24h}) {
        TestClock::move(wait);
        settle();
        for (FilmSet::Card& card : set.cards) {  // also those that were left out or are known elsewhere
            set.pull(*card.medium);
            set.inCamera(card, [](Camera& camera, const QString& path) { camera.shoot(path); });
        }
        settle();
        copyAll();
        settle();
        queue().startAll();  // those that a lost copy was found of only now
        // Goes over a copy of the list, so that a change of the queue does not disturb the loop.
        for (const CardItemPtr& item : QList(queue().items()))
            if (queue().standings().of(item).situation == CardSituation::found) queue().copyAnyway(item);
        settle();
        acknowledgeAll();
        takeOffRest();
        if (queue().worstStatus() == TrafficLight::safe) return {};
    }
    return u"the light does not get green"_s;
}

QString FilmCrew::act() {
    const auto& items = queue().items();
    // Holding the pointer keeps the item alive, so its name can still be told after cancel() or
    // remove().
    const CardItemPtr item = items.isEmpty() ? nullptr : items[set.random(int(items.size()))];
    // Three of the 14 numbers, 11 to 13, have no case of their own and lead to copyAll(). An empty
    // answer means that the choice was not possible just now.
    switch (set.random(14)) {
        case 0:
            if (!item) return {};
            queue().cancel(item, true);
            return item->state().logName() + u" is stopped or left out"_s;
        case 1:
            if (!item) return {};
            queue().startNow(item);
            return item->state().logName() + u" is started"_s;
        case 2:
            queue().setAutomationOn(!queue().automationOn());
            return u"the automation is switched"_s;
        case 3:
            acknowledgeAll();
            return u"everything is acknowledged"_s;
        case 4: {
            const auto all = projects().projects();
            const Project& next = all[0].id == projects().active()->id ? all[1] : all[0];
            projects().setActive(next.id);
            return next.name + u" is chosen"_s;
        }
        case 5:
            if (!item || !queue().canRetry(item)) return {};
            queue().retry(item);
            return item->state().logName() + u" is tried again"_s;
        case 6:
            if (!item || item->state().isRunning()) return {};
            // Remembered before the item goes, or isEachCardKnown() would wait for an item of this
            // card while it stays in its reader.
            for (const FilmSet::Card& card : set.cards)
                if (card.medium->path() == item->state().mountPath) takenOut << card.medium.get();
            if (const auto sight = item->state().sight) noteTakenOff({}, history().seen.card(*sight));
            queue().remove(item);
            return item->state().logName() + u" is taken out of the list"_s;
        case 7: {
            QList<CardSight> sights = history().seen.cards();
            sights.removeIf([](const CardSight& sight) { return sight.isInserted(); });
            if (sights.isEmpty()) return {};
            const CardSight sight = sights[set.random(int(sights.size()))];
            noteTakenOff({}, sight);
            queue().takeOff(sight.id);
            return u"somebody knows that %1 is not copied"_s.arg(sight.name);
        }
        case 8:
            takeOffRest();
            return u"everything is hidden that can be"_s;
        case 9: {
            // One card gets new clips and the automation goes on, so that there is a countdown to
            // hold.
            FilmSet::Card& card = set.any(set.cards);
            set.pull(*card.medium);
            set.inCamera(card, [](Camera& camera, const QString& path) { camera.shoot(path); });
            queue().setAutomationOn(true);
            const qsizetype held = holdAll();
            return u"everything is connected, and %1 countdowns are held"_s.arg(held);
        }
        case 10:
            return copyFromSSD() ? u"the SSD is copied"_s : QString();
        default:
            copyAll();
            return u"everything is connected and started"_s;
    }
}

QStringList FilmCrew::falseWords() {
    // The comparison with wasBackedUp() and the mistaken disks must be right at once. The one with
    // isBackedUp() may take up to 30 s, with a recheck about each second, until the losses are
    // noticed.
    QStringList found = falseWords(&FilmSet::wasBackedUp) + mistakenDisks();
    if (!found.isEmpty()) return found;
    auto asked = std::chrono::steady_clock::time_point();
    happens(
        [&] {
            if (std::chrono::steady_clock::now() - asked > 1s) {
                queue().recheckBackups(0);
                asked = std::chrono::steady_clock::now();
            }
            found = falseWords(&FilmSet::isBackedUp);
            return found.isEmpty();
        },
        30s);
    return found;
}

QStringList FilmCrew::falseWords(Judge isBackedUp) {
    QStringList found;
    const bool isGreen = queue().worstStatus() == TrafficLight::safe;
    for (const CardRecord& record : history().cards()) {
        if (!isSafe(queue().standings().of(record).situation)) continue;
        for (const FilmSet::Footage& footage : set.footage()) {
            // One shared clip is enough for the record to be about this footage, and then the
            // whole footage is judged. The counter counts these checks, so the same card counts
            // again on each pass.
            if (!isAbout(record, footage)) continue;
            ++safeWords;
            if (!(set.*isBackedUp)(footage))
                found << u"%1 is called safe, with clips of %2"_s.arg(record.roll,
                                                                      set.nameOf(footage.medium));
        }
    }
    // A green light speaks for all footage of the set, except what counts as taken off.
    for (const FilmSet::Footage& footage : set.footage())
        if (isGreen && !(set.*isBackedUp)(footage) && !set.isTakenOff(footage))
            found << u"the light is green for "_s + set.nameOf(footage.medium);
    return found;
}

QStringList FilmCrew::mistakenDisks() const {
    QStringList found;
    for (const QString& file : set.writtenTo()) found << u"somebody has changed "_s + file;
    // Whatever its dock, a drive with copies is known again.
    for (const FilmSet::Drive& drive : set.drives) {
        const auto volume = queue().context()->volumes->volumeFor(drive.disk->path());
        // Only a connected volume without a uuid is looked at. It is reported if a copy noted
        // under its sharedUUID really lies there.
        if (!drive.disk->isConnected() || !volume || volume->uuid) continue;
        const auto isThere = [&](const VerifiedCopy& copy) {
            return copy.volumeUUID == volume->sharedUUID && copy.pathInVolume &&
                   QFile::exists(drive.disk->path(*copy.pathInVolume));
        };
        if (std::ranges::any_of(history().cards(), [&](const CardRecord& record) {
                return std::ranges::any_of(record.copies, isThere);
            }))
            found << volume->name + u" is not known again"_s;
    }
    if (!set.editors) return found;
    for (const CardItemPtr& item : queue().items())
        if (item->state().mountPath == set.editors->path()) found << u"the editors' drive is in the queue"_s;
    for (const CardSight& sight : history().seen.cards())
        if (sight.name == u"EDIT"_s && (set.editors->isConnected() || !sight.isUnknown()))
            found << u"the editors' drive is taken for a card"_s;
    return found;
}

QMap<QString, QString> FilmCrew::words() const {
    const auto inReaders = set.mountedCards();
    const auto isInReader = [&](const CardRecord& record) {
        return std::ranges::any_of(set.footage(), [&](const FilmSet::Footage& footage) {
            return inReaders.contains(footage.medium) && isAbout(record, footage);
        });
    };
    // Cards in readers are left out, and so is the light while a card is connected, since what is
    // inserted may change them. The id in the key keeps records of the same roll apart.
    QMap<QString, QString> words;
    for (const CardRecord& record : history().cards())
        if (!isInReader(record))
            words[record.roll + u' ' + record.id.toString()] =
                nameOf(queue().standings().of(record).situation);
    const bool isAnyInserted =
        std::ranges::any_of(set.cards, [](const FilmSet::Card& card) { return card.medium->isConnected(); });
    if (!isAnyInserted) words[u"the light"_s] = QString::number(int(queue().worstStatus()));
    return words;
}

QString FilmCrew::state() const {
    QStringList lines{u"today is "_s + today()};
    for (const CardRecord& record : history().cards()) {
        QStringList copies;
        for (const VerifiedCopy& copy : record.copies)
            copies << copy.volumeName + (copy.lostAt      ? u" (lost)"_s
                                         : copy.damagedAt ? u" (damaged)"_s
                                                          : QString());
        for (const Issue& issue : record.issues) copies << issue.code;
        lines << u"%1 on %2: situation %3, %4, copies %5, %6 files, %7, %8"_s.arg(
            record.roll, record.cardVolumeUUID.value_or(QString()).left(8),
            nameOf(queue().standings().of(record).situation), rawValue(record.status), copies.join(u'+'),
            QString::number(record.files.size()),
            record.day + (record.isHidden() ? u", hidden"_s : QString()),
            record.notSafeReason().value_or(LText()).en);
    }
    for (const CardSight& sight : history().seen.cards())
        lines << u"seen %1: %2, %3 files, %4"_s.arg(sight.volumeUUID.value_or(sight.name).left(8),
                                                    rawValue(sight.fate), QString::number(sight.files.size()),
                                                    sight.day);
    for (const CardItemPtr& item : queue().items())
        lines << u"queue %1: %2 %3"_s.arg(item->state().logName(), rawValue(item->state().stage),
                                          item->state().message.value_or(LText()).en);
    return (lines + set.state()).join(u'\n');
}
