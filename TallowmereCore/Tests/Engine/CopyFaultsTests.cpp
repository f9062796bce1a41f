// What the copy engine does when cards and drives fail.
#include <gtest/gtest.h>

#include <sys/mount.h>
#include <unistd.h>

#include <QElapsedTimer>

#include "Automation/CopyTraces.h"
#include "Engine/CopyEngine.h"
#include "Engine/CopyJobs.h"
#include "Engine/PartialCopyCleaner.h"
#include "Files/RawIO.h"
#include "Files/SetAside.h"
#include "Kit/Command.h"
#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Mounts.h"
#include "Scan/FileScanner.h"
#include "Volumes/SystemVolumeProvider.h"

namespace {

// Twelve blocks of 1 MiB. Most faults strike at 6 MiB, when half of the clip has already been
// passed on.
const TestFile large{"DCIM/A001.MOV", 12 << 20};
const QList<TestFile> clips{large, {"DCIM/A002.MOV", 5 << 20, large.modified, 2}, {"DCIM/A003.XML", 4000}};

// Long enough for a healthy drive on a busy machine.
#ifdef __SANITIZE_THREAD__
constexpr std::chrono::seconds patience(30);
#else
// Used as the engine's limit for a silent drive and, three times over, as the time allowed to a
// test with a hanging card.
constexpr std::chrono::seconds patience(4);
#endif

// Works with test drives that can be ejected, pulled and told to fail. The card and FIRST take
// faults, while SECOND stays healthy, so most tests can check that one drive's trouble does not
// reach the other. A test arms a fault or sets a hook, runs a job and looks at codes(job); many
// then heal the drive and run the same job again, which must finish it. Destination 0 is FIRST and
// destination 1 is SECOND unless the test removes one.
class CopyFaults : public testing::Test {
protected:
    void SetUp() override {
        NEEDS_DISKS();
        connect({});
    }

    void connect(TestDrive::Options cardOptions) {
        cardOptions.name = "A001";
        cardOptions.faulty = true;
        card = std::make_unique<TestDrive>(cardOptions);
        first = std::make_unique<TestDrive>(TestDrive::Options{.name = "FIRST", .faulty = true});
        second = std::make_unique<TestDrive>(TestDrive::Options{.name = "SECOND"});
        fillCard();
        options.blockSize = 1 << 20;
        options.secondSourceRead = true;
    }

    // Faults strike transfers of the disk itself. A read that the system could answer from memory
    // would not meet them.
    void fillCard() {
        TestFiles::make(card->path(), clips);
        card->eject();  // so that the clips are on the card and nowhere else
        card->connect();
    }

    JobState newJob() const {
        QList<DestinationState> destinations;
        for (const auto* drive : {first.get(), second.get()}) {
            // There is no value for a drive that isn't mounted, so all drives must be connected
            // when a job is made. The identity stored here is what later tells a drive from
            // another one at the same place.
            const VolumeInfo volume = *SystemVolumeProvider().info(drive->path());
            destinations << DestinationState::on(volume, drive->path("Day1/A001"), volume.physicalIdentity);
        }
        return {card->path(),           std::nullopt,           FileScanner().scan(card->path()),
                {HashAlgorithm::xxh64}, CopyMode::simultaneous, destinations};
    }

    void run(JobState& job) {
        CopyEngine engine(options, cancel);
        engine.patience = patience;
        engine.afterBlockRead = afterBlockRead;
        engine.onStateChange = onStateChange;
        // Checked in each run, whatever goes wrong in it.
        engine.onProgress = [](const CopyProgress& progress) { EXPECT_LE(progress.fraction(), 1); };
        engine.run(job);
    }

    // Runs something once the given byte of the large clip has been read from the card.
    void whenRead(quint64 bytes, std::function<void()> work) {
        // Captured by value, as the hook outlives this call. The comparison is exact, so the
        // number must be the end of a block, such as 6 << 20; a number inside a block would never
        // come up and the work would not be done.
        afterBlockRead = [=](const QString& path, quint64 read) {
            if (path == large.path && read == bytes) work();
        };
    }

