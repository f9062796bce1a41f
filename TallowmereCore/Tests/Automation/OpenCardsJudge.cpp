/*
 * Judges whether the program's words about cards are true, by comparing them with what really lies
 * on the drives of a FakeFilmSet. The set's callbacks tell it which cards came, were read and are
 * being copied; noteTakenOff() tells it which rows somebody has dismissed. From this it keeps the
 * clips that were read, each with an excuse if its row was dismissed, and the cards that nobody
 * has read yet. falseWords() then lists each contradiction, and an empty list means that none was
 * found.
 */
#include "OpenCardsJudge.h"

// The callbacks hold this object's address, so it must stay in place for as long as the set may
// call them. A new copy of a clip ends its excuse, as the program has to speak of it again.
OpenCardsJudge::OpenCardsJudge(FakeFilmSet& set) : set(set) {
    set.onInserted = [this](int card) { unread << card; };
    set.onRead = [this](int card) { noteRead(card); };
    set.onCopying = [this](const Clips& copied) {
        for (const int clip : copied)
            if (clips.contains(clip)) clips[clip].excuse.reset();
    };
}

void OpenCardsJudge::noteRead(int index) {
    const FakeCard& card = set.cards[index];
    Clips read = card.content();
    // In a bad reader the first clip stays unknown, and the card remains among the unread. After a
    // good read it leaves them, along with others of the same volume UUID: reading TWIN_1 also
    // settles TWIN_2, but one PLAIN never settles the other.
    if (!card.isReadable && !read.isEmpty())
        read.remove(card.clips.first());
    else
        // What nobody could read is taken for the next card with its volume UUID.
        unread.removeIf([&](int before) {
            return before == index || (card.volumeUUID && set.cards[before].key() == card.key());
        });
    for (const int number : read) {
        Clip& clip = clips[number];
        clip.card = index;
        // Hidden copies stay hidden, and so do clips on a drive. What was only seen before is asked for
        // again.
        if (clip.excuse && !clip.excuse->isOfCopy && !card.isSSD) clip.excuse.reset();
    }
}

// Collects what a row in the program's list can be said to mention: the clips of its record and
// sight, and whatever belongs to cards with the same key. A row without record and item must have
// a sight.
OpenCardsJudge::Told OpenCardsJudge::told(const KnownCard& row) const {
    Told told;
    QSet<QString> keys;
    if (row.record) {
        told.clips = set.clipsOf(*row.record);
        keys << FakeCard::keyOf(row.record->cardVolumeUUID, row.record->cardName);
    }
    if (row.sight) {
        told.clips += set.clipsOf(*row.sight);
        keys << FakeCard::keyOf(row.sight->volumeUUID, row.sight->name);
    }
    if (row.item) keys << FakeCard::keyOf(row.item->state().volume->uuid, row.item->state().volume->name);
    for (const int card : unread)
        if (keys.contains(set.cards[card].key())) told.unread << card;
    // Whoever reads that a card is not backed up inserts it once more, with all that is on it by now.
    if (row.record || row.item || !row.sight->isRead)
        for (const auto& [number, clip] : clips)
            if (keys.contains(set.cards[clip.card].key())) told.clips << number;
    return told;
}

// Excuses the clips of a dismissed row at the number of drives they had then. The smaller of the
// real number and the best count in a record is taken, so nobody is held to know of more copies
// than the program showed.
void OpenCardsJudge::noteTakenOff(const KnownCard& row) {
    // Whoever reads "only 1 of 2 copies verified" says nothing of what came onto the card since.
    const CardSituation situation = row.standing.situation;
    const bool isOfCopies = row.record && situation != CardSituation::holdsMore &&
                            situation != CardSituation::unread && (!row.item || row.item->state().result);
    const Clips copied = row.record ? set.clipsOf(*row.record) : Clips();
    const Told told = isOfCopies ? Told{copied, {}} : this->told(row);
    for (const int number : told.clips) {
        if (!clips.contains(number)) continue;
        // The program does not count copies that lack what came onto the card since.
        qsizetype drives = 0;
        for (const CardRecord& record : set.history().cards())
            if (set.clipsOf(record).contains(number)) drives = std::max(drives, record.driveCount());
        auto& excuse = clips[number].excuse;
        excuse = {std::min(set.drivesWith(number), int(drives)),
                  copied.contains(number) || (excuse && excuse->isOfCopy)};
    }
    unread -= told.unread;
}

