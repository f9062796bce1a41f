#include "Automation/CardStandings.h"

#include "Cards/MediaTypes.h"
#include "Cards/ShootDay.h"
#include "Files/SaveProblems.h"
#include "History/CardDays.h"

namespace {

// A new day does not back up the cards of the days before. Whoever has not cared for one in a week won't.
constexpr auto stillOpen = std::chrono::hours(24 * 7);

QString weekBefore(const QString& day) {
    return ShootDay::dayString(ShootDay::date(day) - stillOpen);
}

// Whether a card still has a clip, a photo or a recording of a record, with the same name and size. Small
// files do not tell whose they are, unless the record has nothing else: its clips may be of a kind that
// nobody here knows.
bool shareFootage(const QMap<QString, quint64>& card, const QMap<QString, quint64>& record) {
    bool hasOther = false;
    const bool isLonger = card.size() > record.size();
    const auto& fewer = isLonger ? record : card;
    const auto& more = isLonger ? card : record;
    for (auto file = fewer.begin(); file != fewer.end(); ++file) {
        const auto known = more.constFind(file.key());
        if (known == more.constEnd() || *known != *file) continue;
        if (MediaTypes::isFootage(file.key())) return true;
        hasOther = true;
    }
    return hasOther && std::none_of(record.keyBegin(), record.keyEnd(),
                                    [](const QString& file) { return MediaTypes::isFootage(file); });
}

// Everything that the card is known to have held when its last copy began.
const QMap<QString, quint64>& listing(const CardRecord& record) {
    return record.startedFiles && !record.startedFiles->isEmpty() ? *record.startedFiles : record.files;
}

bool isOnSameCard(const CardSight& sight, const CardRecord& record) {
    return sight.volumeUUID == record.cardVolumeUUID && (sight.volumeUUID || sight.name == record.cardName);
}

LText reasonFor(const CardRecord& record, CardSituation situation) {
    if (situation == CardSituation::copyMissing)
        return text("Eine Kopie liegt nicht mehr auf der Platte.", "A copy is no longer on its drive.");
    // All that is missing is the end of a copy, say because a drive dropped out, and a further copy was made
    // since.
    CardRecord ended = record;
    if (std::exchange(ended.status, CardStatus::verified) == CardStatus::partial && ended.safeToFormat())
        return text(
            "Die Kopie wurde nicht zu Ende gebracht. Bitte die Karte einstecken und die Kopie fortsetzen.",
            "The copy was not brought to its end. Please insert the card and resume the copy.");
    if (record.holdsMore() && !record.files.isEmpty() && record.status != CardStatus::copying)
        return text(
            "Auf der Karte sind neue Clips, die nicht gesichert sind. Bitte die Karte einstecken und die Kopie fortsetzen.",
            "The card holds new clips that are not backed up. Please insert the card and resume the copy.");
    return *record.notSafeReason();
}

// The record of a card that was copied for another project than the one for which it is planned now, as long
// as all of it is as it was then.
std::optional<CardRecord> recordElsewhere(const History& history, const CardState& card) {
    if (!card.prepared || card.isRunning() || card.result || card.allowDuplicate) return std::nullopt;
    const CardPlan& plan = card.prepared->plan;
    if (plan.previous || !card.volume) return std::nullopt;
    return history.recordOf(card.volume->uuid, card.volume->name, plan.fingerprint);
}

CardStanding standing(const CardState& card, const std::optional<LText>& reason) {
    return {.situation = situationOf(card),
            .reason = reason,
            .countdown = card.countdown,
            .copied = card.progress ? card.progress->fraction() : 0};
}

// Whether one drive alone holds it, which a further copy mends even without the card. One whose copies were
// removed since was backed up once.
bool isHalfBackedUp(const CardRecord& record) {
    const auto isLost = [](const VerifiedCopy& copy) { return copy.lostAt.has_value(); };
    return record.status != CardStatus::copying && !record.copies.isEmpty() &&
           std::ranges::none_of(record.copies, isLost) && record.driveCount() < 2;
}

// Whether a second copy is all that it lacks. Everything else needs the card.
bool lacksOnlyACopy(const CardRecord& record) {
    CardRecord doubled = record;
    doubled.copies << VerifiedCopy{.physicalIdentity = u"another"_s};
    return record.status == CardStatus::verified && isHalfBackedUp(record) &&
           situationOf(doubled) != CardSituation::incomplete;
}

LText mayHoldMore(bool isThere) {
    return isThere
               ? text("Die Karte steckt wieder und kann mehr enthalten, als gesichert ist.",
                      "The card is in again and may hold more than was backed up.")
               : text(
                     "Die Karte war wieder eingesteckt und kann mehr enthalten, als gesichert ist. Bitte noch einmal einstecken und kopieren.",
                     "The card was inserted again and may hold more than was backed up. Please insert it once more and copy it.");
}

}  // namespace

