/*
 * Gathers one shooting day of a project from the card history, the day plan and the issues handed
 * in. build first narrows the records to the day's cards with cardsOf, and everything after it
 * works on that sorted list: the card lines, the sum of bytes, the gaps in the rolls and the check
 * of the plan. Issues from all these sources end up in one list, in the order in which they are
 * found. Nothing is read from disk or saved here.
 */
#include "Reports/DayReport.h"

#include <QRegularExpression>
#include <set>

#include "History/CardDays.h"
#include "Projects/DayPlanChecker.h"
#include "Support/IssueCode.h"
#include "Support/Text.h"

namespace {

// A card can belong to more days than the one in its record, so CardDays decides and not a
// comparison with card.day. The sort is stable: cards with the same camera and roll keep the order
// of the records.
QList<CardRecord> cardsOf(const QUuid& project, const QString& day, const QList<CardRecord>& records) {
    QList<CardRecord> cards;
    const CardDays ofDay(day);
    for (const CardRecord& record : records)
        if (record.projectID == project && ofDay.contain(record)) cards << record;
    std::stable_sort(cards.begin(), cards.end(), [](const CardRecord& a, const CardRecord& b) {
        if (a.cameraName != b.cameraName) return Text::precedes(a.cameraName, b.cameraName);
        return Text::precedes(a.roll, b.roll);
    });
    return cards;
}

DayReport::CardLine line(const CardRecord& card) {
    DayReport::CardLine line{.cardName = card.cardName,
                             .roll = card.roll,
                             .cameraName = card.cameraName,
                             .model = card.model,
                             .kind = card.kind,
                             .totalBytes = card.totalBytes,
                             .clipCount = card.clipCount,
                             .status = card.status,
                             .safeToFormat = card.safeToFormat(),
                             .reportSHA256 = card.reportSHA256};
    // Only proved copies are named. A copy in any other state leaves no trace in the line.
    for (const VerifiedCopy& copy : card.copies)
        if (copy.state() == CopyState::proved) line.copies << copy.volumeName;
    return line;
}

// A001, A002 and A004 lack A003. Where a card goes on, those after it came on its first day.
QList<QString> gapsIn(const QList<CardRecord>& cards, const QString& day, QStringList knownRolls) {
    // Only the beginning has to match, so a roll such as "A001_2" counts as number 1 of letter A.
    // Rolls of another form are known but open no range.
    static const QRegularExpression numbered(u"^([A-Z])([0-9]{3})"_s);
    const CardDays ofDay(day);
    QMap<QString, std::set<int>> numbers;  // by letter
    for (const CardRecord& card : cards) {
        knownRolls << card.roll;
        const auto match = numbered.match(card.roll);
        if (match.hasMatch() && ofDay.isNew(card))
            numbers[match.captured(1)].insert(match.captured(2).toInt());
    }
    QList<QString> missing;
    // With A001, A002 and A004 the set for A is 1, 2, 4; the loop tries 1 to 3 and finds only A003
    // unknown. Numbers before the first or after the last card are not reported. A letter enters
    // the map together with a number, so no set is empty and begin and rbegin can be read.
    for (auto letter = numbers.begin(); letter != numbers.end(); ++letter)
        for (int number = *letter->begin(); number < *letter->rbegin(); ++number) {
            const QString roll = letter.key() + u"%1"_s.arg(number, 3, 10, QLatin1Char('0'));
            // Compared by beginning, so a known "A003_2" closes the gap at A003.
            const auto isIt = [&](const QString& known) { return known.startsWith(roll); };
            if (std::ranges::none_of(knownRolls, isIt)) missing << roll;
        }
    return missing;
}

}  // namespace

// The first card whose own day this is gives the number. A card begun on day 4 that goes on into
// day 5 still carries 4 and is passed over. Without a card of its own the day gets what the
// project would assign, which is only peeked at. Records that are already filtered, as build
// passes them, give the same answer.
qint64 DayReport::numberOf(const Project& project, const QString& day, const QList<CardRecord>& records) {
    // Those that go on from another day have its number.
    for (const CardRecord& card : cardsOf(project.id, day, records))
        if (card.day == day) return card.dayNumber;
    return project.peekDayNumber(day);
}

DayReport DayReport::build(const Project& project, const QString& day, const QList<CardRecord>& records,
                           const std::optional<DayPlan>& plan, const QList<Issue>& timecodeIssues,
                           std::optional<ReportLanguage> language, Date now, const QStringList& otherRolls) {
    const QList<CardRecord> cards = cardsOf(project.id, day, records);
    DayReport report{
        .generatedAt = now,
        .language = language.value_or(project.settings.language),
        .project = project.name,
        .production = project.production,
        .dit = project.dit,
        .day = day,
        .dayNumber = numberOf(project, day, cards),
        .missingRolls = gapsIn(cards, day, otherRolls),
    };
    for (const CardRecord& card : cards) {
        report.cards << line(card);
        report.totalBytes += card.totalBytes;
        // A copy, because the path may be filled in below and the card's record must stay as it
        // is.
        for (Issue issue : card.issues) {
            if (issue.severity == Severity::info) continue;
            if (!issue.path) issue.path = card.roll;  // else nobody knows which card it is about
            report.issues << issue;
        }
    }
    report.issues << timecodeIssues;
    // Without a plan, planComplete stays empty, which is not the same as false: the day page takes
    // it as nothing left to wait for.
    if (plan) {
        const DayPlanStatus status = DayPlanChecker::check(*plan, cards);
        for (const DayPlanStatus::Line& line : status.lines)
            report.plan << PlanLine{line.entry.label, line.entry.kind, line.entry.expectedCards, line.copied,
                                    line.missing()};
        report.planComplete = status.complete();
        report.issues << status.issues();
    }
    if (!report.missingRolls.isEmpty())
        report.issues << Issue(
            Severity::warning, "missing-rolls",
            text("Fehlende Rollen: %1", "Missing rolls: %1", report.missingRolls.join(u", "_s)));
    // Keyed by name: of two destinations with the same name the later one sets the location.
    for (const ProjectDestination& drive : project.destinations) report.drives[drive.name] = drive.location;
    return report;
}
