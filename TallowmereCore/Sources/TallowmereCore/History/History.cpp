/*
 * Keeps all card records in memory as unchanging snapshots: a change copies the current one, edits
 * the copy, swaps it in and then asks the saver to write it. Readers take the current pointer and
 * go on with that state, whatever is changed meanwhile. Indexes and groups by project are derived
 * from a snapshot when first needed and live as long as it does. When a run or a further copy is
 * stored, its verified copies are sorted by place into those that still cover the card and earlier
 * ones, so new copies must be in the record before the earlier ones are sifted. Which cards are
 * open is judged from the difference between two snapshots.
 */
#include "History/History.h"

#include <QHash>

#include "Cards/MediaTypes.h"
#include "Files/AppPaths.h"
#include "History/CardComparison.h"
#include "Scan/Fingerprint.h"
#include "Support/Paths.h"
#include "Support/Text.h"
#include "Volumes/PhysicalIdentity.h"

namespace {

// The list's non-const begin() detaches it from the snapshot that it was copied from, so writing
// through the result leaves readers of the old state alone. The pointer holds only until the list
// grows. With duplicate ids the first record wins, as in the index.
CardRecord* find(HistoryData& data, const QUuid& id) {
    const auto place = std::find_if(data.cards.begin(), data.cards.end(),
                                    [&](const CardRecord& card) { return card.id == id; });
    return place == data.cards.end() ? nullptr : &*place;
}

// An acknowledgement belongs to what the user read: to the same issue, or to an equal one of the new run. It
// does not hold for another clip that has taken the name.
const Issue* acknowledged(const CardRecord& stored, const CardRecord& record, const Issue& issue) {
    // An issue without a path looks up the empty name. When neither record has a hash there, both
    // sides are nullopt, which compare equal, so such an issue passes as being about the same
    // file.
    const auto checksum = [&](const CardRecord& card) {
        const auto hash = card.fileHashes.constFind(issue.path.value_or(QString()));
        return hash == card.fileHashes.constEnd() ? std::nullopt : std::optional(*hash);
    };
    const auto then = checksum(stored);
    const bool isSameFile = then == checksum(record);
    for (const Issue& old : stored.issues)  // a first copy has no checksums while it runs
        if (old.acknowledgedAt && old.id == issue.id && (isSameFile || !then)) return &old;
    // A new run gives its issues new ids, so the second pass goes by code and path. It demands
    // equal checksums, without the exception above for a stored record that has none.
    for (const Issue& old : stored.issues) {
        // Issues without a path are told apart by their message alone.
        if (old.acknowledgedAt && old.code == issue.code && old.path == issue.path && isSameFile &&
            (issue.path || old.message == issue.message))
            return &old;
    }
    return nullptr;
}

// Whether a copy of the card as it was `then` holds everything that the card has `now`.
bool covers(const CardRecord& then, const CardRecord& now) {
    // Only what the card has now must be found in the old record; more files there do no harm.
    // With A of 10 bytes and B of 20 then, a card that now holds just A is covered, while one with
    // A and a new C is not.
    if (!includes(then.files, now.files)) return false;
    for (auto file = now.fileHashes.begin(); file != now.fileHashes.end(); ++file) {
        const auto old = then.fileHashes.constFind(file.key());
        if (old == then.fileHashes.constEnd() || *old != *file)
            return false;  // perhaps another clip of the same size
    }
    return true;
}

// Only the place is compared, not the time of verification: a copy verified anew in the same
// folder takes the slot of the old one instead of standing beside it.
bool isSamePlace(const VerifiedCopy& a, const VerifiedCopy& b) {
    return a.place().isSameAs(b.place());
}

// The result points into the list that was passed in and must not be used after that list has
// changed.
const VerifiedCopy* findPlace(const QList<VerifiedCopy>& copies, const VerifiedCopy& wanted) {
    const auto found = std::find_if(copies.begin(), copies.end(),
                                    [&](const VerifiedCopy& copy) { return isSamePlace(copy, wanted); });
    return found == copies.end() ? nullptr : &*found;
}

// Keeps a copy that no longer counts. Where one that does has taken its place, only what the card has no more
// is left of it: clips that were deleted there since.
void keepEarlier(CardRecord& record, EarlierCopy earlier) {
    // Looks at the copies that count, so these must be complete before anything is handed over
    // here. If the old copy held clips A and B and the card now has only A, B alone is left; with
    // nothing left, the copy is dropped.
    if (findPlace(record.copies, earlier.copy)) {
        earlier.files.removeIf([&](const std::pair<const QString&, quint64&>& file) {
            return record.files.contains(file.first) || !MediaTypes::isFootage(file.first);
        });
        if (earlier.files.isEmpty()) return;
    }
    QList<EarlierCopy> kept = record.earlierCopies.value_or(QList<EarlierCopy>());
    const auto known = std::ranges::find_if(
        kept, [&](const EarlierCopy& other) { return isSamePlace(other.copy, earlier.copy); });
    // The first copy handed over for a place keeps its own dates and state; later ones for that
    // place merely add footage that it doesn't name. Callers therefore pass the newest first.
    if (known == kept.end()) {
        kept.append(earlier);
    } else {
        for (auto file = earlier.files.begin(); file != earlier.files.end(); ++file)
            if (!known->files.contains(file.key()) && MediaTypes::isFootage(file.key()))
                known->files.insert(file.key(), *file);
    }
    record.earlierCopies = kept;
}

// `record` is what the run brings and `stored` what the history holds by now. Notes and
// acknowledgements come over from `stored`, then the copies of both are divided anew.
CardRecord merged(CardRecord record, const CardRecord& stored, const QList<FolderPlace>& refuted) {
    if (stored.clipNotes) record.clipNotes = stored.clipNotes;
    if (!stored.notes.isEmpty()) record.notes = stored.notes;
    // The larger event number wins, so a report that became due while the run was going on stays
    // due.
    record.reportDue = std::max(record.reportDue, stored.reportDue);
    for (Issue& issue : record.issues) {
        if (issue.acknowledgedAt) continue;
        if (const Issue* old = acknowledged(stored, record, issue)) {
            issue.acknowledgedBy = old->acknowledgedBy;
            issue.acknowledgedAt = old->acknowledgedAt;
        }
    }

    // A copy that took no part in this run still counts when it holds every file that the card has now. One
    // that was made before more was shot on the card, or that was found damaged since, must not make it look
    // safe.
    const auto isRefuted = [&](const VerifiedCopy& copy) {
        return std::any_of(refuted.begin(), refuted.end(),
                           [&](const FolderPlace& place) { return place.isSameAs(copy.place()); });
    };
    QList<EarlierCopy> earlier;
    // The list is emptied before the loop, so that each copy is put back only if this run has not
    // refuted its place.
    for (VerifiedCopy& copy : std::exchange(record.copies, {})) {
        // The run knows nothing of what was found since. When it has verified the copy anew, that was before.
        const VerifiedCopy* known = findPlace(stored.copies, copy);
        // An equal verification time means that the run passes on a copy it did not check again,
        // so the stored findings stay. Otherwise they are cleared, and the empty `provedAs` lets
        // order() give the copy a new number.
        const bool isSame = known && known->verifiedAt == copy.verifiedAt;
        copy.damagedAt = isSame ? known->damagedAt : std::nullopt;
        copy.lostAt = isSame ? known->lostAt : std::nullopt;
        copy.provedAs = isSame ? known->provedAs : std::nullopt;
        if (isRefuted(copy))
            earlier.append({copy, record.files});
        else
            record.copies.append(copy);
    }
    // If the stored record had only A and the card now has A and B, none of the stored copies
    // counts on its own any more: they all become earlier copies that hold A.
    const bool complete = covers(stored, record);
    for (const VerifiedCopy& copy : stored.copies) {
        if (complete && !isRefuted(copy) && !findPlace(record.copies, copy))
            record.copies.append(copy);
        else
            earlier.append({copy, stored.files});
    }
    // Rebuilt from nothing, in order of age: copies from this run and the stored record first,
    // then those that were earlier ones already. keepEarlier() lets the first of a place win, and
    // `record.copies` has to be final by now.
    record.earlierCopies.reset();
    for (const EarlierCopy& copy : earlier) keepEarlier(record, copy);
    for (const EarlierCopy& copy : stored.earlierCopies.value_or(QList<EarlierCopy>()))
        keepEarlier(record, copy);
    return record;
}

// Where in a roll folder a file lies that is named by its path in another folder.
std::optional<QString> pathInRoll(const FolderPlace& roll, const FolderPlace& folder, const QString& path) {
    // A check may have covered a folder inside the roll. With the roll in X/R1 and the check in
    // X/R1/DCIM, the file a.mov becomes DCIM/a.mov; if both are the same folder, the path stays as
    // it is.
    if (const auto below = folder.pathBelow(roll)) return below->isEmpty() ? path : *below + u'/' + path;
    // Here the check covered a folder above the roll. From X, the path R1/a.mov becomes a.mov for
    // the roll R1. The slash in the comparison keeps R10/a.mov from being taken for a file of R1.
    const auto above = roll.pathBelow(folder);
    return above && path.startsWith(*above + u'/') ? std::optional(path.mid(above->size() + 1))
                                                   : std::nullopt;
}

// When the copy was found damaged, after this check.
std::optional<Date> damagedAt(const VerifiedCopy& copy, const QMap<QString, quint64>& files,
                              const FolderCheck& check) {
    const FolderPlace roll = copy.place();
    const auto isOfCard = [&](const QString& path) {
        return std::any_of(files.keyBegin(), files.keyEnd(),
                           [&](const QString& file) { return Text::equal(file, path); });
    };
    // Damage counts only for a file that belongs to the card; other files in the folder leave the
    // copy as it was. Another finding moves the date to now, so that a check which began before it
    // can't clear it.
    for (const QString& path : check.damaged)
        if (const auto file = pathInRoll(roll, check.folder, path); file && isOfCard(*file))
            return currentDate();
    // The hash lists of a folder above or below may be younger than the damage, or not name all files. What
    // is dated later than now was found while the clock was wrong.
    const bool isSince = check.startedAt >= copy.damagedAt || copy.damagedAt > currentDate();
    // If damage was found at 10:00, a check that began at 9:55 and passed at 10:05 does not clear
    // it, as it may have read the file before that. A check of only part of the roll doesn't clear
    // it either.
    const bool isHealed = check.passed && roll.isSameAs(check.folder) && isSince;
    return isHealed ? std::nullopt : copy.damagedAt;
}

// What of a card lies in our own data folder is found there, wherever that was when it was stored.
void findOwnFiles(CardRecord& card, const QString& support) {
    const auto present = [&](const QString& path) { return AppPaths::present(path, support); };
    const auto isMoved = [&](const QString& path) { return present(path) != path; };
    if (card.lockBackupPath) card.lockBackupPath = present(*card.lockBackupPath);
    // Looks through a const view first, so that records whose files have not moved are not
    // rewritten.
    if (std::ranges::any_of(std::as_const(card.reportFiles), isMoved)) {
        for (QString& file : card.reportFiles) file = present(file);
        // The checksums are keyed by report path, so their keys must move together with the paths,
        // or a lookup by the new path would find nothing.
        const QMap<QString, QString> hashes = std::exchange(card.reportSHA256, {});
        for (auto hash = hashes.begin(); hash != hashes.end(); ++hash)
            card.reportSHA256[present(hash.key())] = *hash;
    }
    const auto hasMoved = [&](const StillComparison& comparison) {
        return std::ranges::any_of(comparison.stills, isMoved);
    };
    if (card.stillComparisons && std::ranges::any_of(std::as_const(*card.stillComparisons), hasMoved))
        for (StillComparison& comparison : *card.stillComparisons)
            for (QString& still : comparison.stills) still = present(still);
}

// Those that are new come after all that was stored.
void order(CardRecord& record, qint64 event) {
    // Copies that have a number keep it, so calling this again changes nothing for them. Those
    // stored together share one number.
    for (VerifiedCopy& copy : record.copies)
        if (!copy.provedAs) copy.provedAs = event;
}

// A backup of all that was on a card when its last copy began, among the card's records.
std::optional<CardRecord> findBackup(const QList<CardRecord>& ofCard, const CardRecord& record) {
    // What was on the card when the copy began is the better measure, since `files` may name less
    // after a copy that broke off. Dates are taken from the same source as the files, so that the
    // two belong together.
    const bool isListed = record.startedFiles && !record.startedFiles->isEmpty();
    const auto& files = isListed ? *record.startedFiles : record.files;
    const auto& dates = isListed ? record.startedDates : record.fileDates;
    // Walks backwards, so the record added last is returned when several would do. The record
    // itself is skipped, as it can't be its own backup.
    for (auto other = ofCard.crbegin(); other != ofCard.crend(); ++other) {
        if (other->id == record.id || !other->isBackedUp()) continue;
        // An empty fingerprint or an empty file list identifies no content, so neither is allowed
        // to match.
        const bool isSame = !record.fingerprint.isEmpty() && other->fingerprint == record.fingerprint;
        if (isSame || (!files.isEmpty() && CardComparison::isBackedUp(files, dates, *other))) return *other;
    }
    return std::nullopt;
}

// The prefixes keep a card without a UUID apart from one whose UUID happens to read like its name.
QString cardKey(const std::optional<QString>& volumeUUID, const QString& name) {
    return volumeUUID ? u"uuid:"_s + *volumeUUID : u"name:"_s + name;
}

}  // namespace