CardStanding standingOf(const CardState& card) {
    if (card.result && !card.isRunning()) return standingOf(card.result->record);
    const bool mayBeFormatted = isSafe(situationOf(card));
    return standing(card, mayBeFormatted ? std::nullopt : card.message);
}

CardStanding standingOf(const CardRecord& record) {
    const CardSituation situation = situationOf(record);
    return {situation, isSafe(situation) ? std::nullopt : std::optional(reasonFor(record, situation))};
}

CardStanding standingOf(const CardSight& sight) {
    const bool isThere = sight.fate == CardFate::inserted;
    if (isThere && !sight.isRead)
        return {CardSituation::reading,
                text("Steckt und ließ sich noch nicht lesen. Es kann eine Karte sein.",
                     "Inserted, and could not be read yet. It may be a card.")};
    if (isThere)  // a drive: cards are in the queue
        return {CardSituation::leftOut,
                text("Clips darauf sind nicht kopiert.", "Its clips are not copied.")};
    if (sight.fate != CardFate::removed)
        return {CardSituation::leftOut,
                sight.isRead ? text("Nicht kopiert.", "Not copied.")
                             : text("Nicht gelesen und nicht kopiert. Es kann eine Karte sein.",
                                    "Neither read nor copied. It may be a card.")};
    return {CardSituation::removed,
            sight.isRead ? text("Vor dem Kopieren abgezogen.", "Pulled out before it was copied.")
                         : text("Vor dem Lesen abgezogen. Es kann eine Karte sein.",
                                "Pulled out before it was read. It may be a card.")};
}

QString KnownCard::name() const {
    if (record) return record->roll;
    if (item && (item->state().prepared || item->state().result)) return item->state().roll();
    // One that went before its copy began has no roll: the one that was planned for it goes to the next card.
    return item ? item->state().volumeName() : sight ? sight->name : QString();
}

std::optional<QUuid> KnownCard::project() const {
    if (record) return record->projectID;
    if (item && item->state().prepared) return item->state().prepared->projectID;
    return sight ? sight->projectID : std::nullopt;
}

bool KnownCard::wasNotCopied() const {
    return !item && !record && sight && sight->fate != CardFate::inserted;
}

bool KnownCard::isPutAway() const {
    return wasNotCopied() && sight->isPutAway.value_or(false);
}

// The card whose copy this record describes just now. While its reports are written, the record already says
// how it ended.
CardItemPtr CardStandings::copying(const CardRecord& record) const {
    for (const CardItemPtr& item : board.items()) {
        const CardState& card = item->state();
        if (card.isRunning() && card.prepared && card.prepared->plan.recordID == record.id) return item;
    }
    return nullptr;
}

CardStanding CardStandings::of(const CardRecord& record) const {
    const History& history = *board.context->history;
    if (const CardItemPtr item = copying(record)) return standing(item->state(), record.notSafeReason());
    if (history.laterBackup(record)) return {CardSituation::replaced, record.notSafeReason()};
    const CardStanding alone = standingOf(record);
    if (!isSafe(alone.situation) && alone.situation != CardSituation::notices) return alone;
    if (const auto since = seenSince(record)) return *since;
    const auto reason = isSafe(alone.situation) ? doubt() : std::nullopt;
    return reason ? CardStanding{CardSituation::doubtful, reason} : alone;
}

