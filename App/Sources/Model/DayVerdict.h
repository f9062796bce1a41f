#pragma once

#include "Automation/CardList.h"
#include "Components/CardVisualState.h"
#include "Reports/DayCloseResult.h"

class ProjectStore;

// The name of a card's project, when it is not the given one. Two projects can have the same rolls.
QString otherProject(const std::optional<QUuid>& project, const std::optional<QUuid>& own,
                     const ProjectStore& projects);
// Those of all these cards.
using OtherProjects = QMap<QUuid, QString>;
OtherProjects otherProjects(const QList<KnownCard>& cards, const QUuid& own, const ProjectStore& projects);
QString nameOf(const KnownCard& card, const OtherProjects& others);  // "A001", else "A001 (Northern Light)"

// Everything on which the last sentence of a shooting day depends, as it is at that moment.
struct DayAtItsEnd {
    QList<KnownCard> cards;  // of the day, whatever their project
    OtherProjects others;
    DayCloseResult check;
    QSet<QUuid> toCheck;         // the records whose copies the check is about
    QSet<QUuid> lost;            // those that no longer lay on two drives when these were to be ejected
    std::optional<LText> doubt;  // what speaks against all that the history says
    QStringList missing;         // what speaks for cards that nobody has inserted, for people
    bool areDrivesOut = false;   // none of the project's drives is connected any more
};

// Whether the day is backed up: the sentence by which people decide to go home, and to empty the cards.
struct DayVerdict {
    CardVisualState::Kind state = CardVisualState::error;  // or safe, or warning
    QString title;
    QStringList reasons;      // a line for each card that needs somebody
    bool needsCheck = false;  // a card came after the check: it has to be repeated
    bool operator==(const DayVerdict&) const = default;
};
DayVerdict dayVerdict(const DayAtItsEnd& day);
