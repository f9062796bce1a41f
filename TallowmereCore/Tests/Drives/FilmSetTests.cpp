/*
 * Runs the application's queue on test drives and compares what it says of the cards with what the
 * drives hold. The fixture keeps the application's files on a small disk; open() builds context
 * and queue from them, and a restart or a kill throws both away and builds them again from a copy
 * of those files. Each copy runs through a wrapper that notes its stage and can hold it there, by
 * way of two atomics shared with the test's thread. One test takes random steps, the others play
 * fixed cases that begin with safe cards and must not end with a green light.
 */
#include <gtest/gtest.h>
#include <sys/mount.h>

#include <QDir>
#include <QFile>
#include <atomic>
#include <filesystem>

#include "Files/AppPaths.h"
#include "Files/JSONStore.h"
#include "Files/SaveProblems.h"
#include "Kit/CameraFiles.h"
#include "Kit/Eventually.h"
#include "Kit/FilmCrew.h"
#include "Kit/Profile.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClock.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/UsbDisks.h"
#include "Planning/DestinationPicker.h"
#include "Workflow/DriveCheck.h"

// A film set at random, with its crew. After each step, what the application says of the cards must never be
// better than the truth, and it says the same when it starts again.
//
// FILM_SET_STEPS and FILM_SET_SEED take another, longer day than the one that runs with all tests.
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

// The folder in which the application keeps what it knows, on a disk of its own that can be full.
class SmallDisk {
public:
    // With 64 MB, fill() reaches the end of the disk soon and leaves the computer's real disk
    // alone.
    SmallDisk() { mount("tmpfs", path().toUtf8(), "tmpfs", 0, "size=64m"); }
    // Detaching works even while some thread still has a file open there. The folder below is a
    // member and is removed after this, when nothing is mounted on it any more.
    ~SmallDisk() { umount2(path().toUtf8(), MNT_DETACH); }

    QString path() const { return folder.path(); }
    // Writes blocks of 4096 bytes until one fails. The flush is needed because QFile buffers, so
    // that write() alone could report success on a full disk. The file stays, and isFull() goes by
    // its existence and not by the free space.
    void fill() const {
        QFile filler(this->filler());
        if (filler.open(QIODevice::WriteOnly))
            while (filler.write(QByteArray(4096, 'x')) == 4096 && filler.flush()) {
            }
    }
    void makeRoom() const { QFile::remove(filler()); }
    bool isFull() const { return QFile::exists(filler()); }

private:
    QString filler() const { return folder.path(u"filler"_s); }
    const TemporaryFolder folder;
};

class FilmSetTests : public testing::Test {
protected:
    // SetUp asks for it and not the constructor, in which the override of a derived class would
    // not be called yet.
    virtual FilmSet::Options options() const { return {}; }

    void SetUp() override {
        NEEDS_DISKS();
        home.emplace();
        // Has to come before open(), so that the application finds its folder on the small disk
        // from the start.
        AppPaths::setOverride(home->path());
        disks.leaveOutService();
        set.emplace(FilmSet::seed(), options());
        open();
        // The crew gets a function and not a pointer, since each restart puts another queue in
        // place. Between two of them it gets null.
        crew.emplace(*set, [this] { return queue ? &*queue : nullptr; });
    }

    void TearDown() override {
        if (home) makeRoom();  // what could not be saved concerns the next test of this process too
        // Queue and context end while the override is still in force, so that anything they write
        // at their end does not go to another folder.
        queue.reset();
        context.reset();
        AppPaths::setOverride(std::nullopt);
    }

