#include "Kit/TestFolder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mount.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <atomic>
#include <filesystem>
#include <stdexcept>

#include "Kit/LoopDevice.h"
#include "Platform/Mounts.h"

namespace {

const QString prefix = u"vasterline-test-"_s;

// Each test process holds a lock on its folder while it lives.
int lock(const QByteArray& path, int operation) {
    const int fd = open(path, O_RDONLY | O_CLOEXEC);
    if (fd >= 0 && flock(fd, operation) != 0) {
        close(fd);
        return -1;
    }
    return fd;
}

void removeTree(const QString& path) {
    std::error_code ignored;
    std::filesystem::remove_all(QFile::encodeName(path).toStdString(), ignored);
}

void clean(const QString& folder) {
    if (geteuid() == 0) {
        LoopDevice::detachAll(folder);
        for (const Mount& mount : Mounts::all())
            if (mount.mountPoint.startsWith(folder + u'/'))
                umount2(QFile::encodeName(mount.mountPoint), MNT_DETACH);
        const QString name = folder.section(u'/', -1);
        for (const QString& mountPoints : QDir(u"/media"_s).entryList({name + u'*'}, QDir::Dirs))
            removeTree("/media/" + mountPoints);
    }
    removeTree(folder);
}

// The folders of dead processes with the locks that are ours now.
QMap<QString, int> claimFoldersOfTheDead(const QString& parent) {
    QMap<QString, int> claimed;
    for (const QString& name : QDir(parent).entryList({prefix + u'*'}, QDir::Dirs)) {
        const QString folder = parent + u'/' + name;
        if (QFileInfo(folder).ownerId() != geteuid()) continue;
        const int fd = lock(QFile::encodeName(folder), LOCK_EX | LOCK_NB);
        if (fd >= 0) claimed[folder] = fd;
    }
    return claimed;
}

class Folder {
public:
    Folder() {
        const QString parent = QDir::tempPath();
        // Without this lock, another process could take a folder that has no lock yet for a dead one's.
        const QByteArray gate = QFile::encodeName(parent + u'/' + prefix + QString::number(geteuid()));
        const int gateFd = open(gate, O_RDWR | O_CREAT | O_CLOEXEC, 0600);
        if (gateFd < 0 || flock(gateFd, LOCK_EX) != 0)
            throw std::runtime_error("Can't lock " + gate.toStdString());
        const QMap<QString, int> dead = claimFoldersOfTheDead(parent);
        QByteArray name = QFile::encodeName(parent + u'/' + prefix + "XXXXXX");
        if (!mkdtemp(name.data())) throw std::runtime_error("Can't make " + name.toStdString());
        path = QFile::decodeName(name);
        fd = lock(name, LOCK_EX);
        close(gateFd);
        // What a large test left can take long to remove, and only this process waits for it.
        for (auto it = dead.begin(); it != dead.end(); ++it) {
            clean(it.key());
            close(it.value());
        }
    }

    QString path;
    int fd = -1;
};

const Folder& folder() {
    static const Folder folder;
    return folder;
}

}  // namespace

QString TestFolder::path() {
    return folder().path;
}

QString TestFolder::unused(const QString& name) {
    static std::atomic<int> count = 0;
    return u"%1/%2-%3"_s.arg(path(), name).arg(++count);
}

void TestFolder::remove() {
    clean(path());
}
