/*
 * Reads drives side by side, or a single folder, in the background and keeps a Run with progress
 * and result for each. checkDrives() and checkFolder() go through begin(), which sets up the token
 * and the work handle that all reads of a check share. Each start() leads to one end(), and the
 * last of them releases the handle.
 */
#include "Model/DriveChecks.h"

#include "Model/BackgroundWork.h"
#include "Model/Maintenance.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"

using namespace std::chrono_literals;

DriveChecks::DriveChecks(ContextPtr context, BackgroundWork& backgroundWork, Maintenance& maintenance)
    : context(std::move(context)), backgroundWork(backgroundWork), maintenance(maintenance) {}

void DriveChecks::checkDrives(const QList<VolumeInfo>& drives) {
    if (isRunning() || drives.isEmpty()) return;
    drives_.clear();
    // All runs are listed before the first starts, because end() takes the check as finished once
    // every listed run has a result.
    for (const VolumeInfo& drive : drives) drives_ << Run{.id = idOf(drive), .name = drive.name};
    begin();
    for (const VolumeInfo& drive : drives)
        start(idOf(drive), [drive](const DriveCheck& check) { return check.drive(drive); });
}

void DriveChecks::checkFolder(const QString& folder) {
    if (isRunning()) return;
    begin();
    // Set only after begin(), which clears the folder.
    folder_ = Run{.id = folder, .name = Paths::name(folder)};
    start(folder, [folder](const DriveCheck& check) { return check.folder(folder); });
}

void DriveChecks::begin() {
    maintenance.stopIdleCheck();
    folder_.reset();
    token = std::make_shared<CancelToken>();
    work = backgroundWork.beginReading();
    emit changed();
}

template <class Check>
void DriveChecks::start(const QString& id, Check check) {
    const auto tell = [self = QPointer(this), id,
                       last = Clock::time_point()](const DriveCheck::Progress& progress) mutable {
        // Each read counts its own 250 ms, so drives do not hold back each other's reports.
        if (Clock::now() - last < 250ms) return;
        last = Clock::now();
        MainThread::post(self, [self, id, progress] {
            Run* run = self->find(id);
            // The clock starts anew with the first known total, so the time before it does not
            // count as reading.
            if (run->progress.total == 0 && progress.total > 0) run->started = Clock::now();
            run->progress = progress;
        });
    };
    inBackground(
        this,
        [check, reading = DriveCheck{.context = context, .cancel = token, .onProgress = tell}] {
            return check(reading);
        },
        [this, id](const DriveCheck::Result& result) { end(id, result); });
}

// Each is there for as long as its check runs.
DriveChecks::Run* DriveChecks::find(const QString& id) {
    // A folder without a result is the only thing being read, so the id need not be compared.
    if (folder_ && !folder_->result) return &*folder_;
    return &*std::ranges::find(drives_, id, &Run::id);
}

void DriveChecks::end(const QString& id, const DriveCheck::Result& result) {
    find(id)->result = result;
    const auto hasEnded = [](const Run& run) { return run.result.has_value(); };
    // During a check of a folder, the drives still listed have their results from before and do
    // not delay the end.
    if (std::ranges::all_of(drives_, hasEnded) && (!folder_ || hasEnded(*folder_))) {
        work.reset();
        maintenance.maintenance();  // one drive less to remind of
    }
    emit changed();
}

void DriveChecks::forget() {
    if (isRunning()) return;
    drives_.clear();
    folder_.reset();
    emit changed();
}