// What has been seen of the record's card since speaks against its copies when the card may hold more than
// they do.
std::optional<CardStanding> CardStandings::seenSince(const CardRecord& record) const {
    const History& history = *board.context->history;
    const QList<CardRecord> others = history.cardsOf(record.cardVolumeUUID, record.cardName);
    const auto isLater = [&](const CardRecord& other) {
        return other.id != record.id && History::isLater(other, record);
    };
    for (const CardSight& sight : history.seen.cards()) {
        if (!isOnSameCard(sight, record)) continue;
        // What nobody could read is taken for what was last known to be on the card.
        const auto isAnother = [&](const CardRecord& other) {
            return isLater(other) && !shareFootage(listing(other), record.files);
        };
        if (sight.isRead ? !shareFootage(sight.files, record.files) || history.backupOf(sight)
                         : std::ranges::any_of(others, isAnother))
            continue;
        for (const CardItemPtr& item : board.items())
            if (item->state().sight == sight.id && item->state().stage != PipelineStage::cancelled)
                return standing(item->state(), mayHoldMore(true));
        return CardStanding{sight.isRead ? CardSituation::holdsMore : CardSituation::unread,
                            mayHoldMore(false)};
    }
    // It was copied again under a record of its own, and that copy is not whole.
    for (const CardRecord& other : others)
        if (isLater(other) && other.fingerprint != record.fingerprint && !other.isBackedUp() &&
            shareFootage(listing(other), record.files))
            return CardStanding{CardSituation::holdsMore, mayHoldMore(false)};
    return std::nullopt;
}

CardStanding CardStandings::of(const CardItemPtr& item) const {
    const CardState& card = item->state();
    if (card.result && !card.isRunning())
        return of(board.context->history->record(card.result->record.id).value_or(card.result->record));
    const CardStanding alone = standingOf(card);
    // Somebody else may have found since that a copy is gone.
    if (alone.situation == CardSituation::confirmed)
        if (const auto record = board.context->history->record(card.knownBackup()->id);
            record && !record->safeToFormat())
            return standingOf(*record);
    // It waits for nothing but somebody who wants it in this project, too.
    if (alone.situation == CardSituation::found || alone.situation == CardSituation::waiting)
        if (const auto record = recordElsewhere(*board.context->history, card)) {
            const CardStanding copied = of(*record);
            return isSafe(copied.situation) ? CardStanding{CardSituation::known} : copied;
        }
    const auto reason = isSafe(alone.situation) ? doubt() : std::nullopt;
    return reason ? CardStanding{CardSituation::doubtful, reason} : alone;
}

std::optional<CardSight> CardStandings::clipsOn(const VolumeInfo& drive) const {
    for (const CardSight& sight : board.context->history->seen.cards()) {
        const bool isAnyKnown = sight.isRead || !sight.files.isEmpty();  // else it has only come
        if (drive.uuid && sight.volumeUUID == drive.uuid && isAnyKnown) return sight;
    }
    return std::nullopt;
}

bool CardStandings::holdsClips(const VolumeInfo& drive) const {
    const auto clips = clipsOn(drive);
    const auto isOfClips = [&](const CardItemPtr& item) { return item->state().sight == clips->id; };
    return clips && clips->fate != CardFate::leftOut && std::ranges::none_of(board.items(), isOfClips);
}

// It is in its reader since it came or was left out, if only that was days ago.
bool CardStandings::isThere(const CardSight& sight) const {
    return sight.fate != CardFate::removed && !sight.isPutAway.value_or(false) && sight.volumeUUID &&
           std::ranges::any_of(board.disks,
                               [&](const DiskInfo& disk) { return disk.volumeUUID == sight.volumeUUID; });
}