    // Without reports as PDF, which take longer than all else.
    void open() {
        const QString folder = home->path();
        context = std::make_shared<TallowmereContext>(
            std::make_shared<ProjectStore>(folder + u"/projects.json"_s),
            std::make_shared<History>(folder + u"/history.json"_s, DestinationPicker::noteCards),
            std::make_shared<JobStore>(folder + u"/Jobs"_s), TestProfile::volumeProvider(),
            std::make_shared<SystemClock>(), nullptr);
        context->setTreatDiskImagesAsSeparateDevices(true);
        // A start that finds an active project in the stored file keeps it, so a restart does not
        // begin a second film.
        if (!context->projects->active()) context->projects->add(Project(u"Film"_s), true);
        // Takes the place of the plain run of a card. The event goes to the earlier listener
        // first, so the queue knows of the stage before the copy is held in it. With haltsAt at
        // copying, for example, the copy's thread waits in its first copying event until the test
        // sets haltsAt back to detected.
        const auto run = [this](CardPipeline& pipeline, const PreparedCard& card, PipelineOptions options) {
            options.analyseClips = false;
            const auto tell = pipeline.onEvent;
            pipeline.onEvent = [this, tell](const PipelineEvent& event) {
                tell(event);
                reached = event.stage;
                eventually([&] { return haltsAt != event.stage; });
            };
            return pipeline.run(card, options);
        };
        queue.emplace(context, CardSteps{.run = run, .launch = 0s, .pause = 200ms});
        // Each start sets this to zero again, which also ends the long countdown that
        // insertInCountdown() asks for.
        queue->setCountdownSeconds(0);
        queue->start(true);
    }

    void makeRoom() {
        // Removing the filler is not enough. What failed to be saved has to be saved again first,
        // or a restart right after this would lose it.
        home->makeRoom();
        happens([] { return !SaveProblems::concernCards(); });
    }

    // What was not stored by now is forgotten, as when the computer crashes. `meanwhile` happens before the
    // application starts again.
    void startAgain(const std::function<void()>& meanwhile = nullptr) {
        // The files are copied while the application still runs. Whatever queue and context write
        // as they end is deleted in goBackTo(), as a crash would not have let them write it.
        const fs::path kept = keepSupport();
        goBackTo(kept, meanwhile);
    }

    // The same in the middle of a copy.
    void killInCopy(PipelineStage stage, const std::function<void()>& meanwhile = nullptr) {
        // Files are only half-written for a moment, which would be over when the queue has heard of it.
        const bool waitsForFile = stage == PipelineStage::copying && haltsAt != stage;
        // When a half-written file is wanted, any running card will do, as the loop below watches
        // the drives itself. Otherwise a later stage counts too, because a short one can be over
        // before anybody looks.
        const auto isReached = [&](const CardItemPtr& item) {
            return item->state().isRunning() && (waitsForFile || item->state().stage >= stage);
        };
        // The second condition ends the wait when the copies are already done and no card will
        // reach the stage any more.
        happens([&] { return std::ranges::any_of(queue->items(), isReached) || !queue->devicesInUse(); });
        // Looks without a pause, since a .tmpart file may exist only briefly. A copy that has got
        // beyond the stage ends the loop as well. In the other branch a random delay moves the
        // kill to different points within a stage.
        if (waitsForFile)
            while (halfWritten() == 0 && reached <= stage) {
            }
        else
            std::this_thread::sleep_for(std::chrono::milliseconds(set->random(30)));
        fs::path kept;
        // The application's files are taken inside keepMoment(), so that they belong to the same
        // moment that goBack() returns the drives to. Files older or newer than the drives would
        // be a state that no crash leaves behind.
        set->keepMoment([&] { kept = keepSupport(); });
        // A copy that is held at its stage has to be let go, or it could not react to being
        // cancelled.
        haltsAt = PipelineStage::detected;
        // What it does from now on is forgotten, but it has to end.
        happens([&] {
            // Repeated at each look, because a card that was only queued may have started since
            // the last one.
            for (const CardItemPtr& item : queue->items())
                if (item->state().isRunning() || item->state().queued) queue->cancel(item, true);
            return !queue->devicesInUse();
        });
        // This runs after the old queue has gone and before the new one exists, so that neither of
        // them watches the drives change back.
        goBackTo(kept, [&] {
            set->goBack();
            if (meanwhile) meanwhile();
        });
    }

