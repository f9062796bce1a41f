/*
 * Works out how a card stands, as a situation with a reason, from a record, a sight or an item of
 * the queue. The free standingOf() functions judge one object alone; the members of CardStandings
 * start from them and let the history, the queue and the connected disks correct the answer. For a
 * record, of() asks copiedSince(), then weighs each sight that speaksAgainst() it by what
 * ofSeenSince() says, and keeps the worst. doubt() comes last and overrules only what is still
 * safe. An item with a finished result is judged by its record, so both ways meet in the same
 * of(). Nothing is kept between calls.
 */
#include "Automation/CardStandings.h"

#include "Files/SaveProblems.h"
#include "History/CardComparison.h"

namespace {

// Everything that the card is known to have held when its last copy began.
CardComparison::Listing listing(const CardRecord& record) {
    // An empty startedFiles counts like a missing one. Files and dates come from the same pair in
    // either case, so that they belong together when they are compared.
    if (record.startedFiles && !record.startedFiles->isEmpty())
        return {*record.startedFiles, record.startedDates};
    return {record.files, record.fileDates};
}

CardComparison::Listing listing(const CardSight& sight) {
    return {sight.files, sight.fileDates};
}

// The cases go from the most telling sentence to the general one, and the first that fits wins.
// The last line relies on notSafeReason() having a value, so this may only be called for a record
// whose situation is not safe, as standingOf() does.
LText reasonFor(const CardRecord& record, CardSituation situation) {
    if (situation == CardSituation::copyMissing)
        return text("Eine Kopie liegt nicht mehr auf der Platte.", "A copy is no longer on its drive.");
    // All that is missing is the end of a copy, say because a drive dropped out, and a further copy was made
    // since.
    CardRecord ended = record;
    // exchange() hands back the old status and sets verified in the same step, on a copy of the
    // record. So the question is: was it partial, and would it be safe to format if it had ended
    // well? If anything else speaks against it, safeToFormat() stays false and the sentences below
    // get their turn.
    if (std::exchange(ended.status, CardStatus::verified) == CardStatus::partial && ended.safeToFormat())
        return text(
            "Die Kopie wurde nicht zu Ende gebracht. Bitte die Karte einstecken und die Kopie fortsetzen.",
            "The copy was not brought to its end. Please insert the card and resume the copy.");
    // A record without files, or one whose copy is still under way, does not get this sentence,
    // also if holdsMore() is true. It falls through to the general reason.
    if (record.holdsMore() && !record.files.isEmpty() && record.status != CardStatus::copying)
        return text(
            "Auf der Karte sind neue Clips, die nicht gesichert sind. Bitte die Karte einstecken und die Kopie fortsetzen.",
            "The card holds new clips that are not backed up. Please insert the card and resume the copy.");
    return record.doubtfulDrives().value_or(*record.notSafeReason());
}

// The record of a card that was copied for another project than the one for which it is planned now, as long
// as all of it is as it was then.
std::optional<CardRecord> recordElsewhere(const History& history, const CardState& card) {
    if (!card.prepared || card.isRunning() || card.result || card.allowDuplicate) return std::nullopt;
    const CardPlan& plan = card.prepared->plan;
    // A plan with a previous record goes on with that one, so no other project is asked. Without a
    // volume there is neither id nor name to search by.
    if (plan.previous || !card.volume) return std::nullopt;
    return history.recordOf(card.volume->uuid, card.volume->name, plan.fingerprint);
}

CardStanding standing(const CardState& card, const std::optional<LText>& reason) {
    return {.situation = situationOf(card),
            .reason = reason,
            .countdown = card.countdown,
            .copied = card.progress ? card.progress->fraction() : 0};
}

LText mayHoldMore(bool isThere) {
    return isThere
               ? text("Die Karte steckt wieder und kann mehr enthalten, als gesichert ist.",
                      "The card is in again and may hold more than was backed up.")
               : text(
                     "Die Karte war wieder eingesteckt und kann mehr enthalten, als gesichert ist. Bitte noch einmal einstecken und kopieren.",
                     "The card was inserted again and may hold more than was backed up. Please insert it once more and copy it.");
}

// Worse is more. Whatever is not safe outweighs what is, also where the light has no colour for it.
int weightOf(const CardStanding& standing) {
    // The other weights are the numeric values of TrafficLight. Whoever changes the order of that
    // enum changes which standing wins in of().
    return isSafe(standing.situation) ? -1 : int(CardStandings::lightOf(standing.situation));
}

}  // namespace

