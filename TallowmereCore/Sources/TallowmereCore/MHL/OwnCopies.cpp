#include "MHL/OwnCopies.h"

#include <QFile>
#include <QXmlStreamReader>

#include "MHL/MHLChain.h"
#include "Platform/Subfolders.h"
#include "Support/Paths.h"
#include "Support/Program.h"

namespace {

constexpr qint64 headOfList = 64 << 10;  // a list names its maker before its files
constexpr int mostFolders = 400;

bool isOfOwnCopy(const QString& list) {
    QFile file(list);
    if (!file.open(QFile::ReadOnly)) return false;
    QXmlStreamReader xml(file.read(headOfList));
    bool isOurs = false;
    while (!xml.atEnd()) {
        if (xml.readNext() != QXmlStreamReader::StartElement) continue;
        if (xml.name() == "hashes"_L1) return false;
        if (xml.name() == "tool"_L1) isOurs = xml.readElementText() == Program::name();
        if (xml.name() == "process"_L1) return isOurs && xml.readElementText() == "transfer"_L1;
    }
    return false;
}

}  // namespace

bool OwnCopies::isListed(const QString& mhlFolder) {
    const QStringList lists = MHLChain::looseLists(mhlFolder);
    return std::any_of(lists.begin(), lists.end(), [&](const QString& name) {
        const auto file = MHLChain::file(mhlFolder, name);
        return file && isOfOwnCopy(*file);
    });
}

bool OwnCopies::areOn(const QString& volume, const QString& clip) {
    for (QString folder = clip; !folder.isEmpty() && folder != volume && Paths::liesIn(folder, volume);) {
        folder = Paths::parent(folder);
        if (isListed(folder + u"/ascmhl"_s)) return true;
    }
    // The nearest first: rolls lie a few folders below the top.
    QStringList folders{volume};
    for (qsizetype next = 0; next < folders.size() && next < mostFolders; ++next) {
        const QString folder = folders[next];
        for (const QString& name : Subfolders(folder).names) {
            const QString path = folder + u'/' + name;
            if (name != "ascmhl"_L1)
                folders << path;
            else if (isListed(path))
                return true;
        }
    }
    return false;
}