// Once published, the data is shared between threads without a lock. What is filled in later is
// derived from it and has its own protection: the once flag for the index, the mutex for the
// groups.
struct History::Snapshot {
    HistoryData data;
    quint64 revision = 0;

    // By place in the list.
    struct Index {
        QHash<QUuid, qsizetype> byID;
        QHash<QString, QList<qsizetype>>
            byCard;  // the records of each card volume; of its name without a UUID
    };
    // Made when somebody first asks.
    const Index& index() const {
        // Threads that ask at the same time wait here until the first has built the index; after
        // that, reading it takes no lock.
        std::call_once(indexed, [this] {
            for (qsizetype i = 0; i < data.cards.size(); ++i) {
                const CardRecord& card = data.cards[i];
                // Of records with the same id the first is kept, so that reading by id and find()
                // for changes reach the same one.
                if (!places.byID.contains(card.id)) places.byID.insert(card.id, i);
                // Positions are appended in ascending order, so each card's list follows the
                // history. findBackup() relies on that when it walks backwards to the newest.
                places.byCard[cardKey(card.cardVolumeUUID, card.cardName)].append(i);
            }
        });
        return places;
    }

    // Copying thousands of records takes a while, and pages ask several times a second.
    QList<CardRecord> cards(const QUuid& project) const {
        // Held while the list is built, so a second thread that asks for the same project waits
        // and finds it instead of building it again.
        const std::lock_guard guard(grouping);
        const auto known = byProject.constFind(project);
        if (known != byProject.constEnd()) return *known;
        QList<CardRecord> found;
        for (const CardRecord& card : data.cards)
            if (card.projectID == project) found.append(card);
        return *byProject.insert(project, found);
    }

private:
    mutable std::once_flag indexed;
    mutable Index places;
    mutable std::mutex grouping;  // guards what follows
    mutable QHash<QUuid, QList<CardRecord>> byProject;
};

