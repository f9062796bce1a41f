/*
 * Works on the characters alone: a name is cut from its end until its UTF-8 form fits, and a
 * folder is cut off a path.
 */
#include "Support/Paths.h"

QString Paths::shortened(QString name, qsizetype bytes) {
    while (name.toUtf8().size() > bytes) name.chop(name.back().isLowSurrogate() ? 2 : 1);
    return name;
}

std::optional<QString> Paths::below(const QString& path, const QString& folder) {
    if (!liesIn(path, folder)) return std::nullopt;
    // For "/a/b/" in "/a" this leaves "/b/", and the loops make it "b".
    QStringView rest = QStringView(path).mid(folder.size());
    while (rest.startsWith(u'/')) rest = rest.mid(1);
    while (rest.endsWith(u'/')) rest.chop(1);
    return rest.toString();
}
