#pragma once

#include <QSet>

#include "Platform/Disks.h"

// Tells which volumes come and go, and sees to it that camera cards are mounted read-only.
//
// No call waits for a disk: whatever has to runs on threads of its own. Any thread may call; the callbacks
// are set before start() and called on other threads.
class DiskWatcher {
public:
    struct Callbacks {
        // Everything that was mounted before the start is known now. It is told here only.
        std::function<void(const QList<DiskInfo>&)> begun;
        // Also when it is no longer writable, or writable again. A card that could not be mounted read-only
        // may be told twice.
        std::function<void(const DiskInfo&)> mounted;
        std::function<void(const DiskInfo&)> unmounted;  // as it was before
        std::function<void(const DiskInfo&)> gone;       // whether or not it was mounted
        // It could not be mounted, for this reason, and waits for the user.
        std::function<void(const DiskInfo&, const QString&)> heldBack;
    };

    DiskWatcher();
    ~DiskWatcher();
    DiskWatcher(const DiskWatcher&) = delete;
    DiskWatcher& operator=(const DiskWatcher&) = delete;

    void start(Callbacks callbacks);  // once

    // Whether cards are mounted read-only at all. Never in a sandbox.
    bool enabledReadOnlyMount() const;
    void setEnabledReadOnlyMount(bool on);
    // Backup drives, by the UUIDs of their volumes. They are never taken for cards.
    QSet<QString> protectedVolumes() const;
    void setProtectedVolumes(const QSet<QString>& uuids);

    bool wantsReadOnly(const DiskInfo& disk) const;
    static bool looksLikeCard(const DiskInfo& disk);  // by what the system says of it; nothing is read

    bool wasMountedBeforeStart(const DiskInfo& disk) const;
    // It could not be mounted read-only, or the user let it be mounted normally: it is used as it is.
    bool isLeftWritable(const DiskInfo& disk) const;

    // Ends with the volume mounted read-only, or else as it was and left writable, or held back.
    void remountReadOnly(const DiskInfo& disk);
    // Only does something for a volume that was mounted read-only here, and once: what comes back read-only
    // has a switch for it.
    void remountWritable(const DiskInfo& disk);
    // The user wants a volume that was held back.
    void mountNormally(const QString& name);

private:
    struct State;
    const std::shared_ptr<State> state;  // shared with threads that may be stuck in a disk
    std::shared_ptr<void> watch;
};