History::History(const QString& path, std::function<void(const QList<QString>&)> noteCards)
    : seen(Paths::sibling(path, u"seen-cards.json"_s)),
      noteCards(std::move(noteCards)),
      file(path),
      saver(path, [this] {
          seen.store();  // first: a history without it has lost it
          file.save(data());
      }) {
    const auto loaded = std::make_shared<Snapshot>();
    // A failed load leaves the empty data of the new snapshot, and the store starts with no
    // records.
    try {
        loaded->data = file.load();
    } catch (const std::exception&) {
        // No history yet, or a lost one, which JSONStore remembers.
    }
    const QString support = AppPaths::support();
    // Paths are corrected before the snapshot is published, since it must not change afterwards.
    for (CardRecord& card : loaded->data.cards) findOwnFiles(card, support);
    current = loaded;
    // Any change through update() sets `events`, so a history with a number has been saved
    // together with the seen cards. If their file is new all the same, it was lost.
    lostSeenCards = seen.isNew() && loaded->data.events;
    QList<QString> volumes;
    for (const CardRecord& card : loaded->data.cards)
        if (card.cardVolumeUUID) volumes.append(*card.cardVolumeUUID);
    // `this->` is needed: the bare name is the parameter, which was moved from in the initialiser
    // list.
    if (this->noteCards) this->noteCards(volumes);
    // Must come before open(), whose judgement of the copies depends on which serials are shared.
    PhysicalIdentity::noteShared(loaded->data.sharedSerials.value_or(QList<QString>()));
    open();  // whoever loads a history has time; later, only what changes is judged
}

