#include "Automation/BackupRechecks.h"

#include "Support/ScreenshotDemo.h"

using namespace std::chrono_literals;

namespace {

// Answers older than this may be wrong by now.
constexpr auto longCheck = 20s;
constexpr auto recordInterval = 60s;

std::chrono::duration<double> since(const std::optional<std::chrono::steady_clock::time_point>& moment) {
    return moment ? std::chrono::steady_clock::now() - *moment : std::chrono::hours(24 * 365);
}

}  // namespace

void BackupRechecks::check(double minInterval) {
    if (ScreenshotDemo::isOn()) return;
    if (started) {
        if (since(started) > longCheck) withdraw();
        if (minInterval == 0) again = true;
        return;
    }
    if (since(lastCheck).count() < minInterval) return;

    QMap<QUuid, CardRecord> cards;
    bool copies = false;
    for (const CardItemPtr& card : board.items()) {
        copies |= card->state().isRunning();
        if (card->state().stage != PipelineStage::waiting) continue;
        // A check of a drive may have found damage since the card was planned.
        if (const auto backup = card->state().knownBackup())
            cards[card->id()] = board.context->history->record(backup->id).value_or(*backup);
    }
    const bool withRecords = !copies && (minInterval == 0 || since(lastRecordCheck) >= recordInterval);
    const auto project = board.context->projects->active();
    if (cards.isEmpty() && !withRecords) return;

    started = std::chrono::steady_clock::now();
    const auto work = [context = board.context, cards, withRecords, project] {
        Answers answers;
        QList<CardRecord> records;
        if (withRecords && project) records = context->history->cards(project->id);
        records.removeIf([](const CardRecord& record) { return !record.wasSafeToFormat(); });
        const auto volumes =
            cards.isEmpty() && records.isEmpty() ? QList<VolumeInfo>() : context->volumes->mountedVolumes();
        const auto look = [&](const CardRecord& record) {
            return BackupCheck::checkAndNote(record, volumes, *context->history);
        };
        for (auto card = cards.begin(); card != cards.end(); ++card) answers.cards[card.key()] = look(*card);
        if (withRecords) answers.records.emplace();
        for (const CardRecord& record : std::as_const(records))
            if (!answers.records->contains(record.id)) answers.records->insert(record.id, look(record));
        return answers;
    };
    inBackground(&board, work, [this](const Answers& answers) { publish(answers); });
}

void BackupRechecks::withdraw() {
    for (const CardItemPtr& card : board.items())
        if (card->state().backup) card->change([](CardState& state) { state.backup.reset(); });
    board.announce();
}

void BackupRechecks::publish(Answers answers) {
    started.reset();
    lastCheck = std::chrono::steady_clock::now();
    bool hasChanged = false;
    for (auto answer = answers.cards.begin(); answer != answers.cards.end(); ++answer) {
        const CardItemPtr card = board.item(answer.key());
        if (!card || card->state().stage != PipelineStage::waiting || !card->state().knownBackup() ||
            card->state().backup == *answer)
            continue;
        card->change([&](CardState& state) { state.backup = *answer; });
        hasChanged = true;
    }
    if (answers.records) {
        lastRecordCheck = lastCheck;
        hasChanged |= std::exchange(records, *answers.records) != *answers.records;
    }
    if (hasChanged) board.announce();
    if (std::exchange(again, false)) check(0);
}
