/*
 * Builds the job that copies cards to one further drive and puts what came of each into words.
 * task() only packs its arguments into a function; the copying happens when that function runs. It
 * then takes the cards one after the other, has the reports copied once the cards are through, and
 * returns the lines of both as one text. A card that is not taken over adds its line and the next
 * one follows.
 */
#include "Drives/ThirdCopy.h"

#include "Design/Fmt.h"
#include "Platform/DriveWriter.h"
#include "Support/Text.h"

namespace {

// How many reports lie on the drive then, for each project.
QList<qsizetype> copyReports(const ContextPtr& context, const QList<CardRecord>& cards,
                             const VolumeInfo& drive) {
    // Reports belong to a project, so its cards are handed over together. A project that is not
    // found is passed over, which can leave fewer counts than projects.
    QMap<QUuid, QList<CardRecord>> projects;
    for (const CardRecord& card : cards) projects[card.projectID] << card;
    QList<qsizetype> counts;
    for (auto group = projects.begin(); group != projects.end(); ++group)
        if (const auto project = context->projects->project(group.key()))
            counts << BackupCopier{.context = context}.copyReports(*group, *project, drive).size();
    return counts;
}

}  // namespace

LongWork::Task ThirdCopy::task(const ContextPtr& context, const QList<CardRecord>& cards,
                               const VolumeInfo& drive) {
    // Everything is captured by value, because the function runs after task() has returned.
    return [context, cards, drive](const LongWork::Tell& tell, const std::shared_ptr<CancelToken>&) {
        QList<CardRecord> sorted = cards;
        // Stable, so cards with the same roll keep the order they came in.
        std::ranges::stable_sort(sorted, Text::precedes, &CardRecord::roll);
        const DriveWriter writer(drive.mountPath);  // also between two cards
        QStringList lines;
        for (qsizetype i = 0; i < sorted.size(); ++i) {
            const CardRecord& card = sorted[i];
            tell(ui(u"Kopiert %1 (%2 von %3) …"_s, u"Copying %1 (%2 of %3) …"_s, card.roll, i + 1,
                    sorted.size()));
            lines << line(card.roll, BackupCopier{.context = context}.copy(card, drive), drive.name);
        }
        // Takes all of the cards, also those whose copy came to nothing above. A project without
        // reports adds no line.
        for (const qsizetype count : copyReports(context, cards, drive))
            if (count > 0)
                lines << ui(u"%1 Bericht(e) liegen dabei"_s, u"%1 report(s) are with them"_s, count);
        return lines.join(u'\n');
    };
}

QString ThirdCopy::line(const QString& roll, const BackupCopier::Outcome& outcome, const QString& drive) {
    using Kind = BackupCopier::Outcome::Kind;
    switch (outcome.kind) {
        case Kind::copied:
            if (!outcome.damagedDrives.isEmpty())
                return ui(u"%1: ✓ geprüft, aber beschädigt auf: %2"_s,
                          u"%1: ✓ verified, but damaged on: %2"_s, roll, outcome.damagedDrives.join(u", "_s));
            return ui(u"%1: ✓ geprüft"_s, u"%1: ✓ verified"_s, roll);
        case Kind::backupDiffers:
            return ui(
                u"%1: ✕ %2 Datei(en) auf der Backup-Platte weichen von der Karte ab, nicht übernommen"_s,
                u"%1: ✕ %2 file(s) on the backup differ from the card, not taken over"_s, roll,
                outcome.files);
        case Kind::backupIncomplete:
            return ui(u"%1: ✕ auf keiner Backup-Platte vollständig (%2 Datei(en) fehlen), nicht übernommen"_s,
                      u"%1: ✕ not complete on any backup drive (%2 file(s) missing), not taken over"_s, roll,
                      outcome.files);
        case Kind::failed:
            // One arg() call for both texts, so that a %2 within the roll is not filled in as
            // well.
            return u"%1: ✕ %2"_s.arg(roll, outcome.reason);
        case Kind::alreadyThere:
            return ui(u"%1: liegt schon auf „%2“"_s, u"%1: already on “%2”"_s, roll, drive);
        case Kind::noBackupConnected:
            return ui(u"%1: keine Backup-Platte angeschlossen"_s, u"%1: no backup drive connected"_s, roll);
    }
    return {};
}