// The lock covers just the copying of the pointer. The caller's pointer keeps that state alive, so
// references into it hold even after newer states have been published.
std::shared_ptr<const History::Snapshot> History::snapshot() const {
    const std::lock_guard guard(lock);
    return current;
}

quint64 History::revision() const {
    return snapshot()->revision;
}

HistoryData History::data() const {
    return snapshot()->data;
}

const QList<CardRecord> History::cards() const {
    return snapshot()->data.cards;
}

const QList<CardRecord> History::cards(const QUuid& project) const {
    return snapshot()->cards(project);
}

std::optional<CardRecord> History::record(const QUuid& id) const {
    // Kept in a variable because the index and the record are references into it; two calls of
    // snapshot() could also give two different states.
    const auto state = snapshot();
    const auto& places = state->index().byID;
    const auto place = places.constFind(id);
    return place == places.constEnd() ? std::nullopt : std::optional(state->data.cards[*place]);
}

QSet<QString> History::usedRolls(const QUuid& project) const {
    QSet<QString> rolls;
    const auto state = snapshot();
    for (const CardRecord& card : state->data.cards)
        if (card.projectID == project) rolls.insert(card.roll);
    return rolls;
}

std::optional<CardRecord> History::previousRecord(const QUuid& project,
                                                  const std::optional<QString>& volumeUUID,
                                                  const ScanResult& scan,
                                                  const HoldsContent& holdsContent) const {
    // First those of which files were recorded, the newest first.
    const auto state = snapshot();
    QList<const CardRecord*> records, unfinished;
    for (auto card = state->data.cards.crbegin(); card != state->data.cards.crend(); ++card) {
        // Two missing UUIDs compare equal, so all cards of the project without one are candidates
        // here, whatever their names.
        if (card->projectID != project || card->cardVolumeUUID != volumeUUID) continue;
        if (!card->files.isEmpty()) records << &*card;
        if (card->isUnfinishedCopy()) unfinished << &*card;
    }
    // Unfinished copies come after all records with files. One that has files as well stands in
    // both parts, and its first place decides.
    records << unfinished;
    if (records.isEmpty()) return std::nullopt;

    const QString fingerprint = Fingerprint::compute(scan, volumeUUID);
    // Reading content from the card is slow, so doubtful records wait until no record has matched
    // by fingerprint or comparison. A later record that is surely the same thus wins over an
    // earlier doubtful one.
    QList<std::pair<const CardRecord*, QList<ScannedFile>>> doubtful;
    for (const CardRecord* record : std::as_const(records)) {
        if (record->fingerprint == fingerprint) return *record;
        const CardComparison comparison = CardComparison::of(*record, scan);
        switch (comparison.answer) {
            case CardComparison::Answer::same:
                return *record;
            case CardComparison::Answer::doubtful:
                doubtful.emplace_back(record, comparison.toCompare);
                break;
            case CardComparison::Answer::another:
                break;
        }
    }
    for (const auto& [record, files] : std::as_const(doubtful))
        if (holdsContent && holdsContent(*record, files)) return *record;
    return std::nullopt;
}

