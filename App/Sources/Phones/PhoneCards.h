#pragma once

#include "Automation/CardList.h"
#include "CardRows/DoneRowContent.h"
#include "TallowmereRemote/RemoteState.h"

// The cards of the day as phones see them: one tile for each, in the window's words.
namespace PhoneCards {

QString textOf(const QUuid& id);

// By which a phone names a card: its volume's UUID, unless there is none or another card has the same.
QString idOf(const CardState& card, const QList<CardItemPtr>& queue);

// None while a card waits for somebody: then it is a card, else a job.
std::optional<RemotePhase> phaseOf(const KnownCard& card);

RemoteCard waiting(const KnownCard& card, const QString& id);

// What a job's tile needs to know besides.
struct Around {
    QString id;                         // by which the phone names the job
    QString cardID;                     // and the card
    std::optional<DoneRowContent> row;  // of a card that was copied
    bool canRetry = false;
    std::optional<double> secondsLeft;
};
RemoteJob job(const KnownCard& card, RemotePhase phase, const Around& around);

}  // namespace PhoneCards
