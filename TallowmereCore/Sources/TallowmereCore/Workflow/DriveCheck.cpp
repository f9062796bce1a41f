/*
 * Verifies the folders with hash lists under one path, one after another, and gathers differences
 * and problems in a single result. A Reading carries the state of one run: search() finds the
 * folders and sets the byte total, then check() takes them in turn and moves the progress on.
 * Calls that may hang in the drive get a limited patience, and the token they share is also
 * cancelled by the DriveReader, so an eject ends the run. The history learns of a folder once that
 * folder is done, so a later stop does not lose it.
 */
#include "Workflow/DriveCheck.h"

#include <algorithm>
#include <cerrno>

#include "Automation/MHLMaintenance.h"
#include "Files/AppLog.h"
#include "MHL/MHLVerifier.h"
#include "Platform/Disks.h"
#include "Platform/DriveReader.h"
#include "Platform/Mounts.h"
#include "Scan/FileScanner.h"
#include "Support/Paths.h"

namespace {

constexpr int deepest = 10;
constexpr qsizetype mostNames = 20;

struct RootSearch {
    MHLVerifier::Roots found;
    quint64 bytes = 0;  // in the folders that will be read
};

// Keeps a reference to the DriveCheck and must not outlive it. The token is declared before the
// reader because the reader's callback copies it.
class Reading {
public:
    Reading(const DriveCheck& how, const QString& top, const VolumeInfo& volume, bool isDrive)
        : how(how),
          top(top),
          volume(volume),
          isDrive(isDrive),
          cancel(std::make_shared<CancelToken>(how.cancel)),
          reader(std::make_shared<DriveReader>(top, [cancel = cancel] { cancel->cancel(); })) {}

    DriveCheck::Result run() {
        try {
            for (const QString& folder : search()) {
                cancel->throwIfCancelled();
                check(folder);
            }
        } catch (const TMError& error) {
            // A cancel adds no problem here: check() has already noted the folder it broke off,
            // and isStopped tells the rest.
            if (!error.isCancelled()) note(reason(error));
        } catch (const std::exception& error) {
            note(errorText(error));
        }
        result.isStopped = cancel->isCancelled();
        return result;
    }

private:
    // The folders to read. Throws when there is no point in going on.
    QStringList search() {
        // Captures copies and shared pointers instead of this, because a thread stuck in the drive
        // can go on after callWhileAlive has given up and the Reading is gone.
        const auto look = [top = top, cancel = cancel, reader = reader, isDrive = isDrive](Heartbeat& heart) {
            const auto beat = [&] {
                cancel->throwIfCancelled();  // the drive is let go
                heart.beat();
            };
            RootSearch search{.found = MHLVerifier::mhlRoots(top, deepest, beat)};
            // A folder that was asked for is checked even without a list, so that verify() can say
            // what is wrong with it. A drive gets the note below instead.
            if (search.found.folders.isEmpty() && !isDrive) search.found.folders << top;
            for (const QString& folder : std::as_const(search.found.folders))
                for (const ScannedFile& file : FileScanner().scan(folder, beat).files)
                    search.bytes += file.size;
            return search;
        };
        const auto search = callWhileAlive(how.patience, look, cancel.get());
        if (!search) throw TMError::io(u"read "_s + top, ETIMEDOUT);
        // Asked before the findings are used, since a drive that vanished during the search can
        // look like an empty one. No answer counts as gone here, too.
        if (isThere() != true) throw TMError::io(u"read "_s + top, ENODEV);
        for (const QString& folder : search->found.unlisted)
            note(text("Ordner nicht lesbar: %1", "Folder cannot be read: %1", folder));
        if (!search->found.lost.isEmpty()) note(missing(search->found.lost));
        // Said only if nothing else was noted: unreadable folders or missing rolls already explain
        // why there is nothing to read.
        if (search->found.folders.isEmpty() && result.problems.isEmpty())
            note(text("keine Prüfliste auf dieser Platte", "no checksum list on this drive"));
        progress.total = search->bytes;
        tell();
        return search->found.folders;
    }

