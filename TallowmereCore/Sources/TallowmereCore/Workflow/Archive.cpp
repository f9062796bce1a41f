/*
 * Copies a project's cards one after the other to the archive drive, then their reports, both by
 * way of BackupCopier. run first parts the cards that have copies from those that lack a backup,
 * works through the former by day and roll, and returns both groups in one Result. The other
 * functions list the local report files by day and build the path of a file in cloud storage.
 */
#include "Workflow/Archive.h"

#include <algorithm>

#include "Platform/DriveWriter.h"
#include "Projects/FolderTemplate.h"
#include "Reports/LocalReports.h"
#include "Support/Paths.h"
#include "Support/Text.h"

// all_of passes an empty list, so a run with no cards to copy and nothing in notCopied counts as
// ok.
bool Archive::Result::ok() const {
    return !isStopped && notCopied.isEmpty() &&
           std::ranges::all_of(lines, [](const Line& line) { return line.outcome.isOnTarget(); });
}

Archive::Result Archive::run(const QList<CardRecord>& records, const Project& project,
                             const VolumeInfo& drive, const ContextPtr& context,
                             const std::shared_ptr<CancelToken>& cancel, const Progress& progress,
                             const std::optional<QString>& day) {
    const auto tell = [&](qsizetype index, qsizetype total, const QString& roll) {
        if (progress) progress(index, total, roll);
    };
    Result result;
    QList<CardRecord> cards;
    for (const CardRecord& card : records) {
        // A card can land in both lists: one that has copies but still holds more is copied, yet
        // its roll in notCopied keeps ok() from being true.
        if (!card.copies.isEmpty()) cards << card;
        // It may have come back with clips whose copy was stopped.
        if (card.copies.isEmpty() ? !context->history->backupOf(card) : card.holdsMore())
            result.notCopied << card.roll;
    }
    // Adds cards that were seen but have no backup. Without a day, value_or compares the card's
    // day with itself, so cards of any day pass that test.
    for (const CardSight& card : context->history->seen.cards())
        if (card.projectID == project.id && day.value_or(card.day) == card.day && !card.wasLeftOut() &&
            !context->history->backupOf(card))
            result.notCopied << card.roll.value_or(card.name);
    result.notCopied.removeDuplicates();
    std::ranges::stable_sort(cards, [](const CardRecord& a, const CardRecord& b) {
        return a.day != b.day ? Text::precedes(a.day, b.day) : Text::precedes(a.roll, b.roll);
    });

    const DriveWriter writer(drive.mountPath);  // also between two cards
    const BackupCopier copier{.context = context, .subfolder = folder, .cancel = cancel};
    for (qsizetype i = 0; i < cards.size(); ++i) {
        // Asked before a card is started. During a card the copier holds the same token.
        result.isStopped = cancel && cancel->isCancelled();
        if (result.isStopped) break;
        tell(i, cards.size(), cards[i].roll);
        result.lines << Line{cards[i].roll, copier.copy(cards[i], drive)};
    }
    // The reports follow after a stop too, and for the whole list, not just for the cards that
    // were tried.
    result.reportsCopied = copier.copyReports(cards, project, drive);
    tell(cards.size(), cards.size(), {});
    return result;
}

QList<Archive::LocalReport> Archive::localReportPDFs(const Project& project, const QList<CardRecord>& cards) {
    QMap<QString, QList<CardRecord>> days;
    for (const CardRecord& card : cards) days[card.day] << card;
    QList<LocalReport> reports;
    for (auto day = days.begin(); day != days.end(); ++day)
        for (const QString& file : LocalReports::pdfs(project, day.key(), *day))
            reports << LocalReport{day.key(), file};
    return reports;
}

QString Archive::cloudPath(const QString& project, const QString& day, const QString& file) {
    return FolderTemplate::sanitize(project) + u'/' + day + u'/' + Paths::name(file);
}
