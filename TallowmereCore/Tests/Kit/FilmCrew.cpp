#include "Kit/FilmCrew.h"

#include <QFile>

#include "Cards/ShootDay.h"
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

}  // namespace

FilmCrew::FilmCrew(FilmSet& set, std::function<AutomationController&()> queue)
    : set(set), queue(std::move(queue)) {
    if (projects().projects().size() < 2) projects().add(Project(u"Second unit"_s), false);
}

// A card that is in a reader has come into the queue, and has been read.
bool FilmCrew::isEachCardKnown() const {
    const bool isAnyUnread = std::ranges::any_of(history().seen.cards(), [&](const CardSight& sight) {
        return !sight.isRead && sight.volumeUUID && set.isInserted(*sight.volumeUUID);
    });
    return !isAnyUnread && std::ranges::all_of(set.mountedCards(), [&](const QString& card) {
        return takenOut.contains(card) || std::ranges::any_of(queue().items(), [&](const CardItemPtr& item) {
                   const auto volume = item->state().volume;
                   return volume && volume->uuid == card && queue().isThere(item);
               });
    });
}

void FilmCrew::settle() {
    qint64 revision = -1;
    auto quietSince = std::chrono::steady_clock::now();
    const bool isQuiet = happens([&] {
        const auto now = std::chrono::steady_clock::now();
        if (queue().devicesInUse() || revision != queue().revision()) quietSince = now;
        revision = queue().revision();
        if (now - quietSince < 500ms) return false;
        if (!isEachCardKnown()) quietSince = now;
        return quietSince != now;
    });
    takenOut.removeIf([&](const QString& card) { return !set.mountedCards().contains(card); });
    noticeLosses();
    if (!isQuiet) qWarning("The queue finds no rest:\n%s", qUtf8Printable(state()));
    set.look();
}

// The application looks at the copies every minute. Nobody waits for that here.
void FilmCrew::noticeLosses() {
    QList<VolumeInfo> connected;
    for (const FilmSet::Drive& drive : set.drives)
        if (const auto volume = queue().context()->volumes->volumeFor(drive.disk->path());
            drive.disk->isConnected() && volume)
            connected << *volume;
    const auto isGone = [&](const VerifiedCopy& copy) {
        return std::ranges::any_of(connected, [&](const VolumeInfo& drive) {
            if (drive.id() == copy.volumeUUID)
                return !QFile::exists(drive.mountPath + u'/' + copy.pathInVolume.value_or(QString()));
            return drive.physicalIdentity == copy.physicalIdentity;  // it was erased since
        });
    };
    const auto isNoticed = [&](const CardRecord& record) {
        return std::ranges::all_of(record.copies,
                                   [&](const VerifiedCopy& copy) { return copy.lostAt || !isGone(copy); });
    };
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
    useDrives();
    settle();
    queue().startAll();
}

qsizetype FilmCrew::holdAll() {
    const qint64 usual = queue().countdownSeconds();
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

void FilmCrew::noteTakenOff(const std::optional<QString>& card) {
    if (!card) return;
    const FilmSet::Files files = set.onCard(*card);
    takenOff[*card] = {files, set.drivesWith(files)};
}

bool FilmCrew::isTakenOff(const QString& card) const {
    const auto off = takenOff.constFind(card);
    return off != takenOff.constEnd() && off->files == set.onCard(card) &&
           set.drivesWith(off->files) >= off->drives;
}

void FilmCrew::takeOffRest() {
    for (const KnownCard& card : queue().cards().today()) {
        if (card.wasNotCopied()) {
            noteTakenOff(card.sight->volumeUUID);
            queue().takeOff(card.sight->id);
        } else if (card.canBeHidden) {
            noteTakenOff(card.record->cardVolumeUUID);
            queue().hide({card.record->id});
        }
    }
    QList<QUuid> line;
    for (const SharedRecord& card : queue().cards().inOneLine()) {
        noteTakenOff(card->cardVolumeUUID);
        line << card->id;
    }
    queue().hide(line);
}

QString FilmCrew::endInGreen() {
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
    const CardItemPtr item = items.isEmpty() ? nullptr : items[set.random(int(items.size()))];
    switch (set.random(13)) {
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
            if (const auto volume = item->state().volume; volume && volume->uuid) {
                takenOut << *volume->uuid;
                noteTakenOff(volume->uuid);
            }
            queue().remove(item);
            return item->state().logName() + u" is taken out of the list"_s;
        case 7: {
            QList<CardSight> sights = history().seen.cards();
            sights.removeIf([](const CardSight& sight) { return sight.isInserted(); });
            if (sights.isEmpty()) return {};
            const CardSight sight = sights[set.random(int(sights.size()))];
            noteTakenOff(sight.volumeUUID);
            queue().takeOff(sight.id);
            return u"somebody knows that %1 is not copied"_s.arg(sight.name);
        }
        case 8:
            takeOffRest();
            return u"everything is hidden that can be"_s;
        case 9: {
            FilmSet::Card& card = set.any(set.cards);
            set.pull(*card.medium);
            set.inCamera(card, [](Camera& camera, const QString& path) { camera.shoot(path); });
            queue().setAutomationOn(true);
            const qsizetype held = holdAll();
            return u"everything is connected, and %1 countdowns are held"_s.arg(held);
        }
        default:
            copyAll();
            return u"everything is connected and started"_s;
    }
}

QStringList FilmCrew::falseWords() {
    QStringList found = falseWords(&FilmSet::wasBackedUp);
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
    for (const CardRecord& record : history().cards()) {
        if (!isSafe(queue().standings().of(record).situation) || !record.cardVolumeUUID) continue;
        // A former roll, whose clips have all gone from the card, may stay green.
        const FilmSet::Files files = set.onCard(*record.cardVolumeUUID);
        const bool isOnCard =
            std::any_of(files.constKeyValueBegin(), files.constKeyValueEnd(), [&](const auto& file) {
                return record.fileHashes.contains(file.first) && set.wasCopied(file.second);
            });
        if (!isOnCard) continue;
        ++safeWords;
        if (!(set.*isBackedUp)(files)) found << record.roll + u" is called safe"_s;
    }
    if (queue().worstStatus() != TrafficLight::safe) return found;
    for (const QString& card : set.insertedCards())
        if (!(set.*isBackedUp)(set.onCard(card)) && !isTakenOff(card))
            found << u"the light is green for "_s + card;
    return found;
}

QMap<QString, QString> FilmCrew::words() const {
    const QStringList inReaders = set.mountedCards();
    QMap<QString, QString> words;
    for (const CardRecord& record : history().cards())
        if (!record.cardVolumeUUID || !inReaders.contains(*record.cardVolumeUUID))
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
            QString::number(record.files.size()), record.day, record.notSafeReason().value_or(LText()).en);
    }
    for (const CardSight& sight : history().seen.cards())
        lines << u"seen %1: %2, %3 files, %4"_s.arg(sight.volumeUUID.value_or(sight.name).left(8),
                                                    rawValue(sight.fate), QString::number(sight.files.size()),
                                                    sight.day);
    for (const CardItemPtr& item : queue().items())
        lines << u"queue %1: %2 %3"_s.arg(item->state().logName(), rawValue(item->state().stage),
                                          item->state().message.value_or(LText()).en);
    return lines.join(u'\n');
}