QList<CardRecord> History::cardsOf(const std::optional<QString>& volumeUUID, const QString& name) const {
    const auto state = snapshot();
    QList<CardRecord> cards;
    for (const qsizetype place : state->index().byCard.value(cardKey(volumeUUID, name)))
        cards << state->data.cards[place];
    return cards;
}

std::optional<CardRecord> History::recordOf(const std::optional<QString>& volumeUUID, const QString& name,
                                            const QString& fingerprint) const {
    if (fingerprint.isEmpty()) return std::nullopt;
    std::optional<CardRecord> found;
    // Once a record that is safe to format is found, it stays; until then each match replaces the
    // last. Of an unsafe, a safe and another unsafe one the second is returned, and of unsafe ones
    // alone the last.
    for (const CardRecord& record : cardsOf(volumeUUID, name))
        if (record.fingerprint == fingerprint && (!found || !found->safeToFormat())) found = record;
    return found;
}

// Records of earlier releases do not tell, and began before all others.
bool History::isLater(const CardRecord& a, const CardRecord& b) {
    // A missing number counts as 0, so a record begun as event 5 is later than one without. Dates
    // decide only when both have none, because they depend on the clock.
    if (a.begunAs || b.begunAs) return a.begunAs.value_or(0) > b.begunAs.value_or(0);
    return a.createdAt > b.createdAt;
}

