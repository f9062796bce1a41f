#pragma once

#include "Components/CardVisualState.h"
#include "Components/NoticeLine.h"

// The short notices between the sections of Today. Each follows one value of the application; without it the
// notice is empty.
namespace TodayNotices {

QList<Notice> reminders(const QList<LText>& reminders);
Notice idleCheck(const std::optional<QString>& drive);
Notice unfinishedCopies(qsizetype count);
Notice battery(const std::optional<QString>& warning);

// Files of the application that were damaged, or can't be saved.
QList<Notice> damagedFiles(const QStringList& setAside, const QList<Issue>& notSaved);

}  // namespace TodayNotices

// The large result of a card that was just finished.
struct ResultBanner {
    CardVisualState state;
    QString title;
    QString detail;
    bool operator==(const ResultBanner&) const = default;
};
// `record` is the card's record as the history has it now, and `recordState` how it is shown there.
ResultBanner resultBanner(const CardState& card, const std::optional<CardRecord>& record,
                          const CardVisualState& recordState);
