/*
 * Walks the chunks of a RIFF file and gathers its format, broadcast description and iXML fields
 * into one BWFInfo. BWF::read builds a Reader, which checks the 12 byte header and then passes the
 * name, position and size of one chunk after another to readChunk. That fetches the bodies it
 * knows and hands them to a parser for their kind, which leaves its fields absent when a body is
 * too short. A "ds64" chunk has to come before "data", because the size it leaves in longDataSize
 * is needed there.
 */
#include "Metadata/BWF.h"

#include <sys/stat.h>
#include <unistd.h>

#include <QtEndian>
#include <algorithm>

#include "Files/RawIO.h"
#include "Support/SimpleXML.h"

namespace {

// Bounds the walk through a file made of countless tiny chunks.
constexpr int maxChunks = 200;
constexpr quint64 descriptionLimit = 602;
constexpr quint64 ixmlLimit = 1 << 20;
constexpr quint64 sizeIsElsewhere = 0xFFFFFFFF;

// Does not check the bounds, so callers compare the size of the bytes first.
template <class Number>
Number at(const QByteArray& bytes, qsizetype offset) {
    return qFromLittleEndian<Number>(bytes.constData() + offset);
}

// Text fields have a fixed width and are filled up with NUL; one that uses its whole width has no
// NUL and is kept entire.
QByteArray untilNul(const QByteArray& bytes) {
    return bytes.left(qstrnlen(bytes.constData(), size_t(bytes.size())));
}

class Reader {
public:
    explicit Reader(const QString& path) : file(RawIO::openRead(path)) {}

    std::optional<BWFInfo> read() {
        const QByteArray header = bytes(0, 12);
        const QByteArray container = header.left(4);
        if ((container != "RIFF" && container != "RF64" && container != "BW64") || header.mid(8) != "WAVE")
            return std::nullopt;
        // If the length cannot be found it counts as 0, the loop does not run, and the result has
        // no values in it.
        struct stat status;
        const quint64 length = fstat(file.fd(), &status) == 0 ? quint64(status.st_size) : 0;

        quint64 position = 12;
        // The position can lie past the end when a chunk claims more than the file holds. It is
        // compared first, since the unsigned subtraction would wrap around.
        for (int chunk = 0; chunk < maxChunks && position <= length && length - position >= 8; ++chunk) {
            const QByteArray head = bytes(position, 8);
            if (head.size() < 8) break;
            const QByteArray name = head.left(4);
            quint64 size = at<quint32>(head, 4);
            if (name == "data" && size == sizeIsElsewhere && longDataSize) size = *longDataSize;
            // The body begins after 8 bytes of name and size. A chunk at 12 with a size of 16 has
            // its body at 20 and the next chunk at 36; with a size of 5 the next is at 26.
            readChunk(name, position + 8, size);
            // A chunk of an odd size is followed by a pad byte.
            if (__builtin_add_overflow(position + 8 + size % 2, size, &position)) break;
        }
        return info;
    }

private:
    // Fewer bytes, or none, when the file ends or cannot be read.
    QByteArray bytes(quint64 position, quint64 count) {
        // Allocated before anything is read, so callers must cap a count that comes from the file.
        QByteArray buffer(qsizetype(count), Qt::Uninitialized);
        try {
            if (lseek(file.fd(), off_t(position), SEEK_SET) < 0) return {};
            buffer.truncate(qsizetype(RawIO::readFully(file.fd(), buffer.data(), size_t(count))));
            return buffer;
        } catch (const TMError&) {
            return {};
        }
    }

    void readChunk(const QByteArray& name, quint64 position, quint64 size) {
        if (name == "fmt ") readFormat(bytes(position, 16));
        if (name == "ds64") readSizes(bytes(position, 24));
        // The smaller of the two sizes keeps the read from running into the next chunk.
        if (name == "bext") readDescription(bytes(position, std::min(size, descriptionLimit)));
        if (name == "iXML") readProduction(untilNul(bytes(position, std::min(size, ixmlLimit))));
        if (name == "data") info.dataBytes = size;
    }

    void readFormat(const QByteArray& body) {
        if (body.size() < 16) return;
        info.channels = at<quint16>(body, 2);
        info.sampleRate = at<quint32>(body, 4);
        info.bitsPerSample = at<quint16>(body, 14);
    }

    void readSizes(const QByteArray& body) {
        // The first 8 bytes are the size of the whole file's RIFF chunk; that of the sound
        // follows.
        if (body.size() == 24) longDataSize = at<quint64>(body, 8);
    }

    void readDescription(const QByteArray& body) {
        // 346 is the end of the time reference, 8 bytes from 338. A shorter body is dropped whole.
        if (body.size() < 346) return;
        const auto text = [&](qsizetype offset, qsizetype length) {
            const QString text = QString::fromUtf8(untilNul(body.mid(offset, length))).trimmed();
            // A field of nothing but blanks counts as absent.
            return text.isEmpty() ? std::nullopt : std::optional(text);
        };
        info.description = text(0, 256);
        info.originator = text(256, 32);
        info.originationDate = text(320, 10);
        info.originationTime = text(330, 8);
        info.timeReference = at<quint64>(body, 338);
    }

    void readProduction(const QByteArray& xml) {
        std::shared_ptr<XMLNode> root;
        try {
            root = SimpleXML::parse(xml);
        } catch (const TMError&) {
            return;
        }
        const auto text = [&](const char* name) {
            const auto node = root->first(QLatin1String(name));
            return node ? std::optional(node->text) : std::nullopt;
        };
        info.ixmlSpeed = text("TIMECODE_RATE");
        // Asked only when the first element is missing, not when it is there but empty.
        if (!info.ixmlSpeed) info.ixmlSpeed = text("MASTER_SPEED");
        info.ixmlTimecodeFlag = text("TIMECODE_FLAG");
        info.ixmlScene = text("SCENE");
        info.ixmlTake = text("TAKE");
        info.ixmlTape = text("TAPE");
        // A second iXML chunk would otherwise add its tracks to those of the first.
        info.ixmlTrackNames.clear();
        for (const auto& track : root->all(u"TRACK"_s)) {
            const auto name = track->child(u"NAME"_s);
            if (name && !name->text.isEmpty()) info.ixmlTrackNames.append(name->text);
        }
    }

    const RawIO::File file;
    BWFInfo info;
    std::optional<quint64> longDataSize;  // from "ds64", for sound of more than 4 GB
};

}  // namespace

std::optional<BWFInfo> BWF::read(const QString& path) {
    try {
        return Reader(path).read();
    } catch (const TMError&) {
        return std::nullopt;
    }
}
