/*
 * Builds clips in memory with just the facts a check looks at, groups them by camera and compares
 * the codes of the issues that TimecodeChecker::check reports. The first test takes one camera at
 * a time, the second sets cameras against each other, and the last reads the finished messages and
 * their severity. No files are involved.
 */
#include "Metadata/TimecodeChecker.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

using TimecodeChecker::CameraClips;

// A negative hour leaves the clip without a date. Fractions are allowed: 9.5 is half past nine.
ClipMetadata clip(const char* timecode, double hour = -1) {
    ClipMetadata clip;
    clip.fileTimecode = Timecode::parse(timecode);
    if (hour >= 0) clip.creationDate = dateFromSeconds(hour * 3600);
    return clip;
}

ClipMetadata withOffset(qint64 frames) {
    // The new variable hides the function of the same name even in its own initialiser, hence the
    // two colons.
    ClipMetadata clip = ::clip("10:00:00:00");
    clip.timecodeOffsetFrames = frames;
    return clip;
}

ClipMetadata withProfile(const char* profile) {
    ClipMetadata clip = ::clip("10:00:00:00");
    // An empty text leaves the profile unset instead of setting it to an empty one.
    if (*profile) clip.colorProfile = profile;
    return clip;
}

// Joined in the order in which the checker reports them; an empty text means no issue.
QString codes(const QList<CameraClips>& cameras) {
    QStringList codes;
    for (const Issue& issue : TimecodeChecker::check(cameras)) codes.append(issue.code);
    return codes.join(' ');
}

TEST(TimecodeChecker, LooksAtEachCamera) {
    ClipMetadata backwards = clip("10:00:00:00");
    backwards.timecodeRunsBackwards = true;
    // The difference of these two does not fit into a qint64, and the drift must be reported all
    // the same.
    constexpr qint64 lowest = std::numeric_limits<qint64>::min(),
                     highest = std::numeric_limits<qint64>::max();
    struct Case {
        const char* name;
        QList<ClipMetadata> clips;
        QString codes;
    };
    // Clips are ordered by date, so "forward" is fine although the later one is listed first.
    // Three clips with two steps back give one issue. From 9 to 20.99 is less than 12 hours and
    // the step counts; from 9 to 21 is exactly 12 and it does not. Offsets may differ by one
    // frame, as 3 and 4 do, but not by two.
    const Case cases[] = {
        {"no clips", {}, ""},
        {"no timecode", {clip("")}, ""},
        {"zero", {clip("00:00:00;00"), clip("10:00:00:00")}, "tc-zero"},
        {"forward", {clip("10:30:00:00", 9.5), clip("10:00:00:00", 9)}, ""},
        {"backward",
         {clip("10:00:00:00", 9), clip("09:59:59:00", 9.5), clip("09:00:00:00", 10)},
         "tc-backwards"},
        {"just under half a day", {clip("10:00:00:00", 9), clip("09:59:59:00", 20.99)}, "tc-backwards"},
        {"half a day", {clip("10:00:00:00", 9), clip("09:59:59:00", 21)}, ""},
        {"no dates", {clip("10:00:00:00"), clip("09:00:00:00")}, ""},
        {"within a clip", {backwards}, "tc-backwards"},
        {"offset rounds", {withOffset(3), withOffset(4)}, ""},
        {"offset drifts", {withOffset(3), withOffset(5)}, "tc-offset-drift"},
        {"offset overflows", {withOffset(lowest), withOffset(highest)}, "tc-offset-drift"},
    };
    for (const Case& test : cases) EXPECT_EQ(codes({{"A", test.clips}}), test.codes) << test.name;
}

TEST(TimecodeChecker, ComparesCameras) {
    const CameraClips with{"A", {clip("10:00:00:00")}}, without{"B", {clip("")}}, empty{"C", {}};
    // Reported when exactly one camera lacks timecode while others have it. With two lacking there
    // is no issue.
    EXPECT_EQ(codes({with, with, without}), "tc-missing-one");
    EXPECT_EQ(codes({with, without, without}), "");
    // A camera without clips is not counted, neither as having timecode nor as lacking it.
    EXPECT_EQ(codes({without, empty}), "");

    const CameraClips x{"A", {withProfile("X")}}, xy{"A", {withProfile("Y"), withProfile("X")}};
    // Different profiles within one camera are no issue; it takes two cameras.
    EXPECT_EQ(codes({xy}), "");
    EXPECT_EQ(codes({xy, x}), "");  // the later camera of the same name counts
    EXPECT_EQ(codes({x, {"B", {withProfile("X")}}}), "");
    EXPECT_EQ(codes({x, {"B", {withProfile("Y")}}}), "color-cameras");
}

TEST(TimecodeChecker, SaysWhatItFound) {
    // The %1 in the name would be filled in by a later argument if the message were put together
    // one argument after another. It must come out unchanged.
    const QList<Issue> issues = TimecodeChecker::check({
        {"B %1", {clip("00:00:00:00"), withOffset(-1), withOffset(1)}},
        {"A", {withProfile("Y"), withProfile("X")}},
        {"C", {clip("")}},
    });
    // The lines below index into the list, so a wrong count has to end the test here.
    ASSERT_EQ(issues.size(), 4);
    EXPECT_EQ(issues[0].message.de,
              "B %1: 1 Clip(s) beginnen bei 00:00:00:00. Timecode vermutlich nicht gestellt.");
    EXPECT_EQ(issues[1].message.en, "B %1: offset between file timecode and LTC varies (-1 to 1 frames).");
    EXPECT_EQ(issues[2].message.en, "Only C has no timecode.");
    // Cameras and profiles are sorted, not left in the order given, and a camera without a profile
    // is still named.
    EXPECT_EQ(issues[3].message.en, "Cameras use different colour profiles (A: X, Y; B %1: ; C: ).");
    EXPECT_EQ(issues[2].severity, Severity::warning);
    EXPECT_EQ(issues[3].severity, Severity::info);
}

}  // namespace
