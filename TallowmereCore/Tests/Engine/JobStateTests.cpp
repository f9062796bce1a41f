/*
 * Checks the bookkeeping of a copy job: which files remain, when the job counts as a success, how
 * its folders follow a drive to a new mount path, and how strictly its JSON is read. The helpers
 * build volumes, destinations and jobs in memory, so no drive is touched. Tests then change single
 * fields of a job and ask it again.
 */
#include "Engine/JobState.h"

#include <gtest/gtest.h>

#include "Support/IssueCode.h"
#include "Support/JSON.h"

namespace {

VolumeInfo volume(const QString& mountPath, const std::optional<QString>& uuid) {
    VolumeInfo info;
    info.mountPath = mountPath;
    info.name = "B1";
    info.uuid = uuid;
    info.physicalIdentity = "disk:1";
    return info;
}

// The mount path and the UUID are independent of root, so a test can build a destination whose
// folder does not lie on its volume.
DestinationState destination(const QString& root, const QString& mountPath = "/Volumes/B1",
                             const std::optional<QString>& uuid = "U1") {
    return DestinationState::on(volume(mountPath, uuid), root, "disk:1");
}

JobState job(const QList<QString>& files, const QList<DestinationState>& destinations,
             const QList<HashAlgorithm>& algorithms = {}) {
    ScanResult scan;
    for (const QString& path : files) scan.files << ScannedFile{path, 10, dateFromSeconds(1.5)};
    return {"/Volumes/CARD", "C1", scan, algorithms, CopyMode::simultaneous, destinations};
}

// Adds an entry when the path has none yet, as for a file that was not started.
void set(DestinationState& destination, const QString& path, DestFileStatus status) {
    destination.files[path].status = status;
}

}  // namespace

// The first algorithm in the list is the primary one, and an empty list becomes xxh64. A lookup
// does not fall back: with only an md5 value stored, asking for xxh64 gives nothing.
TEST(JobState, LooksUpChecksumsByThePrimaryAlgorithm) {
    EXPECT_EQ(job({}, {}).algorithms, QList{HashAlgorithm::xxh64});
    JobState state = job({"a"}, {}, {HashAlgorithm::md5, HashAlgorithm::xxh64});
    state.sourceHashes["a"] = {{"md5", "m"}};
    EXPECT_EQ(state.sourceHash("a"), "m");
    EXPECT_EQ(state.sourceHash("a", HashAlgorithm::xxh64), std::nullopt);
    EXPECT_EQ(state.sourceHash("b"), std::nullopt);
}

// A file without an entry and a failed one are still to be copied, in the order of the scan.
// Copied and conflicting files are not, although neither is verified.
TEST(JobState, KnowsWhatRemains) {
    JobState state = job({"new", "failed", "copied", "conflict"}, {destination("/Volumes/B1/A001")});
    DestinationState& drive = state.destinations[0];
    EXPECT_FALSE(drive.allVerified());
    EXPECT_EQ(state.remaining(drive).size(), 4);
    set(drive, "failed", DestFileStatus::failed);
    set(drive, "copied", DestFileStatus::copied);
    set(drive, "conflict", DestFileStatus::conflict);
    const auto left = state.remaining(drive);
    ASSERT_EQ(left.size(), 2);
    EXPECT_EQ(left[0].relativePath, "new");
    EXPECT_EQ(left[1].relativePath, "failed");
}

// Open warnings and resolved errors do not spoil a success, but an open error does.
TEST(JobState, IsASuccessOnlyWhenNothingIsMissing) {
    JobState good = job({"a", "b"}, {destination("/Volumes/B1/A001"), destination("/Volumes/B2/A001")});
    good.finalCheckPassed = true;
    for (DestinationState& drive : good.destinations)
        for (const char* path : {"a", "b"}) set(drive, path, DestFileStatus::verified);
    good.issues << Issue(Severity::warning, "slow-disk", {});
    good.resolvedIssues << Issue(Severity::error, "dest-offline", {});
    EXPECT_TRUE(good.isCompleteSuccess());
    EXPECT_EQ(good.verifiedDestinationCount(), 2);

    // Applies one change to a fresh copy of the good job, so each expectation below tests a single
    // condition.
    const auto breaks = [&](const std::function<void(JobState&)>& change) {
        JobState bad = good;
        change(bad);
        return !bad.isCompleteSuccess();
    };
    EXPECT_TRUE(breaks([](JobState& state) { state.destinations.clear(); }));
    EXPECT_TRUE(breaks([](JobState& state) { state.sourceChanged = true; }));
    EXPECT_TRUE(breaks([](JobState& state) { state.finalCheckPassed = false; }));
    EXPECT_TRUE(breaks([](JobState& state) { state.destinations[1].files.remove("b"); }));
    EXPECT_TRUE(breaks([](JobState& state) { set(state.destinations[0], "a", DestFileStatus::copied); }));
    EXPECT_TRUE(breaks([](JobState& state) { state.issues << Issue(Severity::error, "dest-write", {}); }));

    // Without files there is nothing to miss, so the job succeeds, yet its destination is not
    // counted as verified.
    JobState empty = job({}, {destination("/Volumes/B1/A001")});
    empty.finalCheckPassed = true;
    EXPECT_TRUE(empty.isCompleteSuccess());
    EXPECT_EQ(empty.verifiedDestinationCount(), 0);
}

