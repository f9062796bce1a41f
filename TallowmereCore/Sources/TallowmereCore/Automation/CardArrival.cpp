#include "Automation/CardArrival.h"

#include <QDir>
#include <QFileInfo>

#include "Automation/CopiesOnDisk.h"
#include "Automation/TestProfile.h"
#include "Files/AppLog.h"
#include "Planning/CameraClips.h"
#include "Planning/DestinationPicker.h"
#include "Platform/Mounts.h"
#include "Support/Paths.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;

namespace {

constexpr auto patience = 5s;
constexpr quint64 largestCard = 1'100'000'000'000;

// People know a disk by its name, or by the folder in which they see it.
QString nameOf(const DiskInfo& disk) {
    if (disk.volumeName) return *disk.volumeName;
    return disk.mountPath ? Paths::name(*disk.mountPath) : disk.mediaName.value_or(disk.name);
}

bool isOn(const CardNotes& card, const DiskInfo& disk) {
    return card.medium && card.medium->device == disk.name && card.medium->medium == disk.medium;
}

bool isKnownCard(const VolumeInfo& volume) {
    return volume.uuid && DestinationPicker::isKnownCard(*volume.uuid);
}

// Such a volume is a card if there is any clip on it. Larger ones, and those with the file systems of
// computers, may be anybody's drives with clips: they are only copied when somebody asks for it.
bool isMadeForCameras(const VolumeInfo& volume) {
    return volume.isDiskImage || ((volume.isExFAT() || volume.isFAT32()) && volume.capacity <= largestCard) ||
           DestinationPicker::looksLikeCard(volume) || isKnownCard(volume);
}

// Earlier versions took a film that was exported to a backup drive for a camera's clip.
bool isOfExports(const CardSight& sight) {
    return sight.isDrive && sight.wasPulled() && !sight.isUnknown() &&
           std::all_of(sight.files.keyBegin(), sight.files.keyEnd(), [](const QString& path) {
               return !path.contains(u'/') && !CameraClips::isOnlyFromCameras(path);
           });
}

}  // namespace

CardArrival::CardArrival(CardBoard& board, DiskWatcher& watcher, DestinationDrives& drives,
                         BackupRechecks& backups, CardPreparation& preparation, CopyRetries& retries)
    : board(board),
      watcher(watcher),
      drives(drives),
      backups(backups),
      preparation(preparation),
      retries(retries) {}

bool CardArrival::canBeCard(const VolumeInfo& volume, const QSet<QString>& backupDrives) {
    if (volume.isRootFileSystem || volume.isTimeMachine) return false;
    if (volume.isInternal && !volume.isRemovable && !volume.isBuiltInCardSlot()) return false;
    if (!Mounts::isExternal(volume.mountPath)) return false;
    return !volume.uuid || !backupDrives.contains(*volume.uuid);
}

void CardArrival::begin(const QList<DiskInfo>& mounted, bool takeIn) {
    startedAt = std::chrono::steady_clock::now();
    board.context->history->seen.pullAll();  // what is still there is looked at afresh
    for (const DiskInfo& disk : mounted) {
        board.disks[disk.name] = disk;
        if (takeIn && Mounts::isExternal(*disk.mountPath)) look(disk, true);
    }
}

// The next medium has the same device name.
CardArrival::Device& CardArrival::deviceOf(const DiskInfo& disk) {
    Device& device = devices[disk.name];
    if (device.medium != disk.medium) device = {.medium = disk.medium};
    return device;
}

void CardArrival::mounted(const DiskInfo& disk) {
    board.disks[disk.name] = disk;
    Device& device = deviceOf(disk);
    if (std::exchange(device.heldBack, {})) board.announce();
    const CardMedium medium = CardMedium::of(disk);
    const bool isRemounted = std::exchange(device.isRemounted, false);  // it has just come, if only again
    for (const CardItemPtr& card : board.items()) {
        CardNotes& notes = board.notes(card);
        if (!notes.medium || !notes.medium->isSameAs(medium)) continue;
        // It was only unmounted for a moment, as to lock it.
        if (notes.medium->medium == medium.medium && !isRemounted) notes.wasPulled = false;
        notes.medium = medium;
        notes.isMounted = true;
    }
    board.publish();
    retries.driveCame();
    backups.check(0);
    if (!Mounts::isExternal(*disk.mountPath) || board.hasOpen(*disk.mountPath, medium)) return;
    drives.refreshProtected();
    look(disk, false);
}