    // Counts the .tmpart files on all drives of the set. Copies may rename or remove files during
    // the walk; an error then ends the walk of that drive and what was counted so far stands. A
    // drive that is not connected adds nothing.
    int halfWritten() const {
        int files = 0;
        for (const FilmSet::Drive& drive : set->drives) {
            std::error_code isChanging;
            const fs::path root = QFile::encodeName(drive.disk->path()).toStdString();
            for (fs::recursive_directory_iterator file(root, isChanging), end; !isChanging && file != end;
                 file.increment(isChanging))
                files += file->path().extension() == ".tmpart";
        }
        return files;
    }

    // The application's files as they are at this moment, while it may be writing there.
    fs::path keepSupport() const {
        const fs::path kept = QFile::encodeName(TestFolder::unused(u"support"_s)).toStdString();
        const QString path = QString::fromStdString(kept.string());
        std::error_code isChanging;
        const auto isSame = [&] {
            try {
                return TestFiles::listing(path) == TestFiles::listing(home->path());
            } catch (const std::exception&) {
                return false;  // a file has just gone
            }
        };
        // A copy made during a save could hold the old state of one file and the new state of
        // another. It is therefore made anew until it succeeds and both folders have the same
        // listing, which also compares contents. A file that vanishes during the comparison counts
        // as a difference.
        do {
            fs::remove_all(kept);
            fs::copy(support(), kept, fs::copy_options::recursive, isChanging);
        } while (isChanging || !isSame());
        return kept;
    }
    fs::path support() const { return QFile::encodeName(home->path()).toStdString(); }

    void goBackTo(const fs::path& kept, const std::function<void()>& meanwhile) {
        // The queue uses the context and goes first. Both must be gone before the files are
        // exchanged, or they could write over the older state.
        queue.reset();
        context.reset();
        for (const auto& file : fs::directory_iterator(support())) fs::remove_all(file);
        // The application starts again on a disk with room, even if it was full before. With the
        // filler, isFull() would stay true too.
        fs::remove(kept / "filler");
        // Some thread of its, such as the log's, may still have written something.
        fs::copy(kept, support(), fs::copy_options::recursive | fs::copy_options::overwrite_existing);
        fs::remove_all(kept);
        // The older files are back by now and nobody has read them yet, so this is the place to
        // damage or delete them.
        if (meanwhile) meanwhile();
        open();
    }

    // Returns the words that differ after a restart. Room is made and the queue settles first,
    // because something not yet saved would rightly be forgotten and look like a difference.
    QString restart() {
        makeRoom();
        crew->settle();
        const auto before = crew->words();
        startAgain();
        crew->settle();
        QStringList changed;
        const auto now = crew->words();
        // A word that is gone afterwards falls back to its old value and does not count, nor does
        // a new one. If A and B were known before and only A is known now, with another word, the
        // result names A alone.
        for (auto word = before.begin(); word != before.end(); ++word)
            if (now.value(word.key(), *word) != *word)
                changed << u"%1: %2, before %3"_s.arg(word.key(), now[word.key()], *word);
        return changed.join(u", "_s);
    }

