/*
 * Compares the timecode of picture and sound clips to find clips without a counterpart and cameras
 * whose timecode has drifted. Card reports are first turned into spans, in seconds since midnight,
 * and the spans are then matched with a tolerance. The first tests feed spans in directly, while
 * the later ones start from whole reports, where copies, days and kinds of card also matter. A
 * span's clock offset is the time of day by the clock minus the timecode, and drift is the
 * difference between a camera's offset and the recorder's.
 */
#include "Workflow/SyncCheck.h"

#include <gtest/gtest.h>

#include <QDateTime>

namespace {

using SyncCheck::Span;

constexpr double midnight = 86400;

Span span(double start, double end, std::optional<double> clockOffset = {}, const QString& camera = "A") {
    return {.camera = camera, .start = start, .end = end, .clockOffset = clockOffset};
}

// The last argument is the tolerance in seconds that the cases below are built around.
SyncCheck::Result check(const QList<Span>& picture, const QList<Span>& sound) {
    return SyncCheck::check(picture, sound, {}, 2);
}

CardReport report(CardKind kind, const QList<ClipMetadata>& clips) {
    CardReport report{.roll = "A001", .cameraName = "A-Cam", .kind = kind};
    for (const ClipMetadata& clip : clips)
        report.clips << CardReport::Clip{.meta = clip, .test = ClipTestResult()};
    return report;
}

TEST(SyncCheck, FindsPictureWithoutSoundAndSoundWithoutPicture) {
    struct Case {
        Span picture, sound;
        bool belongTogether;
    };
    // A gap must be shorter than the tolerance: 110 to 111.9 still matches, 110 to 112 does not.
    // Across midnight the later span is moved on by a day, so 86399 to 0 is a gap of 1 second and
    // 86399 to 30 one of 31.
    const Case cases[] = {
        {span(100, 110), span(105, 200), true},
        {span(100, 110), span(111.9, 200), true},
        {span(100, 110), span(112, 200), false},
        {span(midnight - 60, midnight - 1), span(0, 30), true},  // midnight lies between them
        {span(0, 30), span(midnight - 60, midnight + 5), true},
        {span(midnight - 60, midnight - 1), span(30, 60), false},
    };
    for (const Case& test : cases) {
        const auto result = check({test.picture}, {test.sound});
        EXPECT_EQ(result.pictureWithoutSound.isEmpty(), test.belongTogether) << test.sound.start;
        EXPECT_EQ(result.soundWithoutPicture.isEmpty(), test.belongTogether) << test.sound.start;
        // One warning for the picture and one for the sound.
        EXPECT_EQ(result.warnings.size(), test.belongTogether ? 0 : 2);
    }
    // With no sound at all, nothing is reported as missing.
    EXPECT_TRUE(check({span(0, 1)}, {}).ok());  // a day without sound
}

TEST(SyncCheck, FindsCamerasThatDriftFromTheSoundRecorder) {
    const QList<Span> sound{span(0, 100, 10), span(0, 100, 20)};  // the upper middle counts
    // The recorder's offset is thus 20. A camera within the limit is not in the map, and value()
    // then gives 0, as for 21, which is only one second off.
    const auto drift = [&](const QList<double>& offsets) {
        QList<Span> picture;
        for (const double offset : offsets) picture << span(0, 100, offset);
        return check(picture, sound).driftByCamera.value("A");
    };
    EXPECT_EQ(drift({21}), 0);
    // The middle offset is 21.5, so the outliers 0 and 500 do not shift the result.
    EXPECT_EQ(drift({0, 21.5, 500}), 1.5);
    EXPECT_EQ(drift({18.5}), -1.5);
    // Made after midnight by the clock, and before it by the timecode.
    EXPECT_EQ(drift({20.5 - midnight}), 0);
    EXPECT_EQ(drift({25 - midnight, 25, 25 + midnight}), 5);
    EXPECT_EQ(check({span(0, 100, 18.5, "B-Cam")}, sound).warnings,
              QList<LText>{LText({"Timecode von B-Cam weicht um -1.5 s vom Tonrecorder ab. Neu jammen.",
                                  "Timecode of B-Cam is -1.5 s off the sound recorder. Jam again."})});
}

TEST(SyncCheck, PlacesClipsOnTheTimeline) {
    // The half second must survive into the clock offset. The time is local, since offsets are
    // taken from the local time of day.
    const Date noon = dateFromSeconds(
        double(QDateTime(QDate(2026, 3, 1), QTime(12, 0, 0, 500)).toMSecsSinceEpoch()) / 1000);
    const auto timeline = SyncCheck::spans(report(
        CardKind::video,
        {{.name = "short", .fps = 25, .creationDate = noon, .fileTimecode = Timecode{1, 0, 0, 0}},
         {.name = "drop", .fps = 29.97, .durationSeconds = 3, .audioTimecode = Timecode{0, 10, 0, 0, true}},
         {.name = "no rate", .fileTimecode = Timecode{0, 0, 1, 5}},
         {.name = "zero", .fileTimecode = Timecode{}},
         {.name = "begins at zero", .durationSeconds = 2, .fileTimecode = Timecode{}},
         {.name = "none"}}));
    ASSERT_EQ(timeline.spans.size(), 4);
    EXPECT_EQ(timeline.spans[0].start, 3600);
    // Without a duration, a clip still lasts half a second.
    EXPECT_EQ(timeline.spans[0].end, 3600.5);
    // Clock 12:00:00.5 minus timecode 01:00:00.
    EXPECT_EQ(timeline.spans[0].clockOffset, 11 * 3600 + 0.5);
    // Drop-frame timecode skips two frame numbers a minute except every tenth, so ten minutes are
    // 18000 - 18 = 17982 frames, counted at 30 a second.
    EXPECT_EQ(timeline.spans[1].start, 17982 / 30.0);
    EXPECT_EQ(timeline.spans[1].end, 17982 / 30.0 + 3);
    // Without a frame rate 25 is assumed: 1 second and 5 frames make 1.2.
    EXPECT_EQ(timeline.spans[2].start, 1.2);
    // A timecode of zero counts as missing unless the clip has a duration, as "begins at zero"
    // does.
    EXPECT_EQ(timeline.noTimecode, QList<QString>({"A001/zero", "A001/none"}));
}

TEST(SyncCheck, CountsACardOnceThatWasCopiedTwice) {
    const ClipMetadata clip{.name = "C001", .durationSeconds = 5, .fileTimecode = Timecode{1, 0, 0, 0}};
    const ClipMetadata other{.name = "C001", .durationSeconds = 5, .fileTimecode = Timecode{9, 0, 0, 0}};
    CardReport first = report(CardKind::video, {clip, {.name = "C002"}});
    first.clips[0].hash = "1a";
    first.clips[1].hash = "2b";
    // The hashes are copied along, so the clips are known as the same despite the other roll name.
    // The result names the first roll.
    CardReport again = first;
    again.roll = "A001_2";
    // The sound clip shares the name C001 but lies eight hours later, so it neither merges with
    // the picture nor matches it.
    const auto result = SyncCheck::check({first, again, report(CardKind::audio, {other})}, 2);
    EXPECT_EQ(result.pictureClips, 1);
    EXPECT_EQ(result.pictureWithoutSound.size(), 1);
    EXPECT_EQ(result.noTimecode, QList<QString>{"A001/C002"});
}

// The recorder's card goes on all week.
TEST(SyncCheck, AsksOnlyAboutTheClipsOfTheDay) {
    const QString monday = "2026-11-30", tuesday = "2026-12-01";
    // Clock and timecode show the same hour, so no drift gets in the way.
    const auto clip = [](const QString& name, int day, qint64 hour) {
        return ClipMetadata{
            .name = name,
            .path = name,
            .durationSeconds = 60,
            .creationDate = dateFromSeconds(
                double(QDateTime(QDate(2026, 11, 30).addDays(day), QTime(int(hour), 0)).toSecsSinceEpoch())),
            .fileTimecode = Timecode{.hh = hour}};
    };
    CardReport sound = report(CardKind::audio, {clip("mon 10", 0, 10), clip("mon 11", 0, 11),
                                                clip("tue 12", 1, 12), clip("tue 13", 1, 13)});
    // The record says which clips came on a later day. Those it does not list belong to its first
    // day, Monday.
    const CardRecord card{.day = monday,
                          .createdAt = *sound.clips[0].meta.creationDate,
                          .furtherDays = {{tuesday}},
                          .laterClips = {{{"tue 12", tuesday}, {"tue 13", tuesday}}}};
    // Ties the report to its record. The picture report has none.
    sound.recordID = card.id;
    // One was shot on Monday, and copied on Tuesday.
    const CardReport picture =
        report(CardKind::video, {clip("late", 0, 10), clip("no sound", 1, 11), clip("good", 1, 12)});
    const auto result = SyncCheck::check({picture, sound}, 2, {card}, tuesday, tuesday);
    EXPECT_EQ(result.soundClips, 2);
    ASSERT_EQ(result.pictureWithoutSound.size(), 1);
    // Its timecode of 11:00 would fit "mon 11", but that is Monday's sound and must not hide the
    // gap. The clip "late" is not reported, as it is not from Tuesday.
    EXPECT_EQ(result.pictureWithoutSound[0].clip, "no sound");
    ASSERT_EQ(result.soundWithoutPicture.size(), 1);
    EXPECT_EQ(result.soundWithoutPicture[0].clip, "tue 13");
}

TEST(SyncCheck, ListsOnlyPictureWithoutTimecode) {
    const ClipMetadata good{.name = "C001", .durationSeconds = 5, .fileTimecode = Timecode{1, 0, 0, 0}};
    const ClipMetadata bad{.name = "C002"};
    // All three reports share one roll name, so a sound or photo clip listed by mistake would show
    // up as a second "A001/C002".
    const auto result =
        SyncCheck::check({report(CardKind::video, {good, bad}), report(CardKind::audio, {good, bad}),
                          report(CardKind::photo, {bad})},
                         2);
    EXPECT_EQ(result.noTimecode, QList<QString>{"A001/C002"});
    // Clips without timecode are not counted. The good ones match each other, so the one warning
    // left is about the missing timecode.
    EXPECT_EQ(result.pictureClips, 1);
    EXPECT_EQ(result.soundClips, 1);
    EXPECT_EQ(result.warnings.size(), 1);
}

}  // namespace