    // The count covers all folders, the names only the first 20: for 25 folders it says 25, lists
    // 20 names and ends with an ellipsis.
    static LText missing(const QStringList& folders) {
        QStringList names;
        for (const QString& folder : folders.first(std::min(folders.size(), mostNames)))
            names << Paths::name(folder);
        if (folders.size() > mostNames) names << u"…"_s;
        return text("%1 Rolle(n) fehlen, nur ihre Prüflisten sind noch da: %2",
                    "%1 roll(s) are missing, only their checksum lists are left: %2", folders.size(),
                    names.join(u", "_s));
    }

    void check(const QString& folder) {
        // verify() counts from 0 in each folder. If 100 bytes were done before and it reports 20,
        // the progress shows 120.
        const quint64 before = progress.done;
        progress.folder = folder;
        tell();
        const auto onProgress = [&](quint64 done, quint64) {
            progress.done = before + done;
            tell();
        };
        try {
            MHLVerifyResult found =
                MHLVerifier{cancel, onProgress, how.patience}.verify(folder, false, MHLCreator());
            // Has to come before noteCheck(), so that the history and the result agree on which
            // files were left out.
            found.leaveOut([&](const QString& path) {
                return how.context->history->mayBeNewer(FolderPlace::on(volume, folder), path);
            });
            how.context->history->noteCheck(found.forHistory(volume));
            progress.done = before + found.checkedBytes;
            result.folders << found;
        } catch (const TMError& error) {
            // A folder that failed counts for nothing, so done can end below total.
            progress.done = before;
            // What a drive that has gone or hangs can't give says nothing about its files.
            if (error.errorNumber() == ETIMEDOUT || (!error.isCancelled() && isThere() != true)) throw;
            note(text("%1: %2", "%1: %2", Paths::name(folder), error.text()));
            if (error.isCancelled()) throw;
        }
    }

    LText reason(const TMError& error) const {
        // The drive is asked first, because one that was pulled out can cause many kinds of errors
        // whose own text would mislead.
        const auto there = isThere();
        if (there == false) return text("Platte nicht mehr angeschlossen", "drive no longer connected");
        if (!there || error.errorNumber() == ETIMEDOUT)
            return text("Platte antwortet nicht", "drive does not respond");
        return error.text();
    }

    // None: it does not answer.
    std::optional<bool> isThere() const {
        if (!Mounts::isExternal(volume.mountPath)) return true;
        return callWithin(how.patience, [path = volume.mountPath, uuid = volume.uuid] {
            return Disks::current()->isMounted(path, uuid);
        });
    }

    void note(const LText& problem) {
        AppLog::write(u"check of “%1”: %2"_s.arg(top, problem.en));
        result.problems << problem;
        progress.problems = result.problems;
        tell();
    }

    void tell() const {
        if (how.onProgress) how.onProgress(progress);
    }

    const DriveCheck& how;
    const QString top;
    const VolumeInfo volume;
    const bool isDrive;
    const std::shared_ptr<CancelToken> cancel;  // also when the drive is ejected
    const std::shared_ptr<DriveReader> reader;
    DriveCheck::Progress progress;
    DriveCheck::Result result;
};

}  // namespace

bool DriveCheck::Result::hasDifferences() const {
    return std::ranges::any_of(folders, [](const MHLVerifyResult& folder) { return !folder.passed(); });
}

DriveCheck::Result DriveCheck::drive(const VolumeInfo& drive) const {
    const Result result = Reading(*this, drive.mountPath, drive, true).run();
    // Only a complete run without differences counts, and that takes at least one folder read to
    // its end.
    if (result.passed() && drive.uuid) MHLMaintenance::notePassed(*drive.uuid, *context, true);
    return result;
}

DriveCheck::Result DriveCheck::folder(const QString& folder) const {
    // Looking at the volume may take long as well.
    const auto volume =
        callWithin(patience, [volumes = context->volumes, folder] { return volumes->volumeFor(folder); });
    VolumeInfo holder;
    // The outer optional is empty when the lookup took too long, the inner one when it gave no
    // volume. Either way the check goes on with an empty VolumeInfo that is named after the
    // folder.
    if (volume && *volume) holder = **volume;
    if (holder.name.isEmpty()) holder.name = Paths::name(folder);
    return Reading(*this, folder, holder, false).run();
}
