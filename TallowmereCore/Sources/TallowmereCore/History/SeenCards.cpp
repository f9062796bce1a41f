#include "History/SeenCards.h"

#include <QFileInfo>

#include "Files/JSONStore.h"
#include "History/CardComparison.h"
#include "History/FileDates.h"

namespace {

// Cards that nobody wanted to copy pile up over the years. The oldest that somebody has taken off the list
// are forgotten first, and no others.
constexpr qsizetype most = 200;

bool isEarlierSight(const CardSight& earlier, const CardSight& now) {
    if (earlier.id == now.id) return true;
    if (earlier.isInserted() || earlier.volumeUUID != now.volumeUUID)
        return false;  // it is in another reader
    // What somebody has left out unread stays so until it is read.
    if (earlier.isUnknown()) return now.volumeUUID && !(earlier.wasLeftOut() && now.isUnknown());
    return CardComparison::shareClip({earlier.files, earlier.fileDates}, {now.files, now.fileDates});
}

// A card that was not read whole may still hold what was seen on it before.
void keepFiles(CardSight& now, const CardSight& earlier) {
    if (now.isRead || earlier.files.isEmpty()) return;
    auto dates = FileDates::of(earlier.files, earlier.fileDates);
    dates.insert(FileDates::of(now.files, now.fileDates));
    QMap<QString, quint64> files = earlier.files;
    files.insert(now.files);
    now.files = files;
    now.fileDates = FileDates::pack(dates);
}

// Nobody knows what was on a card that went unread: it is taken for the last one that was pulled with its id.
void noteGone(QList<CardSight>& cards, const QUuid& id) {
    const auto gone = std::ranges::find(cards, id, &CardSight::id);
    if (gone == cards.end() || !gone->isInserted()) return;
    gone->fate = CardFate::removed;
    if (!gone->isUnknown() || !gone->volumeUUID) return;
    const auto last = std::find_if(cards.rbegin(), cards.rend(), [&](const CardSight& other) {
        return other.id != id && other.wasPulled() && other.volumeUUID == gone->volumeUUID;
    });
    if (last == cards.rend()) return;
    CardSight joined = *last;
    joined.id = id;  // a copy of the other one may begin just now, and know nothing of this one
    joined.day = gone->day;
    joined.seenAt = gone->seenAt;
    joined.seenAs = gone->seenAs;
    joined.isRead = false;
    *gone = joined;
    cards.removeIf([other = last->id](const CardSight& sight) { return sight.id == other; });
}

}  // namespace

SeenCards::SeenCards(const QString& path)
    : path(path),
      isStored(QFileInfo::exists(path) || QFileInfo::exists(path + u".bak"_s)),
      saver(path, [this, path] {
          std::unique_lock guard(lock);
          const SeenCardsData present = data;
          guard.unlock();
          JSONStore::save(present, path);
      }) {
    try {
        data = JSONStore::load<SeenCardsData>(path);
    } catch (const std::exception&) {
        // None yet, or a lost one, which JSONStore remembers.
    }
}

quint64 SeenCards::revision() const {
    const std::lock_guard guard(lock);
    return changes;
}

const QList<CardSight> SeenCards::cards() const {
    const std::lock_guard guard(lock);
    return data.cards;
}

std::optional<CardSight> SeenCards::card(const QUuid& id) const {
    for (const CardSight& sight : cards())
        if (sight.id == id) return sight;
    return std::nullopt;
}

std::optional<CardSight> SeenCards::leftOut(const VolumeInfo& volume) const {
    for (const CardSight& sight : cards())
        if (volume.uuid && sight.volumeUUID == volume.uuid && sight.wasLeftOut() &&
            sight.usedBytes == volume.used())
            return sight;
    return std::nullopt;
}

void SeenCards::see(const CardSight& sight) {
    update([&](SeenCardsData& data) {
        QList<CardSight>& cards = data.cards;
        CardSight now = sight;
        cards.removeIf([&](const CardSight& other) {
            if (!isEarlierSight(other, sight)) return false;
            keepFiles(now, other);
            return true;
        });
        for (CardSight& other : cards)
            if (other.isTakenOff() && other.day > sight.day) {  // by a clock that was ahead
                other.day = sight.day;
                if (other.namedOn) other.namedOn = sight.day;
            }
        cards << now;
        while (cards.size() > most) {
            const auto oldest = std::ranges::find_if(cards, &CardSight::isTakenOff);
            if (oldest == cards.end()) break;
            cards.erase(oldest);
        }
    });
}

void SeenCards::change(const QUuid& id, const std::function<void(CardSight&)>& change) {
    update([&](SeenCardsData& data) {
        for (CardSight& sight : data.cards)
            if (sight.id == id) change(sight);
    });
}

void SeenCards::pull(const QUuid& id) {
    update([&](SeenCardsData& data) { noteGone(data.cards, id); });
}

void SeenCards::pullAll() {
    update([](SeenCardsData& data) {
        const QList<CardSight> cards = data.cards;
        for (const CardSight& sight : cards) noteGone(data.cards, sight.id);
    });
}

void SeenCards::leaveOut(const QUuid& id, const QString& today) {
    change(id, [&](CardSight& sight) {
        if (sight.wasPulled()) return;  // nobody said so
        sight.fate = CardFate::leftOut;
        sight.day = today;
    });
}

void SeenCards::takeOff(const QUuid& id, const QString& today) {
    change(id, [&](CardSight& sight) {
        sight.fate = CardFate::leftOut;
        sight.isPutAway = true;
        sight.namedOn.reset();
        sight.day = today;
    });
}

void SeenCards::noteNamed(const QString& day) {
    update([&](SeenCardsData& data) {
        for (CardSight& sight : data.cards)
            if (sight.isNamedAtEndOf(day)) sight.namedOn = day;
    });
}

void SeenCards::settle(const QUuid& id) {
    update([&](SeenCardsData& data) {
        data.cards.removeIf([&](const CardSight& sight) { return sight.id == id; });
    });
}

std::optional<DataLoss> SeenCards::loss() const {
    const std::lock_guard guard(lock);
    return data.loss;
}

void SeenCards::noteLoss(const DataLoss& loss) {
    update([&](SeenCardsData& data) {
        if (!data.loss || (data.loss->isUnsaved.value_or(false) && !loss.isUnsaved.value_or(false)))
            data.loss = loss;
    });
}

void SeenCards::acceptLoss() {
    update([](SeenCardsData& data) { data.loss.reset(); });
}

void SeenCards::update(const std::function<void(SeenCardsData&)>& change) {
    {
        const std::lock_guard guard(lock);
        SeenCardsData next = data;
        change(next);
        if (next == data) return;
        data = next;
        ++changes;
    }
    saver.save();
}

void SeenCards::store() {
    if (!QFileInfo::exists(path)) saver.save();
}

void SeenCards::flush() {
    saver.flush();
}
