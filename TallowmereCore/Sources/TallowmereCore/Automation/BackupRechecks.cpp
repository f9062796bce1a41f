/*
 * Keeps the answers about copies up to date, for the cards that wait in a reader and for the
 * records of the history. The work is cut into short turns in the background, one at a time:
 * check() decides whether one is due, look() hands it the records, and publish() takes in the
 * answers and starts the next turn while records are left. A set "started" means that a turn is
 * under way. Copying has precedence: it ends the search for changed files and limits the turns to
 * waiting cards.
 */
#include "Automation/BackupRechecks.h"

#include "Automation/BackupLook.h"
#include "Automation/ChangedFiles.h"
#include "Support/ScreenshotDemo.h"

using namespace std::chrono_literals;

namespace {

// Answers older than this may be wrong by now.
constexpr auto longCheck = 20s;
// While a long round goes on, waiting cards join a turn again after this time.
constexpr auto cardInterval = 15s;
// Counted from the end of a round through the records to the start of the next.
constexpr auto recordInterval = 60s;
constexpr auto changeInterval = 300s;
// Tested between records, so a turn can take longer. Short turns let waiting cards and new
// requests in between.
constexpr auto turnTime = 500ms;

std::chrono::duration<double> since(const std::optional<std::chrono::steady_clock::time_point>& moment) {
    // What never happened counts as a year ago, longer than any interval here, so it is due at
    // once.
    return moment ? std::chrono::steady_clock::now() - *moment : std::chrono::hours(24 * 365);
}

// The newest first: those of today are in everybody's hands, whatever their project. Also those that wait for
// somebody to read a notice: they may be called safe when the drive is long gone.
QList<CardRecord> copiedOnes(const History& history) {
    QList<CardRecord> records = history.cards();
    records.removeIf([](const CardRecord& record) { return record.copies.isEmpty(); });
    std::ranges::stable_sort(records, std::greater(), &CardRecord::createdAt);
    return records;
}

}  // namespace

// An interval of 0 demands a full check now. If a turn is under way, the demand is remembered in
// "again" and publish() meets it, so that two turns never run together. After 20 seconds without
// an answer the cards' old answers are withdrawn, but the turn goes on.
void BackupRechecks::check(double minInterval) {
    if (ScreenshotDemo::isOn()) return;
    if (minInterval == 0) lastChangeLook.reset();
    if (isCopying()) stopChangeLook();
    if (started) {
        if (since(started) > longCheck) withdraw();
        if (minInterval == 0) again = true;
        return;
    }
    if (since(lastCheck).count() < minInterval) return;
    look(true, !isCopying() && (minInterval == 0 || since(lastRecordCheck) >= recordInterval));
}

bool BackupRechecks::isCopying() const {
    return std::ranges::any_of(board.items(),
                               [](const CardItemPtr& card) { return card->state().isRunning(); });
}

QMap<CardItemPtr, CardRecord> BackupRechecks::waiting() const {
    QMap<CardItemPtr, CardRecord> backups;
    for (const CardItemPtr& card : board.items())
        if (card->state().stage == PipelineStage::waiting)
            if (const auto backup = card->state().knownBackup()) backups[card] = *backup;
    return backups;
}