void CardArrival::look(const DiskInfo& disk, bool atLaunch) {
    if (!TestProfile::covers(*disk.mountPath)) return;
    // It may go before the look is over. What was there at launch is only a matter of concern if it was one
    // before.
    const auto isOfDisk = [&](const CardSight& sight) { return sight.isOf(disk.volumeUUID, nameOf(disk)); };
    if (!atLaunch || std::ranges::any_of(board.context->history->seen.cards(), isOfDisk)) noteUnread(disk);
    inBackground(
        &board,
        [context = board.context, disk, atLaunch, backupDrives = watcher.protectedVolumes()] {
            return lookAt(*context, disk, atLaunch, backupDrives);
        },
        [this, disk, atLaunch](const Look& look) { judge(disk, atLaunch, look); });
}

CardArrival::Look CardArrival::lookAt(const TallowmereContext& context, const DiskInfo& disk, bool atLaunch,
                                      const QSet<QString>& backupDrives) {
    const QString path = *disk.mountPath;
    Look look{.volume = context.volumes->info(path)};
    if (!look.volume) return look;
    const VolumeInfo& volume = *look.volume;
    const auto findClips = [&](bool isInReader) {
        const auto clips =
            CameraClips::find(path, CopiesOnDisk::topFolders(*context.history), patience, isInReader);
        look.answer = clips ? CardAnswer::noCard : CardAnswer::none;
        look.clips = clips.value_or(QList<ScannedFile>());
    };
    // One that was a camera's before is looked at like that again: our copies there hide its clips.
    const bool isBackupDrive = volume.uuid && backupDrives.contains(*volume.uuid);
    if (isBackupDrive || (volume.uuid && context.cameraDrives->found().contains(*volume.uuid))) {
        look.isCameras = context.cameraDrives->look(context, volume);
        if (look.isCameras) findClips(false);
        if (look.isCameras || isBackupDrive) return look;
    }
    if (!canBeCard(volume, backupDrives)) return look;

    look.answer = quickCardCheckWithTimeout(path, false, patience);
    // Somebody's films and music are never copied without a click. In a card reader, they may be what a
    // recorder has recorded.
    const bool isCollection = look.answer == CardAnswer::collection;
    if (isCollection)
        look.answer = DestinationPicker::looksLikeCard(volume) || isKnownCard(volume) ? CardAnswer::card
                                                                                      : CardAnswer::noCard;
    if (look.answer == CardAnswer::card)
        look.hasMarkers = quickCardCheckWithTimeout(path, true, patience) == CardAnswer::card;
    const bool isOfCameras = isCollection ? isKnownCard(volume) : isMadeForCameras(volume);
    if (look.answer == CardAnswer::card && !look.hasMarkers && !isOfCameras) {
        look.answer = CardAnswer::noCard;
        if (!volume.uuid || !context.global().neverDestination.contains(*volume.uuid))
            findClips(isCollection);
        if (look.answer == CardAnswer::none || !look.clips.isEmpty()) return look;
    }
    look.canTakeBackups = look.answer == CardAnswer::noCard && !atLaunch &&
                          DestinationPicker::isCandidate(volume, context.treatDiskImagesAsSeparateDevices(),
                                                         context.global().neverDestination);
    return look;
}

void CardArrival::judge(const DiskInfo& disk, bool atLaunch, const Look& look) {
    if (!isStillThere(disk)) return;
    if (!look.volume) return lookAgain(disk, atLaunch);

    const VolumeInfo& volume = *look.volume;
    if (volume.sharedUUID) board.disks[disk.name].volumeUUID.reset();
    const QSet<QString> backupDrives = watcher.protectedVolumes();
    if (look.isCameras) drives.projectChanged();
    if (!look.isCameras && volume.uuid && backupDrives.contains(*volume.uuid)) {
        // Those that were there at launch are planned with, unless they had to wake up first.
        if (!atLaunch || deviceOf(disk).silence) {
            drives.returned(*volume.uuid);
            retries.driveCame();
        }
        SeenCards& seen = board.context->history->seen;
        for (const CardSight& sight : seen.cards())
            if (sight.volumeUUID == volume.uuid && isOfExports(sight)) seen.settle(sight.id);
        return noteDrive(disk);
    }
    if (!look.isCameras && !canBeCard(volume, backupDrives)) return noteDrive(disk);
    // It may be a slow card. It is left as it is until it can be told.
    if (look.answer == CardAnswer::none) return lookAgain(disk, atLaunch);
    Device& device = deviceOf(disk);
    endSilence(device);
    // It was mounted as the backup drive whose id it has.
    const bool isTwin = volume.sharedUUID && !atLaunch && DiskWatcher::looksLikeCard(disk);

    if (look.answer == CardAnswer::noCard) {
        if (look.clips.isEmpty())
            noteDrive(disk);
        else
            device.sight = board.see(volume, look.clips, device.sight);
        if (look.canTakeBackups) drives.connected(*volume.uuid);
        if (volume.isReadOnly) watcher.remountWritable(disk);
    } else if ((look.hasMarkers || isTwin) && !volume.isReadOnly && !volume.isDiskImage &&
               watcher.enabledReadOnlyMount() && !watcher.isLeftWritable(disk)) {
        device.isRemounted = true;
        watcher.remountReadOnly(disk);  // and it comes again
    } else {
        add(disk, volume, atLaunch);
    }
}

