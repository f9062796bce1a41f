#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "Files/StoreSaver.h"
#include "History/HistoryFile.h"
#include "History/SeenCards.h"
#include "Scan/ScanResult.h"

// Whether `all` holds every file of `some` with the same size.
template <class Map>
bool includes(const Map& all, const QMap<QString, quint64>& some) {
    for (auto file = some.begin(); file != some.end(); ++file) {
        const auto found = all.constFind(file.key());
        if (found == all.constEnd() || found.value() != file.value()) return false;
    }
    return true;
}

// A record as it was when somebody asked. Copying thousands of them would hold up the screen.
using SharedRecord = std::shared_ptr<const CardRecord>;

// The memory of every card: the one owner of history.json. Any thread may call it. Reads give copies of the
// state in memory and never wait for the disk; every change is written by the StoreSaver.
//
// A changed record keeps its place in the list and a new one goes to the end, so "newest first" walks it
// backwards.
class History {
public:
    // `noteCards` learns the volume UUIDs of all cards, so that no card is ever offered as a backup drive.
    explicit History(const QString& path, std::function<void(const QList<QString>&)> noteCards = nullptr);

    quint64 revision() const;  // another one after every change
    HistoryData data() const;
    // Constant, so that a loop over them doesn't copy thousands of records.
    const QList<CardRecord> cards() const;
    const QList<CardRecord> cards(const QUuid& project) const;
    std::optional<CardRecord> record(const QUuid& id) const;
    QSet<QString> usedRolls(const QUuid& project) const;

    // Whether files on the card have the content that a record knows of them.
    using HoldsContent = std::function<bool(const CardRecord&, const QList<ScannedFile>&)>;
    // The record of an earlier offload of this very card in the project, as CardComparison tells. Where only
    // the content does, and nobody can look at it, the card is another one.
    std::optional<CardRecord> previousRecord(const QUuid& project, const std::optional<QString>& volumeUUID,
                                             const ScanResult& scan,
                                             const HoldsContent& holdsContent = nullptr) const;

    // The records of a card, in the history's order. One without a volume UUID is known by its name.
    QList<CardRecord> cardsOf(const std::optional<QString>& volumeUUID, const QString& name) const;
    // One of them of this very content, if possible one that is still whole.
    std::optional<CardRecord> recordOf(const std::optional<QString>& volumeUUID, const QString& name,
                                       const QString& fingerprint) const;
    // Whether the last copy of `a` began after that of `b`.
    static bool isLater(const CardRecord& a, const CardRecord& b);
    qint64 nextEvent() const;  // for what is about to be stored, to tell later in which order things happened

    // Another record of the same card that is backed up and holds all that was on it, of whatever project and
    // time. Names and sizes alone do not tell: the camera may have begun again with them.
    std::optional<CardRecord> backupOf(const CardRecord& record) const;
    std::optional<CardRecord> backupOf(const CardSight& sight) const;
    // The cards that are open, in the history's order: also those that somebody has hidden.
    struct Open {
        QList<SharedRecord> needingCard;  // CardRecord::needsItsCard
        QList<SharedRecord> others;
    };
    Open open() const;

    // The roll folders on every drive, relative to its root. Such drives are never formatted unasked.
    QMap<QString, QList<QString>> copyPathsByVolume() const;

    void upsert(const CardRecord& record);

    // Like upsert, but what the user noted and acknowledged meanwhile stays, and so do the copies on drives
    // that took no part this time. `refuted` names the roll folders in which this run found a file missing,
    // different or unreadable: whatever was verified there before no longer counts.
    void upsertKeepingUserEdits(const CardRecord& record, const QList<FolderPlace>& refuted = {});

    // Changes run under the store's lock and must not call the store.
    void update(const std::function<void(HistoryData&)>& change);
    void modify(const QUuid& record, const std::function<void(CardRecord&)>& change);
    // The same for what the card's report tells: from then on, a new one is due.
    void modifyReported(const QUuid& record, const std::function<void(CardRecord&)>& change);

    void acknowledge(const QUuid& record, const QUuid& issue, const QString& by, Date at);
    // A further copy, made from the card's backups. `copied` is the record as it was when that began: the
    // copy counts only if the card has got nothing new since.
    void addCopy(const CardRecord& copied, const VerifiedCopy& copy);
    // CardRecord::mayBeNewer, of a file in a folder on a drive.
    bool mayBeNewer(const FolderPlace& folder, const QString& path) const;
    // Every check of what lies on a drive tells here what it found, unless it was cancelled or could not read
    // the drive. Copies with damaged files no longer count until a check of their whole roll folder passes.
    void noteCheck(const FolderCheck& check);
    // By the clip's path. An empty note removes the one that is stored.
    void setClipNotes(const QUuid& record, const QMap<QString, ClipNote>& changed);
    void setCameraName(const QString& name, const std::optional<QString>& serial,
                       const std::optional<QString>& cardUUID);
    qint64 recordReaderMismatch(const QString& reader);  // the new count

    // Nobody wants to be told any more that these cards are open.
    void hide(const QList<QUuid>& records);

    // Offloads that were running when the process ended become partial. Called once at the start.
    void closeInterrupted();

    // What a look at a copy has shown: its files are there, or are no longer on their drive.
    struct Look {
        QUuid record;
        VerifiedCopy copy;  // as it was when somebody looked
        bool isThere = true;
    };
    void noteLooks(const QList<Look>& looks);

    // These were found on several drives: see HistoryData::sharedSerials.
    void noteSharedSerials(const QSet<QString>& serials);

    void save();
    void flush();  // waits until every change is written or has failed

    // The file of the seen cards was missing, although this history was kept together with one.
    bool hasLostSeenCards() const { return lostSeenCards; }

    SeenCards seen;  // and not copied since

private:
    struct Snapshot;  // one state of the history, never changed once it is published
    std::shared_ptr<const Snapshot> snapshot() const;
    void note(const CardRecord& record) const;

    const std::function<void(const QList<QString>&)> noteCards;
    bool lostSeenCards = false;
    std::mutex changing;      // one change after another; nobody who only reads waits for them
    mutable std::mutex lock;  // for `current`, never held for long
    std::shared_ptr<const Snapshot> current;
    // A long history has thousands of cards that are not backed up. After a change, only those are judged
    // anew whose records have changed.
    struct Judged {
        std::shared_ptr<const Snapshot> state;
        Open open;
    };
    mutable std::mutex judging;  // guards what follows
    mutable Judged judged;
    HistoryFile file;  // touched by the constructor and then by the saver only
    StoreSaver saver;
};