    void expectComplete(const JobState& job, qsizetype destination) {
        for (const TestFile& clip : clips) {
            // value() gives a default state for a clip that has no entry, so a missing one fails
            // the comparison without being added to the job.
            const auto state = job.destinations[destination].files.value(clip.path);
            EXPECT_EQ(state.status, DestFileStatus::verified) << clip.path.toStdString();
        }
    }

    std::unique_ptr<TestDrive> card;
    std::unique_ptr<TestDrive> first;
    std::unique_ptr<TestDrive> second;
    CopyOptions options;
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    std::function<void(const QString&, quint64)> afterBlockRead;
    std::function<void(const JobState&)> onStateChange;
};

TEST_F(CopyFaults, AFullDriveDoesNotStopTheOther) {
    first->fillUp(8 << 20);
    JobState job = newJob();
    run(job);
    // The drive's own failure comes first, then the clip that was being written. The clips after
    // it get no issues of their own.
    EXPECT_EQ(codes(job), "dest-offline dest-write");
    EXPECT_TRUE(job.issues[0].message.en.startsWith("“FIRST” failed (drive full)"));
    EXPECT_EQ(job.destinations[0].status(large.path), DestFileStatus::failed);
    EXPECT_EQ(leftOvers(first->path()), "");
    expectComplete(job, 1);
    EXPECT_EQ(job.phase, JobPhase::failed);
}

TEST_F(CopyFaults, AHangingDriveIsLeftBehindAndMakesNothingFinalLater) {
    // The fault is tied to the clip's bytes at 6 MiB, so it strikes that write wherever the file
    // system puts it.
    first->faults().strike(Fault::Hang, Transfer::Write, TestFiles::bytesAt(large, 6 << 20));
    JobState job = newJob();
    run(job);
    EXPECT_EQ(codes(job), "dest-offline dest-write");
    EXPECT_TRUE(job.issues[0].message.en.contains("no longer responds"));
    EXPECT_EQ(job.issues[1].path, large.path);
    EXPECT_EQ(job.destinations[0].status(large.path), DestFileStatus::failed);
    expectComplete(job, 1);

    // The write that was stuck now returns, long after the job has given up this drive. What wakes
    // up must remove its temporary file and not give it the final name, which would look like a
    // finished copy.
    first->faults().heal();
    EXPECT_TRUE(eventually([&] { return leftOvers(first->path()).empty(); }));
    EXPECT_FALSE(QFile::exists(first->path("Day1/A001/" + large.path)));
    cancel = std::make_shared<CancelToken>();
    run(job);
    EXPECT_EQ(codes(job), "");
    EXPECT_EQ(job.phase, JobPhase::done);
}

TEST_F(CopyFaults, ADriveThatHangsInTheReadBackIsLeftBehind) {
    first->faults().strike(Fault::Hang, Transfer::Read, TestFiles::bytesAt(large, 6 << 20));
    JobState job = newJob();
    run(job);
    // Healed before anything is checked, so the results below must have been settled while the
    // drive was still silent.
    first->faults().heal();
    EXPECT_EQ(codes(job), "dest-offline dest-write");
    // Not failed, as above: the clip was written completely and only the proof is lacking.
    EXPECT_EQ(job.destinations[0].status(large.path), DestFileStatus::verifyFailed);
    EXPECT_TRUE(job.destinations[0].files[large.path].message->startsWith("keine Antwort seit "));
    expectComplete(job, 1);
    // A drive that is given up does not keep the card from being read again.
    EXPECT_TRUE(job.secondReadDone);
}

TEST_F(CopyFaults, APulledDriveIsNamedAndGoesOnWhenItReturns) {
    whenRead(6 << 20, [&] { first->pull(); });
    JobState job = newJob();
    run(job);
    EXPECT_EQ(codes(job), "dest-offline dest-write");
    EXPECT_TRUE(job.issues[0].message.en.startsWith("“FIRST” failed (the drive disconnected"));
    expectComplete(job, 1);
    EXPECT_FALSE(QFile::exists(first->path("Day1"))) << "a folder on the system disk";

    // Else the next run would pull the drive again at the same byte.
    afterBlockRead = nullptr;
    first->connect();
    // Finds the destination among the volumes that are mounted now, which the job needs before it
    // goes on.
    EXPECT_TRUE(job.remap(SystemVolumeProvider().mountedVolumes()));
    run(job);
    EXPECT_EQ(codes(job), "");
    EXPECT_EQ(job.phase, JobPhase::done);
    // Both issues of the first run have moved here, which is why codes() is empty.
    EXPECT_EQ(job.resolvedIssues.size(), 2);
    EXPECT_TRUE(TestFiles::listing(first->path("Day1")) == TestFiles::listing(second->path("Day1")));
}

// The system tells it once. From then on, all reading goes through the memory of a program that never writes
// the folder again.
TEST_F(CopyFaults, ADriveThatCouldNotWriteIsAwayUntilItWasMountedAnew) {
    first = std::make_unique<TestDrive>(
        TestDrive::Options{.name = "EXFAT", .fileSystem = "exfat", .faulty = true});
    JobState job = newJob();
    // Fails one write only, the one that holds the folder's name on the disk. Everything after it
    // would succeed, so the engine must remember the failure and not be reassured by later
    // answers.
    first->faults().strike(Fault::Fail, Transfer::Write, DiskFaults::nameOnExFAT("Day1"), 1);
    run(job);
    EXPECT_EQ(first->faults().struck(), 1);
    // The second round looks at the result of another run on the same mount. It must be refused
    // again, although the disk has no fault left.
    for (int attempt = 1; attempt <= 2; ++attempt) {
        SCOPED_TRACE(attempt);
        EXPECT_EQ(codes(job), "dest-offline");
        // A failed write must not be taken for a full drive, which would send the user looking for
        // space.
        EXPECT_FALSE(job.destinations[0].ranFull());
        EXPECT_FALSE(job.isVerifiedOn(job.destinations[0]));
        expectComplete(job, 1);
        // The provider does not offer the volume either until it is mounted anew.
        EXPECT_FALSE(SystemVolumeProvider().info(first->path()));
        if (attempt == 1) run(job);
    }

    for (int time = 1; time <= 2; ++time) {  // it stays when it is mounted anew once more
        first->eject();
        first->connect();
        // Only the first time. The second mount checks without a run that the copies are on the
        // disk and were not just in memory.
        if (time == 1) run(job);
        EXPECT_EQ(codes(job), "");
        EXPECT_EQ(job.phase, JobPhase::done);
        EXPECT_TRUE(TestFiles::listing(first->path("Day1")) == TestFiles::listing(second->path("Day1")));
    }
}

TEST_F(CopyFaults, ADriveOfTheSameNameIsNotTheSameDrive) {
    JobState job = newJob();
    // Path and name still fit, only the identity differs. That alone must keep the job from
    // writing here.
    job.destinations[0].volumeUUID = "the drive that used to be mounted here";
    run(job);
    EXPECT_EQ(codes(job), "dest-offline");
    EXPECT_FALSE(QFile::exists(first->path("Day1")));
    expectComplete(job, 1);
}

TEST_F(CopyFaults, ADriveThatChangesBytesIsFoundOutAndItsCopyReplaced) {
    first->faults().strike(Fault::Change, Transfer::Write, TestFiles::bytesAt(large, 6 << 20));
    JobState job = newJob();
    run(job);
    EXPECT_EQ(codes(job), "verify-failed");
    const DestFileState bad = job.destinations[0].files[large.path];
    EXPECT_EQ(bad.status, DestFileStatus::verifyFailed);
    EXPECT_EQ(bad.message, "hash mismatch");
    // Marks the bad copy as written by the job, which allows a later run to replace it.
    EXPECT_EQ(bad.ownWrite, true);

    JobState again = newJob();
    // Another job learns of the bad copy by the checksum that was read back, not by that of the
    // card.
    again.ownBadCopies = {{again.destinations[0].rootPath, {{large.path, *bad.verifiedHash}}}};
    // The same job may go on, too. While the drive still lies, the copy stays known as our own.
    run(job);
    // The old copy was replaced, but the fault is still armed and spoils the new one as well.
    EXPECT_EQ(codes(job), "own-copy-replaced verify-failed");
    first->faults().heal();
    // The order matters: the first job repairs the copy, and the other then finds a good one.
    // Pointers, so that both are changed themselves and not copies of them.
    for (JobState* next : {&job, &again}) {
        next->issues.clear();
        run(*next);
        EXPECT_EQ(next->phase, JobPhase::done);
    }
    EXPECT_EQ(codes(job), "own-copy-replaced");
}

TEST_F(CopyFaults, APulledCardHasNotChanged) {
    whenRead(6 << 20, [&] { card->pull(); });
    JobState job = newJob();
    run(job);
    EXPECT_EQ(job.phase, JobPhase::failed);
    // A card that is away can come back with the same files, unlike one whose content has changed.
    EXPECT_TRUE(job.isResumable());
    EXPECT_EQ(job.issues[0].code, "source-read");
    EXPECT_TRUE(
        job.issues[0].message.en.startsWith("“A001” could no longer be read at the end. Was it pulled"))
        << "the cause comes first";
    EXPECT_EQ(leftOvers(first->path()), "");

    // The hook would pull the card once more.
    afterBlockRead = nullptr;
    card->connect();
    run(job);
    EXPECT_EQ(job.verifiedDestinationCount(), 2);
    EXPECT_TRUE(job.secondReadDone && job.finalCheckPassed);
}

TEST_F(CopyFaults, AHangingCardIsWaitedForOnce) {
    card->faults().strike(Fault::Hang, Transfer::Read, TestFiles::bytesAt(large, 6 << 20));
    JobState job = newJob();
    QElapsedTimer timer;
    timer.start();
    run(job);
    // Three clips that each waited 4 seconds would need 12, which is just this limit.
    EXPECT_LT(std::chrono::milliseconds(timer.elapsed()), 3 * patience) << "waited for every file";
    card->faults().heal();
    EXPECT_TRUE(codes(job).starts_with("source-read source-read "));
    EXPECT_TRUE(codes(job).ends_with(" second-read-hung"));
    // The fault lies in the large clip only, yet the next one fails too, since the card was given
    // up.
    EXPECT_EQ(job.destinations[0].status(clips[1].path), DestFileStatus::failed);
    EXPECT_TRUE(eventually([&] { return leftOvers(second->path()).empty(); }));
}

TEST_F(CopyFaults, AHangingCardLeavesRoomToCheckTheCopies) {
    QList<TestFile> stills;
    // Twelve more files that are still to be read when the card stops answering.
    for (int i = 0; i < 12; ++i) stills << TestFile{u"STILLS/%1.JPG"_s.arg(i), 1 << 20};
    TestFiles::make(card->path(), stills);
    // Once more, because these files were written after the fixture had emptied the memory.
    card->eject();
    card->connect();
    afterBlockRead = [&](const QString& path, quint64 read) {
        // The hang begins when the second clip has been read to its end and strikes any read from
        // then on. The large clip is complete by then, and its check on the drive must not have to
        // wait behind reads that don't return.
        if (path == clips[1].path && read == quint64(clips[1].size))
            card->faults().strike(Fault::Hang, Transfer::Read);
    };
    JobState job = newJob();
    // SECOND is now the only destination and has the index 0.
    job.destinations.removeFirst();
    run(job);
    card->faults().heal();
    EXPECT_EQ(job.destinations[0].status(large.path), DestFileStatus::verified);
    EXPECT_TRUE(codes(job).ends_with(" second-read-hung"));
}

TEST_F(CopyFaults, TheSecondReadFindsACardThatHangsOrLies) {
    for (const Fault fault : {Fault::Hang, Fault::Change, Fault::Fail}) {
        JobState job = newJob();
        onStateChange = [&](const JobState& state) {
            // The moment between the end of copying and the next phase. Armed earlier, the fault
            // would spoil the copy itself and not the second read.
            if (state.copyEnded && state.phase == JobPhase::copying)
                card->faults().strike(fault, Transfer::Read, TestFiles::bytesAt(large, 6 << 20));
        };
        run(job);
        // Needed before the next round, which starts a new job with the same card. From then on
        // the drives already hold the copies of the first round.
        card->faults().heal();
        const char* expected = fault == Fault::Hang     ? "second-read-hung"
                               : fault == Fault::Change ? "second-read-mismatch"
                                                        : "second-read";
        EXPECT_EQ(codes(job), expected);
        EXPECT_FALSE(job.secondReadDone);
        // The copies keep their proof. What is missing is the confirmation by the card.
        EXPECT_EQ(job.verifiedDestinationCount(), 2);
    }
}

// The wrong byte came from the reader, or it has taken the place of the right one: nobody knows. The next
// copy must not find the first in the way, nor lose it.
TEST_F(CopyFaults, AFileThatTheCardGaveInTwoFormsIsNoCopy) {
    card->faults().strike(Fault::Change, Transfer::Read, TestFiles::bytesAt(large, 6 << 20));
    onStateChange = [&](const JobState& state) {
        // The copy is made from the changed byte and the second read gets the right one, the
        // reverse of the test above.
        if (state.copyEnded) card->faults().heal();
    };
    JobState job = newJob();
    run(job);
    EXPECT_EQ(codes(job), "second-read-mismatch");
    EXPECT_EQ(job.verifiedDestinationCount(), 0);
    EXPECT_EQ(job.destinations[0].status(clips[1].path), DestFileStatus::verified);
    // All three clips on both drives, the doubtful one included.
    EXPECT_EQ(PartialCopyCleaner::plan({job}, {}).remove.size(), 2 * clips.size());

    JobState again = newJob();
    // A new job knows nothing of the old one's copies. These two calls hand on which of them were
    // its own and which are in doubt.
    again.ownBadCopies = CopyTraces::ownBadCopies({job}, again.destinations);
    again.doubtful = CopyTraces::doubtful({job});
    // Taken now, because the job runs again below and may then record another checksum.
    const QString earlier = *job.sourceHash(large.path);
    run(again);
    // Or the same job goes on: what the drives keep is told again.
    job.issues.clear();
    run(job);
    for (const JobState& next : {again, job}) {
        // The continued job had recorded the first form of the clip, so it may also report that
        // the card changed. The new job has no such record.
        ASSERT_EQ(codes(next), next.sourceChanged ? "source-changed own-copy-replaced" : "own-copy-replaced");
        EXPECT_TRUE(next.issues.last().requiresAck);
        EXPECT_EQ(next.verifiedDestinationCount(), 2);
    }
    EXPECT_EQ(again.phase, JobPhase::done);
    // On each drive the replaced copy must still exist at the place derived from its path and
    // checksum, with the bytes of the first read.
    for (const DestinationState& drive : again.destinations)
        EXPECT_EQ(RawIO::hashFile(drive.rootPath + u'/' + SetAside::placeOf(large.path, earlier),
                                  {job.primary()}, 1 << 20)
                      .value(job.primary()),
                  earlier);
}

TEST_F(CopyFaults, CancelWorksInEveryPhase) {
    struct Case {
        const char* name;
        TestDrive* hanging;
        Transfer transfer;
        // False arms the fault before the run. True waits for the end of copying, so that the hang
        // falls into the checks.
        bool afterCopying;
    };
    for (const Case& test : {Case{"copying", first.get(), Transfer::Write, false},
                             Case{"reading", card.get(), Transfer::Read, false},
                             Case{"verifying", first.get(), Transfer::Read, true},
                             Case{"second read", card.get(), Transfer::Read, true}}) {
        SCOPED_TRACE(test.name);
        const auto hang = [&] {
            test.hanging->faults().strike(Fault::Hang, test.transfer, TestFiles::bytesAt(large, 6 << 20));
        };
        JobState job = newJob();
        // A folder for each case, such as “Day1/A001copying”. In a shared one the clips of the
        // case before would be found complete.
        job.destinations[0].rootPath += test.name;
        job.destinations[1].rootPath += test.name;
        if (!test.afterCopying) hang();
        onStateChange = [&](const JobState& state) {
            if (test.afterCopying && state.copyEnded && state.phase == JobPhase::copying) hang();
        };
        cancel = std::make_shared<CancelToken>();
        // run() blocks, so somebody else has to cancel. The drive counts its strikes over all
        // cases, hence one more than so far. It is healed only after run() has returned, so the
        // cancel must work while the transfer still hangs.
        std::thread user([&] {
            EXPECT_TRUE(test.hanging->faults().waitUntilStruck(test.hanging->faults().struck() + 1));
            cancel->cancel();
        });
        run(job);
        user.join();
        test.hanging->faults().heal();
        EXPECT_EQ(job.phase, JobPhase::cancelled);
        // A drive that was silent when the user cancelled is not reported as failed.
        EXPECT_EQ(codes(job), "");
        for (const DestinationState& destination : job.destinations)
            for (const DestFileState& file : destination.files)
                EXPECT_TRUE(file.status == DestFileStatus::copied || file.status == DestFileStatus::verified);
    }
}

TEST_F(CopyFaults, TheOnlyDriveFillsAndTheCardIsNotSuspected) {
    first->fillUp(8 << 20);
    JobState job = newJob();
    job.destinations.removeLast();
    job.mode = CopyMode::sequential;  // so that the later files are never read
    run(job);
    // No issue about the card, although some of its files were not read at all.
    EXPECT_EQ(codes(job), "dest-offline dest-write");
    EXPECT_FALSE(job.secondReadDone);
    // Gives the room back, after which the same job can finish.
    QFile::remove(first->path(".filler"));
    run(job);
    EXPECT_EQ(job.phase, JobPhase::done);
}

TEST_F(CopyFaults, ADriveThatCannotBeFlushedIsNotTrusted) {
    JobState job = newJob();
    // The flag applies to this folder itself and not to those below it: clips under DCIM are
    // untouched, but nothing new can be created beside them.
    const QString folder = job.destinations[1].rootPath;
    onStateChange = [&](const JobState& state) {
        // The last clip is there but the copying has not ended, so all that remains for this drive
        // is what the engine does to finish.
        if (state.destinations[1].status(clips.last().path) == DestFileStatus::copied && !state.copyEnded)
            runTool(u"chattr"_s, {"+i", folder});  // no room for anything new: neither a full drive nor EIO
    };
    run(job);
    runTool(u"chattr"_s, {"-i", folder});
    EXPECT_EQ(codes(job), "dest-offline");
    EXPECT_EQ(job.phase, JobPhase::failed);
}

TEST_F(CopyFaults, ADriveThatIsUnmountedAtTheEndIsNamed) {
    JobState job = newJob();
    onStateChange = [&](const JobState& state) {
        // MNT_DETACH takes the mount away at once, even with files open on it, where a plain
        // unmount would be refused as busy. Afterwards the path leads to the bare folder beneath.
        if (state.phase == JobPhase::secondRead) umount2(QFile::encodeName(second->path()), MNT_DETACH);
    };
    run(job);
    EXPECT_EQ(codes(job), "dest-offline");
    EXPECT_TRUE(job.issues[0].message.en.startsWith("“SECOND” failed (the drive disconnected"));
}

TEST_F(CopyFaults, ANameThatADriveCannotStoreIsNamed) {
    first = std::make_unique<TestDrive>(TestDrive::Options{.name = "EXFAT", .fileSystem = "exfat"});
    // exFAT allows no colon in names. One is in a file's name and one in a folder's, and each
    // message must quote the part that is at fault and not the whole path.
    TestFiles::make(card->path(), {{"NOTES/take 1: good.txt", 100}, {"SOUND: A/T001.WAV", 100}});
    JobState job = newJob();
    run(job);
    ASSERT_EQ(codes(job), "dest-write dest-write") << job.issues[0].message.en.toStdString();
    EXPECT_TRUE(job.issues[0].message.en.endsWith("cannot store the name “SOUND: A”."));
    EXPECT_TRUE(job.issues[1].message.en.endsWith("cannot store the name “take 1: good.txt”."));
    // The clips with ordinary names are not held up by the two others.
    expectComplete(job, 0);
    EXPECT_TRUE(job.isVerifiedOn(job.destinations[1]));
}

// File systems that run as a program: their device's cache is only emptied for who may do that.
TEST_F(CopyFaults, CopiesBetweenExFATDisks) {
    first = std::make_unique<TestDrive>(TestDrive::Options{.name = "EXFAT", .fileSystem = "exfat"});
    // The assignment alone would make the new card first and drop the old one only afterwards.
    card = nullptr;
    card = std::make_unique<TestDrive>(TestDrive::Options{.name = "A002", .fileSystem = "exfat"});
    fillCard();
    JobState job = newJob();
    run(job);
    EXPECT_EQ(codes(job), "");
    EXPECT_EQ(job.phase, JobPhase::done);

    JobState ofUser = newJob();
    // A folder of its own, so that the clips are written again and not found from the run before.
    ofUser.destinations[0].rootPath = first->path("ofUser");
    ofUser.destinations.removeLast();
    // Changes the effective user only. The real one stays root, which lets the test return below.
    ASSERT_EQ(seteuid(65534), 0);
    run(ofUser);
    ASSERT_EQ(seteuid(0), 0);
    EXPECT_EQ(codes(ofUser), "read-from-memory");
    EXPECT_TRUE(ofUser.issues[0].isOpen());
    // The copy's drive and the card are both named, as neither could be read past the memory.
    EXPECT_TRUE(ofUser.issues[0].message.en.contains("“EXFAT”, “A002”"));
}

// The program that serves exFAT passes on what its disk could not read as if it were a file's bytes.
TEST_F(CopyFaults, NobodyTrustsAProgramThatHidesErrors) {
    card = nullptr;
    card = std::make_unique<TestDrive>(TestDrive::Options{.name = "A002", .fileSystem = "exfat"});
    fillCard();
    // No name of an image's: those can't fail by themselves.
    const QString disk = card->partition().replace("loop", "card");
    // With -a, cp makes another device node and does not copy the disk's content.
    runTool("cp", {"-a", card->partition(), disk});
    runTool("umount", {card->path()});
    runTool("mount.exfat-fuse", {disk, card->path()});
    // The file system's program goes on by itself, so the mount may appear a little after the
    // command has returned.
    ASSERT_TRUE(eventually([&] { return Mounts::holding(card->path())->fileSystem == "exfat"; }));
    JobState job = newJob();
    run(job);
    // The card goes before the node that it is mounted from, and both before the checks, which may
    // end the test early.
    card = nullptr;
    QFile::remove(disk);
    // This time the run has all rights. The cause is the program in between, so being allowed to
    // empty the cache is not enough.
    ASSERT_EQ(codes(job), "read-from-memory");
    EXPECT_TRUE(job.issues[0].isOpen());
    EXPECT_TRUE(job.issues[0].message.en.startsWith("A read error on “A002” may go unnoticed"));
}

}  // namespace
