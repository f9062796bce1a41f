/*
 * Builds the plain-text table of contents of one backup drive and saves it in a folder. For the
 * given records, text() asks copyOn() which copy counts as lying on this drive, drops the cards
 * without one, groups the rest by project and day and gives each card a line. write() stores that
 * text and turns a TMError into false. Nothing is kept between calls: the whole list is made anew
 * from the records passed in.
 */
#include "Reports/ContentList.h"

#include "Files/WholeFile.h"
#include "Support/ByteFormat.h"
#include "Support/DateText.h"
#include "Support/Text.h"

namespace {

struct Entry {
    CardRecord card;
    VerifiedCopy copy;  // the one on this drive
};

std::optional<VerifiedCopy> copyOn(const QString& drive, const std::optional<QString>& uuid,
                                   const CardRecord& card) {
    for (const VerifiedCopy& copy : card.copies) {
        // A copy that is gone counts only when its volume id equals the drive's. Otherwise a drive
        // formatted anew under its old name would list the lost cards of its former volume.
        const bool wasErased = copy.state() == CopyState::gone && copy.volumeUUID != uuid;
        if ((uuid && copy.volumeUUID == uuid) || (copy.volumeName == drive && !wasErased)) return copy;
    }
    return std::nullopt;
}

QString line(const Entry& entry) {
    const CardRecord& card = entry.card;
    // All five values go into one arg call. Chained calls would take a "%1" inside a camera name
    // or path for a placeholder.
    QString line = u"    %1  %2  %3  %4 Clips  %5"_s.arg(
        card.roll, card.cameraName, ByteFormat::string(card.totalBytes), QString::number(card.clipCount),
        entry.copy.pathInVolume.value_or(entry.copy.rollPath));
    if (entry.copy.state() == CopyState::gone) line += u"  (Dateien fehlen / files are missing)"_s;
    QStringList others;
    // Compared by physical device, so a second volume on the same disk is not named as another
    // place.
    for (const VerifiedCopy& copy : card.copies)
        if (copy.physicalIdentity != entry.copy.physicalIdentity && copy.state() != CopyState::gone)
            others << copy.volumeName;
    if (!others.isEmpty()) line += u"  (auch auf / also on: %1)"_s.arg(others.join(u", "_s));
    return line;
}

}  // namespace

QString ContentList::text(const QString& driveName, const std::optional<QString>& volumeUUID,
                          const QList<CardRecord>& records, const QMap<QUuid, QString>& projects, Date now) {
    // By project, then by day.
    QMap<QUuid, QMap<QString, QList<Entry>>> content;
    for (const CardRecord& card : records)
        if (const auto copy = copyOn(driveName, volumeUUID, card))
            content[card.projectID][card.day] << Entry{card, *copy};

    QStringList lines{
        u"Vasterline – Inhalt der Platte "_s + driveName,
        u"Stand: "_s + DateText::local(now, u"yyyy-MM-dd HH:mm"_s),
        u"Diese Datei wird von Vasterline automatisch geschrieben. / Written automatically by Vasterline."_s,
        QString()};
    QList<QUuid> order = content.keys();
    // Stable, so projects of equal name stay in the order of their ids.
    std::stable_sort(order.begin(), order.end(), [&](const QUuid& a, const QUuid& b) {
        return Text::precedes(projects.value(a), projects.value(b));
    });
    for (const QUuid& project : order) {
        lines << u"Projekt: "_s + projects.value(project, project.toString(QUuid::WithoutBraces).toUpper());
        for (auto day = content[project].begin(); day != content[project].end(); ++day) {
            QList<Entry>& entries = *day;
            // A day is in the map only once a card was added, so first() has something to give.
            // Day number 3 becomes "DT03".
            lines
                << u"  DT%1 %2"_s.arg(entries.first().card.dayNumber, 2, 10, QLatin1Char('0')).arg(day.key());
            std::stable_sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) {
                return Text::precedes(a.card.roll, b.card.roll);
            });
            for (const Entry& entry : entries) lines << line(entry);
        }
        lines << QString();
    }
    if (content.isEmpty()) lines << u"(noch keine Karten / no cards yet)"_s;
    return lines.join(u'\n') + u'\n';
}

bool ContentList::write(const QString& folder, const QString& driveName,
                        const std::optional<QString>& volumeUUID, const QList<CardRecord>& records,
                        const QMap<QUuid, QString>& projects) {
    const QString content = text(driveName, volumeUUID, records, projects, currentDate());
    try {
        const HeldFolder place(folder);
        WholeFile::save(place, place.stat(legacyFileName) ? legacyFileName : fileName, content.toUtf8());
        return true;
    } catch (const TMError&) {
        return false;
    }
}
