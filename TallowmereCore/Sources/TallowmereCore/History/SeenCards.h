#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "Files/StoreSaver.h"
#include "History/CardSight.h"
#include "Volumes/VolumeInfo.h"

// Something that the application knew of the cards was lost. Until somebody has dealt with it, no card is
// safe.
struct DataLoss {
    QString day;  // the shooting day on which it was noticed, "yyyy-MM-dd"
    Date noticedAt{};
    std::optional<bool> isUnsaved;  // all files could be read, and only their newest state is missing

    JSON_FIELDS(DataLoss, day, noticedAt, isUnsaved)
    bool operator==(const DataLoss&) const = default;
};

// The whole content of seen-cards.json.
struct SeenCardsData {
    qint64 version = 1;
    QList<CardSight> cards;  // the last seen last
    std::optional<DataLoss> loss;

    JSON_FIELDS(SeenCardsData, version, cards, loss)
    bool operator==(const SeenCardsData&) const = default;
};

// The memory of cards that were seen and not copied since: the one owner of seen-cards.json, beside the
// history. Whatever is learned about such a card is stored at once, so that a restart forgets nothing. Any
// thread may call it; nobody waits for the disk.
//
// A sight only grows until its card is read whole. It stays until a copy of the card begins, whose record
// knows the rest, until the card is seen without anything that is not backed up, or until somebody takes it
// off the list.
//
// Two cards can have the same volume UUID. So an earlier sight is one of the same card only if a clip of then
// is still on it, or if nobody could read it then, and the UUID is the same.
class SeenCards {
public:
    explicit SeenCards(const QString& path);

    quint64 revision() const;  // another one after every change
    const QList<CardSight> cards() const;
    std::optional<CardSight> card(const QUuid& id) const;
    // What somebody has left out on this volume, as long as it holds as many bytes as then.
    std::optional<CardSight> leftOut(const VolumeInfo& volume) const;

    // Takes the place of what was known by its id, and of earlier sights of the same card.
    void see(const CardSight& sight);
    void pull(const QUuid& id);  // it went; what somebody has left out before stays so
    void pullAll();              // what was in a reader when the last process ended may have gone
    void leaveOut(const QUuid& id, const QString& today);
    void takeOff(const QUuid& id, const QString& today);
    void noteNamed(const QString& day);  // at its end, all that were taken off were named
    // Nothing on it is missing in the backups, or a copy has begun that knows what is.
    void settle(const QUuid& id);

    std::optional<DataLoss> loss() const;
    void noteLoss(const DataLoss& loss);  // the first one counts, unless this one is worse
    void acceptLoss();

    // There is no file: the application starts for the first time, or has lost it.
    bool isNew() const { return !isStored; }
    // Makes the file, if there is none. Not for the main thread.
    void store();
    void flush();

private:
    void update(const std::function<void(SeenCardsData&)>& change);
    void change(const QUuid& id, const std::function<void(CardSight&)>& change);

    const QString path;
    const bool isStored;      // when it was loaded
    mutable std::mutex lock;  // guards what follows
    SeenCardsData data;
    quint64 changes = 0;
    StoreSaver saver;
};