    QString dieInCopy() {
        makeRoom();  // or all that follows would be doubtful
        FilmSet::Card& card = set->any(set->cards);
        set->pull(*card.medium);
        set->inCamera(card, [&](Camera& camera, const QString& path) {
            // A clip whose copy takes longer than a moment.
            const QString clip = path + u'/' + camera.shoot(path).first();
            const QByteArray noise = TestFiles::content(1'500'000, quint64(set->random(1 << 30)));
            // The noise replaces what the camera wrote, but an .MP4 still has to be built as a
            // movie.
            TestFiles::write(clip, clip.endsWith(u".MP4"_s) ? CameraFiles::movie(noise) : noise);
            // Writing the clip again gave it the time of the computer, so it gets that of the
            // camera back.
            TestFiles::setModified(clip, camera.now);
        });
        queue->setAutomationOn(false);
        // Has to happen before the copy starts. The last stage of an earlier copy would otherwise
        // end the wait for a half-written file in killInCopy() at once.
        reached = PipelineStage::detected;
        crew->copyAll();
        if (!queue->devicesInUse()) return {};
        const int stages = int(PipelineStage::reports) - int(PipelineStage::preflight);
        // Both ends are included: if reports came 5 stages after preflight, random(6) would give 0
        // to 5.
        const auto stage = PipelineStage(int(PipelineStage::preflight) + set->random(stages + 1));
        int parts = 0;
        // Counted after the drives went back to the moment of the kill, so it is what the next
        // start finds there.
        killInCopy(stage, [&] { parts = halfWritten(); });
        return u"the application is killed while %1, with %2 half-written files"_s.arg(rawValue(stage))
            .arg(parts);
    }

    // Does one random thing and returns words for the log of the day. Of 22 numbers, 12 go to the
    // film set, 6 to the crew, 2 to a kill during a copy, and one each to a restart and to the
    // full disk.
    QString step() {
        switch (set->random(22)) {
            case 20:
            case 21:
                return dieInCopy();
            case 0: {
                const QString difference = restart();
                EXPECT_EQ(difference.toStdString(), "") << "after a restart";
                return u"the application starts again"_s;
            }
            case 1:
                // Only removes the filler, without waiting for failed saves as makeRoom() of the
                // fixture does. The next step may therefore meet an application that has not
                // caught up yet.
                if (home->isFull())
                    home->makeRoom();
                else
                    home->fill();
                return home->isFull() ? u"the computer's disk is full"_s : u"it has room again"_s;
            case 2:
            case 3:
            case 4:
            case 5:
            case 6:
            case 7:
                return crew->act();
            default:
                return set->goOn();
        }
    }

    // What the crew and the cameras do in the cases below.
    void shoot(FilmSet::Card& card) {
        set->inCamera(card, [](Camera& camera, const QString& path) {
            camera.insert(path);  // which also writes its index again
            camera.shoot(path);
        });
    }
    void renew(FilmSet::Card& card) {
        card.medium->format();
        set->inCamera(card, [](Camera& camera, const QString& path) {
            camera.format(path);
            camera.shoot(path, 2);
        });
    }
    void insert(FilmSet::Card& card) {
        // The queue puts a new card first, so another item at the front means that it has arrived.
        // On an empty queue value(0) is null, which makes this work for the first card too.
        // Callers can rely on items().first() being this card.
        const CardItemPtr before = queue->items().value(0);
        set->insert(card);
        happens([&] { return queue->items().value(0) != before; });
        crew->settle();
    }
    void insertInCountdown(FilmSet::Card& card) {
        // An hour is long enough for the countdown still to run when the case pulls or stops it.
        // Automation has to be on, as expectNothingGreen() has switched it off.
        queue->setCountdownSeconds(3600);
        queue->setAutomationOn(true);
        insert(card);
        EXPECT_TRUE(queue->items().first()->state().countdown);
    }
    void copy(FilmSet::Card& card) {
        insert(card);
        queue->startNow(queue->items().first());
        crew->settle();
        crew->acknowledgeAll();
    }
    void stopCopy() {
        const CardItemPtr card = queue->items().first();
        // The order matters. The halt is set before the start, so that the copy cannot slip past
        // it, and the card is cancelled while the copy waits. Let go any earlier, a small card
        // might be finished before the cancel arrives.
        haltsAt = PipelineStage::copying;
        queue->startNow(card);
        EXPECT_TRUE(happens([&] { return card->state().stage == haltsAt; })) << crew->state().toStdString();
        queue->cancel(card, true);
        haltsAt = PipelineStage::detected;
        crew->settle();
    }
    // One of the card's clips has other bytes on this drive.
    void damage(const FilmSet::Card& card, const TestDrive& drive) {
        const QString clip = set->lastOn(card).files.last();
        const auto copies = TestFiles::listing(drive.path());
        // The listing leads from paths to contents, so the copy is found by what it holds,
        // whatever its name and folder on the drive.
        const QString path = drive.path(copies.key(clip));
        QByteArray content = TestFiles::read(path);
        // One bit in the middle changes, and the time is put back below. Size and time stay the
        // same, so that only reading the bytes can show the damage. The clip must not be empty.
        content[content.size() / 2] ^= 1;
        const fs::path file = QFile::encodeName(path).toStdString();
        const auto modified = fs::last_write_time(file);
        TestFiles::write(path, content);
        fs::last_write_time(file, modified);
    }

