/*
 * Asks the drives of the active project about their health and keeps the answers by drive. A
 * change in the drive list or the projects runs askNew(), which drops the answers of drives that
 * are gone and asks those not asked yet; changed() is emitted when a warning comes back.
 */
#include "Model/DriveWarnings.h"

#include "Automation/DriveHealth.h"
#include "Model/ProjectActions.h"
#include "Platform/Disks.h"
#include "Support/InBackground.h"

namespace {

// The device name is part of the key, so a drive that comes back under another one is asked again.
QString keyOf(const VolumeInfo& volume) {
    return volume.id() + u'\n' + volume.bsdName.value_or(QString());
}

}  // namespace

DriveWarnings::DriveWarnings(const DriveList& drives, const ProjectActions& projects)
    : drives(drives), projects(projects) {
    connect(&drives, &Observable::changed, this, &DriveWarnings::askNew);
    connect(&projects, &Observable::changed, this, &DriveWarnings::askNew);
}

std::optional<LText> DriveWarnings::of(const VolumeInfo& volume) const {
    return answers.value(keyOf(volume));
}

void DriveWarnings::askNew() {
    QMap<QString, std::optional<LText>> present;
    for (const VolumeInfo& volume : drives.volumes())
        if (const QString key = keyOf(volume); answers.contains(key)) present[key] = answers[key];
    answers = present;
    const auto project = projects.active();
    for (const ProjectDestination& drive : project ? project->destinations : QList<ProjectDestination>())
        if (const auto volume = drives.volume(drive.volumeUUID); volume && !answers.contains(keyOf(*volume)))
            ask(*volume);
}

void DriveWarnings::ask(const VolumeInfo& volume) {
    // Enters an empty answer at once, so that a change during the question does not ask a second
    // time.
    answers[keyOf(volume)];
    const auto question = [volume]() -> std::optional<LText> {
        const auto issue = DriveHealth::issue(volume);
        if (!issue) return std::nullopt;
        // The kernel gives the name of a drive that was pulled out to the next one.
        const auto asked = Disks::current()->describe(*volume.bsdName);
        return asked && asked->volumeUUID == volume.uuid ? std::optional(issue->message) : std::nullopt;
    };
    inBackground(this, question, [this, key = keyOf(volume)](const std::optional<LText>& warning) {
        // The drive may have left the list while it was asked.
        if (!warning || !answers.contains(key)) return;
        answers[key] = warning;
        emit changed();
    });
}
