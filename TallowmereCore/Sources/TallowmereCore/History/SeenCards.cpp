#include "History/SeenCards.h"

#include <QFileInfo>

#include "Files/JSONStore.h"

namespace {

// Cards that nobody wanted to copy pile up over the years. The oldest are forgotten first.
constexpr qsizetype most = 200;

// Of two cards without a volume UUID, only the very same content tells.
bool isSameCard(const CardSight& a, const CardSight& b) {
    if (a.id == b.id) return true;
    if (a.volumeUUID || b.volumeUUID) return a.volumeUUID == b.volumeUUID;
    return a.isRead && b.isRead && a.fingerprint && a.fingerprint == b.fingerprint;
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

QList<CardSight> SeenCards::cards() const {
    const std::lock_guard guard(lock);
    return data.cards;
}

std::optional<CardSight> SeenCards::card(const QUuid& id) const {
    for (const CardSight& sight : cards())
        if (sight.id == id) return sight;
    return std::nullopt;
}

void SeenCards::see(CardSight sight) {
    update([&](SeenCardsData& data) {
        QList<CardSight>& cards = data.cards;
        const auto known =
            std::ranges::find_if(cards, [&](const CardSight& other) { return isSameCard(other, sight); });
        if (known != cards.end()) {
            if (!sight.isRead) {
                sight.files = known->files;
                sight.fileDates = known->fileDates;
                if (!sight.projectID) sight.projectID = known->projectID;
                if (!sight.roll) sight.roll = known->roll;
                if (!sight.cameraName) sight.cameraName = known->cameraName;
            }
            cards.erase(known);
        }
        cards << sight;
        if (cards.size() > most) cards.removeFirst();
    });
}

void SeenCards::change(const QUuid& id, const std::function<void(CardSight&)>& change) {
    update([&](SeenCardsData& data) {
        for (CardSight& sight : data.cards)
            if (sight.id == id) change(sight);
    });
}

void SeenCards::settle(const QUuid& id) {
    update([&](SeenCardsData& data) {
        QList<CardSight>& cards = data.cards;
        const auto settled = std::ranges::find(cards, id, &CardSight::id);
        if (settled == cards.end()) return;
        const CardSight card = *settled;
        cards.removeIf([&](const CardSight& other) { return isSameCard(other, card); });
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