    struct Case {
        const char* what;
        std::function<void()> happens;
    };
    // It begins with safe cards. After each case, one of them is not backed up.
    void expectNothingGreen(const std::vector<Case>& cases) {
        for (const Case& one : cases) {
            SCOPED_TRACE(one.what);
            // The cases share one film set, and each finds the drives as the one before left them.
            // Everything is therefore copied again until the light is green; without that start, a
            // missing green at the end would prove nothing.
            crew->copyAll();
            crew->settle();
            queue->startAll();  // those that a lost copy was found of only now
            crew->settle();
            crew->acknowledgeAll();
            ASSERT_EQ(queue->worstStatus(), TrafficLight::safe) << crew->state().toStdString();
            // From here on a card that is inserted is not copied by itself, so the case alone
            // decides what happens to it.
            queue->setAutomationOn(false);
            for (const FilmSet::Card& card : set->cards) set->pull(*card.medium);
            one.happens();
            // With no card connected, the answer has to come from what the application remembers.
            for (const FilmSet::Card& card : set->cards) set->pull(*card.medium);
            crew->settle();
            expectNotGreen();
            // The second look shows that the doubt was also stored and did not live in memory
            // only.
            startAgain();
            crew->settle();
            expectNotGreen();
            if (HasFailure()) return;
        }
    }
    void expectNotGreen() {
        check();
        EXPECT_NE(queue->worstStatus(), TrafficLight::safe) << crew->state().toStdString();
    }

    void check() { EXPECT_EQ(crew->falseWords().join(u'\n').toStdString(), ""); }

    const Profile profile;
    UsbDisks disks;
    // Filled in SetUp once disks are known to be available, so TearDown has to expect it empty.
    // The members go in reverse order: the crew before the set and the queue, and this disk after
    // all that was built on it.
    std::optional<SmallDisk> home;
    ContextPtr context;
    std::optional<FilmSet> set;
    std::optional<AutomationController> queue;
    std::optional<FilmCrew> crew;
    std::atomic<PipelineStage> reached = PipelineStage::detected;  // by the copy that runs
    std::atomic<PipelineStage> haltsAt =
        PipelineStage::detected;  // each copy waits there; none does at the first stage
};

class AnyFilmSet : public FilmSetTests {
    FilmSet::Options options() const override { return {.hasTwins = true}; }
};

}  // namespace