// Two drives are enough. A clip dismissed with one copy stays closed at 1 < 1, but opens again
// when that copy is lost, as 0 < 1. One dismissed without any copy stays closed until its excuse
// is dropped.
bool OpenCardsJudge::isOpen(int clip) const {
    const int drives = set.drivesWith(clip);
    const auto& excuse = clips.at(clip).excuse;
    return drives < 2 && (!excuse || drives < excuse->drives);
}

// Meant for clips on fewer than two drives, as any number but 0 is called one drive.
QString OpenCardsJudge::describe(int clip) const {
    return u"clip %1 of %2, which lies on %3"_s.arg(clip).arg(
        set.cards[clips.at(clip).card].label, set.drivesWith(clip) == 0 ? u"no drive"_s : u"one drive"_s);
}

// What is open, and neither a row nor the line tells of.
QStringList OpenCardsJudge::unnamed() const {
    Told named;
    for (const KnownCard& row : set.program().cards().today()) {
        // A row that calls its card safe or replaced warns of nothing, so its clips still need
        // another row.
        if (isSafe(row.standing.situation) || row.standing.situation == CardSituation::replaced) continue;
        const Told told = this->told(row);
        named.clips += told.clips;
        named.unread += told.unread;
    }
    for (const SharedRecord& record : set.program().cards().inOneLine()) named.clips += set.clipsOf(*record);
    // While a card is being read, it speaks for all that have its volume UUID or name.
    QSet<QString> beingRead;
    for (const FakeCard& card : set.cards)
        if (card.isInserted() && !card.isRead) beingRead << card.key();
    QStringList found;
    for (const auto& [number, clip] : clips)
        if (isOpen(number) && !named.clips.contains(number) &&
            !beingRead.contains(set.cards[clip.card].key()))
            found << u"no row tells of "_s + describe(number);
    for (const int card : unread - named.unread)
        if (!beingRead.contains(set.cards[card].key()))
            found << u"no row tells of %1, which nobody has read"_s.arg(set.cards[card].label);
    return found;
}

// Looks for false safety in three places: the card in its reader, the clips of a record, and
// further clips on the card from which the record came.
QStringList OpenCardsJudge::calledSafe() const {
    QStringList found;
    const CardStandings& standings = set.program().standings();
    for (const FakeCard& card : set.cards) {
        if (!card.item || !isSafe(standings.of(card.item).situation)) continue;
        for (const int clip : card.content())
            if (set.drivesWith(clip) < 2)
                found << u"called safe is %1 in its reader, with clip %2"_s.arg(card.label).arg(clip);
    }
    for (const CardRecord& record : set.history().cards()) {
        if (!isSafe(standings.of(record).situation)) continue;
        const Clips copied = set.clipsOf(record);
        for (const int clip : copied)
            if (set.drivesWith(clip) < 2)
                found << u"called safe is %1, with its clip %2"_s.arg(record.roll).arg(clip);
        for (int index = 0; index < int(set.cards.size()); ++index) {
            const FakeCard& card = set.cards[index];
            if (!card.content().intersects(copied)) continue;
            // Only clips that were read count here, as the program can't know of one recorded
            // since.
            for (const int clip : card.content() - copied)
                if (clips.contains(clip) && set.drivesWith(clip) < 2)
                    found << u"called safe is %1, and its card has clip %2"_s.arg(record.roll).arg(clip);
            // Only a volume UUID that no other card shares ties the unread card to this record.
            // With ID_TWINS it could be either twin.
            const bool isAlone =
                card.volumeUUID && std::ranges::count(set.cards, card.volumeUUID, &FakeCard::volumeUUID) == 1;
            if (isAlone && unread.contains(index))
                found << u"called safe is %1, and nobody has read its card since"_s.arg(record.roll);
        }
    }
    return found;
}

// A green light speaks for everything, so a single open clip or unread card makes it false. Rows
// and safe cards are tested whatever the light shows.
QStringList OpenCardsJudge::falseWords() const {
    QStringList found;
    if (set.program().worstStatus() == TrafficLight::safe) {
        for (const auto& [clip, _] : clips)
            if (isOpen(clip)) found << u"the light is green with "_s + describe(clip);
        for (const int card : unread)
            found << u"the light is green with %1, which nobody has read"_s.arg(set.cards[card].label);
    }
    return found + unnamed() + calledSafe();
}
