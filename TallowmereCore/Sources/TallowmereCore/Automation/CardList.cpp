#include "Automation/CardList.h"

#include "Cards/ShootDay.h"
#include "History/CardDays.h"

QString KnownCard::name() const {
    if (record) return record->roll;
    if (item && (item->state().prepared || item->state().result)) return item->state().roll();
    // One that went before its copy began has no roll: the one that was planned for it goes to the next card.
    return item ? item->state().volumeName() : sight ? sight->name : QString();
}

std::optional<QUuid> KnownCard::project() const {
    if (item && item->state().prepared && !item->state().result) return item->state().prepared->projectID;
    return record ? std::optional(record->projectID) : sight ? sight->projectID : std::nullopt;
}

bool KnownCard::wasNotCopied() const {
    return !item && !record && sight && !sight->isInserted();
}

// The days that a list is about.
struct CardList::Days {
    QString first, last, today;
    bool isEnd = false;

    // On a later day, which is not over. What is dated after today was seen while a clock was wrong.
    bool isAfter(const QString& day) const { return last < day && day <= today; }
    bool isAfter(const CardRecord& record) const {
        return last < today && !CardDays(first, last).contain(record) &&
               CardDays(ShootDay::dayString(ShootDay::date(last) + std::chrono::hours(24)), today)
                   .contain(record);
    }
};

QList<KnownCard> CardList::today() const {
    const QString day = board.today();
    const auto active = board.context->projects->active();
    QList<KnownCard> cards = of({day, day, day});
    cards.removeIf([&](const KnownCard& card) {
        const CardSituation situation = card.standing.situation;
        return card.record && !(active && card.project() == active->id) &&
               (isSafe(situation) || situation == CardSituation::replaced) &&
               (!card.item || !board.isMounted(card.item));
    });
    return cards;
}

QList<KnownCard> CardList::atEndOf(const QString& day, const QString& until) const {
    return of({day, std::max(day, until), board.today(), true});
}

QList<KnownCard> CardList::of(const Days& days) const {
    QList<KnownCard> found = inQueue(days) + copied(days);
    for (const CardSight& sight : board.context->history->seen.cards()) {
        const auto isListed = [&](const KnownCard& card) { return card.sight && card.sight->id == sight.id; };
        if (std::ranges::any_of(found, isListed)) continue;
        const auto card = seen(sight, days);
        const auto isTold = [&](const KnownCard& other) {
            return card->record && other.record && other.record->id == card->record->id;
        };
        if (card && std::ranges::none_of(found, isTold)) found << *card;
    }
    return found;
}

// What waits or is being copied.
QList<KnownCard> CardList::inQueue(const Days& days) const {
    const History& history = *board.context->history;
    QList<KnownCard> found;
    for (const CardItemPtr& item : board.items()) {
        const CardState& card = item->state();
        if (card.result || card.stage == PipelineStage::cancelled) continue;
        // The next day has begun. A camera's clock alone does not say so.
        if (card.prepared && card.prepared->plan.day > days.last &&
            days.isAfter(ShootDay::day(card.insertedAt)))
            continue;
        KnownCard known{.item = item, .record = standings.recordOf(item), .standing = standings.of(item)};
        if (card.sight) known.sight = history.seen.card(*card.sight);
        // Until it is read, it is taken for what it was.
        if (const auto last = !card.prepared && known.sight ? standings.recordOf(*known.sight) : std::nullopt;
            last && CardDays(days.first, days.last).contain(*last))
            known.record = last;
        found << known;
    }
    return found;
}

// Their copies were made on another day, and the cards are still there. One may have been formatted since, so
// whoever has hidden it is not asked again.
QSet<QUuid> CardList::inReaders() const {
    QSet<QUuid> found;
    for (const CardItemPtr& item : board.items()) {
        // Once the card was inserted again, its new item tells what is on it.
        if (!board.isMounted(item) || board.successor(item)) continue;
        const CardState& card = item->state();
        // Nothing on it was new, and it was not copied again. That only matters once a copy is gone.
        const bool isUnchanged = card.stage == PipelineStage::cancelled && card.prepared;
        if (!card.result && !isUnchanged) continue;
        const auto record =
            card.result ? board.context->history->record(card.result->record.id) : standings.recordOf(item);
        if (record && !record->isHidden() && (card.result || record->isOpen())) found << record->id;
    }
    return found;
}