TEST_F(AnyFilmSet, CallsNoCardSafeThatIsNot) {
    // It begins with cards that are safe, or there would be nothing to lose.
    crew->copyAll();
    crew->settle();
    crew->acknowledgeAll();
    check();
    // An application that never calls anything safe would pass each check, so some safe words are
    // required first.
    EXPECT_GT(crew->safeWords, 0) << crew->state().toStdString();

    const QStringList day = FilmSet::live(
        18, [&] { return step(); },
        [&](const QString& what) {
            // Sometimes the next thing happens before the queue is done with this one. A drive that has lost
            // something stays until somebody had a chance to see it.
            if (set->random(4) == 0 && !what.contains(u"is deleted"_s)) return;
            // About one step in four skips this, so that the following step meets a queue that is
            // still busy.
            crew->settle();
            check();
        });
    if (!HasFailure()) {
        makeRoom();
        // Being careful is not enough: when all is put right, the application must also be able to
        // say so.
        EXPECT_EQ(crew->endInGreen().toStdString(), "");
        check();
    }
    // The steps of the day are printed with the failure, since a random day cannot be understood
    // from its last state alone.
    if (HasFailure()) ADD_FAILURE() << day.join(u'\n').toStdString() << "\n\n" << crew->state().toStdString();
}

// Each of them once ended in green words, at the latest after a restart.
TEST_F(FilmSetTests, NoCardIsSafeBeforeItIsCopied) {
    FilmSet::Card &card = set->cards[0], &another = set->cards[1];
    expectNothingGreen({{"new clips, and pulled before the copy",
                         [&] {
                             shoot(card);
                             insert(card);
                         }},
                        {"new clips, and somebody held the countdown",
                         [&] {
                             shoot(card);
                             insertInCountdown(card);
                             queue->stopCountdown(queue->items().first());
                         }},
                        {"new clips that somebody left out",
                         [&] {
                             shoot(card);
                             insert(card);
                             queue->cancel(queue->items().first(), true);
                         }},
                        {"new clips whose copy was stopped",
                         [&] {
                             shoot(card);
                             insert(card);
                             stopCopy();
                         }},
                        {"new clips, and the application was killed in their copy",
                         [&] {
                             shoot(card);
                             insert(card);
                             haltsAt = PipelineStage::copying;
                             queue->startNow(queue->items().first());
                             // With the halt set to the same stage, killInCopy() does not look for
                             // a half-written file. The card is pulled after the drives went back,
                             // so the new start does not see it.
                             killInCopy(PipelineStage::copying, [&] { set->pull(*card.medium); });
                         }},
                        {"another card was pulled in its countdown",
                         [&] {
                             renew(another);
                             insertInCountdown(another);
                         }},
                        {"another card was left out, and one more was copied since", [&] {
                             renew(another);
                             insert(another);
                             queue->cancel(queue->items().first(), false);
                             // The card copied last is in order, so the doubt has to come from the
                             // one before it.
                             shoot(card);
                             copy(card);
                         }}});
}

TEST_F(FilmSetTests, NoCardStaysSafeWithoutItsCopies) {
    FilmSet::Card& card = set->cards[0];
    TestDrive &drive = *set->drives[0].disk, &other = *set->drives[1].disk;
    const auto erase = [&] {
        drive.eject();
        drive.format();
        drive.connect();
        crew->settle();
    };
    expectNothingGreen({{"a folder was deleted, and its drive has left",
                         [&] {
                             QDir(drive.path()).removeRecursively();
                             // The queue gets time to notice the loss while the drive is there.
                             // Afterwards it can only remember it.
                             crew->settle();
                             drive.eject();
                         }},
                        {"a drive was erased on another computer",
                         [&] {
                             erase();
                             drive.eject();
                         }},
                        {"both copies were made on one drive, which was erased in between",
                         [&] {
                             other.eject();
                             shoot(card);
                             copy(card);
                             // The first copy is lost here, so in the end the drive holds one copy
                             // although two were made.
                             erase();
                             crew->useDrives();
                             set->pull(*card.medium);
                             copy(card);
                         }},
                        {"a copy was damaged, which a clock that was ahead has proved",
                         [&] {
                             // At noon the copy is noted for 15:00, and the check that finds the
                             // damage runs at noon again. Whoever takes the latest entry for the
                             // truth would believe the copy.
                             TestClock::move(3h);
                             shoot(card);
                             copy(card);
                             TestClock::move(-3h);
                             damage(card, drive);
                             const auto volume = context->volumes->volumeFor(drive.path());
                             // If the check found nothing, the case would not test what it says.
                             EXPECT_TRUE(DriveCheck{.context = context}.drive(*volume).hasDifferences());
                         }},
                        {"the camera has begun again with the same names, and nothing of it was copied", [&] {
                             set->inCamera(card, [](Camera& camera, const QString& path) {
                                 // The new clips get names that the drives already know from
                                 // earlier copies, so names alone would make them look copied.
                                 camera.renumber();
                                 camera.format(path);
                                 camera.shoot(path, 2);
                             });
                             insert(card);
                             stopCopy();
                         }}});
}

