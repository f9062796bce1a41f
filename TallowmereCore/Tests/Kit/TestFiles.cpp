/*
 * Builds files and folder trees for tests and turns a tree into a map that can be compared. make()
 * derives one seed from an entry's path and seed, then streams blocks from a single Bytes
 * generator into the file. bytesAt() starts the same generator further on, so it can tell what
 * make() wrote there without opening the file. Failures surface as exceptions.
 */
#include "Kit/TestFiles.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <cmath>
#include <filesystem>
#include <stdexcept>

namespace {

// Has to stay a multiple of 8: next() drops the rest of a cut value, so another size would shift
// everything after the first block and bytesAt() would no longer agree with make().
constexpr qint64 blockSize = 1 << 20;

// SplitMix64: a good mixer that needs no state but a counter.
class Bytes {
public:
    // The state after n values is seed + n * step, so the generator can jump: offset 32 skips four
    // values, and next() then begins with the fifth, which is bytes 32 to 39.
    explicit Bytes(quint64 seed, qint64 offset = 0) : state(seed + quint64(offset / 8) * step) {}

    QByteArray next(qint64 size) {
        // Rounded up to whole values: 13 bytes are made as 16 and then cut.
        QByteArray block((size + 7) / 8 * 8, Qt::Uninitialized);
        char* to = block.data();
        for (qint64 i = 0; i < block.size(); i += 8) {
            quint64 value = state += step;
            value = (value ^ (value >> 30)) * 0xbf58476d1ce4e5b9;
            value = (value ^ (value >> 27)) * 0x94d049bb133111eb;
            value ^= value >> 31;
            memcpy(to + i, &value, 8);
        }
        block.truncate(size);
        return block;
    }

private:
    static constexpr quint64 step = 0x9e3779b97f4a7c15;
    quint64 state;
};

[[noreturn]] void fail(const QFile& file) {
    throw std::runtime_error((file.fileName() + ": " + file.errorString()).toStdString());
}

void openNew(QFile& file) {
    QDir().mkpath(file.fileName().section(u'/', 0, -2));
    if (!file.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) fail(file);
}

quint64 seedOf(const TestFile& file) {
    quint64 seed = file.seed + 0xcbf29ce484222325;
    // Mixes in the path without the root, so a tree made twice in different places has the same
    // content.
    for (const char c : file.path.toUtf8()) seed = (seed ^ quint8(c)) * 0x100000001b3;
    return seed;
}

}  // namespace

QByteArray TestFiles::content(qint64 size, quint64 seed) {
    return Bytes(seed).next(size);
}

// Offset 1000 gives bytes 992 to 1007. The size is not looked at, so these must lie within the
// file.
QByteArray TestFiles::bytesAt(const TestFile& file, qint64 offset) {
    // A multiple of 16, so that they lie in one sector.
    return Bytes(seedOf(file), offset / 16 * 16).next(16);
}

void TestFiles::make(const QString& root, const QList<TestFile>& files) {
    for (const TestFile& entry : files) {
        const QString path = root + u'/' + entry.path;
        if (path.endsWith(u'/')) {
            if (!QDir().mkpath(path)) throw std::runtime_error("Can't make " + path.toStdString());
            continue;
        }
        QFile file(path);
        openNew(file);
        Bytes bytes(seedOf(entry));
        for (qint64 left = entry.size; left > 0; left -= blockSize) {
            const QByteArray block = bytes.next(std::min(left, blockSize));
            if (file.write(block) != block.size()) fail(file);
        }
        file.close();
        // Comes after closing, because a later write would change the date again.
        setModified(path, entry.modified);
    }
}

void TestFiles::write(const QString& path, const QByteArray& bytes) {
    QFile file(path);
    openNew(file);
    if (file.write(bytes) != bytes.size()) fail(file);
}

QByteArray TestFiles::read(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) fail(file);
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError) fail(file);
    return bytes;
}

void TestFiles::setModified(const QString& path, Date date) {
    // Rounds down for dates before 1970 too: -1.25 becomes -2 seconds and 750,000,000 nanoseconds,
    // which may not be negative.
    const double seconds = std::floor(secondsSince1970(date));
    const timespec time{time_t(seconds), long((secondsSince1970(date) - seconds) * 1e9)};
    const timespec times[2] = {time, time};  // file systems that run as a program refuse to set one alone
    if (utimensat(AT_FDCWD, QFile::encodeName(path), times, AT_SYMLINK_NOFOLLOW) != 0)
        throw std::runtime_error("Can't set the date of " + path.toStdString());
}

QMap<QString, QString> TestFiles::listing(const QString& root) {
    namespace fs = std::filesystem;
    QMap<QString, QString> entries;
    const fs::path top = QFile::encodeName(root).toStdString();
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(top)) {
        const QString path = QFile::decodeName(entry.path().lexically_relative(top).c_str());
        // Asked first, because the two checks below follow a link to its target.
        if (entry.is_symlink()) {
            entries[path] = "-> " + QFile::decodeName(fs::read_symlink(entry.path()).c_str());
        } else if (entry.is_directory()) {
            entries[path + u'/'] = QString();
        } else if (entry.is_regular_file()) {
            QFile file(root + u'/' + path);
            QCryptographicHash hash(QCryptographicHash::Sha1);
            if (!file.open(QIODevice::ReadOnly) || !hash.addData(&file)) fail(file);
            entries[path] = QString::fromLatin1(hash.result().toHex());
        } else {
            entries[path] = u"special"_s;
        }
    }
    return entries;
}
