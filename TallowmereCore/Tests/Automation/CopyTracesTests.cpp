/*
 * Checks what can be learned from the jobs that were run for a card before. Three questions are
 * covered: which folders no longer count as copies, which files on a drive are bad copies that the
 * program itself has left there, and which older versions of a file the card once held. The jobs
 * are built by hand, with one file called clip on one drive, and differ in day, state, mount point
 * and checksums. The answers rest on comparing what the card gave on each read with what lies on
 * the drive.
 */
#include "Automation/CopyTraces.h"

#include <gtest/gtest.h>

#include "Support/IssueCode.h"

namespace {

using Status = DestFileStatus;

// A job that left one file in this state on one drive, which was mounted at /media/<mount>.
JobState job(int day, Status status, const QString& mount = "FILM",
             const std::optional<IssueCode>& issue = std::nullopt) {
    // The day sets the order of the jobs. It is also part of the checksum, so a result shows which
    // job it comes from: job(2, ...) leaves "checksum of day 2".
    JobState job;
    job.createdAt = dateFromSeconds(day * 86400);
    job.files = {{.relativePath = "clip", .size = 1}};
    DestinationState drive{
        .rootPath = "/media/" + mount + "/A001", .volumeUUID = "drive", .volumeMountPath = "/media/" + mount};
    drive.files["clip"] = {status, "checksum of day " + QString::number(day), {}, true};
    job.destinations = {drive};
    if (issue) job.issues << Issue(Severity::error, *issue, {}, "clip");
    return job;
}

// The same, and what the card gave: at first, and when it was read again.
JobState read(JobState job, const QString& first, const QString& second) {
    // The drive gets the checksum of the first read, as that is what was written to it. If the
    // first read was wrong, so is the copy; if only the second was, the copy is good.
    job.sourceHashes["clip"]["xxh64"] = first;
    job.secondReadHashes["clip"] = second;
    job.destinations[0].files["clip"].verifiedHash = first;
    return job;
}

TEST(CopyTraces, TellWhichFoldersNoLongerCount) {
    // The mount point differs from that of the jobs, so only the volume and the folder on it can
    // show that this is the same copy.
    const VerifiedCopy copy{.volumeUUID = "drive", .rollPath = "/media/OTHER/A001", .pathInVolume = "A001"};
    // A card that can't be read says nothing about the drive, so it refutes no copy, but it
    // doesn't clear one that was wrong before either. A file in the way refutes the copy unless it
    // is a version that the card gave earlier: "old" was read on day 1 and lies there on day 2,
    // while "checksum of day 2" was never read.
    const struct {
        const char* name;
        QList<JobState> jobs;
        bool isRefuted;
        QList<VerifiedCopy> between = {};
    } cases[] = {
        {"verified", {job(1, Status::verified)}, false},
        {"another file in the way", {job(1, Status::verified), job(2, Status::conflict)}, true},
        {"an older version in the way",
         {read(job(1, Status::verified), "old", "old"), read(job(2, Status::conflict), "old", "old")},
         false},
        {"could not be written", {job(1, Status::failed)}, true},
        {"the card could not be read", {job(1, Status::failed, "FILM", IssueCode("source-read"))}, false},
        {"wrong, and then the card could not be read",
         {job(1, Status::verifyFailed), job(2, Status::failed, "FILM", IssueCode("source-read"))},
         true},
        {"good again, elsewhere mounted",
         {job(1, Status::verifyFailed), job(2, Status::verified, "B")},
         false},
        {"a further copy since", {job(1, Status::verifyFailed), job(2, Status::pending)}, false, {copy}},
        {"a further copy before", {job(1, Status::verified), job(2, Status::verifyFailed)}, true, {copy}},
    };
    // The last job goes in on its own, the ones before it as a list, which is empty for a single
    // job. The size is compared with a bool, so a refuted case has to give exactly one folder.
    for (const auto& test : cases)
        EXPECT_EQ(
            CopyTraces::refuted(test.jobs.first(test.jobs.size() - 1), test.jobs.last(), test.between).size(),
            test.isRefuted)
            << test.name;
    // What is no longer on the card does not matter.
    EXPECT_TRUE(CopyTraces::refuted({job(1, Status::failed)}, {}, {}).isEmpty());
}

TEST(CopyTraces, FindOwnBadCopiesWhereverTheDriveIsMounted) {
    // Days 1 and 2 both left a wrong copy, and the later one is what lies there now. Day 3 failed
    // without a checksum that could take its place. The answer names the folder where the drive is
    // mounted today, not the one of those days.
    const QList<JobState> jobs{job(1, Status::verifyFailed), job(2, Status::verifyFailed),
                               job(3, Status::failed)};
    const auto found = CopyTraces::ownBadCopies(jobs, job(4, Status::pending, "FILM 1").destinations);
    EXPECT_EQ(found->value("/media/FILM 1/A001").value("clip"), "checksum of day 2");

    // Another drive at the same path is another drive.
    QList<DestinationState> others = job(4, Status::pending).destinations;
    // The path is the same as in the jobs, so the volume id alone makes the difference.
    others[0].volumeUUID = "another";
    EXPECT_FALSE(CopyTraces::ownBadCopies(jobs, others));
}

TEST(CopyTraces, KnowWhatAReaderHasDeliveredWrongly) {
    JobState later = read(job(2, Status::verified), "right", "wrong");
    later.destinations[0].files["clip"].ownWrite.reset();  // it lay there already
    JobState readOnce = read(job(1, Status::copied), "wrong", {});
    // The helper has stored an empty second checksum. Read once means that there is none at all.
    readOnce.secondReadHashes.clear();
    JobState inTheWay = read(job(2, Status::conflict), "right", "right");
    // Replaces the whole state that the helper has made. The file in the way has the checksum
    // "wrong", though the card gives "right" twice, and nothing says that this job wrote it.
    inTheWay.destinations[0].files["clip"] = {Status::conflict, "wrong"};
    // A file is a bad copy if its checksum came from a read that another read contradicts. After
    // "wrong" and then "right" the drive holds "wrong", so it is bad. After "right" and then
    // "wrong" it holds "right", and nothing is found. Two equal reads settle what the card held at
    // that time: if it gives something else later, its content has changed, and the copy was a
    // good one.
    const struct {
        const char* name;
        QList<JobState> jobs;
        QString bad;
    } cases[] = {
        {"the reads differed", {read(job(1, Status::verifyFailed), "wrong", "right")}, "wrong"},
        {"and it did so again",
         {read(job(1, Status::verifyFailed), "wrong", "right"),
          read(job(2, Status::verified), "wrong", "right")},
         "wrong"},
        {"it was the second read that was wrong",
         {read(job(1, Status::verifyFailed), "right", "wrong"),
          read(job(2, Status::verified), "right", "right")},
         ""},
        {"a good copy, and later a bad reader",
         {read(job(1, Status::verified), "right", "right"), later},
         ""},
        {"read once, and otherwise later", {readOnce, inTheWay}, "wrong"},
        {"read once, then twice, and otherwise later",
         {readOnce, read(job(1, Status::verified), "wrong", "wrong"), inTheWay},
         ""},
        {"read twice, and otherwise later", {read(job(1, Status::verified), "wrong", "wrong"), inTheWay}, ""},
    };
    for (const auto& test : cases) {
        const auto found = CopyTraces::ownBadCopies(test.jobs, test.jobs[0].destinations);
        // No answer and an answer without this file both become an empty text.
        EXPECT_EQ(found ? found->value("/media/FILM/A001").value("clip") : QString(), test.bad) << test.name;
    }
}

TEST(CopyTraces, KnowWhatACameraWritesAgain) {
    JobState earlier, next;
    for (const char* path : {"Clip/C001.MXF", "DCIM/1.JPG", "T001.wav", "MEDIAPRO.XML", "STATE", "gone.xml"})
        earlier.sourceHashes[path]["xxh64"] = u"old "_s + path;
    // gone.xml is left out of the next job, so its old version is of no interest.
    for (const QString& path : earlier.sourceHashes.keys())
        if (path != u"gone.xml") next.files << ScannedFile{.relativePath = path};
    const CardRecord record{.fileHashes = {{"STATE", "newer"}, {"MEDIAPRO.XML", "old MEDIAPRO.XML"}}};
    // The clips, the photo and the sound are still on the card but get no older versions here.
    // MEDIAPRO.XML has the same checksum in the job and in the record and is listed once. STATE
    // has two, that of the job before that of the record.
    const auto versions = CopyTraces::olderVersions(record, {earlier}, next);
    using Versions = QList<QMap<QString, QString>>;
    EXPECT_EQ(versions,
              (QMap<QString, Versions>{{"MEDIAPRO.XML", {{{"xxh64", "old MEDIAPRO.XML"}}}},
                                       {"STATE", {{{"xxh64", "old STATE"}}, {{"xxh64", "newer"}}}}}));
}

TEST(CopyTraces, KnowWhichClipsACameraHasRestored) {
    // The checksum is made of name and size, so another size means other content: 2.mov with 3
    // bytes gives "2.mov3".
    const auto copied = [](const QMap<QString, quint64>& clips) {
        JobState job;
        for (auto clip = clips.begin(); clip != clips.end(); ++clip) {
            job.files << ScannedFile{.relativePath = clip.key(), .size = *clip};
            job.sourceHashes[clip.key()]["xxh64"] = clip.key() + QString::number(*clip);
        }
        return job;
    };
    // 1.mov has changed from 10 to 11 bytes, but nobody called it unfinished. 3.mov was called so
    // and is the same as before. Only 2.mov is both, unfinished with 3 bytes and now 20, and so
    // only it counts as restored.
    const JobState cut = copied({{"1.mov", 10}, {"2.mov", 3}, {"3.mov", 4}});
    JobState next = copied({{"1.mov", 11}, {"2.mov", 20}, {"3.mov", 4}});
    const Issue unfinished(Severity::warning, "incomplete-clip", {}, "2.mov", true);
    const Issue still(Severity::warning, "incomplete-clip", {}, "3.mov", true);
    // Kept in the job itself, because the last check passes this job as an earlier one and a
    // record without issues. The answer then has to come from what is stored here.
    next.olderVersions = CopyTraces::olderVersions({.issues = {unfinished, still}}, {cut}, next);
    ASSERT_TRUE(next.olderVersions);
    EXPECT_EQ(next.olderVersions->keys(), QStringList("2.mov"));
    EXPECT_EQ(next.olderVersions->first(), (QList<QMap<QString, QString>>{{{"xxh64", "2.mov3"}}}));
    // One of the drives was away.
    EXPECT_EQ(CopyTraces::olderVersions({}, {cut, next}, next), next.olderVersions);
}

}  // namespace
