/*
 * Turns the result of a plan check into totals and messages. Everything is derived afresh from the
 * lines and the unexpected cards, and only verified cards count as backed up, so a pending card is
 * still missing.
 */
#include "Projects/DayPlanStatus.h"

#include "Support/IssueCode.h"

bool DayPlanStatus::complete() const {
    // Each line must be full by itself: with 2 and 1 cards expected, 4 copied on the first line do
    // not make up for none on the second. A plan without lines is complete, and unexpected cards
    // do not matter.
    return std::all_of(lines.begin(), lines.end(), [](const Line& line) { return line.missing() == 0; });
}

qint64 DayPlanStatus::copiedCount() const {
    qint64 count = 0;
    for (const Line& line : lines) count += line.copied.size();
    return count;
}

qint64 DayPlanStatus::expectedCount() const {
    qint64 count = 0;
    for (const Line& line : lines) count += line.entry.expectedCards;
    return count;
}

QList<Issue> DayPlanStatus::issues() const {
    QList<Issue> issues;
    for (const Line& line : lines) {
        if (line.missing() == 0) continue;
        const QString copied = QString::number(line.copied.size());
        const QString expected = QString::number(line.entry.expectedCards);
        const QString missing = QString::number(line.missing());
        // Passing all values to one arg() call keeps a "%1" inside a device label from being
        // replaced in turn.
        issues.append(Issue(
            Severity::warning, "plan-missing",
            {(line.missing() == 1 ? u"%1: %2 von %3 Karten gesichert, %4 fehlt."_s
                                  : u"%1: %2 von %3 Karten gesichert, %4 fehlen."_s)
                 .arg(line.entry.label, copied, expected, missing),
             u"%1: %2 of %3 cards backed up, %4 missing."_s.arg(line.entry.label, copied, expected, missing)},
            std::nullopt, true));
    }
    for (const CardRecord& card : unexpected) {
        const QString device = card.model.value_or(displayName(card.family));
        issues.append(Issue(Severity::info, "plan-unexpected",
                            {u"Karte %1 (%2) stand nicht im Tagesplan."_s.arg(card.roll, device),
                             u"Card %1 (%2) was not in the day plan."_s.arg(card.roll, device)}));
    }
    return issues;
}
