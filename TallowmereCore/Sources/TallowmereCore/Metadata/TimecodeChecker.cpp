/*
 * Goes through the clips of a shooting day, grouped by camera, and collects what looks odd about
 * their timecode and colour profiles. Cameras without clips are dropped first, because the tests
 * below would take an empty camera for one without timecode. Three tests then run on each camera
 * alone and two compare the cameras with each other. They append to one shared list, so the order
 * of the calls is the order of the issues.
 */
#include "Metadata/TimecodeChecker.h"

#include <algorithm>

#include "Support/IssueCode.h"

namespace {

using TimecodeChecker::CameraClips;

constexpr double halfDay = 43200;  // seconds; beyond it a new day may have begun

void checkZero(const CameraClips& camera, QList<Issue>& issues) {
    const auto count = std::ranges::count_if(
        camera.clips, [](const ClipMetadata& clip) { return clip.timecode() && clip.timecode()->isZero(); });
    if (count == 0) return;

    issues.append(Issue(
        Severity::warning, "tc-zero",
        text("%1: %2 Clip(s) beginnen bei 00:00:00:00. Timecode vermutlich nicht gestellt.",
             "%1: %2 clip(s) start at 00:00:00:00. Timecode probably not set.", camera.cameraName, count)));
}

// A clip that carries the flag itself settles it at once. Otherwise only clips with both a
// timecode and a creation date can be compared, each with the one recorded before it. From 18:00
// to 08:00 the next morning, 14 hours or 50400 seconds pass, which is more than half a day, so
// this is no step back.
bool runsBackwards(const CameraClips& camera) {
    QList<const ClipMetadata*> clips;
    for (const ClipMetadata& clip : camera.clips) {
        if (clip.timecodeRunsBackwards) return true;
        if (clip.timecode() && clip.creationDate) clips.append(&clip);
    }
    // The sort is stable, so clips with the same creation date stay in the order in which they
    // came.
    std::ranges::stable_sort(clips, {}, [](const ClipMetadata* clip) { return *clip->creationDate; });
    for (qsizetype i = 1; i < clips.size(); ++i) {
        const ClipMetadata &earlier = *clips[i - 1], &later = *clips[i];
        // Both timecodes are counted at the rate of the later clip, otherwise their frame numbers
        // could not be compared.
        const double fps = later.fps.value_or(25);
        if (later.timecode()->frames(fps) < earlier.timecode()->frames(fps) &&
            (*later.creationDate - *earlier.creationDate).count() < halfDay)
            return true;
    }
    return false;
}

void checkBackwards(const CameraClips& camera, QList<Issue>& issues) {
    if (!runsBackwards(camera)) return;
    issues.append(Issue(Severity::warning, "tc-backwards",
                        text("%1: Timecode läuft rückwärts zwischen Clips.",
                             "%1: timecode runs backwards between clips.", camera.cameraName)));
}

void checkOffset(const CameraClips& camera, QList<Issue>& issues) {
    QList<qint64> offsets;
    for (const ClipMetadata& clip : camera.clips)
        if (clip.timecodeOffsetFrames) offsets.append(*clip.timecodeOffsetFrames);
    // An empty list has no lowest and highest value, so minmax must not see it.
    if (offsets.isEmpty()) return;
    const auto [lowest, highest] = std::ranges::minmax(offsets);
    // Offsets of 3 and 4 frames pass, 3 and 5 are reported.
    if (highest == lowest || highest - 1 == lowest) return;  // one frame is how they round

    issues.append(Issue(Severity::warning, "tc-offset-drift",
                        text("%1: Abstand zwischen Datei-Timecode und LTC schwankt (%2 bis %3 Frames).",
                             "%1: offset between file timecode and LTC varies (%2 to %3 frames).",
                             camera.cameraName, lowest, highest)));
}

void checkMissing(const QList<CameraClips>& cameras, QList<Issue>& issues) {
    QList<QString> without;
    for (const CameraClips& camera : cameras) {
        const auto hasTimecode = [](const ClipMetadata& clip) { return clip.timecode().has_value(); };
        if (std::ranges::none_of(camera.clips, hasTimecode)) without.append(camera.cameraName);
    }
    // Speaks up only when a single camera stands out among at least two. When two lack it, nothing
    // is said.
    if (without.size() != 1 || cameras.size() < 2) return;
    issues.append(Issue(Severity::warning, "tc-missing-one",
                        text("Nur %1 hat keinen Timecode.", "Only %1 has no timecode.", without.first())));
}

void checkColors(const QList<CameraClips>& cameras, QList<Issue>& issues) {
    QMap<QString, QSet<QString>> profiles;
    for (const CameraClips& camera : cameras) {
        // Makes an entry even for a camera whose clips name no profile, so it counts as a camera
        // below and appears in the text with nothing after its name.
        QSet<QString>& own = profiles[camera.cameraName];
        own.clear();
        for (const ClipMetadata& clip : camera.clips)
            if (clip.colorProfile) own.insert(*clip.colorProfile);
    }
    QSet<QString> all;
    QStringList parts;
    // The map goes by camera name, but a set has no order of its own, so the profiles are sorted
    // to give the same text each time.
    for (auto camera = profiles.cbegin(); camera != profiles.cend(); ++camera) {
        all.unite(*camera);
        QStringList own = camera->values();
        own.sort();
        parts.append(camera.key() + u": "_s + own.join(u", "_s));
    }
    if (profiles.size() < 2 || all.size() < 2) return;

    issues.append(Issue(Severity::info, "color-cameras",
                        text("Kameras drehen in unterschiedlichen Farbprofilen (%1).",
                             "Cameras use different colour profiles (%1).", parts.join(u"; "_s))));
}

}  // namespace

QList<Issue> TimecodeChecker::check(const QList<CameraClips>& cameras) {
    QList<CameraClips> used;
    std::ranges::copy_if(cameras, std::back_inserter(used),
                         [](const CameraClips& camera) { return !camera.clips.isEmpty(); });
    QList<Issue> issues;
    for (const CameraClips& camera : std::as_const(used)) {
        checkZero(camera, issues);
        checkBackwards(camera, issues);
        checkOffset(camera, issues);
    }
    checkMissing(used, issues);
    checkColors(used, issues);
    return issues;
}
