#pragma once

#include <errno.h>

#include <atomic>

#include "Engine/BlockPool.h"
#include "Engine/BusyTime.h"
#include "Engine/CopyOptions.h"
#include "Engine/Crew.h"
#include "Engine/DriveMeter.h"
#include "Engine/Mailbox.h"
#include "Files/HeldFolder.h"
#include "Platform/FailedMounts.h"
#include "Support/CancelToken.h"
#include "Support/TimedCall.h"

// One end of a copy: the card, or the roll folder on a drive.
struct CopyPlace {
    std::shared_ptr<Device> device = std::make_shared<Device>();
    std::shared_ptr<const HeldFolder> folder;  // set before any thread works here
    std::optional<TMError> failure;            // why there is none
    std::optional<Mount> mount;                // that it was found on; none when that cannot be watched
    DriveMeter meter;                          // of drives: the large files' writes
    BusyTime writing;

    bool isGone = false;  // it was missing when it was last looked for; for the run's thread

    // Whether the volume is still mounted, its device connected and the folder in its place. May hang.
    bool isPresent() const {
        return folder && (!mount || Mounts::isConnected(*mount)) && folder->isInPlace();
    }

    // It could not write something, whoever wrote it. What is read there may come from memory.
    bool hasFailed() const { return mount && FailedMounts::contains(*mount); }
};
using CopyPlacePtr = std::shared_ptr<CopyPlace>;

// What all threads of a run share. A thread that hangs in a dead device keeps it alive for as long as it
// hangs.
struct CopyContext {
    CopyOptions options;
    std::shared_ptr<CancelToken> cancel;
    Device::Seconds patience{devicePatience};
    QList<HashAlgorithm> algorithms;

    QList<QMap<QString, QMap<QString, QString>>> provedBefore;  // in job order, see CopyEngine

    CopyPlacePtr card;
    std::vector<CopyPlacePtr> drives;  // in job order
    std::shared_ptr<BlockPool> pool;
    Crew crew;
    Mailbox mailbox;

    std::function<void(const QString&, quint64)> afterBlockRead;  // called through the mailbox only

    std::atomic<bool> stopped = false;  // by an error that ends the run

    HashAlgorithm primary() const { return algorithms.first(); }

    bool isCancelled() const { return stopped || cancel->isCancelled(); }

    // The error of a device that stopped answering.
    TMError silenceError() const {
        return TMError::io(u"keine Antwort seit %1 s"_s.arg(qRound64(patience.count())), ETIMEDOUT);
    }
};
using CopyContextPtr = std::shared_ptr<CopyContext>;