CardStanding standingOf(const CardState& card) {
    // A result counts only while the card is not running. During a new run the old result is
    // passed over and the state of the queue is judged instead.
    if (card.result && !card.isRunning()) return standingOf(card.result->record);
    // The message is dropped for a safe card, because a reason stands for why a card may not be
    // formatted.
    const bool mayBeFormatted = isSafe(situationOf(card));
    return standing(card, mayBeFormatted ? std::nullopt : card.message);
}

CardStanding standingOf(const CardRecord& record) {
    const CardSituation situation = situationOf(record);
    return {situation, isSafe(situation) ? std::nullopt : std::optional(reasonFor(record, situation))};
}

// The tests build on each other, from what is still there to what has gone. Behind the second one,
// the sight is neither inserted nor a drive.
CardStanding standingOf(const CardSight& sight) {
    if (sight.isInserted() && !sight.isRead)
        return {CardSituation::reading,
                text("Steckt und ließ sich noch nicht lesen. Es kann eine Karte sein.",
                     "Inserted, and could not be read yet. It may be a card.")};
    if (sight.isInserted() || sight.isDrive)  // cards in their readers are in the queue
        return {CardSituation::leftOut,
                text("Clips darauf sind nicht kopiert.", "Its clips are not copied.")};
    // Whether it was pulled decides the situation, and with it the light: leftOut is idle, removed
    // is an error. isUnknown() only chooses the sentence.
    if (!sight.wasPulled())
        return {CardSituation::leftOut,
                sight.isUnknown() ? text("Nicht gelesen und nicht kopiert. Es kann eine Karte sein.",
                                         "Neither read nor copied. It may be a card.")
                                  : text("Nicht kopiert.", "Not copied.")};
    return {CardSituation::removed,
            sight.isUnknown() ? text("Vor dem Lesen abgezogen. Es kann eine Karte sein.",
                                     "Pulled out before it was read. It may be a card.")
                              : text("Vor dem Kopieren abgezogen.", "Pulled out before it was copied.")};
}

CardItemPtr CardStandings::copying(const CardRecord& record) const {
    for (const CardItemPtr& item : board.items()) {
        const CardState& card = item->state();
        // The plan of an item that still waits may name the same record, so isRunning() has to be
        // asked as well.
        if (card.isRunning() && card.prepared && card.prepared->plan.recordID == record.id) return item;
    }
    return nullptr;
}

// The worst of what its copies are worth and of what was seen of its card since.
CardStanding CardStandings::of(const CardRecord& record) const {
    const History& history = *board.context->history;
    // A running copy answers at once, with countdown and progress from the queue. Sights, later
    // records and doubt() are not asked until it has ended.
    if (const CardItemPtr item = copying(record)) return standing(item->state(), record.notSafeReason());
    // Where the history names a backup for this record, its own copies no longer decide. The
    // sights below can still make the answer worse.
    CardStanding worst = history.backupOf(record)
                             ? CardStanding{CardSituation::replaced, record.notSafeReason()}
                             : standingOf(record);
    // The answer of copiedSince() has an error light, so it replaces a safe standing or one with
    // notices without being weighed.
    if (isSafe(worst.situation) || worst.situation == CardSituation::notices)
        if (const auto later = copiedSince(record)) worst = *later;
    for (const CardSight& sight : history.seen.cards()) {
        // A sight whose clips the history knows to be backed up does no harm, even if it speaks
        // against this record.
        if (!speaksAgainst(sight, record) || history.backupOf(sight)) continue;
        const CardStanding seen = ofSeenSince(sight);
        // With equal weight the sight wins. Say the record is incomplete and the sight gives
        // holdsMore: both have an error light, and >= puts the reason of the sight in place of the
        // record's own. Among equal sights, the one further back in the list stays.
        if (weightOf(seen) >= weightOf(worst)) worst = seen;
    }
    // Anything that is not safe keeps its own reason, which says more about this card than a
    // general doubt.
    const auto reason = isSafe(worst.situation) ? doubt() : std::nullopt;
    return reason ? CardStanding{CardSituation::doubtful, reason} : worst;
}

// It was copied again under a record of its own, and that copy is not whole.
std::optional<CardStanding> CardStandings::copiedSince(const CardRecord& record) const {
    // The later record is taken with all that its card held at the start, this one only with its
    // own files. One hit is enough, because the answer is the same for all of them.
    for (const CardRecord& other : laterRecords(record))
        if (other.fingerprint != record.fingerprint && !other.isBackedUp() &&
            CardComparison::shareClip(listing(other), {record.files, record.fileDates}))
            return CardStanding{CardSituation::holdsMore, mayHoldMore(false)};
    return std::nullopt;
}

