#include "Files/PartialFiles.h"

#include <sys/file.h>
#include <unistd.h>

#include <QFile>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <atomic>

#include "Files/RawIO.h"
#include "Platform/FolderWalk.h"
#include "Support/Paths.h"
#include "Support/TMError.h"

namespace {

constexpr qsizetype longestName = 200;  // in bytes; file systems allow 255 for the whole

QString runID() {
    static std::atomic<quint64> counter = 0;
    const quint32 id = QRandomGenerator::global()->generate() ^ quint32(getpid());
    return QString::number(id, 36) + QString::number(++counter, 36);
}

}  // namespace

QString PartialFiles::nameFor(const QString& finalName) {
    return u'.' + Paths::shortened(finalName, longestName) + u'.' + runID() + u".tmpart"_s;
}

bool PartialFiles::isName(const QString& name) {
    static const QRegularExpression form(u"\\A\\..+\\.[0-9a-z]+\\.tmpart\\z"_s,
                                         QRegularExpression::DotMatchesEverythingOption);
    return form.match(name).hasMatch();
}

void PartialFiles::claim(int fd) {
    flock(fd, LOCK_EX | LOCK_NB);
}

bool PartialFiles::isLeftOver(const QString& path) {
    if (!isName(Paths::name(path))) return false;
    try {
        const RawIO::File file(RawIO::openRead(path));  // plain files only
        return flock(file.fd(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK;
    } catch (const TMError&) {
        return false;
    }
}

void PartialFiles::removeLeftOvers(const QString& folder, const std::function<bool()>& keepGoing) {
    walkFolder(folder, [&](const FolderEntry& entry) {
        const QString path = folder + u'/' + entry.path;
        if (entry.kind == FolderEntry::Kind::file && isLeftOver(path)) QFile::remove(path);
        return keepGoing();
    });
}
