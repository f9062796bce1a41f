/*
 * Builds the names under which replaced files and retired hash lists are kept.
 */
#include "Files/SetAside.h"

#include "Support/Paths.h"

namespace {

constexpr qsizetype longestEntry = 255;  // in bytes
const QString ending = u".old"_s;

}  // namespace

const QString SetAside::folder = u"ascmhl/older"_s;

QString SetAside::placeOf(const QString& path, const QString& checksum) {
    const QString mark = u'.' + checksum + ending;
    // The mark's length is taken off the limit first, so that the checksum stays whole: a mark of
    // 37 characters leaves 218 for the name.
    const QString name = Paths::shortened(Paths::name(path), longestEntry - mark.size()) + mark;
    return folder + u'/' + Paths::sibling(path, name);
}

QString SetAside::nameOf(const QString& hashList) {
    return hashList + ending;
}

bool SetAside::isName(const QString& name) {
    return name.endsWith(ending);
}
