#include "Automation/CopyTraces.h"

#include <gtest/gtest.h>

#include "Support/IssueCode.h"

namespace {

using Status = DestFileStatus;

// A job that left one file in this state on one drive, which was mounted at /media/<mount>.
JobState job(int day, Status status, const QString& mount = "FILM",
             const std::optional<IssueCode>& issue = std::nullopt) {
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

TEST(CopyTraces, TellWhichFoldersNoLongerCount) {
    const VerifiedCopy later{.volumeUUID = "drive",
                             .rollPath = "/media/OTHER/A001",
                             .pathInVolume = "A001",
                             .verifiedAt = dateFromSeconds(3 * 86400)};
    const struct {
        const char* name;
        QList<JobState> jobs;
        bool isRefuted;
        QList<VerifiedCopy> copies = {};
    } cases[] = {
        {"verified", {job(1, Status::verified)}, false},
        {"another file in the way", {job(1, Status::verified), job(2, Status::conflict)}, true},
        {"could not be written", {job(1, Status::failed)}, true},
        {"the card could not be read", {job(1, Status::failed, "FILM", IssueCode("source-read"))}, false},
        {"wrong, and then the card could not be read",
         {job(1, Status::verifyFailed), job(2, Status::failed, "FILM", IssueCode("source-read"))},
         true},
        {"good again, elsewhere mounted",
         {job(1, Status::verifyFailed), job(2, Status::verified, "B")},
         false},
        {"a further copy since", {job(1, Status::verifyFailed)}, false, {later}},
        {"a further copy before", {job(4, Status::verifyFailed)}, true, {later}},
    };
    for (const auto& test : cases)
        EXPECT_EQ(CopyTraces::refuted(test.jobs, test.jobs[0].files, test.copies).size(), test.isRefuted)
            << test.name;
    // What is no longer on the card does not matter.
    EXPECT_TRUE(CopyTraces::refuted({job(1, Status::failed)}, {}, {}).isEmpty());
}

TEST(CopyTraces, FindOwnBadCopiesWhereverTheDriveIsMounted) {
    const QList<JobState> jobs{job(1, Status::verifyFailed), job(2, Status::verifyFailed),
                               job(3, Status::failed)};
    const auto found = CopyTraces::ownBadCopies(jobs, job(4, Status::pending, "FILM 1").destinations);
    EXPECT_EQ(found->value("/media/FILM 1/A001").value("clip"), "checksum of day 2");

    // Another drive at the same path is another drive.
    QList<DestinationState> others = job(4, Status::pending).destinations;
    others[0].volumeUUID = "another";
    EXPECT_FALSE(CopyTraces::ownBadCopies(jobs, others));
}

}  // namespace