// Reads the number without reserving it: until a change is stored, another caller gets the same.
qint64 History::nextEvent() const {
    return snapshot()->data.events.value_or(0) + 1;
}

std::optional<CardRecord> History::backupOf(const CardRecord& record) const {
    return record.isOpen() ? findBackup(cardsOf(record.cardVolumeUUID, record.cardName), record)
                           : std::nullopt;
}

std::optional<CardRecord> History::backupOf(const CardSight& sight) const {
    // A card that could not be read proves nothing about its content, so it has no backup here.
    if (sight.isRead)
        for (const CardRecord& record : cardsOf(sight.volumeUUID, sight.name))
            if (CardComparison::isBackedUp(sight.files, sight.fileDates, record) && record.isBackedUp())
                return record;
    return std::nullopt;
}

History::Open History::open() const {
    const auto state = snapshot();
    const std::lock_guard guard(judging);
    // The same pointer means the same state, so the last answer holds. After a change, the earlier
    // answer is the starting point and just the difference is judged.
    if (judged.state == state) return judged.open;
    const QList<CardRecord>& now = state->data.cards;
    // On the first call, and after a reset, this is empty, so every record counts as changed and
    // is judged.
    const QList<CardRecord> before = judged.state ? judged.state->data.cards : QList<CardRecord>();
    QHash<QUuid, bool> needsCard;  // of those that are open
    for (const SharedRecord& card : std::as_const(judged.open.needingCard)) needsCard[card->id] = true;
    for (const SharedRecord& card : std::as_const(judged.open.others)) needsCard[card->id] = false;
    QSet<QString> changed;
    // Records keep their place and new ones go to the end, so comparing by position finds the
    // changes. Both the old and the new key are noted, since a record may have come to belong to
    // another card.
    for (qsizetype i = 0; i < std::max(before.size(), now.size()); ++i) {
        if (i < before.size() && i < now.size() && before[i] == now[i]) continue;
        if (i < before.size()) {
            needsCard.remove(before[i].id);
            changed << cardKey(before[i].cardVolumeUUID, before[i].cardName);
        }
        if (i < now.size()) changed << cardKey(now[i].cardVolumeUUID, now[i].cardName);
    }
    // All records of a changed card are judged together: when one becomes a backup, an older open
    // one of the same card may be settled without having changed itself.
    for (const QString& card : std::as_const(changed)) {
        QList<CardRecord> records;
        for (const qsizetype place : state->index().byCard.value(card)) records << now[place];
        for (const CardRecord& record : std::as_const(records)) {
            needsCard.remove(record.id);
            if (record.isOpen() && !findBackup(records, record)) needsCard[record.id] = record.needsItsCard();
        }
    }
    judged = {.state = state};
    // Walks the whole list to give the history's order, which the hash has lost. Each SharedRecord
    // points at one card but owns the whole snapshot, so nothing is copied and the state lives as
    // long as somebody holds a card of it.
    for (const CardRecord& card : now)
        if (const auto open = needsCard.constFind(card.id); open != needsCard.constEnd())
            (*open ? judged.open.needingCard : judged.open.others) << SharedRecord(state, &card);
    return judged.open;
}

// Copies on drives without a UUID are left out, as there is no key for them. An unknown path is
// passed on as an empty one, so the drive is still listed.
QMap<QString, QList<QString>> History::copyPathsByVolume() const {
    QMap<QString, QList<QString>> paths;
    const auto state = snapshot();
    for (const CardRecord& card : state->data.cards)
        for (const VerifiedCopy& copy : card.allCopies())
            if (copy.volumeUUID) paths[*copy.volumeUUID].append(copy.pathInVolume.value_or(QString()));
    return paths;
}

void History::note(const CardRecord& record) const {
    if (noteCards && record.cardVolumeUUID) noteCards({*record.cardVolumeUUID});
}

void History::upsert(const CardRecord& record) {
    note(record);
    update([&](HistoryData& data) {
        if (CardRecord* stored = find(data, record.id))
            *stored = record;
        else
            data.cards.append(record);
    });
}