void BackupRechecks::look(bool atCards, bool newRound) {
    const QList<CardRecord> first = atCards ? waiting().values() : QList<CardRecord>();
    // Set even if no card waits, so that the interval of check() holds then too.
    if (atCards) lastCheck = std::chrono::steady_clock::now();
    if (first.isEmpty() && rest.isEmpty() && !newRound) return;

    started = std::chrono::steady_clock::now();
    // Takes copies and not "this", because it runs in the background while the members may change.
    // The leftover records move into the turn; publish() puts back what it did not reach.
    const auto work = [context = board.context, first, newRound, rest = std::exchange(rest, {})] {
        Turn turn{.rest = rest, .isOfRound = newRound || !rest.isEmpty()};
        if (newRound) {
            turn.rest = copiedOnes(*context->history);
            // All records with copies, not only those this turn reaches: publish() drops the
            // answers of records that are no longer among them.
            turn.safeOnes.emplace();
            for (const CardRecord& record : std::as_const(turn.rest)) turn.safeOnes->insert(record.id);
        }
        // Waiting cards come first, so the time limit cuts off old records before it cuts off
        // them.
        QList<CardRecord> records = first + turn.rest;
        if (records.isEmpty()) return turn;
        // A check of a drive may have found damage meanwhile.
        for (CardRecord& record : records) record = context->history->record(record.id).value_or(record);
        const QList<BackupCheck> checks =
            BackupLook::atAndNote(records, context->volumes->mountedVolumes(), *context->history, turnTime);
        for (qsizetype index = 0; index < checks.size(); ++index)
            turn.answers[records[index].id] = checks[index];
        // The answers cover the front of the list: with 2 cards, 300 records and 40 answers, 262
        // are left for later turns.
        turn.rest = records.mid(checks.size());
        return turn;
    };
    inBackground(&board, work, [this](const Turn& turn) { publish(turn); });
}

// Right after a round through the records, which has just asked the drives for the same files.
void BackupRechecks::lookForChanges() {
    if (since(lastChangeLook) < changeInterval) return;
    const auto cancel = std::make_shared<CancelToken>();
    // If the search doesn't start, the time is not noted, and the next finished round tries again.
    if (!ChangedFiles::findInBackground(board.context, cancel)) return;
    changeLook = cancel;
    lastChangeLook = std::chrono::steady_clock::now();
}

void BackupRechecks::stopChangeLook() {
    if (!changeLook) return;
    std::exchange(changeLook, nullptr)->cancel();
    // A search that was stopped doesn't count as done, so it need not wait 300 seconds to be
    // repeated.
    lastChangeLook.reset();
}

// Takes the answers from the cards only; those by record stay. publish() sets them again when the
// turn ends.
void BackupRechecks::withdraw() {
    for (const CardItemPtr& card : board.items())
        if (card->state().backup) card->change([](CardState& state) { state.backup.reset(); });
    board.announce();
}

void BackupRechecks::publish(const Turn& turn) {
    started.reset();
    const auto before = records;
    if (turn.safeOnes)
        records.removeIf([&](const auto& record) { return !turn.safeOnes->contains(record.key()); });
    // Replaces the answers of this turn and keeps the others, as a turn may cover only part of a
    // round.
    records.insert(turn.answers);
    bool hasChanged = records != before;
    // A card says what the row of its record says.
    const auto cards = waiting();
    QSet<QUuid> awaited;
    for (auto card = cards.begin(); card != cards.end(); ++card) {
        awaited.insert(card->id);
        const auto answer = turn.answers.find(card->id);
        if (answer == turn.answers.end() || card.key()->state().backup == *answer) continue;
        card.key()->change([&](CardState& state) { state.backup = *answer; });
        hasChanged = true;
    }
    if (hasChanged) board.announce();

    rest = turn.rest;
    // Nothing competes with a copy for the drives, except what somebody waits for at a reader.
    if (isCopying()) {
        // The round is cut short here and its end is not noted, so a new one is due soon after the
        // copy.
        rest.removeIf([&](const CardRecord& record) { return !awaited.contains(record.id); });
    } else if (turn.isOfRound && rest.isEmpty()) {
        lastRecordCheck = std::chrono::steady_clock::now();
        lookForChanges();
    }
    // A remembered demand goes first. Without a copy running, it begins a new round that replaces
    // the leftover records. Otherwise the round goes on, with the waiting cards only if their last
    // look was at least 15 seconds ago.
    if (std::exchange(again, false))
        check(0);
    else if (!rest.isEmpty())
        look(since(lastCheck) >= cardInterval, false);
}