QList<KnownCard> CardStandings::ofDay(const QString& day, const std::optional<QString>& until) const {
    const History& history = *board.context->history;
    const QTimeZone zone = QTimeZone::systemTimeZone();
    // Whoever closed an earlier day was told what lacked then, whatever its project. On the day itself, the
    // last sentence stays as it was.
    Date closedAt{};
    for (const Date date : history.data().daysClosedAt.value_or(QMap<QString, Date>()))
        if (ShootDay::day(date, zone) < day) closedAt = std::max(closedAt, date);
    const QString last = until.value_or(day);
    QList<KnownCard> found;
    QSet<QUuid> listed, sights;
    const CardDays days(day, until);
    const QList<CardRecord> records = history.cards();
    // What waits or is being copied.
    for (const CardItemPtr& item : board.items()) {
        const CardState& card = item->state();
        if (card.result || card.stage == PipelineStage::cancelled) continue;
        // The next day has begun. A camera's clock alone does not say so.
        if (card.prepared && card.prepared->plan.day > last && ShootDay::day(card.insertedAt, zone) > last)
            continue;
        KnownCard known{.item = item, .standing = of(item)};
        if (card.sight) known.sight = history.seen.card(*card.sight);
        if (card.prepared) known.record = history.record(card.prepared->plan.recordID);
        if (!known.record) known.record = recordElsewhere(history, card);
        if (!card.prepared && known.sight)  // until it is read, it is taken for what it was
            for (const CardRecord& record : records)
                if (days.contain(record) && isOnSameCard(*known.sight, record)) known.record = record;
        if (known.record) listed << known.record->id;
        if (card.sight) sights << *card.sight;
        found << known;
    }
    // One that was copied on another day and is still in its reader. One that was inserted and not copied
    // again, since all of it was backed up, only matters once a copy is gone.
    QSet<QUuid> there;
    for (const CardItemPtr& item : board.items()) {
        const CardState& card = item->state();
        if (!board.isThere(item)) continue;
        if (card.result) there << card.result->record.id;
        if (card.stage != PipelineStage::cancelled) continue;
        if (const auto record = recordElsewhere(history, card); record && !isSafe(of(*record).situation))
            there << record->id;
    }
    const CardDays week(weekBefore(day), day);
    const auto isStillOpen = [&](const CardRecord& record) {
        if (!week.contain(record) || situationOf(record) != CardSituation::incomplete) return false;
        // It may have been safe then, and got new clips since.
        const bool wentOn = record.furtherDays || record.earlierCopies;
        const bool wasNamed = record.createdAt < closedAt && !wentOn;
        // One line names all that notYetDoubled() knows: who works with one drive has many. The end of a day
        // names each once.
        const bool isInLine = !until && lacksOnlyACopy(record);
        return !wasNamed && !isInLine && of(record).situation == CardSituation::incomplete;
    };
    const auto isOfDay = [&](const CardRecord& record) {
        return days.contain(record) || there.contains(record.id) ||
               (days.haveSeen(record) && !isSafe(of(record).situation));
    };
    for (auto record = records.crbegin(); record != records.crend(); ++record) {
        if (listed.contains(record->id) || (!isOfDay(*record) && !isStillOpen(*record))) continue;
        KnownCard known{.record = *record, .standing = of(*record)};
        for (const CardItemPtr& item : board.items())
            if (item->state().result && item->state().result->record.id == record->id && !known.item)
                known.item = item;
        found << known;
    }
    // What was seen and not copied. Where its card has a record of the day, that one says so. The last card
    // of a night may be inserted in the morning, and may never have been read.
    for (const CardSight& sight : history.seen.cards()) {
        const bool isOpen =
            sight.fate == CardFate::removed && !sight.isPutAway.value_or(false) && sight.seenAt >= closedAt;
        const bool isOver = sight.day < (isOpen ? weekBefore(day) : day) && !isThere(sight);
        if (sights.contains(sight.id) || isOver || (sight.day > last && sight.isRead)) continue;
        const bool isTold = std::ranges::any_of(found, [&](const KnownCard& card) {
            return card.record && isOnSameCard(sight, *card.record) && !isSafe(card.standing.situation) &&
                   (!sight.isRead || shareFootage(sight.files, listing(*card.record)));
        });
        if (!isTold && !history.backupOf(sight))
            found << KnownCard{.sight = sight, .standing = standingOf(sight)};
    }
    return found;
}