QList<KnownCard> CardList::copied(const Days& days) const {
    const History& history = *board.context->history;
    const CardDays ofDay(days.first, days.last);
    QSet<QUuid> open;
    for (const SharedRecord& record : history.open().needingCard)
        if (!record->isHidden()) open << record->id;
    QList<KnownCard> found;
    const QSet<QUuid> inReaders = this->inReaders();
    const QList<CardRecord> records = history.cards();
    for (auto record = records.crbegin(); record != records.crend(); ++record) {
        const bool isThere = inReaders.contains(record->id);
        const bool isPartOfDay = ofDay.contain(*record) || isThere;
        if (!isPartOfDay && (!open.contains(record->id) || days.isAfter(*record))) continue;
        // A camera's clock was ahead: the card belongs to this day, too, and was hidden before.
        if (!days.isEnd && !isThere && record->isHidden()) continue;
        const CardItemPtr item = board.itemOf(*record);
        if (item && !item->state().result) continue;  // it is listed in the queue
        found << KnownCard{.item = item,
                           .record = *record,
                           .standing = standings.of(*record),
                           .isEarlier = !isPartOfDay,
                           .canBeHidden = !isThere && record->isOpen() && !ofDay.containCopy(*record)};
    }
    return found;
}

// Somebody has taken it off the list, and no copy of it ever began. The end of that day names it still, and
// then it is over.
bool CardList::isNamedOnceMore(const CardSight& sight, const QString& day) const {
    return sight.isNamedAtEndOf(day) && !board.context->history->backupOf(sight) &&
           !standings.recordOf(sight);
}

// What was seen and not copied. Where its card has a record, that one names it.
std::optional<KnownCard> CardList::seen(const CardSight& sight, const Days& days) const {
    const History& history = *board.context->history;
    if (sight.isTakenOff() && !(days.isEnd && isNamedOnceMore(sight, days.first))) return std::nullopt;
    // The last card of a night may be inserted in the morning, and may never have been read.
    if (sight.isRead && days.isAfter(sight.day)) return std::nullopt;
    if (history.backupOf(sight) || standings.isBeingRead(sight)) return std::nullopt;
    KnownCard card{.sight = sight,
                   .standing = standingOf(sight),
                   .isEarlier = !sight.isInserted() && sight.day < days.first};
    card.record = sight.isTakenOff() ? std::nullopt : standings.recordOf(sight);
    if (card.record) {
        if (CardStandings::knowsAll(*card.record, sight)) return std::nullopt;
        card.standing = standings.of(*card.record);
        card.canBeHidden = !standings.isInReader(sight) && sight.day != days.today;
    }
    return card;
}

std::function<bool(const SharedRecord&)> CardList::isInLine() const {
    return [this, today = CardDays(board.today()), inReaders = inReaders()](const SharedRecord& card) {
        if (card->isHidden() || today.contain(*card) || inReaders.contains(card->id)) return false;
        const CardItemPtr item = board.itemOf(*card);
        return !item || item->state().result;
    };
}

QList<SharedRecord> CardList::inOneLine() const {
    const QList<SharedRecord> open = board.context->history->open().others;
    QList<SharedRecord> cards;
    std::ranges::copy_if(open, std::back_inserter(cards), isInLine());
    return cards;
}

TrafficLight CardList::light() const {
    const QString day = board.today();
    const auto isNamed = [&](const CardSight& sight) { return isNamedOnceMore(sight, day); };
    const QList<SharedRecord> open = board.context->history->open().others;
    bool isAllSafe = !standings.doubt() && std::ranges::none_of(open, isInLine()) &&
                     std::ranges::none_of(board.context->history->seen.cards(), isNamed);
    TrafficLight worst = TrafficLight::idle;
    for (const KnownCard& card : of({day, day, day})) {
        const CardSituation situation = card.standing.situation;
        worst = std::max(worst, CardStandings::lightOf(situation));
        // One that only waits for a click is no better than its last copy has left it.
        if (situation == CardSituation::waiting && card.record)
            worst = std::max(worst, CardStandings::lightOf(standings.of(*card.record).situation));
        isAllSafe = isAllSafe && (isSafe(situation) || situation == CardSituation::replaced);
    }
    return worst == TrafficLight::safe && !isAllSafe ? TrafficLight::idle : worst;
}
