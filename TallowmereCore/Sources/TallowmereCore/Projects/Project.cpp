/*
 * Implements the rules of a project's own data: its folder templates, drives, shooting day
 * numbers, locations and cameras. Values for a single day take precedence over general ones. Day
 * numbers are handed out on demand: peekDayNumber() works one out without storing it, and
 * dayNumber() also records it, so the day keeps it from then on.
 */
#include "Projects/Project.h"

#include <algorithm>
#include <limits>

#include "Support/Text.h"

QString FolderTemplates::templateFor(CardKind kind) const {
    // Every kind other than audio and photo uses the video template.
    return kind == CardKind::audio ? audio : kind == CardKind::photo ? photo : video;
}

QString FolderTemplates::reportFolderName(ReportLanguage language) {
    return language == ReportLanguage::en ? u"Z_Copy_Report"_s : u"Z_Kopierbericht"_s;
}

const QSet<QString>& FolderTemplates::reportFolderNames() {
    static const QSet<QString> names{u"_Berichte"_s, u"Kopierbericht"_s, u"Copy_Report"_s,
                                     reportFolderName(ReportLanguage::de),
                                     reportFolderName(ReportLanguage::en)};
    return names;
}

const QList<QString>& FolderTemplates::oldDefaultExtra() {
    static const QList<QString> folders{u"{project}/Projektdateien"_s, u"{project}/Export"_s};
    return folders;
}

QList<ProjectDestination> Project::allDrives() const {
    return destinations + formerDestinations.value_or(QList<ProjectDestination>());
}

void Project::replaceDrives(const QList<ProjectDestination>& drives) {
    QList<ProjectDestination> former =
        formerDestinations.value_or(QList<ProjectDestination>()) + destinations;
    // Drives in the new list leave the former ones, so a returning drive is not listed twice. With
    // A and B current and C former, switching to B and C leaves only A as former.
    former.removeIf([&](const ProjectDestination& drive) {
        return std::ranges::find(drives, drive.volumeUUID, &ProjectDestination::volumeUUID) != drives.end();
    });
    destinations = drives;
    formerDestinations = former.isEmpty() ? std::nullopt : std::optional(former);
}

qint64 Project::peekDayNumber(const QString& day) const {
    if (const auto byHand = dayOverrides.constFind(day); byHand != dayOverrides.constEnd()) return *byHand;
    if (const auto known = dayNumbers.constFind(day); known != dayNumbers.constEnd()) return *known;
    if (dayNumbers.isEmpty()) return 1;
    const qint64 largest = *std::max_element(dayNumbers.begin(), dayNumbers.end());
    // Gaps are not filled: after 1, 2 and 5 comes 6. At the largest possible value the number
    // stays, since adding one would overflow.
    return largest == std::numeric_limits<qint64>::max() ? largest : largest + 1;
}

qint64 Project::dayNumber(const QString& day) {
    const qint64 number = peekDayNumber(day);
    // A number set by hand is returned but not recorded among the automatic ones.
    if (!dayOverrides.contains(day)) dayNumbers.insert(day, number);
    return number;
}

QString Project::locationFor(const QString& day) const {
    const QString general = location.value_or(QString());
    // An entry for the day counts even when it is empty; the general location serves only days
    // without one.
    return dayLocations ? dayLocations->value(day, general) : general;
}

void Project::setLocation(const QString& text, const QString& day) {
    if (!dayLocations) dayLocations.emplace();
    dayLocations->insert(day, Text::trimmed(text));
    // The first location given also becomes the general one, and so applies to days without an
    // entry.
    if (!location || location->isEmpty()) location = text;
}

std::optional<CameraEntry> Project::camera(const std::optional<QString>& serial) const {
    if (!serial) return std::nullopt;
    for (const CameraEntry& camera : cameras)
        if (camera.serial && Text::equal(*camera.serial, *serial)) return camera;
    return std::nullopt;
}

Project Project::duplicate(const QString& newName) const {
    Project copy = *this;
    copy.id = QUuid::createUuid();
    copy.name = newName;
    copy.createdAt = currentDate();
    // With both lists empty, the copy counts its shooting days from 1 again.
    copy.dayNumbers.clear();
    copy.dayOverrides.clear();
    copy.archived = false;
    return copy;
}
