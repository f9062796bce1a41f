#pragma once

#include <QMap>
#include <QSet>
#include <QString>

#include "Cards/FileKind.h"

// What a file is used for because of its extension: the columns of the table in MediaTypes.cpp, which has a
// row for each extension. They differ on purpose, so a new row needs a decision in every one of them.
enum class MediaUse {
    cardSign = 1 << 0,  // shows that a disk without a camera's folders is a card, and nobody's collection
    cardClip = 1 << 1,  // a clip of a card (RED's and ARRIRAW's many files are joined to clips in any case)
    copyClip = 1 << 2,  // a clip of a copy: may be read again when the day is closed, and can have notes
    found = 1 << 3,     // a clip in the search for footage
    proxy = 1 << 4,     // gets a proxy when the clips of its card were not tested

    cardSound = 1 << 5,  // a card that holds little else is one of sound …
    cardPhoto = 1 << 6,  // … or of photos
    noContent = 1 << 7,  // says nothing about what a card holds

    undecodable = 1 << 8,  // raw pictures without a decoder: such a clip is untestable, never defective
    waveHeader = 1 << 9,   // its header knows the recorder, the scene and the timecode
    preview = 1 << 10,     // the camera's small double of a clip
    unfinished = 1 << 11,  // left of a recording that the camera could not end

    phoneClip = 1 << 12,               // a clip on the phone remote
    phonePlays = phoneClip | 1 << 13,  // one that the phone's browser can play
    phonePhoto = 1 << 14,              // a photo there
};
Q_DECLARE_FLAGS(MediaUses, MediaUse)
Q_DECLARE_OPERATORS_FOR_FLAGS(MediaUses)

struct MediaType {
    FileKind kind = FileKind::other;
    MediaUses uses;

    bool is(MediaUse use) const { return uses.testFlag(use); }
    // What a camera or a recorder records, and never writes again: clips, photos and sound.
    bool isFootage() const {
        return kind == FileKind::video || kind == FileKind::raw || kind == FileKind::image ||
               kind == FileKind::audio || is(MediaUse::cardSound) || is(MediaUse::cardPhoto);
    }
};

// Quick enough to be asked for every file of a card. Upper and lower case are the same.
namespace MediaTypes {

MediaType of(QStringView extension);
MediaType ofFile(QStringView path);
// A clip, a photo or a recording: what a card is there for. Everything else, cameras write anew as they like.
bool isFootage(QStringView path);

// A camera that formats a card writes less than this.
constexpr quint64 mostSystemFiles = 20'000'000;
// Whether a card with these files, sizes by path, is empty or freshly formatted: cameras write a few files of
// their own then.
bool areOfEmptyCard(const QMap<QString, quint64>& files);

// In lower case.
QSet<QString> extensions(MediaUse use);

}  // namespace MediaTypes