// Finds the records by volume id and name, so they may belong to another card with the same ones.
// That is why the callers also compare clips.
QList<CardRecord> CardStandings::laterRecords(const CardRecord& record) const {
    QList<CardRecord> records = board.context->history->cardsOf(record.cardVolumeUUID, record.cardName);
    records.removeIf(
        [&](const CardRecord& other) { return other.id == record.id || !History::isLater(other, record); });
    return records;
}

// Its copy was cut off, say, and the card has gone: nothing was seen that the record does not tell.
bool CardStandings::knowsAll(const CardRecord& record, const CardSight& sight) {
    // The reference keeps the listing alive that the function returns by value, so both names stay
    // valid to the end of the method.
    const auto& [files, dates] = listing(record);
    // A sight that is still inserted is not accepted here, even if the record covers each of its
    // files.
    return sight.isRead && !sight.isInserted() &&
           CardComparison::isBackedUp(sight.files, sight.fileDates, {.files = files, .fileDates = dates});
}

bool CardStandings::speaksAgainst(const CardSight& sight, const CardRecord& record) const {
    if (!sight.isOf(record.cardVolumeUUID, record.cardName)) return false;
    // A shared clip shows that both are the same card. Then the sight matters only if it holds
    // something that the record does not tell.
    if (CardComparison::shareClip(listing(sight), listing(record))) return !knowsAll(record, sight);
    // From here on they have no clip in common. If the sight was read, its content is something
    // else and says nothing against the record. If it is inserted and unread, it may still be this
    // card and counts against it.
    if (sight.isRead || sight.isInserted()) return !sight.isRead;
    // Without a volume UUID, it may as well have been another card.
    if (sight.isUnknown() && sight.isTakenOff() && !sight.volumeUUID) return false;
    // What nobody could read is taken for what was last copied under its id until then.
    const auto wasBefore = [&](const CardRecord& copied) {
        // begunAs and seenAs are compared as places in one order. A record without begunAs counts
        // as 0, and a sight without seenAs comes after every copy.
        return !sight.seenAs || copied.begunAs.value_or(0) < *sight.seenAs;
    };
    // Say the sight has seenAs 7 and this record begunAs 3. A later record with begunAs 5 and
    // other clips takes the sight upon itself, and this one is spared. With begunAs 9 it began
    // after the sight and changes nothing. If it shares a clip with this record, the sight speaks
    // against both.
    return wasBefore(record) && std::ranges::none_of(laterRecords(record), [&](const CardRecord& later) {
               return wasBefore(later) && !CardComparison::shareClip(listing(later), listing(record));
           });
}

CardStanding CardStandings::ofSeenSince(const CardSight& sight) const {
    // An item of the queue that belongs to this sight knows more than the sight does. Once it is
    // cancelled it no longer speaks for it, and the sight is judged by itself below.
    for (const CardItemPtr& item : board.items())
        if (item->state().sight == sight.id && item->state().stage != PipelineStage::cancelled)
            return standing(item->state(), mayHoldMore(true));
    if (sight.isInserted() && !sight.isRead) return {CardSituation::reading, mayHoldMore(true)};
    const CardSituation situation = sight.isRead ? CardSituation::holdsMore : CardSituation::unread;
    // A card that somebody left out has to be pulled and inserted again before it can be copied,
    // so it gets the sentence at the end. For others, isInReader() decides whether the sentence
    // asks for the card or says that it is in.
    if (!board.leftOut(sight.id)) return {situation, mayHoldMore(isInReader(sight))};
    return {
        situation,
        text(
            "Die Karte steckt und kann mehr enthalten, als gesichert ist. Zum Kopieren bitte abziehen und noch einmal einstecken.",
            "The card is inserted and may hold more than was backed up. To copy it, please pull it out and insert it once more.")};
}

CardStanding CardStandings::of(const CardItemPtr& item) const {
    const CardState& card = item->state();
    // The record in the history may have changed since the run ended, so it goes before the one in
    // the result. That one serves only when the history has none under this id.
    if (card.result && !card.isRunning())
        return of(board.context->history->record(card.result->record.id).value_or(card.result->record));
    const CardStanding alone = standingOf(card);
    // Somebody else may have found since that a copy is gone.
    if (isSafe(alone.situation))
        if (const auto record = board.context->history->record(card.knownBackup()->id);
            record && !record->safeToFormat())
            return standingOf(*record);
    // It waits for nothing but somebody who wants it in this project, too.
    if (alone.situation == CardSituation::found || alone.situation == CardSituation::waiting)
        if (const auto record = recordElsewhere(*board.context->history, card)) {
            // The other record is judged in full, with sights and doubt(). If that ends safe, the
            // card is shown as known, with an idle light and not a safe one, because it is not
            // copied in this project. If not, the worse standing takes the place of found or
            // waiting.
            const CardStanding copied = of(*record);
            return isSafe(copied.situation) ? CardStanding{CardSituation::known} : copied;
        }
    const auto reason = isSafe(alone.situation) ? doubt() : std::nullopt;
    return reason ? CardStanding{CardSituation::doubtful, reason} : alone;
}

