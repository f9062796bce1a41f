#pragma once

#include "Automation/CardItem.h"

// What is asked before the program ends while it works, or with something that is not saved.
struct QuitQuestion {
    QString title;
    QString message;
    bool operator==(const QuitQuestion&) const = default;

    // None when nothing would be interrupted or lost: a card that only waits is no reason to ask.
    static std::optional<QuitQuestion> of(const QList<CardItemPtr>& cards, bool backgroundWorkRuns,
                                          const QStringList& unsavedProjects,
                                          const QList<Issue>& saveProblems);
};
