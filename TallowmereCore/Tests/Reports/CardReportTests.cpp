/*
 * Checks how CardReport::build() merges a card's record, its copy job, the clips' metadata and the
 * test results into one report. The first test covers the verdict on each drive, the second what
 * is gathered per clip and per card, and whether the report survives being written as JSON and
 * read back. Both go through the build() helper, which fixes the project and the time.
 */
#include "Reports/CardReport.h"

#include <gtest/gtest.h>

#include "Support/IssueCode.h"
#include "Support/JSON.h"

namespace {

// The time has a fraction on purpose: 1000.7 s is 16 min 40.7 s after the epoch, and the JSON
// below keeps only 00:16:40.
CardReport build(const CardRecord& record, const JobState& job, const QList<ClipMetadata>& clips = {},
                 const QList<ClipTestResult>& tests = {}) {
    return CardReport::build(Project("P"), record, job, clips, tests, {}, {}, std::nullopt,
                             dateFromSeconds(1000.7));
}

}  // namespace

TEST(CardReport, JudgesEachDrive) {
    using enum DestFileStatus;
    // A drive is ok only if it is connected and each file is verified or was skipped as identical.
    // "copied" and "pending" count neither as verified nor as failed, yet they keep the drive from
    // being ok. An offline drive keeps its count of 2 and still is not ok.
    struct Case {
        QList<DestFileStatus> files;
        bool offline;
        qint64 verified, failed;
        bool ok;
    };
    const Case cases[] = {
        {{verified, skippedIdentical}, false, 2, 0, true}, {{verified, skippedIdentical}, true, 2, 0, false},
        {{verified, copied}, false, 1, 0, false},  // never read back
        {{verified, pending}, false, 1, 0, false},         {{verifyFailed, conflict}, false, 0, 2, false},
        {{verified, failed}, false, 1, 1, false},
    };
    // All cases go into one job as separate drives. Case i is compared with destination i, so the
    // report must keep the job's order.
    JobState job;
    job.files = {{.relativePath = "a"}, {.relativePath = "b"}};
    for (const Case& one : cases) {
        DestinationState drive{.rootPath = "/media/D/A001", .offline = one.offline};
        drive.files["a"].status = one.files[0];
        drive.files["b"].status = one.files[1];
        job.destinations << drive;
    }
    const CardReport report = build({}, job);
    for (qsizetype i = 0; i < report.destinations.size(); ++i) {
        EXPECT_EQ(report.destinations[i].verifiedFiles, cases[i].verified) << i;
        EXPECT_EQ(report.destinations[i].failedFiles, cases[i].failed) << i;
        EXPECT_EQ(report.destinations[i].ok, cases[i].ok) << i;
    }
}

TEST(CardReport, GathersWhatBelongsToEachClip) {
    JobState job;
    job.algorithms = {HashAlgorithm::md5, HashAlgorithm::xxh64};
    job.files = {{.relativePath = "a.mov", .size = 7}};
    // The report has room for one hash per clip and takes that of the job's first algorithm, here
    // md5.
    job.sourceHashes["a.mov"] = {{"md5", "first"}, {"xxh64", "second"}};
    const Issue both(Severity::error, "conflict", {}), own(Severity::info, "copy-resumed", {});
    job.issues = {both};
    CardRecord record;
    // The same issue stands in the job and in the record, and only the record's has been
    // acknowledged. The report must list it once, in the acknowledged form, and put the error
    // before the information.
    record.issues = {own, both};
    record.issues[1].acknowledgedBy = "me";
    record.clipNotes = QMap<QString, ClipNote>{{"a.mov", {.good = true}}};
    record.clipCount = 4;  // one of them could not be looked at
    // The unlocking lies before the locking, and "unlocked" is still expected below: having a time
    // of unlocking is enough.
    record.lockedAt = dateFromSeconds(2);
    record.unlockedAt = dateFromSeconds(1);
    // a.mov has two test results, of which the first one counts. c.mov has no duration and adds
    // nothing to the total: 2.5 + 1 = 3.5. Its S-Log3 is the second one, and the profiles are
    // listed once each, in sorted order.
    const CardReport report =
        build(record, job,
              {{.path = "a.mov", .durationSeconds = 2.5, .colorProfile = "S-Log3"},
               {.path = "b.mov", .durationSeconds = 1, .colorProfile = "Rec.709"},
               {.path = "c.mov", .colorProfile = "S-Log3"}},
              {{.path = "a.mov"}, {.path = "a.mov", .status = ClipTestStatus::defective}});
    EXPECT_EQ(report.clips[0].test->status, ClipTestStatus::ok);
    EXPECT_EQ(report.clips[0].size, 7u);
    EXPECT_EQ(report.clips[0].hash, "first");
    EXPECT_TRUE(report.clips[0].note->good);
    EXPECT_FALSE(report.clips[1].test || report.clips[1].hash || report.clips[1].note);
    EXPECT_EQ(report.colorProfiles, QList<QString>({"Rec.709", "S-Log3"}));
    EXPECT_EQ(report.clipCount, 4);
    EXPECT_EQ(report.totalDurationSeconds, 3.5);
    EXPECT_EQ(report.lockStatus, "unlocked");
    EXPECT_EQ(report.issues, QList<Issue>({record.issues[1], own})) << "as the user has answered them";

    // What is stored can be read again.
    const Json json = toJSON(report, DateForm::iso8601);
    // The JSON texts are compared, not the reports, because the fraction of the time is lost in
    // writing.
    CardReport read = fromJSON<CardReport>(parseJSON(jsonText(json)), DateForm::iso8601);
    EXPECT_EQ(json["generatedAt"], "1970-01-01T00:16:40Z");
    EXPECT_FALSE(json.contains("logoPNG"));
    EXPECT_EQ(toJSON(read, DateForm::iso8601), json);
}
