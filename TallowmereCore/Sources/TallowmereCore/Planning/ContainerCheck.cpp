#include "Planning/ContainerCheck.h"

#include <errno.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFileInfo>
#include <QtEndian>

#include "Cards/MediaTypes.h"
#include "Files/RawIO.h"
#include "Support/ReadFile.h"
#include "Support/TMError.h"

namespace {

constexpr int mostAtoms = 10'000;
constexpr quint64 longestIndexPack = (1 << 20) - 1;
constexpr quint64 footerSearch = 8 << 20;

// The beginnings of MXF labels; the two bytes that follow tell a partition's status.
const QByteArray indexPackKey = QByteArray::fromHex("060e2b34020501010d0102010111");
const QByteArray footerKey = QByteArray::fromHex("060e2b34020501010d0102010104");

class MediaFile {
public:
    explicit MediaFile(const QString& path) : file(openRegularFile(path)) {
        struct stat status;
        if (fstat(file.fd(), &status) == 0) size = quint64(status.st_size);
    }

    // Fewer bytes, or none, when the file ends. Throws when it cannot be read: a whole file would look
    // broken.
    QByteArray bytes(quint64 position, quint64 count) const {
        QByteArray buffer(qsizetype(count), Qt::Uninitialized);
        qsizetype done = 0;
        while (done < buffer.size()) {
            const ssize_t got =
                pread(file.fd(), buffer.data() + done, size_t(buffer.size() - done), off_t(position) + done);
            if (got < 0) throw TMError::io(u"read"_s, errno);
            if (got == 0) break;
            done += got;
        }
        buffer.truncate(done);
        return buffer;
    }

    quint64 size = 0;

private:
    const RawIO::File file;
};

template <class Number>
Number at(const QByteArray& bytes, qsizetype offset) {
    return qFromBigEndian<Number>(bytes.constData() + offset);
}

const QByteArray noAtom(8, 0);

// Whether the file ends in zeros, as one does whose last part was never written.
bool isPadded(const MediaFile& file) {
    return file.bytes(file.size - quint64(noAtom.size()), quint64(noAtom.size())) == noAtom;
}

// QuickTime and MPEG-4 files are a chain of atoms. A camera that stops in the middle leaves the last one
// unfinished, and never writes the one that describes the movie. Some cameras append a block of their own to
// a finished movie, which need not be an atom. But a movie in fragments goes on behind its description, and a
// player finds none of them behind a broken place: it takes what comes before for all.
std::optional<LText> atomProblem(const MediaFile& file) {
    quint64 position = 0;
    bool hasMovie = false, isInFragments = false;
    for (int atom = 0; atom < mostAtoms && file.size - position >= 8; ++atom) {
        const QByteArray head = file.bytes(position, 16);
        if (head.size() < 8) break;
        quint64 length = at<quint32>(head, 0);
        if (length == 1 && head.size() == 16) length = at<quint64>(head, 8);
        const QByteArray type = head.mid(4, 4);
        const bool isHole = isInFragments && head.startsWith(noAtom) && !isPadded(file);
        if (length == 0 && !isHole) length = file.size - position;  // to the end of the file
        const bool isCut = length > file.size - position;
        if (isCut && (!hasMovie || type == "mdat" || type == "moof" || type == "moov"))
            return text(u"Datei endet mitten in einem Atom"_s, u"file ends inside an atom"_s);
        if ((isCut || length < 8) && (!hasMovie || isInFragments))
            return text(u"Atom-Struktur defekt"_s, u"broken atom structure"_s);
        if (isCut || length < 8) break;
        hasMovie = hasMovie || type == "moov";
        isInFragments = type == "moof" || (isInFragments && type != "mfra");
        position += length;
    }
    return hasMovie ? std::nullopt : std::optional(text(u"moov-Atom fehlt"_s, u"moov atom missing"_s));
}

// Raw clips that nothing here can decode are often such a chain, too.
bool isUndecodableMovie(const MediaFile& file, const QString& extension) {
    static const QSet<QByteArray> first{"ftyp", "wide", "free", "mdat", "moov"};
    return MediaTypes::of(extension).is(MediaUse::undecodable) && first.contains(file.bytes(4, 4));
}

// The last partition that the index at the end of an MXF file names.
std::optional<quint64> lastPartition(const MediaFile& file) {
    if (file.size < 5) return std::nullopt;
    const QByteArray end = file.bytes(file.size - 4, 4);
    if (end.size() < 4) return std::nullopt;
    const quint64 length = at<quint32>(end, 0);
    if (length < 20 || length > longestIndexPack || length > file.size) return std::nullopt;
    const QByteArray pack = file.bytes(file.size - length, length);
    if (quint64(pack.size()) < length || !pack.startsWith(indexPackKey)) return std::nullopt;

    const auto sizeByte = quint8(pack[16]);
    constexpr qsizetype entry = 12;  // the number of a stream, then the place of a partition
    quint64 last = 0;
    for (qsizetype i = 17 + (sizeByte & 0x80 ? sizeByte & 0x7f : 0); i + entry <= pack.size() - 4; i += entry)
        last = std::max(last, at<quint64>(pack, i + 4));
    return last > 0 && last < file.size ? std::optional(last) : std::nullopt;
}

// A camera writes the footer when it closes the file.
bool lacksFooter(const MediaFile& file) {
    const auto last = lastPartition(file);
    if (last && file.bytes(*last, quint64(footerKey.size())) == footerKey) return false;
    const quint64 searched = std::min(file.size, footerSearch);
    const QByteArray end = file.bytes(file.size - searched, searched);
    return !end.isEmpty() && !end.contains(footerKey);
}

}  // namespace

std::optional<LText> ContainerCheck::problem(const QString& path) {
    try {
        const MediaFile file(path);
        if (file.size == 0) return text(u"0 Byte"_s, u"zero bytes"_s);
        const QString extension = QFileInfo(path).suffix().toLower();
        if (extension == u"mp4" || extension == u"mov" || extension == u"m4v" ||
            isUndecodableMovie(file, extension))
            return atomProblem(file);
        if (extension == u"mxf" && lacksFooter(file))
            return text(u"MXF-Footer fehlt"_s, u"MXF footer missing"_s);
    } catch (const TMError&) {
        // It cannot be opened or read: the copy will say so.
    }
    return std::nullopt;
}
