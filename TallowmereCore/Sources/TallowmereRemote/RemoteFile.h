#pragma once

#include "Files/RawIO.h"
#include "TallowmereRemote/SafePath.h"

// A file on a card or a drive as it was when a phone asked for it. It is only open while a piece is read: a
// phone that plays a clip must not keep anybody from ejecting the card. All of it may hang, see DriveAccess.
struct RemoteFile {
    SafePath::Place place;
    qint64 size = 0;
    Date modified;

    // The file as it is now; none when there is no regular one.
    static std::optional<RemoteFile> find(const SafePath::Place& place);

    struct Piece {
        RawIO::Buffer buffer;
        size_t start = 0;  // where the bytes begin in the buffer
        size_t size = 0;

        QByteArrayView bytes() const { return {buffer.get() + start, qsizetype(size)}; }
    };
    // Throws TMError; also when it is no longer the same file: by now another card may lie there.
    Piece read(qint64 offset, qint64 count) const;

    bool operator==(const RemoteFile&) const = default;
};
