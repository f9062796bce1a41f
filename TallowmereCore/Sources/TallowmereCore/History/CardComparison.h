#pragma once

#include "History/CardRecord.h"
#include "Scan/ScanResult.h"

// An earlier record of a medium, held against what is on it now. Clips, photos and recordings tell whether it
// is still the same card: cameras write everything else anew. On a card without any, all files have to.
struct CardComparison {
    enum class Answer {
        another,  // nothing of before is there, or something else has one of the names
        same,
        doubtful,  // names and sizes are those of before, the dates are not: cameras begin again with the
                   // same names, but file systems that know no time zone also show other dates in another one
    };
    Answer answer = Answer::another;
    // When in doubt, all of these need the content that the record knows. The first difference decides.
    QList<ScannedFile> toCompare;
    // Once it is the same card: everything on it was there before. Small files that the camera has written
    // again and clips that it has deleted are nothing new.
    bool holdsNothingNew = false;

    static CardComparison of(const CardRecord& record, const ScanResult& card);

    // Whether the backup holds all that was on the card at another time. `dates` are those of its files, as
    // FileDates packs them.
    static bool isBackedUp(const QMap<QString, quint64>& files, const std::optional<QString>& dates,
                           const CardRecord& backup);

    // Whether a clip, a photo or a recording of one listing is in the other, with its name, size and date.
    // Small files do not tell whose they are, unless neither listing has anything else: the clips may be of
    // a kind that nobody here knows.
    struct Listing {
        const QMap<QString, quint64>& files;
        const std::optional<QString>& dates;
    };
    static bool shareClip(const Listing& a, const Listing& b);
};