TrafficLight CardStandings::lightOf(CardSituation situation) {
    switch (situation) {
        case CardSituation::copying:
        case CardSituation::checking:
        case CardSituation::testing:
        case CardSituation::reporting:
            return TrafficLight::running;
        case CardSituation::countdown:
            return TrafficLight::countdown;
        case CardSituation::safe:
        case CardSituation::locked:
        case CardSituation::confirmed:
            return TrafficLight::safe;
        case CardSituation::notices:
        case CardSituation::copyMissing:
            return TrafficLight::warning;
        case CardSituation::doubtful:
        case CardSituation::blocked:
        case CardSituation::incomplete:
        case CardSituation::holdsMore:
        case CardSituation::unread:
        case CardSituation::removed:
            return TrafficLight::error;
        case CardSituation::reading:
        case CardSituation::searching:
        case CardSituation::found:
        case CardSituation::waiting:
        case CardSituation::queued:
        case CardSituation::known:
        case CardSituation::leftOut:
        case CardSituation::replaced:
            return TrafficLight::idle;
    }
    return TrafficLight::idle;
}

const QList<CardRecord>& CardStandings::halfBackedUp() const {
    const History& history = *board.context->history;
    const auto active = board.context->projects->active();
    const auto project = active ? std::optional(active->id) : std::nullopt;
    const quint64 revision = history.revision();
    if (halves.history == revision && halves.project == project) return halves.cards;
    halves = {.history = revision, .project = project};
    const QString today = ShootDay::day(board.context->clock->now(), QTimeZone::systemTimeZone());
    const CardDays week(weekBefore(today), today);
    const QList<CardRecord> records = history.cards();
    for (const CardRecord& record : records)
        if (isHalfBackedUp(record) && (record.projectID == project || week.contain(record)) &&
            !history.laterBackup(record))
            halves.cards << record;
    return halves.cards;
}

QList<CardRecord> CardStandings::notYetDoubled() const {
    QList<CardRecord> cards = halfBackedUp();
    if (cards.isEmpty()) return cards;
    QSet<QUuid> listed;
    for (const KnownCard& card :
         ofDay(ShootDay::day(board.context->clock->now(), QTimeZone::systemTimeZone())))
        if (card.record) listed << card.record->id;
    cards.removeIf([&](const CardRecord& record) { return listed.contains(record.id); });
    return cards;
}

TrafficLight CardStandings::light() const {
    const QString today = ShootDay::day(board.context->clock->now(), QTimeZone::systemTimeZone());
    TrafficLight worst = TrafficLight::idle;
    bool isAllSafe = !doubt() && halfBackedUp().isEmpty();
    for (const KnownCard& card : ofDay(today)) {
        const CardSituation situation = card.standing.situation;
        worst = std::max(worst, lightOf(situation));
        isAllSafe = isAllSafe && (isSafe(situation) || situation == CardSituation::replaced);
    }
    return worst == TrafficLight::safe && !isAllSafe ? TrafficLight::idle : worst;
}

std::optional<LText> CardStandings::doubt() const {
    if (board.context->history->seen.loss())
        return text("Verlauf oder Projekte waren beschädigt: Niemand weiß, was noch auf den Karten ist.",
                    "History or projects were damaged: nobody knows what else is on the cards.");
    if (SaveProblems::concernCards())
        return text(
            "Der Verlauf lässt sich nicht speichern. Beim nächsten Start wüsste Vasterline nichts mehr davon.",
            "The history can't be saved. At the next start, Vasterline would know nothing of it.");
    return std::nullopt;
}
