/*
 * Clears away the hash lists of a root once nothing that they name is left. areUseless decides for
 * the whole history before anything is touched; then the sum list, the lists with their chain
 * files and at last the emptied folders go. An error ends the work and is logged, not passed on.
 */
#include "MHL/UselessLists.h"

#include <unistd.h>

#include <QDir>
#include <QFile>

#include "Files/AppLog.h"
#include "Files/SetAside.h"
#include "MHL/ListedFiles.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLLocation.h"
#include "MHL/MHLReader.h"
#include "Platform/Trash.h"
#include "Support/Paths.h"
#include "Support/Program.h"

namespace {

bool areUseless(const QString& root) {
    const MHLReader::History history = MHLReader::fullHistory(root);
    // Without lists there is nothing to judge by, and an unreadable one might name files that are
    // still there.
    if (history.generations.isEmpty() || !history.unreadable.isEmpty()) return false;
    const auto isForeign = [](const MHLGeneration& list) { return list.tool != Program::name(); };
    if (std::ranges::any_of(history.generations, isForeign)) return false;
    ListedFiles files(root);
    const MHLReader::Entries named = MHLReader::latestHashes(history.generations);
    return std::ranges::all_of(named, [&](const MHLFileEntry& file) {
        const auto place = files.find(file.path);
        // Each file needs a result without a size. No result at all counts against removing the
        // lists.
        return place && !place->size;
    });
}

void removeLists(const QString& folder) {
    QStringList lists = MHLChain::looseLists(folder);
    // Adds what looseLists is not relied on to give: the chain file and the lists that were set
    // aside.
    for (const QString& name : QDir(folder).entryList(QDir::Files | QDir::Hidden, QDir::Unsorted))
        if (SetAside::isName(name) || name == MHLChain::fileName) lists << name;
    for (const QString& name : std::as_const(lists)) Trash::move(folder + u'/' + name);
}

}  // namespace

void UselessLists::remove(const QString& root) {
    try {
        if (!areUseless(root)) return;
        const auto sums = MHLLocation::sumList(root);
        if (sums && QFile::exists(*sums)) Trash::move(*sums);
        for (const QString& lists : MHLLocation::allFolders(root)) {
            removeLists(lists);
            // Its root goes too, and a report folder stays.
            const QString anchor = MHLLocation::anchor(lists);
            // The folder at which the climb stops, which itself stays. When the lists belong to
            // the root directly, that is its parent, so the root can go as well.
            const QString last = anchor == QDir::cleanPath(root) ? Paths::parent(anchor) : anchor;
            // rmdir removes only empty folders, so the first one that still holds something ends
            // the climb. One that is already gone does not.
            for (QString folder = lists; folder != last && Paths::liesIn(folder, last);
                 folder = Paths::parent(folder))
                if (rmdir(QFile::encodeName(folder).constData()) != 0 && errno != ENOENT) break;
        }
    } catch (const TMError& error) {
        AppLog::write(u"hash lists of %1 stay: %2"_s.arg(root, error.description()));
    }
}