void CardArrival::lookAgain(const DiskInfo& disk, bool atLaunch) {
    const LText note = text("„%1“ antwortet nicht. Vasterline versucht es weiter.",
                            "“%1” does not answer. Vasterline keeps trying.", nameOf(disk));
    deviceOf(disk).silence = note;
    drives.setNote(note);
    QTimer::singleShot(board.steps.pause, &board, [this, disk, atLaunch] {
        if (isStillThere(disk)) look(disk, atLaunch);
    });
}

void CardArrival::endSilence(Device& device) {
    if (device.silence && drives.note() == std::exchange(device.silence, {})) drives.setNote(std::nullopt);
}

void CardArrival::noteUnread(const DiskInfo& disk) {
    Device& device = deviceOf(disk);
    if (device.sight.isNull() && !isKnownDrive(disk))
        device.sight = board.see(VolumeInfo{.name = nameOf(disk), .uuid = disk.volumeUUID});
}

// It was read, and is no card. Clips that were seen under its id earlier are not forgotten for that.
void CardArrival::noteDrive(const DiskInfo& disk) {
    Device& device = deviceOf(disk);
    endSilence(device);
    drivePaths << *disk.mountPath;
    board.context->history->seen.settle(device.sight);
    board.announce();  // from now on, it can be chosen for backups
}

bool CardArrival::isKnownDrive(const DiskInfo& disk) const {
    if (disk.volumeUUID) return watcher.protectedVolumes().contains(*disk.volumeUUID);
    // Where the file system is itself a program (FUSE), the mount outlives its drive for a moment, and looks
    // like a disk without any name.
    return disk.mountPath && !disk.volumeName && drivePaths.contains(*disk.mountPath);
}

bool CardArrival::isStillThere(const DiskInfo& disk) const {
    const DiskInfo now = board.disks.value(disk.name);
    return now.medium == disk.medium && now.mountPath == disk.mountPath;
}

void CardArrival::add(const DiskInfo& disk, const VolumeInfo& volume, bool atLaunch) {
    const CardMedium medium = CardMedium::of(disk);
    if (board.hasOpen(volume.mountPath, medium)) return;
    for (const CardItemPtr& other : board.items()) {
        const CardNotes& notes = board.notes(other);
        if (!notes.isRunning || !notes.wasPulled || !medium.volumeUUID ||
            notes.medium->volumeUUID != medium.volumeUUID)
            continue;
        returned[other->id()] = {disk, volume};
        return;
    }
    const auto card = std::make_shared<CardItem>(volume.mountPath, disk.name);
    SeenCards& seen = board.context->history->seen;
    QUuid& sightID = deviceOf(disk).sight;
    const bool wasThere = atLaunch || watcher.wasMountedBeforeStart(disk);
    if (const auto sight = wasThere ? seen.leftOut(volume) : std::nullopt; sight && sight->isRead) {
        if (sightID != sight->id) seen.settle(std::exchange(sightID, sight->id));
        card->change([&](CardState& state) {
            state.volume = volume;
            state.sight = sight->id;
            state.stage = PipelineStage::cancelled;
        });
        return board.insert(card, medium);
    }
    card->change([&](CardState& state) {
        state.volume = volume;
        state.sight = sightID = board.see(volume, sightID);
        state.foundAtLaunch =
            wasThere || !startedAt || std::chrono::steady_clock::now() - *startedAt < board.steps.launch;
        state.mountedWritable = !volume.isReadOnly && watcher.isLeftWritable(disk);
    });
    board.insert(card, medium);
    preparation.prepare(card);
    if (onDetected) onDetected(card);  // now it is known whether an interrupted copy goes on
}