void History::upsertKeepingUserEdits(const CardRecord& record, const QList<FolderPlace>& refuted) {
    note(record);
    update([&](HistoryData& data) {
        // Merging happens inside the change, against the record as stored at that moment, so edits
        // made while the run was going on are seen.
        if (CardRecord* stored = find(data, record.id))
            *stored = merged(record, *stored, refuted);
        else
            data.cards.append(record);
        // Looked up again, because appending may have moved the list. `events` still has the old
        // value here, so the number is the one that update() gives this change.
        if (CardRecord* stored = find(data, record.id)) order(*stored, data.events.value_or(0) + 1);
    });
}

void History::update(const std::function<void(HistoryData&)>& change) {
    {
        const std::lock_guard oneByOne(changing);
        const auto before = snapshot();  // also keeps it until nobody has to wait for its end
        const auto next = std::make_shared<Snapshot>();
        // The lists share their content until one is written to, so this costs little. If `change`
        // throws, the new state is dropped and the current one stays.
        next->data = before->data;
        next->revision = before->revision + 1;
        change(next->data);
        // Set after `change`, which therefore sees the number of the change before. With 41
        // stored, it uses 42 for what it marks, and 42 is what is stored.
        next->data.events = before->data.events.value_or(0) + 1;
        const std::lock_guard guard(lock);
        current = next;
    }
    // Called after both locks are released, because the saver's callback reads the data through
    // snapshot(), which takes `lock`.
    saver.save();
}

void History::modify(const QUuid& record, const std::function<void(CardRecord&)>& change) {
    update([&](HistoryData& data) {
        if (CardRecord* stored = find(data, record)) change(*stored);
    });
}

void History::modifyReported(const QUuid& record, const std::function<void(CardRecord&)>& change) {
    update([&](HistoryData& data) {
        CardRecord* const stored = find(data, record);
        if (!stored) return;
        change(*stored);
        // The report is due as of this change's own number, which puts it in order with the other
        // events.
        stored->reportDue = data.events.value_or(0) + 1;
    });
}

void History::acknowledge(const QUuid& record, const QUuid& issue, const QString& by, Date at) {
    modifyReported(record, [&](CardRecord& card) {
        for (Issue& stored : card.issues) {
            if (stored.id != issue) continue;
            stored.acknowledgedBy = by;
            stored.acknowledgedAt = at;
            return;
        }
    });
}

void History::addCopy(const CardRecord& copied, const VerifiedCopy& copy) {
    // Read before the change, since changes must not call the store.
    const qint64 event = nextEvent();
    modify(copied.id, [&](CardRecord& card) {
        // Has the card got a new file or another checksum since the copying began, the copy is
        // kept as an earlier one, with the files that it really holds.
        if (!covers(copied, card)) return keepEarlier(card, {copy, copied.files});
        const auto stored = std::find_if(card.copies.begin(), card.copies.end(),
                                         [&](const VerifiedCopy& other) { return isSamePlace(other, copy); });
        if (stored == card.copies.end())
            card.copies.append(copy);
        else
            *stored = copy;
        order(card, event);
        // The new copy may have taken the place of an earlier one, so these are sifted again: at
        // that place only clips that the card no longer has are left.
        for (const EarlierCopy& earlier :
             std::exchange(card.earlierCopies, {}).value_or(QList<EarlierCopy>()))
            keepEarlier(card, earlier);
    });
}

bool History::mayBeNewer(const FolderPlace& folder, const QString& path) const {
    return std::ranges::any_of(cards(), [&](const CardRecord& card) {
        return card.startedFiles && std::ranges::any_of(card.allCopies(), [&](const VerifiedCopy& copy) {
                   const auto file = pathInRoll(copy.place(), folder, path);
                   return file && card.mayBeNewer(*file);
               });
    });
}

void History::noteCheck(const FolderCheck& check) {
    update([&](HistoryData& data) {
        for (qsizetype i = 0; i < data.cards.size(); ++i) {
            // Edited as a copy and compared below, because writing through the list itself would
            // detach it even when the check changes nothing.
            CardRecord card = data.cards.at(i);
            for (VerifiedCopy& copy : card.copies) copy.damagedAt = damagedAt(copy, card.files, check);
            if (card.earlierCopies)
                for (EarlierCopy& earlier : *card.earlierCopies)
                    earlier.copy.damagedAt = damagedAt(earlier.copy, earlier.files, check);
            // All others go on sharing their content with the state before.
            if (card != data.cards.at(i)) data.cards[i] = card;
        }
    });
}

