#include <gtest/gtest.h>
#include <sys/mount.h>

#include <QDir>
#include <QFile>
#include <filesystem>

#include "Files/AppPaths.h"
#include "Files/SaveProblems.h"
#include "Kit/Eventually.h"
#include "Kit/FilmCrew.h"
#include "Kit/Profile.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClock.h"
#include "Kit/TestFolder.h"
#include "Kit/UsbDisks.h"
#include "Planning/DestinationPicker.h"

// A film set at random, with its crew. After each step, what the application says of the cards must never be
// better than the truth, and it says the same when it starts again.
//
// FILM_SET_STEPS and FILM_SET_SEED take another, longer day than the one that runs with all tests.
namespace {

using namespace std::chrono_literals;

// The folder in which the application keeps what it knows, on a disk of its own that can be full.
class SmallDisk {
public:
    SmallDisk() { mount("tmpfs", path().toUtf8(), "tmpfs", 0, "size=64m"); }
    ~SmallDisk() { umount2(path().toUtf8(), MNT_DETACH); }

    QString path() const { return folder.path(); }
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
    void SetUp() override {
        NEEDS_DISKS();
        home.emplace();
        AppPaths::setOverride(home->path());
        disks.leaveOutService();
        set.emplace(FilmSet::seed());
        open();
        crew.emplace(*set, [this]() -> AutomationController& { return *queue; });
    }

    void TearDown() override {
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
        if (!context->projects->active()) context->projects->add(Project(u"Film"_s), true);
        const auto run = [](CardPipeline& pipeline, const PreparedCard& card, PipelineOptions options) {
            options.analyseClips = false;
            return pipeline.run(card, options);
        };
        queue.emplace(context, CardSteps{.run = run, .launch = 0s, .pause = 200ms});
        queue->setCountdownSeconds(0);
        queue->start(true);
    }

    // What was not stored by now is forgotten, as when the computer crashes.
    void startAgain() {
        namespace fs = std::filesystem;
        const fs::path folder = QFile::encodeName(home->path()).toStdString();
        const fs::path now = QFile::encodeName(TestFolder::unused(u"support"_s)).toStdString();
        fs::copy(folder, now, fs::copy_options::recursive);
        queue.reset();
        context.reset();
        for (const auto& file : fs::directory_iterator(folder)) fs::remove_all(file);
        fs::copy(now, folder, fs::copy_options::recursive);
        fs::remove_all(now);
        open();
    }

    QString restart() {
        home->makeRoom();
        happens([] { return !SaveProblems::concernCards(); });
        crew->settle();
        const auto before = crew->words();
        startAgain();
        crew->settle();
        QStringList changed;
        const auto now = crew->words();
        for (auto word = before.begin(); word != before.end(); ++word)
            if (now.value(word.key(), *word) != *word)
                changed << u"%1: %2, before %3"_s.arg(word.key(), now[word.key()], *word);
        return changed.join(u", "_s);
    }

    QString step() {
        switch (set->random(20)) {
            case 0: {
                const QString difference = restart();
                EXPECT_EQ(difference.toStdString(), "") << "after a restart";
                return u"the application starts again"_s;
            }
            case 1:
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

    void check() { EXPECT_EQ(crew->falseWords().join(u'\n').toStdString(), ""); }

    const Profile profile;
    UsbDisks disks;
    std::optional<SmallDisk> home;
    ContextPtr context;
    std::optional<FilmSet> set;
    std::optional<AutomationController> queue;
    std::optional<FilmCrew> crew;
};

}  // namespace

TEST_F(FilmSetTests, NoCardIsCalledSafeThatIsNot) {
    // It begins with cards that are safe, or there would be nothing to lose.
    crew->copyAll();
    crew->settle();
    crew->acknowledgeAll();
    check();
    EXPECT_GT(crew->safeWords, 0) << crew->state().toStdString();

    const QStringList day = FilmSet::live(
        25, [&] { return step(); },
        [&](const QString& what) {
            // Sometimes the next thing happens before the queue is done with this one. A drive that has lost
            // something stays until somebody had a chance to see it.
            if (set->random(4) == 0 && !what.contains(u"is deleted"_s)) return;
            crew->settle();
            check();
        });
    if (HasFailure()) ADD_FAILURE() << day.join(u'\n').toStdString() << "\n\n" << crew->state().toStdString();
}

// Each of them once ended in green words, at the latest after a restart.
TEST_F(FilmSetTests, NothingMakesACardSafeButItsCopies) {
    FilmSet::Card& card = set->cards[0];
    FilmSet::Drive& drive = set->drives[0];
    const auto shoot = [&] {
        set->inCamera(card, [](Camera& camera, const QString& path) {
            camera.insert(path);  // which also writes its index again
            camera.shoot(path);
        });
    };
    const auto insert = [&] {
        const CardItemPtr before = queue->items().value(0);
        set->insert(card);
        happens([&] { return queue->items().value(0) != before; });
        crew->settle();
    };
    struct Case {
        const char* what;
        std::function<void()> happens;
    };
    for (const Case& one : {Case{"new clips, and pulled before the copy",
                                 [&] {
                                     shoot();
                                     insert();
                                 }},
                            Case{"new clips that somebody left out",
                                 [&] {
                                     shoot();
                                     insert();
                                     queue->cancel(queue->items().first(), true);
                                 }},
                            Case{"new clips while the clock is wrong",
                                 [&] {
                                     TestClock::move(-5h);
                                     shoot();
                                     insert();
                                     TestClock::move(5h);
                                 }},
                            Case{"a folder was deleted, and its drive has left",
                                 [&] {
                                     QDir(drive.disk->path()).removeRecursively();
                                     crew->settle();
                                     drive.disk->eject();
                                 }},
                            Case{"a drive was erased on another computer", [&] {
                                     drive.disk->eject();
                                     drive.disk->format();
                                     drive.disk->connect();
                                     crew->settle();
                                     drive.disk->eject();
                                 }}}) {
        crew->copyAll();
        crew->settle();
        crew->acknowledgeAll();
        const auto isGreen = [&] {
            return std::ranges::any_of(context->history->cards(), [&](const CardRecord& record) {
                return record.cardVolumeUUID == set->volumeOf(card) &&
                       isSafe(queue->standings().of(record).situation);
            });
        };
        ASSERT_TRUE(isGreen()) << one.what << '\n' << crew->state().toStdString();
        queue->setAutomationOn(false);
        set->pull(*card.medium);
        one.happens();
        if (card.medium->isConnected()) set->pull(*card.medium);
        crew->settle();
        EXPECT_FALSE(isGreen()) << one.what << '\n' << crew->state().toStdString();
        startAgain();
        crew->settle();
        EXPECT_FALSE(isGreen()) << one.what << ", after a restart\n" << crew->state().toStdString();
        EXPECT_NE(queue->worstStatus(), TrafficLight::safe) << one.what;
    }
}