TEST_F(FilmSetTests, NoDayIsSafeWithoutAllItsCards) {
    FilmSet::Card &card = set->cards[0], &another = set->cards[1];
    expectNothingGreen({{"new clips while the clock is wrong",
                         [&] {
                             // At noon the card is noted for 07:00, which may be before its last
                             // copy. The order of the times must not hide the new clips.
                             TestClock::move(-5h);
                             shoot(card);
                             insert(card);
                             TestClock::move(5h);
                         }},
                        {"a card that goes on for days, whose copy was stopped today",
                         [&] {
                             TestClock::move(24h);
                             shoot(another);
                             copy(another);
                             // The new day is green with the other card alone. What takes the
                             // green away must be the card from the day before.
                             EXPECT_EQ(queue->worstStatus(), TrafficLight::safe)
                                 << crew->state().toStdString();
                             shoot(card);
                             insert(card);
                             stopCopy();
                         }},
                        {"a card of another project has one copy", [&] {
                             ProjectStore& projects = *context->projects;
                             const QUuid film = projects.active()->id;
                             for (const Project& project : projects.projects())
                                 if (project.id != film) projects.setActive(project.id);
                             set->drives[2].disk->eject();
                             renew(another);
                             copy(another);
                             // The film is active again before the light is read, while the card
                             // lacking a copy belongs to another project.
                             projects.setActive(film);
                         }}});
}

// The application remembers it until it ends, so that each of them needs a process of its own.
class LostKnowledge : public FilmSetTests, public testing::WithParamInterface<const char*> {};

TEST_P(LostKnowledge, MakesNoCardSafe) {
    if (JSONStore::essentialDataLost()) GTEST_SKIP() << "Another test of this process has lost something";
    FilmSet::Card& card = set->cards[0];
    // The std::string makes this compare the text and not two pointers.
    const bool isFull = GetParam() == std::string("FullDisk");
    expectNothingGreen({{GetParam(), [&] {
                             if (isFull) home->fill();
                             shoot(card);
                             insert(card);
                             set->pull(*card.medium);
                             crew->settle();
                             // The restart in expectNothingGreen() follows, and it drops the
                             // filler.
                             if (isFull) return;
                             startAgain([&] {
                                 // As after a power cut. What the file before it says is older.
                                 TestFiles::write(home->path() + u"/history.json"_s, "{");
                                 QFile::remove(home->path() + u"/seen-cards.json"_s);
                             });
                         }}});
    // Read by a new object from the disk, so this tests what was stored and not what the running
    // queue knows.
    EXPECT_TRUE(SeenCards(home->path() + u"/seen-cards.json"_s).loss()) << "The next process has to know it";
    // Once somebody has accepted the loss, copying everything again has to lead back to green.
    queue->acceptDataLoss();
    crew->copyAll();
    crew->settle();
    crew->acknowledgeAll();  // at the end of a night, a card goes on into the next day
    EXPECT_EQ(queue->worstStatus(), TrafficLight::safe) << crew->state().toStdString();
}

INSTANTIATE_TEST_SUITE_P(OfCards, LostKnowledge, testing::Values("DamagedHistory", "FullDisk"),
                         [](const auto& test) { return std::string(test.param); });