void History::noteLooks(const QList<Look>& looks) {
    // A look is news if it contradicts what is stored: the files are there but the copy is marked
    // lost, or they are gone and it isn't. A copy verified anew since the look is left alone.
    const auto isNews = [](const VerifiedCopy& copy, const Look& look) {
        return copy.place().isSameAs(look.copy.place()) && copy.verifiedAt == look.copy.verifiedAt &&
               copy.lostAt.has_value() == look.isThere;
    };
    const auto isKnown = [&](const Look& look) {
        const auto card = record(look.record);
        return !card ||
               std::ranges::none_of(card->copies, [&](const auto& copy) { return isNews(copy, look); });
    };
    // Without news nothing is changed or written; an empty list ends here too. The same test runs
    // again inside the change, as the record may have changed in between.
    if (std::ranges::all_of(looks, isKnown)) return;
    update([&](HistoryData& data) {
        for (const Look& look : looks)
            if (CardRecord* card = find(data, look.record))
                for (VerifiedCopy& copy : card->copies)
                    if (isNews(copy, look))
                        copy.lostAt = look.isThere ? std::nullopt : std::optional(currentDate());
    });
}

void History::noteSharedSerials(const QSet<QString>& serials) {
    if (serials.isEmpty()) return;
    PhysicalIdentity::noteShared(serials.values());
    update([&](HistoryData& data) {
        QList<QString> all = data.sharedSerials.value_or(QList<QString>());
        for (const QString& serial : serials)
            if (!all.contains(serial)) all << serial;
        data.sharedSerials = all;
    });
    // open() finds changes by comparing records, and these are still the same. Emptying the last
    // answer makes it judge all of them again.
    const std::lock_guard guard(judging);
    judged = {};  // copies that have not changed count for more now
}

void History::setClipNotes(const QUuid& record, const QMap<QString, ClipNote>& changed) {
    modifyReported(record, [&](CardRecord& card) {
        // `changed` names just the notes that were edited, so the others are carried over. When
        // the last one is removed, the field goes back to having no value.
        QMap<QString, ClipNote> notes = card.clipNotes.value_or(QMap<QString, ClipNote>());
        for (auto note = changed.begin(); note != changed.end(); ++note) {
            if (note->isEmpty())
                notes.remove(note.key());
            else
                notes.insert(note.key(), *note);
        }
        card.clipNotes = notes.isEmpty() ? std::nullopt : std::optional(notes);
    });
}

void History::setCameraName(const QString& name, const std::optional<QString>& serial,
                            const std::optional<QString>& cardUUID) {
    update([&](HistoryData& data) {
        // The camera's serial goes before the card's UUID, so that a name follows the camera to
        // other cards. With neither, no name is stored.
        if (serial)
            data.cameraNamesBySerial.insert(*serial, name);
        else if (cardUUID)
            data.cameraNamesByCard.insert(*cardUUID, name);
    });
}

qint64 History::recordReaderMismatch(const QString& reader) {
    qint64 count = 0;
    // A reader that is not yet known starts at 0, so its first mismatch gives 1. The change has
    // run by the time update() returns, so `count` is set.
    update([&](HistoryData& data) { count = ++data.readerMismatches[reader]; });
    return count;
}

void History::hide(const QList<QUuid>& records) {
    update([&](HistoryData& data) {
        // Besides the event, the number of drives at this moment is stored, which allows a later
        // comparison with how many there are then. Unknown ids are passed over.
        for (const QUuid& id : records)
            if (CardRecord* card = find(data, id))
                card->hidden = {.event = data.events.value_or(0) + 1, .drives = card->driveCount()};
    });
}

void History::closeInterrupted() {
    const auto isCopying = [](const CardRecord& card) { return card.status == CardStatus::copying; };
    const QList<CardRecord> present = cards();
    // A start with nothing interrupted makes no new state and writes no file.
    if (std::none_of(present.begin(), present.end(), isCopying)) return;
    update([&](HistoryData& data) {
        for (CardRecord& card : data.cards)
            if (isCopying(card)) card.status = CardStatus::partial;
    });
}

void History::save() {
    saver.save();
}

void History::flush() {
    // The seen cards go first, in the same order as in the saver's callback.
    seen.flush();
    saver.flush();
}
