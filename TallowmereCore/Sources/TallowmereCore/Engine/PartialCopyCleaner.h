#pragma once

#include <time.h>

#include "Engine/JobState.h"
#include "Support/CancelToken.h"

// Removes what an interrupted copy left on the drives, when the user gives the card up. Only files that this
// system wrote and nobody changed since are removed, and never anything in a complete copy.
namespace PartialCopyCleaner {

struct Item {
    QString path;
    quint64 size = 0;
    timespec modified{};
};

struct Plan {
    QList<Item> remove;    // our own files, provably unchanged: they go to the trash
    QList<QString> kept;   // our own files that stay, because they may have been changed
    QList<QString> temps;  // our own temporary files, which are deleted
    QList<QString>
        folders;  // the roll folders and all that lie in them: they go if they are empty in the end

    quint64 bytes() const;
};

// Only reads, but reads every candidate in full. A cancel ends it with what was planned so far.
// `protectedRoots` are the folders of complete copies.
Plan plan(const QList<JobState>& jobs, const QList<QString>& protectedRoots,
          const CancelToken* cancel = nullptr);

// Carries a plan out. Gives the files that could not be moved to the trash; they stay where they are.
QList<QString> run(const Plan& plan);

}  // namespace PartialCopyCleaner
