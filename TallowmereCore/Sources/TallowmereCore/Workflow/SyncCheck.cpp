/*
 * Compares the picture and sound of a shooting day by timecode, and reports clips without a
 * partner and cameras that are off the sound recorder. The first check takes card reports, drops
 * repeated clips, gives each clip an age and has spans turn it into a stretch of seconds. The
 * second works on these stretches alone and writes the warnings. Earlier clips serve only as
 * possible partners for late ones and are neither counted nor reported. Times carry no date, so
 * comparisons have to work across midnight.
 */
#include "Workflow/SyncCheck.h"

#include <QDateTime>
#include <algorithm>
#include <cmath>

#include "Cards/ShootDay.h"
#include "History/CardDays.h"

namespace {

using SyncCheck::Age;
using SyncCheck::Span;

constexpr double day = 86400;
constexpr double shortestClip = 0.5;
constexpr double mostDrift = 1.0;

// Picture may end before midnight and its sound begin after it.
bool overlap(const Span& a, const Span& b, double tolerance) {
    // The gap must be smaller than the tolerance: with a tolerance of 2 s, clips exactly 2 s apart
    // don't touch.
    const auto touch = [&](double shift) {
        return b.end + shift + tolerance > a.start && a.end + tolerance > b.start + shift;
    };
    // Picture from 86390 to 86399 and sound from 5 to 20 meet with a tolerance of 10: moved by a
    // day, the sound starts at 86405, before 86409.
    return touch(0) || touch(day) || touch(-day);
}

QList<Span> withoutPartner(const QList<Span>& spans, const QList<Span>& others, double tolerance) {
    QList<Span> alone;
    for (const Span& span : spans) {
        const auto isPartner = [&](const Span& other) {
            // An earlier clip can be the partner of a late one only. For a clip of the day, a
            // match with older material would hide that its real partner is missing.
            return (other.age != Age::earlier || span.age == Age::late) && overlap(span, other, tolerance);
        };
        if (std::ranges::none_of(others, isPartner)) alone << span;
    }
    return alone;
}

QList<Span> withoutEarlier(QList<Span> spans) {
    spans.removeIf([](const Span& span) { return span.age == Age::earlier; });
    return spans;
}

// The shorter way round the clock from one time to another: a minute past midnight is two minutes after a
// minute to midnight.
double ahead(double time, double than) {
    return std::remainder(time - than, day);
}

// The upper middle.
std::optional<double> medianOffset(const QList<Span>& spans, const std::optional<QString>& camera = {}) {
    QList<double> offsets;
    for (const Span& span : spans)
        if (span.clockOffset && (!camera || span.camera == *camera)) offsets << *span.clockOffset;
    if (offsets.isEmpty()) return std::nullopt;
    const double first = offsets.first();
    // Sorted by distance from the first offset, since plain order breaks at midnight: 86390, 5 and
    // 86395 become 86390, 86395, 5, with 86395 in the middle.
    std::ranges::sort(offsets, {}, [first](double offset) { return ahead(offset, first); });
    return offsets[offsets.size() / 2];
}

QMap<QString, double> drifts(const QList<Span>& picture, const QList<Span>& sound) {
    QMap<QString, double> drifts;
    const auto recorder = medianOffset(sound);
    if (!recorder) return drifts;
    QSet<QString> cameras;
    for (const Span& span : picture) cameras << span.camera;
    for (const QString& camera : std::as_const(cameras)) {
        const auto offset = medianOffset(picture, camera);
        if (!offset) continue;
        // An offset is clock time minus timecode. If both clocks agree, a positive drift means
        // that the camera's timecode is behind the recorder's.
        const double drift = ahead(*offset, *recorder);
        if (std::abs(drift) > mostDrift) drifts[camera] = drift;
    }
    return drifts;
}

}  // namespace

SyncCheck::Timeline SyncCheck::spans(const CardReport& report) {
    Timeline timeline;
    for (const CardReport::Clip& clip : report.clips) {
        const ClipMetadata& meta = clip.meta;
        const double duration = meta.durationSeconds.value_or(0);
        const auto timecode = meta.fileTimecode ? meta.fileTimecode : meta.audioTimecode;
        // A timecode of zero counts as real only if the clip has a duration.
        if (!timecode || (timecode->isZero() && duration <= 0)) {
            // Of one that nobody has looked into, it is not known.
            if (timecode || clip.test || meta.wasOpened())
                timeline.noTimecode << report.roll + u'/' + meta.name;
            continue;
        }
        // 23.976 becomes 24, and a missing rate 25. The division below uses at least 1, as a rate
        // under 0.5 rounds to 0.
        const double rate = std::round(meta.fps.value_or(25));
        Span span{.roll = report.roll, .clip = meta.name, .camera = report.cameraName};
        span.start = double(timecode->frames(rate)) / std::max(rate, 1.0);
        // A clip of unknown length still gets half a second, so that it can overlap something.
        span.end = span.start + std::max(duration, shortestClip);
        if (meta.creationDate) span.clockOffset = timeOfDay(*meta.creationDate) - span.start;
        timeline.spans << span;
    }
    return timeline;
}

