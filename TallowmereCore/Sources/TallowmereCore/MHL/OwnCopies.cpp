/*
 * Recognises copies of this program and hand-over folders by what lies on a volume. A copy shows
 * in a hash list that names this program and the process "transfer", a hand-over in the first
 * words of its note. Both are searched for by the same limited walk through the upper folders, and
 * areOn first looks around a known clip, which is much quicker.
 */
#include "MHL/OwnCopies.h"

#include <QFile>
#include <QXmlStreamReader>

#include "MHL/MHLChain.h"
#include "Platform/Subfolders.h"
#include "Support/Paths.h"
#include "Support/Program.h"
#include "Support/ReadFile.h"
#include "Support/TMError.h"

namespace {

constexpr qint64 headOfList = 64 << 10;  // a list names its maker before its files
// Limits the folders whose contents are listed, so that a large drive cannot hold up the search.
constexpr int mostFolders = 400;
constexpr qint64 longestNote = 64 << 10;

// Needs the tool before the process, and both before the files. A list that is cut off at the
// limit or broken ends the loop through the reader's error and counts as not ours.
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

// Whether one of the upper folders is meant. The nearest first: rolls lie a few folders below the top.
bool liesIn(const QString& volume, const std::function<bool(const QString&)>& isMeant) {
    QStringList folders{volume};
    // The list grows while it is walked and so serves as a queue: all folders of one level come
    // before those of the next.
    for (qsizetype next = 0; next < folders.size() && next < mostFolders; ++next) {
        const QString folder = folders[next];
        for (const QString& name : Subfolders(folder).names) {
            const QString path = folder + u'/' + name;
            // Tested before the name is looked at, so an "ascmhl" folder can be a match although
            // the walk does not enter it.
            if (isMeant(path)) return true;
            if (name != "ascmhl"_L1) folders << path;
        }
    }
    return false;
}

}  // namespace

const QString OwnCopies::handoverNote = u"LIESMICH.txt"_s;
const QString OwnCopies::handoverTitle = u"Schnittübergabe"_s;

bool OwnCopies::isHandover(const QString& folder) {
    try {
        return readFile(folder + u'/' + handoverNote, longestNote).startsWith(handoverTitle.toUtf8());
    } catch (const TMError&) {
        return false;
    }
}

bool OwnCopies::isListed(const QString& mhlFolder) {
    const QStringList lists = MHLChain::looseLists(mhlFolder);
    return std::any_of(lists.begin(), lists.end(), [&](const QString& name) {
        const auto file = MHLChain::file(mhlFolder, name);
        return file && isOfOwnCopy(*file);
    });
}

bool OwnCopies::areOn(const QString& volume, const QString& clip) {
    // For a clip /V/A/B/c on the volume /V this looks in /V/A/B, then /V/A, then /V itself, and
    // stops there.
    for (QString folder = clip; !folder.isEmpty() && folder != volume && Paths::liesIn(folder, volume);) {
        folder = Paths::parent(folder);
        if (isListed(folder + u"/ascmhl"_s)) return true;
    }
    return liesIn(
        volume, [](const QString& folder) { return Paths::name(folder) == "ascmhl"_L1 && isListed(folder); });
}

bool OwnCopies::areOnlyForEditors(const QString& volume) {
    return liesIn(volume, isHandover) && !areOn(volume);
}
