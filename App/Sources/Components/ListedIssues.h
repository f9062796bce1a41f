#pragma once

#include "Support/Issue.h"

// The notices of a card that a list shows. A card that was pulled leaves one for each of its files, and the
// rest has to stay in sight. What waits for an answer is always there.
struct ListedIssues {
    ListedIssues(const QList<Issue>& all, int mostOfAKind);

    QList<Issue> issues;
    QString more;  // how many are left out, for people
};