// A root path is split into mount path and path in the volume by whole folder names: /Volumes/B10
// is not inside /Volumes/B1, though the text begins alike. The UUID then finds the volume again.
TEST(JobState, FindsRollFoldersAgainAfterARemount) {
    EXPECT_EQ(destination("/Volumes/B1/Day1/A001/").pathInVolume(), "Day1/A001");
    EXPECT_EQ(destination("/Volumes/B1/Day1", "/Volumes/B2").pathInVolume(), std::nullopt);
    EXPECT_EQ(destination("/Volumes/B10/Day1", "/Volumes/B1").pathInVolume(), std::nullopt);
    EXPECT_EQ(destination("/home/ann", "/").pathInVolume(), "home/ann");

    JobState state =
        job({}, {destination("/Volumes/B1/Day1/A001"), destination("/Volumes/B2/A", "/Volumes/B2", "U2"),
                 destination("/Volumes/B1"), destination("/Volumes/B3/A", "/Volumes/B3", std::nullopt)});
    // False because U2 is not mounted; the destinations that were found are moved all the same.
    // The one without a UUID must not be matched to the volume that has none either, so it stays
    // as it is.
    EXPECT_FALSE(state.remap({volume("/Volumes/Other", std::nullopt), volume("/Volumes/B1 1", "U1")}));
    EXPECT_EQ(state.destinations[0].rootPath, "/Volumes/B1 1/Day1/A001");
    EXPECT_EQ(state.destinations[0].volumeMountPath, "/Volumes/B1 1");
    EXPECT_EQ(state.destinations[1].rootPath, "/Volumes/B2/A");
    EXPECT_EQ(state.destinations[2].rootPath, "/Volumes/B1 1");
    EXPECT_EQ(state.destinations[3].rootPath, "/Volumes/B3/A");
    state.destinations.removeAt(1);
    // With U2 gone everything counts as found, as a destination without a UUID is not reported
    // missing. A mount path of "/" must not produce a double slash.
    EXPECT_TRUE(state.remap({volume("/", "U1")}));
    EXPECT_EQ(state.destinations[0].rootPath, "/Day1/A001");

    // Two drives may carry the same UUID, as clones do. A destination whose mount path is still
    // among the matches keeps it; taking the first match would send both copies to B1.
    JobState clones =
        job({}, {destination("/Volumes/B1/A"), destination("/Volumes/B2/A", "/Volumes/B2", "U1")});
    EXPECT_TRUE(clones.remap({volume("/Volumes/B1", "U1"), volume("/Volumes/B2", "U1")}));
    EXPECT_EQ(clones.destinations[1].rootPath, "/Volumes/B2/A");
}

TEST(JobState, SurvivesItsFileAndIsReadStrictly) {
    JobState state = job({"a"}, {destination("/Volumes/B1/A001")});
    state.destinations[0].files["a"] = {DestFileStatus::verified, "h", std::nullopt, true};
    state.sourceHashes["a"] = {{"xxh64", "h"}};
    const Json json = toJSON(state);
    EXPECT_EQ(fromJSON<JobState>(parseJSON(jsonText(json))), state);
    EXPECT_TRUE(json["sourceHashes"]["a"].is_object());
    EXPECT_FALSE(json.contains("copyStarted"));

    // A missing key or an unknown phase is an error and is not replaced by a default, so a damaged
    // job cannot pass for a valid one.
    Json missing = json;
    missing.erase("resolvedIssues");
    EXPECT_THROW(fromJSON<JobState>(missing), TMError);
    Json unknown = json;
    unknown["phase"] = "sleeping";
    EXPECT_THROW(fromJSON<JobState>(unknown), TMError);
}