std::optional<CardRecord> CardStandings::recordOf(const CardItemPtr& item) const {
    const CardState& card = item->state();
    const History& history = *board.context->history;
    // If the history has no record under the planned id, there may still be one of another
    // project.
    const auto own = card.prepared ? history.record(card.prepared->plan.recordID) : std::nullopt;
    return own ? own : recordElsewhere(history, card);
}

std::optional<CardRecord> CardStandings::recordOf(const CardSight& sight) const {
    const QList<CardRecord> cards = board.context->history->cardsOf(sight.volumeUUID, sight.name);
    // Runs from the back of the list, so the last match is returned. An unknown sight has no clips
    // to compare: it needs a volume UUID and must pass speaksAgainst() instead, as a name alone
    // would be too weak.
    for (auto card = cards.crbegin(); card != cards.crend(); ++card)
        if (sight.isUnknown() ? sight.volumeUUID && speaksAgainst(sight, *card)
                              : CardComparison::shareClip(listing(sight), listing(*card)))
            return *card;
    return std::nullopt;
}

bool CardStandings::isInReader(const CardSight& sight) const {
    const auto mayBeIt = [&](const CardSight& other) {
        return other.isInserted() && !other.isRead && other.isOf(sight.volumeUUID, sight.name);
    };
    return sight.isInserted() || board.leftOut(sight.id) ||
           std::ranges::any_of(board.context->history->seen.cards(), mayBeIt);
}

// ofSeenSince() lets the queue have its say. Once the item of the other sight has gone on from
// reading, its situation changes and this turns false.
bool CardStandings::isBeingRead(const CardSight& sight) const {
    return sight.wasPulled() &&
           std::ranges::any_of(board.context->history->seen.cards(), [&](const auto& other) {
               return other.isInserted() && other.isUnknown() && other.isOf(sight.volumeUUID, sight.name) &&
                      ofSeenSince(other).situation == CardSituation::reading;
           });
}

bool CardStandings::isOfEarlierVisit(const CardSight& sight, const VolumeInfo& volume) const {
    return sight.wasPulled() && std::ranges::any_of(board.disks, [&](const DiskInfo& disk) {
               return disk.mountPath == volume.mountPath && disk.volumeUUID == volume.uuid;
           });
}

std::optional<CardSight> CardStandings::clipsOn(const VolumeInfo& drive) const {
    std::optional<CardSight> last;
    for (const CardSight& sight : board.context->history->seen.cards()) {
        // A drive that shares its id with another one is known by its name while it is there.
        const bool isOnIt = drive.uuid ? sight.volumeUUID == drive.uuid
                                       : sight.isDrive && !sight.volumeUUID && sight.name == drive.name;
        // Each hit overwrites the one before, so the result is the last matching sight in the
        // list, or nothing.
        if (isOnIt && !sight.isUnknown() && !isOfEarlierVisit(sight, drive)) last = sight;
    }
    return last;
}

bool CardStandings::holdsClips(const VolumeInfo& drive) const {
    const auto clips = clipsOn(drive);
    // Reads clips without a test of its own. It may only run behind the check in the next line,
    // where && keeps that order.
    const auto isOfClips = [&](const CardItemPtr& item) { return item->state().sight == clips->id; };
    return clips && !clips->wasLeftOut() && std::ranges::none_of(board.items(), isOfClips);
}

// There is no default branch, so a compiler that warns about unhandled enum values points here
// when a situation is added. The result also feeds weightOf(): moving a situation to another light
// changes which reason wins, not just a colour.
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
    // Reached only with a value outside the enum. It gives idle, so it never looks like a safe
    // card.
    return TrafficLight::idle;
}

// Concerns the history as a whole: while it returns a reason, every record or item that would be
// safe becomes doubtful at once. A loss is named before a problem with saving, as there is room
// for one reason only.
std::optional<LText> CardStandings::doubt() const {
    if (board.context->history->seen.loss())
        return text(
            "Im Verlauf oder bei den Projekten fehlt etwas: Niemand weiß, was noch auf den Karten ist.",
            "The history or the projects are incomplete: nobody knows what else is on the cards.");
    if (SaveProblems::concernCards())
        return text(
            "Der Verlauf lässt sich nicht speichern. Beim nächsten Start wüsste Vasterline nichts mehr davon.",
            "The history can't be saved. At the next start, Vasterline would know nothing of it.");
    return std::nullopt;
}
