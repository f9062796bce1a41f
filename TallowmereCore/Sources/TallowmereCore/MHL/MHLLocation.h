#pragma once

#include <QStringList>
#include <optional>

// Where the hash lists of a root lie. A root is the folder that they describe: a roll folder on a drive, or a
// card. Its lists lie in its own folder "ascmhl", and where a report folder stands beside it or above it,
// also in a side folder: REPORTS/Prüfsummen/the path down to the root/ascmhl.
//
// Nothing here throws or is kept between calls. The search upwards ends at the drive's own root.
namespace MHLLocation {

extern const QString checksumFolder;  // "Prüfsummen"
constexpr int defaultLevels = 5;

// A report folder, and the names from its parent down to the root.
struct Candidate {
    QString report;
    QStringList rel;

    bool operator==(const Candidate&) const = default;
};

bool hasMHL(const QString& folder);
bool isReportFolder(const QString& name);
QList<Candidate> candidates(const QString& root, int levels = defaultLevels);  // the nearest level first
QString side(const Candidate& candidate);

// The folder to read the lists from; it need not exist.
QString folder(const QString& root);
// The folder for the next list; it need not exist.
QString writeFolder(const QString& root);
// Every folder that is to hold the lists.
QStringList allFolders(const QString& root);
std::optional<QString> sumListFolder(const QString& root);
std::optional<QString> sumList(const QString& root);  // the file itself, with BLAKE3

// The root that an "ascmhl" folder describes. Looks at the path alone.
QString dataRoot(const QString& mhlFolder);
// The folder that has to be there for a folder with lists to be made: the root, or the report folder.
QString anchor(const QString& listFolder);

// Brings the root's other folders up to date with the one that was just written. Lists that were set aside
// there no longer count elsewhere either. Gives the folders that are not up to date.
QStringList mirror(const QString& from, const QString& root);

}  // namespace MHLLocation
