#pragma once

#include "Components/CardVisualState.h"
#include "Components/NoticeLine.h"
#include "History/SeenCards.h"

// The short notices between the sections of Today. Each follows one value of the application, and is not
// there without it.
namespace TodayNotices {

// Reminders to check drives, the drive that is read again while nobody works, and interrupted copies.
QList<Notice> work(const QList<LText>& reminders, const std::optional<QString>& idleCheck,
                   qsizetype interruptedCopies);
// Cards of earlier days that are not backed up twice.
Notice openCards(const std::optional<LText>& which);
Notice battery(const std::optional<QString>& warning);

// Files of the application that were damaged, or can't be saved.
QList<Notice> damagedFiles(const QStringList& setAside, const QList<Issue>& notSaved);

// What the application no longer knows of the cards.
QString dataLoss(const std::optional<DataLoss>& loss);

}  // namespace TodayNotices

// The large result of a card that was just finished.
struct ResultBanner {
    CardVisualState state;
    QString title;
    QString detail;
    bool operator==(const ResultBanner&) const = default;
};
// `record` is the card's record as the history has it now.
ResultBanner resultBanner(const CardRecord& record, const CardStanding& card);
