/*
 * Keeps open issues without counting them, and the others up to a limit for each code, in their
 * order.
 */
#include "Components/ListedIssues.h"

#include "Design/Fmt.h"

ListedIssues::ListedIssues(const QList<Issue>& all, int mostOfAKind) {
    QMap<QString, int> listed;
    for (const Issue& issue : all)
        if (issue.isOpen() || ++listed[issue.code] <= mostOfAKind) issues << issue;
    if (const qsizetype left = all.size() - issues.size())
        more = ui(u"und %1 weitere"_s, u"and %1 more"_s, left);
}