double SyncCheck::timeOfDay(Date date) {
    constexpr double farAway = 1e11;  // no calendar goes further, but a damaged file may
    const double seconds = std::clamp(secondsSince1970(date), -farAway, farAway);
    // Local time of day. Rounding down rather than towards zero keeps the fraction positive for
    // dates before 1970: -0.5 becomes -1 and 0.5.
    const QTime time = QDateTime::fromSecsSinceEpoch(qint64(std::floor(seconds))).time();
    return QTime(0, 0).secsTo(time) + (seconds - std::floor(seconds));
}

SyncCheck::Result SyncCheck::check(const QList<CardReport>& reports, double tolerance,
                                   const QList<CardRecord>& cards, const QString& day, const QString& until) {
    QList<Span> picture, sound;
    QList<QString> noTimecode;
    QSet<QString> known;  // checksums: a card may have been copied twice
    for (CardReport report : reports) {
        report.clips.removeIf([&](const CardReport::Clip& clip) {
            // If the set doesn't grow, the checksum was there already and the clip goes. The first
            // copy stays, as do clips without a checksum.
            const qsizetype before = known.size();
            return clip.hash && (known << *clip.hash).size() == before;
        });
        const auto card = std::ranges::find_if(
            cards, [&](const CardRecord& record) { return record.id == report.recordID; });
        // Taken out of the report because the loop refills report.clips with one clip at a time,
        // so that each span gets the age of its own clip.
        const auto clips = std::exchange(report.clips, {});
        for (const CardReport::Clip& clip : clips) {
            const auto& date = clip.meta.creationDate;
            // Without a card record no clip is earlier. Late is a clip that counts for the day
            // although its creation date falls on a shoot day before it.
            const Age age = card != cards.end() && !CardDays(day, until).contain(*card, clip.meta.path)
                                ? Age::earlier
                            : date && ShootDay::day(*date) < day ? Age::late
                                                                 : Age::ofDay;
            report.clips = {clip};
            Timeline timeline = spans(report);
            for (Span& span : timeline.spans) span.age = age;
            if (report.kind == CardKind::video) {
                picture << timeline.spans;
                if (age != Age::earlier) noTimecode << timeline.noTimecode;
            } else if (report.kind == CardKind::audio) {
                sound << timeline.spans;
            }
        }
    }
    return check(picture, sound, noTimecode, tolerance);
}

SyncCheck::Result SyncCheck::check(const QList<Span>& allPicture, const QList<Span>& allSound,
                                   const QList<QString>& noTimecode, double tolerance) {
    // Only these are checked and counted; the full lists are still passed on below as possible
    // partners.
    const QList<Span> picture = withoutEarlier(allPicture), sound = withoutEarlier(allSound);
    Result result{.pictureClips = picture.size(), .soundClips = sound.size()};
    result.noTimecode = noTimecode;
    // With one side empty, every clip of the other would be reported as alone, so the result goes
    // back without warnings.
    if (picture.isEmpty() || sound.isEmpty()) return result;
    result.pictureWithoutSound = withoutPartner(picture, allSound, tolerance);
    result.soundWithoutPicture = withoutPartner(sound, allPicture, tolerance);
    result.driftByCamera = drifts(picture, sound);

    if (const qsizetype count = result.pictureWithoutSound.size())
        result.warnings << text(
            "%1 Bild-Clip(s) ohne Ton zur selben Zeit (Timecode). Ton vergessen, MOS, oder Timecode nicht gejammt?",
            "%1 picture clip(s) without sound at the same time (timecode). Sound missing, MOS, or timecode not jammed?",
            count);
    if (const qsizetype count = result.soundWithoutPicture.size())
        result.warnings << text("%1 Ton-Datei(en) ohne Bild zur selben Zeit. Fehlt eine Karte?",
                                "%1 sound file(s) without picture at the same time. Is a card missing?",
                                count);
    for (auto drift = result.driftByCamera.begin(); drift != result.driftByCamera.end(); ++drift)
        result.warnings << text("Timecode von %1 weicht um %2 s vom Tonrecorder ab. Neu jammen.",
                                "Timecode of %1 is %2 s off the sound recorder. Jam again.", drift.key(),
                                QString::number(*drift, 'f', 1));
    if (!noTimecode.isEmpty())
        result.warnings << text("%1 Clip(s) ohne Timecode, Abgleich nur über die Uhrzeit möglich.",
                                "%1 clip(s) without timecode, sync only by time of day.", noTimecode.size());
    return result;
}
