/*
 * Composes the text, subject and recipients of the day's mail from the project and its cards, and
 * leaves the attachment empty for the caller. The text runs from a greeting and the totals to one
 * line for each card, then a warning if the drives had problems, and the name from the project.
 */
#include "Model/ReportMail.h"

#include <QRegularExpression>

#include "Design/Fmt.h"
#include "Reports/DayReport.h"
#include "Support/ByteFormat.h"
#include "Support/Text.h"

namespace {

// Commas, semicolons and white space all separate, in any number. Pieces without an @ are dropped,
// so empty or unusable input gives an empty list.
QStringList addresses(const QString& typed) {
    static const QRegularExpression between(u"[,;\\s]+"_s);
    QStringList found = typed.split(between, Qt::SkipEmptyParts);
    found.removeIf([](const QString& piece) { return !piece.contains(u'@'); });
    return found;
}

QString line(const CardRecord& card, bool isSafe) {
    const QString text = u"• %1 %2: %3 Clips, %4"_s.arg(
        card.roll, card.cameraName, QString::number(card.clipCount), ByteFormat::string(card.totalBytes));
    return isSafe ? text : text + ui(u" – nicht vollständig gesichert"_s, u" – not fully backed up"_s);
}

}  // namespace

Desktop::Mail reportMail(const Project& project, const QString& day, const QList<CardRecord>& cards,
                         bool hasProblems, const std::function<bool(const CardRecord&)>& isSafe) {
    const qint64 number = DayReport::numberOf(project, day, cards);
    qint64 clips = 0;
    quint64 bytes = 0;
    for (const CardRecord& card : cards) {
        clips += card.clipCount;
        bytes += card.totalBytes;
    }
    const qsizetype safe = std::ranges::count_if(cards, isSafe);
    // The text ends in a line break, so the split leaves an empty last piece. That becomes the
    // blank line before the totals.
    QStringList lines = ui(u"Hallo,\n\nanbei der Kopierbericht von heute.\n"_s,
                           u"Hi,\n\nattached is today's copy report.\n"_s)
                            .split(u'\n');
    lines << ui(u"%1 Karte(n), %2 Clips, %3. %4 von %1 Karten doppelt gesichert und geprüft."_s,
                u"%1 card(s), %2 clips, %3. %4 of %1 cards backed up twice and verified."_s, cards.size(),
                clips, ByteFormat::string(bytes), safe);
    QList<CardRecord> sorted = cards;
    // The sort is stable: cards with the same roll stay in the order in which they were given.
    std::ranges::stable_sort(sorted, Text::precedes, &CardRecord::roll);
    for (const CardRecord& card : std::as_const(sorted)) lines << line(card, isSafe(card));
    if (hasProblems)
        lines << QString()
              << ui(u"Achtung: Die Plattenprüfung hat Probleme gefunden, Details im Bericht."_s,
                    u"Note: the drive check found problems, see the report."_s);
    lines << QString();
    if (!project.dit.isEmpty()) lines << project.dit;
    // The day's number is padded to two digits: 7 becomes DT07, 12 stays DT12.
    return {.to = addresses(project.reportRecipients.value_or(QString())),
            // Names may hold line breaks, which would end the subject.
            .subject = ui(u"Kopierbericht %1 DT%2 %3"_s, u"Copy report %1 DT%2 %3"_s, project.name,
                          u"%1"_s.arg(number, 2, 10, QLatin1Char('0')), Fmt::day(day))
                           .simplified(),
            .text = lines.join(u'\n'),
            .attachment = {}};
}
