#pragma once

#include <functional>

#include "MHL/MHLReader.h"

// The hash lists that a roll folder has when a copy is about to add one, and whether that one can follow
// them.
//
// Other tools read every list in the folder, in the order of their numbers, and compare each file with the
// first checksum that they find for its path. A file that was replaced is an error for them for ever, unless
// a new history begins.
class PresentLists {
public:
    // `ofSource` are the names of lists that lie on the source of the copy as well. What they say of its
    // files is the camera's business.
    PresentLists(const QString& root, const QStringList& ofSource,
                 const std::function<void()>& onList = nullptr);

    // What the lists of the chain file expect, and with what all others name.
    const MHLReader::Entries& expected() const { return ofChain; }
    const MHLReader::Entries& named() const { return all; }
    const QStringList& ignorePatterns() const { return patterns; }

    // The first entry of a path, as other tools find it; none of the source's lists.
    std::optional<MHLFileEntry> first(const QString& path) const;
    // Lists lie there that nobody names: the application ended while it began a new history.
    bool hasStrays() const { return isLittered; }
    // A list in a folder above refers to these: another tool has sealed the day. It cannot read the day any
    // more when they go.
    bool areReferredTo() const;

private:
    const QString root;
    QStringList names;
    MHLReader::Entries ofChain, all, firstOnes;
    QStringList patterns;
    bool isLittered = false;
};
