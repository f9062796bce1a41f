#pragma once

#include "Components/CardVisualState.h"
#include "TallowmereRemote/RemoteState.h"

// The cards of the queue as phones see them.
namespace PhoneCards {

QString textOf(const QUuid& id);

// By which a phone names a card: its volume's UUID, unless there is none or another card has the same.
QString idOf(const CardState& card, const QList<CardItemPtr>& queue);

// None while a card waits for somebody: then it is a card, else a job.
std::optional<RemotePhase> phaseOf(const CardState& card);

RemoteCard waiting(const CardState& card, const QString& id);

// How a copied card stands by now, as the window shows it. The run's own record is older: somebody may have
// acknowledged something since, and a check may have found a copy damaged.
struct Standing {
    CardRecord record;
    CardVisualState state;
    QStringList reasons;  // why the card must not be formatted
};
// Without a standing the card is not in the history, and nothing speaks for its safety. `now` is when it was
// first seen at its end.
RemoteJob job(const CardState& card, const QString& id, RemotePhase phase, const Standing* standing,
              Date now);

}  // namespace PhoneCards
