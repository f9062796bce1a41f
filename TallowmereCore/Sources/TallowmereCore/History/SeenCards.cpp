#include "History/SeenCards.h"

#include <QFileInfo>

#include "Files/JSONStore.h"
#include "History/CardComparison.h"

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

void noteGone(CardSight& sight) {
    if (sight.isInserted()) sight.fate = CardFate::removed;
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
        cards.removeIf([&](const CardSight& other) { return isEarlierSight(other, sight); });
        for (CardSight& other : cards)
            if (other.isTakenOff() && other.day > sight.day) {  // by a clock that was ahead
                other.day = sight.day;
                if (other.namedOn) other.namedOn = sight.day;
            }
        cards << sight;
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
    change(id, noteGone);
}

void SeenCards::pullAll() {
    update([](SeenCardsData& data) { std::ranges::for_each(data.cards, noteGone); });
}

void SeenCards::leaveOut(const QUuid& id, const QString& today) {
    change(id, [&](CardSight& sight) {
        if (sight.wasPulled()) return;  // nobody said so
        sight.fate = CardFate::leftOut;
        sight.day = today;
    });
}

void SeenCards::takeOff(const QUuid& id, const QString& today) {
    const auto taken = card(id);
    if (!taken) return;
    update([&](SeenCardsData& data) {
        for (CardSight& sight : data.cards) {
            const bool isToldByIt = taken->volumeUUID && sight.volumeUUID == taken->volumeUUID &&
                                    sight.isUnknown() && sight.wasPulled();
            if (sight.id != id && !isToldByIt) continue;
            sight.fate = CardFate::leftOut;
            sight.isPutAway = true;
            sight.namedOn.reset();
            sight.day = today;
        }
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
        if (!data.loss) data.loss = loss;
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
