#include "Platform/Trash.h"

#include <errno.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QUrl>

#include "Platform/FileIO.h"
#include "Platform/Host.h"
#include "Platform/Mounts.h"
#include "Support/TMError.h"

// The trash specification of freedesktop.org, version 1.0. Not QFile::moveToTrash: that follows links that
// somebody put in place of a drive's trash, and the files leave the drive.
namespace {

struct TrashFolder {
    QString path;      // holds "files" and "info"
    QString pathBase;  // what the paths of trashed items are relative to; empty: they are absolute
};

// A drive may come from anywhere, with links or other people's folders in place of its trash: so only a real
// folder that belongs to the user counts. It is made when missing.
bool isOurFolder(const QString& path) {
    const QByteArray name = QFile::encodeName(path);
    const bool isNew = mkdir(name.constData(), 0700) == 0;
    struct stat status;
    if (lstat(name.constData(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == getuid())
        return true;
    if (isNew) rmdir(name.constData());  // the file system gives everything to somebody else
    return false;
}

bool isSharedTrash(const QString& path) {
    struct stat status;
    return lstat(QFile::encodeName(path).constData(), &status) == 0 && S_ISDIR(status.st_mode) &&
           (status.st_mode & S_ISVTX);
}

std::optional<TrashFolder> trashFor(const QString& path) {
    const auto mount = Mounts::holding(path);
    if (!mount) return std::nullopt;
    const QString data = Host::dataFolder();
    const auto home = Mounts::holding(data);
    if (home && home->mountPoint == mount->mountPoint) {
        QDir().mkpath(data);
        return TrashFolder{data + u"/Trash"_s, {}};
    }
    const QString top = mount->mountPoint == QLatin1String("/") ? QString() : mount->mountPoint;
    const QString user = QString::number(getuid());
    const QString shared = top + u"/.Trash"_s;
    if (isSharedTrash(shared) && isOurFolder(shared + u'/' + user))
        return TrashFolder{shared + u'/' + user, top + u'/'};
    return TrashFolder{top + u"/.Trash-"_s + user, top + u'/'};
}

// "clip.mov", "clip 2.mov" …, short enough for the ending that the note about the item gets.
QString nameInTrash(const QString& name, int attempt) {
    const bool isLong = QFile::encodeName(name).size() > 220;
    const qsizetype dot = name.lastIndexOf(u'.');
    const QString ending = dot > 0 && name.size() - dot < 10 ? name.mid(dot) : QString();
    const QString stem = name.chopped(ending.size());
    const QString number = attempt == 1 ? QString() : u' ' + QString::number(attempt);
    return (isLong ? stem.left(60) : stem) + number + ending;
}

QByteArray noteAbout(const QString& path, const TrashFolder& trash) {
    const QString recorded = path.mid(trash.pathBase.size());
    const QString now = QDateTime::currentDateTime().toString(u"yyyy-MM-ddTHH:mm:ss"_s);
    return "[Trash Info]\nPath=" + QUrl::toPercentEncoding(recorded, "/") +
           "\nDeletionDate=" + now.toLatin1() + '\n';
}

// 0 or the error number; EEXIST when the name is taken.
int writeNote(const QString& file, const QByteArray& note) {
    const QByteArray name = QFile::encodeName(file);
    const int fd = open(name.constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (fd < 0) return errno;
    const bool written = write(fd, note.constData(), size_t(note.size())) == note.size();
    const int error = written ? 0 : errno ? errno : ENOSPC;
    close(fd);
    if (!written) unlink(name.constData());
    return error;
}

int moveInto(const TrashFolder& trash, const QString& path) {
    const QString files = trash.path + u"/files/"_s;
    const QString info = trash.path + u"/info/"_s;
    if (!isOurFolder(trash.path) || !isOurFolder(files.chopped(1)) || !isOurFolder(info.chopped(1)))
        return EACCES;
    const QByteArray note = noteAbout(path, trash);
    for (int attempt = 1;; ++attempt) {
        const QString name = nameInTrash(path.mid(path.lastIndexOf(u'/') + 1), attempt);
        const QString noteFile = info + name + u".trashinfo"_s;
        int error = writeNote(noteFile, note);  // it also reserves the name
        if (error == 0) {
            error = FileIO::renameNoReplace(path, files + name);
            if (error != 0) QFile::remove(noteFile);
        }
        if (error != EEXIST) return error;
    }
}

}  // namespace

void Trash::move(const QString& path) {
    // Links on the way to the item may lead to another drive; the item itself can be a link and stays one.
    const QFileInfo item(QDir::cleanPath(path));
    const QString folder = QFileInfo(item.absolutePath()).canonicalFilePath();
    const QString real = (folder.endsWith(u'/') ? folder : folder + u'/') + item.fileName();
    const auto trash = folder.isEmpty() ? std::nullopt : trashFor(real);
    const int error = trash ? moveInto(*trash, real) : ENOENT;
    if (error != 0) throw TMError::io(u"trash "_s + path, error);
}