void CardArrival::runEnded(const CardItemPtr& card) {
    const auto back = returned.constFind(card->id());
    if (back == returned.constEnd()) return;
    const Returned next = *back;
    returned.erase(back);
    if (isStillThere(next.disk)) add(next.disk, next.volume, false);
}

void CardArrival::unmounted(const DiskInfo& disk) {
    board.disks.remove(disk.name);
    Device& device = deviceOf(disk);
    endSilence(device);
    if (device.isRemounted) return board.publish();
    board.context->history->seen.pull(std::exchange(device.sight, {}));
    const auto cards = board.items();
    for (const CardItemPtr& card : cards) {
        const CardState& state = card->state();
        const bool isOurs = isOn(board.notes(card), disk);
        if (isOurs) {
            board.notes(card).isMounted = false;
            board.notes(card).wasPulled = true;
        }
        if (state.isRunning() && state.prepared) {
            if (isOurs)
                AppLog::write(
                    u"card %1 pulled while running (%2)"_s.arg(state.logName(), rawValue(state.stage)));
            for (const MountedDestination& drive : state.prepared->destinations)
                if (drive.volume.bsdName == disk.name)
                    AppLog::write(u"drive “%1” disconnected while %2 is running (%3)"_s.arg(
                        drive.destination.name, state.logName(), rawValue(state.stage)));
        } else if (isOurs &&
                   (!state.isFinished() || (state.stage == PipelineStage::failed && !state.result))) {
            AppLog::write(u"card %1 removed before copying"_s.arg(state.logName()));
            board.pull(card);
            preparation.cancel(card);
            card->change([](CardState& state) {
                state.stage = PipelineStage::cancelled;
                state.message = text("Karte entfernt", "card removed");
                state.forgetFiles();
            });
        }
    }
    board.publish();
    drives.gone();
    backups.check(0);
}

void CardArrival::gone(const DiskInfo& disk) {
    deviceOf(disk).isRemounted = false;
    unmounted(disk);
    devices.remove(disk.name);
}

QMap<QString, QString> CardArrival::heldBack() const {
    QMap<QString, QString> disks;
    for (auto device = devices.begin(); device != devices.end(); ++device)
        if (device->heldBack) disks[device.key()] = *device->heldBack;
    return disks;
}

void CardArrival::takeHeldBack(const QString& name) {
    const auto device = devices.find(name);
    if (device != devices.end() && std::exchange(device->heldBack, {})) board.announce();
}

void CardArrival::dismissHeldBack(const QString& name) {
    const auto device = devices.find(name);
    if (device != devices.end() && std::exchange(device->heldBack, {})) board.takeOff(device->sight);
}

void CardArrival::heldBack(const DiskInfo& disk, const QString& reason) {
    const DiskInfo now = board.disks.value(disk.name);
    if (now.medium == disk.medium && now.mountPath) return;  // it came late, but it came
    deviceOf(disk).heldBack = reason;
    noteUnread(disk);
    board.announce();
}

void CardArrival::addManually(const QString& folder) {
    struct Place {
        QString path;
        std::optional<VolumeInfo> volume;
        std::optional<CardMedium> medium;
    };
    const auto find = [context = board.context, path = QDir::cleanPath(folder)] {
        Place place{.path = path, .volume = context->volumes->volumeFor(path)};
        if (place.volume) place.medium = CardMedium::of(*place.volume);
        // Reached through a link, it would not seem to lie on its drive, which might be ejected or erased.
        const auto real = callWithin(patience, [path] { return QFileInfo(path).canonicalFilePath(); });
        if (real && !real->isEmpty()) place.path = *real;
        return place;
    };
    inBackground(&board, find, [this](const Place& place) {
        const QString& path = place.path;
        for (const CardItemPtr& other : board.items())
            if (other->state().mountPath == path && !other->state().isFinished()) return;
        const auto device = place.volume ? place.volume->bsdName : std::nullopt;
        const auto card = std::make_shared<CardItem>(path, device);
        if (place.volume && place.volume->mountPath == path)
            card->change([&](CardState& state) { state.volume = place.volume; });
        const CardState& state = card->state();
        // All of a drive: that is what was seen there.
        const auto disk = std::ranges::find(board.disks, path, &DiskInfo::mountPath);
        const QUuid sight = board.see(state.volume.value_or(VolumeInfo{.name = state.volumeName()}),
                                      disk == board.disks.end() ? QUuid() : deviceOf(*disk).sight);
        card->change([&](CardState& state) { state.sight = sight; });
        board.insert(card, place.medium);
        preparation.prepare(card);
    });
}
