/*
 * Ejects a volume together with those that share its physical disks. requestEject() first checks
 * that no test or copy uses them and shows the reason or the failure; eject() does not check, so
 * its callers must ask ejectBlocker() beforehand. Waiting cards on the drive are cancelled before
 * the attempt and prepared again if it fails. After success the drive list forgets the volumes and
 * is refreshed.
 */
#include "Model/Ejector.h"

#include "Design/Fmt.h"
#include "Platform/DiskInUse.h"
#include "Platform/DriveWriter.h"
#include "Reports/DayClose.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"

using namespace std::chrono_literals;

namespace {

// It is being read or copied. One that waits can do without its card.
bool isBusy(const CardState& card) {
    return !card.isFinished() && card.stage != PipelineStage::waiting;
}

bool writesTo(const CardState& card, const VolumeInfo& volume) {
    if (!card.prepared) return false;
    const auto& drives = card.prepared->destinations;
    return std::any_of(drives.begin(), drives.end(), [&](const MountedDestination& drive) {
        // Without a UUID, only the mount path is left to compare.
        return volume.uuid ? drive.volume.uuid == volume.uuid : drive.volume.mountPath == volume.mountPath;
    });
}

}  // namespace

Ejector::Ejector(AutomationController& controller, DriveList& drives, AppMessage& message,
                 const DeviceTestModel& deviceTest)
    : controller(controller), drives(drives), message(message), deviceTest(deviceTest) {}

// The asked volume comes first. Of two partitions on one disk, ejecting either takes both, so both
// must be free.
QList<VolumeInfo> Ejector::leavingWith(const VolumeInfo& volume) const {
    QList<VolumeInfo> leaving{volume};
    for (const VolumeInfo& other : drives.volumes())
        if (other.mountPath != volume.mountPath &&
            std::ranges::any_of(other.physicalDisks,
                                [&](const QString& disk) { return volume.physicalDisks.contains(disk); }))
            leaving << other;
    return leaving;
}

std::optional<QString> Ejector::ejectBlocker(const VolumeInfo& volume) const {
    for (const VolumeInfo& leaving : leavingWith(volume))
        if (const auto blocker = useOf(leaving)) return blocker;
    return std::nullopt;
}

// A test or a card being copied answers at once. Writing is only noted in the loop, since a later
// card may still lie on this volume, and that reason goes first.
std::optional<QString> Ejector::useOf(const VolumeInfo& volume) const {
    if (deviceTest.current() == volume.mountPath)
        return ui(u"„%1“ wird gerade getestet. Das dauert nur ein paar Sekunden."_s,
                  u"“%1” is being tested. This takes only a few seconds."_s, volume.name);
    bool isWritten = DriveWriter::isOn(volume.mountPath);  // by a further copy
    for (const CardItemPtr& item : controller.items()) {
        const CardState& card = item->state();
        if (!isBusy(card)) continue;
        if (Paths::liesIn(card.mountPath, volume.mountPath))
            return ui(u"„%1“ wird gerade kopiert. Erst nach dem Ende auswerfen."_s,
                      u"“%1” is being copied. Eject it when the copy is finished."_s, volume.name);
        // While some card is busy, each destination of the active project counts as written to,
        // even if this card is not prepared for it.
        isWritten = isWritten || isDestination(volume) || writesTo(card, volume);
    }
    if (!isWritten) return std::nullopt;
    return ui(u"Auf „%1“ wird gerade geschrieben. Erst nach dem Ende auswerfen."_s,
              u"Vasterline is writing to “%1”. Eject it when the copy is finished."_s, volume.name);
}

bool Ejector::isDestination(const VolumeInfo& volume) const {
    const auto project = controller.context()->projects->active();
    return project && volume.uuid &&
           std::any_of(project->destinations.begin(), project->destinations.end(),
                       [&](const ProjectDestination& drive) { return drive.volumeUUID == *volume.uuid; });
}

void Ejector::requestEject(const VolumeInfo& volume) {
    if (ejecting_.contains(volume.mountPath)) return;
    if (const auto blocker = ejectBlocker(volume)) return message.show(*blocker);
    eject(volume, 1, [this, volume](const std::optional<QString>& failure) {
        if (!failure) return;
        // An empty failure is an error without words; it is told as a drive in use, and nothing is
        // appended.
        const QString sentence =
            failure->isEmpty() || isDiskInUse(*failure)
                ? ui(u"„%1“ konnte nicht ausgeworfen werden. Ein Programm benutzt die Platte noch."_s,
                     u"“%1” could not be ejected. A program is still using it."_s, volume.name)
                : ui(u"„%1“ konnte nicht ausgeworfen werden."_s, u"“%1” could not be ejected."_s,
                     volume.name);
        message.show(failure->isEmpty() ? sentence : sentence + u"\n\n"_s + *failure);
    });
}

void Ejector::eject(const VolumeInfo& volume, int tries, Done done) {
    const QList<VolumeInfo> leaving = leavingWith(volume);
    // Collected before they are cancelled, since afterwards their stage no longer picks them out;
    // waitAgain() needs the same items.
    QList<CardItemPtr> waiting = controller.items();
    waiting.removeIf([&](const CardItemPtr& item) {
        return item->state().stage != PipelineStage::waiting ||
               std::ranges::none_of(leaving, [&](const VolumeInfo& one) {
                   return Paths::liesIn(item->state().mountPath, one.mountPath);
               });
    });
    for (const CardItemPtr& item : std::as_const(waiting)) controller.cancel(item, false);

    ejecting_ << volume.mountPath;
    emit changed();
    const auto work = [path = volume.mountPath, tries] {
        auto failure = DayClose::eject(path);
        // With tries = 3 the drive is asked up to three times, with two pauses between; with 1
        // there is no pause.
        for (int more = tries - 1; failure && more > 0; --more) {
            std::this_thread::sleep_for(2s);  // what was just told to let go of it may need a moment
            failure = DayClose::eject(path);
        }
        return failure;
    };
    inBackground(
        this, work,
        [this, volume, leaving, waiting, done = std::move(done)](const std::optional<QString>& error) {
            ejecting_.remove(volume.mountPath);
            if (error) {
                for (const CardItemPtr& item : waiting) waitAgain(item);
            } else {
                // Must come before refreshVolumes(): when a listing is under way, that call does
                // nothing, but forget() has marked the listing as outdated, and it is made again.
                for (const VolumeInfo& gone : leaving) drives.forget(gone.mountPath);
            }
            drives.refreshVolumes();
            done(error ? std::optional(error->trimmed()) : std::nullopt);
            emit changed();
        });
}

// A card that is still there and was not copied must not be forgotten. It starts only when somebody says so.
void Ejector::waitAgain(const CardItemPtr& card) {
    // The attempt took time: the card may have left the controller or reached another stage, and
    // is then left alone.
    if (!controller.item(card->id()) || card->state().stage != PipelineStage::cancelled) return;
    controller.stopCountdown(card);
    controller.prepare(card);
}
