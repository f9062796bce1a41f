#pragma once

#include "Reports/CardReport.h"

// Compares the timecode of all picture and all sound of a shooting day: sound that was forgotten, a card that
// is missing, a camera whose timecode has to be jammed again. Works on the card reports alone.
namespace SyncCheck {

// A card that goes on for days still holds the clips of earlier ones.
enum class Age {
    ofDay,
    late,     // first backed up on this day, and recorded before it
    earlier,  // backed up before this day: nobody asks about it any more, and only late ones may belong to it
};

// One clip on the day's timeline.
struct Span {
    QString roll;
    QString clip;
    QString camera;
    double start = 0;                        // in seconds of timecode since midnight
    double end = 0;                          // past midnight it goes on counting
    std::optional<double> clockOffset = {};  // the time of day at which it was made, minus the start
    Age age = Age::ofDay;

    bool operator==(const Span&) const = default;
};

struct Result {
    qint64 pictureClips = 0;
    qint64 soundClips = 0;
    QList<Span> pictureWithoutSound;
    QList<Span> soundWithoutPicture;
    QList<QString> noTimecode;            // "A001/A001C001"
    QMap<QString, double> driftByCamera;  // seconds ahead of the sound recorder
    QList<LText> warnings;

    bool ok() const { return warnings.isEmpty(); }
};

// Clips less than `tolerance` seconds apart still belong together. The day's `cards` tell which clips are of
// earlier ones; a night that is closed in the morning goes on `until` the next day.
Result check(const QList<CardReport>& reports, double tolerance, const QList<CardRecord>& cards = {},
             const QString& day = {}, const QString& until = {});
Result check(const QList<Span>& picture, const QList<Span>& sound, const QList<QString>& noTimecode,
             double tolerance);

struct Timeline {
    QList<Span> spans;
    QList<QString> noTimecode;
};
Timeline spans(const CardReport& report);

double timeOfDay(Date date);  // seconds since local midnight

}  // namespace SyncCheck
