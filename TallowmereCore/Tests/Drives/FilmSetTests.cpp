#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <random>

#include "Automation/AutomationController.h"
#include "Cards/MediaTypes.h"
#include "Kit/Cameras.h"
#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "Kit/UsbDisks.h"

// A film set at random: cameras go on with their cards, cards and drives come and go, copies are stopped,
// drives are erased, the application starts again. After each step the truth is known by comparing files, and
// what the application says of the cards must never be better than that.
//
// FILM_SET_STEPS and FILM_SET_SEED take another, longer day than the one that runs with all tests.
namespace {

using namespace std::chrono_literals;
using Listing = QMap<QString, QString>;  // checksums by relative path

int number(const char* name, int standard) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : standard;
}

Listing footage(const QString& folder) {
    Listing found = TestFiles::listing(folder);
    found.removeIf([](const auto& file) { return !MediaTypes::isFootage(file.key()); });
    return found;
}

class FilmSet : public testing::Test {
protected:
    struct Card {
        std::unique_ptr<TestDrive> medium;
        std::unique_ptr<Camera> camera;
    };
    struct Drive {
        std::unique_ptr<TestDrive> disk;
        QSet<QString> holds;  // the checksums of its files when it was last connected
    };

    void SetUp() override {
        NEEDS_DISKS();
        for (const auto model : {Camera::Model::fx3, Camera::Model::gopro, Camera::Model::photo}) {
            Card card{
                std::make_unique<TestDrive>(TestDrive::Options{
                    .name = u"CARD%1"_s.arg(cards.size() + 1), .fileSystem = "exfat", .connected = false}),
                std::make_unique<Camera>(model)};
            cards.push_back(std::move(card));
            inCamera(cards.back(), [](Camera& camera, const QString& path) {
                camera.format(path);
                camera.shoot(path, 2);
            });
        }
        for (const char* name : {"FILM_A", "FILM_B"})
            drives.push_back({std::make_unique<TestDrive>(TestDrive::Options{.name = name}), {}});
        open();
        for (const Drive& drive : drives)
            queue->useAsDestination(*film.context->volumes->volumeFor(drive.disk->path()));
        settle();
    }

    void TearDown() override { queue.reset(); }

    void open() {
        film.leaveOutPDF();
        const auto run = [](CardPipeline& pipeline, const PreparedCard& card, PipelineOptions options) {
            options.analyseClips = false;
            return pipeline.run(card, options);
        };
        queue.emplace(film.context, CardSteps{.run = run, .launch = 0s, .pause = 200ms});
        queue->setCountdownSeconds(0);
        queue->start(true);
    }

    bool isCardBeingLookedAt() const {
        return std::ranges::any_of(film.context->history->seen.cards(), [&](const CardSight& sight) {
            return !sight.isRead && std::ranges::any_of(cards, [&](const Card& card) {
                return card.medium->isConnected() && sight.volumeUUID == uuids.value(card.medium->image());
            });
        });
    }

    // The application may eject it again as soon as it is copied.
    void insert(const Card& card) {
        card.medium->connect();
        if (const auto volume = film.context->volumes->volumeFor(card.medium->path()); volume && volume->uuid)
            seen[uuids[card.medium->image()] = *volume->uuid] = footage(card.medium->path());
    }

    // Until nothing happens by itself any more.
    void settle() {
        qint64 revision = -1;
        auto quietSince = std::chrono::steady_clock::now();
        happens([&] {
            const bool isQuiet =
                !queue->devicesInUse() && revision == queue->revision() && !isCardBeingLookedAt();
            if (!isQuiet) quietSince = std::chrono::steady_clock::now();
            revision = queue->revision();
            return std::chrono::steady_clock::now() - quietSince > 700ms;
        });
        for (Drive& drive : drives)
            if (drive.disk->isConnected()) {
                const auto files = TestFiles::listing(drive.disk->path()).values();
                drive.holds = {files.begin(), files.end()};
            }
    }

    static void inCamera(Card& card, const std::function<void(Camera&, const QString&)>& use) {
        card.medium->inCamera([&](const QString& path) { use(*card.camera, path); });
    }

    // No card is safe any more that has a copy in a folder which is gone.
    bool isLossKnown(const TestDrive& drive) const {
        const auto volume = film.context->volumes->volumeFor(drive.path());
        return std::ranges::none_of(film.context->history->cards(), [&](const CardRecord& record) {
            return isSafe(queue->standings().of(record).situation) &&
                   std::ranges::any_of(record.copies, [&](const VerifiedCopy& copy) {
                       return copy.volumeUUID == volume->uuid &&
                              !QFile::exists(drive.path(*copy.pathInVolume));
                   });
        });
    }

    static void pull(TestDrive& disk) {
        try {
            disk.pull();
        } catch (const std::runtime_error&) {
            disk.eject();  // the application has ejected it already
        }
    }

    void copyAll() {
        for (const Drive& drive : drives) drive.disk->connect();
        for (const Card& card : cards) insert(card);
        settle();
        queue->startAll();
    }

    void acknowledgeAll() {
        for (const CardRecord& record : film.context->history->cards())
            for (const Issue& issue : record.issues)
                film.context->history->acknowledge(record.id, issue.id, "Ada", currentDate());
    }

    QString step() {
        const auto pick = [&](auto& list) -> auto& {
            return list[random() % list.size()];
        };
        Card& card = pick(cards);
        Drive& drive = pick(drives);
        const CardItemPtr item = queue->items().isEmpty() ? nullptr : pick(queue->items());
        switch (random() % 19) {
            case 0:
            case 1:
            case 2:
                if (card.medium->isConnected()) break;
                insert(card);
                return "a card is inserted";
            case 3:
            case 4:
                if (!card.medium->isConnected()) break;
                pull(*card.medium);
                return "a card is pulled";
            case 5:
            case 6:
                if (card.medium->isConnected()) break;
                inCamera(card, [](Camera& camera, const QString& path) {
                    camera.insert(path);
                    camera.shoot(path);
                });
                return "a camera goes on with its card";
            case 7: {
                if (card.medium->isConnected()) break;
                inCamera(card, [](Camera& camera, const QString& path) {
                    if (const QStringList clips = camera.footage(path); !clips.isEmpty())
                        camera.erase(path, clips[0]);
                });
                return "a clip is deleted";
            }
            case 8:
                if (card.medium->isConnected()) break;
                if (random() % 2 == 0) card.medium->format();  // with a new id
                inCamera(card, [](Camera& camera, const QString& path) {
                    camera.renumber();
                    camera.format(path);
                    camera.shoot(path, 2);
                });
                return "a card is formatted and shot again with the same names";
            case 9:
                if (!item) break;
                queue->cancel(item, true);
                return "somebody stops a card or leaves it out";
            case 10:
                if (!item) break;
                queue->startNow(item);
                return "somebody starts a card";
            case 11:
                if (drive.disk->isConnected())
                    pull(*drive.disk);
                else
                    drive.disk->connect();
                return "a drive goes or comes";
            case 12: {
                if (!drive.disk->isConnected()) break;
                const QStringList folders =
                    QDir(drive.disk->path()).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
                if (folders.isEmpty()) break;
                QDir(drive.disk->path(pick(folders))).removeRecursively();
                queue->recheckBackups(0);
                EXPECT_TRUE(happens([&] { return isLossKnown(*drive.disk); }, 30s))
                    << "the loss is not noticed";
                return "a folder is deleted on a drive";
            }
            case 13:
                queue->setAutomationOn(!queue->automationOn());
                return "the automation is switched";
            case 14: {
                const QString difference = restart();
                EXPECT_EQ(difference.toStdString(), "") << "after a restart";
                return "the application starts again";
            }
            case 16:
            case 17:
            case 18:
                copyAll();
                return "everything is connected and started";
            case 15:
                acknowledgeAll();
                return "everything is acknowledged";
        }
        return {};
    }

    // What the application says of the cards that are not in a reader.
    QMap<QString, int> words() const {
        QMap<QString, int> words;
        for (const CardRecord& record : film.context->history->cards()) {
            const bool isThere = std::ranges::any_of(cards, [&](const Card& card) {
                if (!card.medium->isConnected()) return false;
                const auto volume = film.context->volumes->volumeFor(card.medium->path());
                return volume && volume->uuid == record.cardVolumeUUID;
            });
            if (!isThere) words[record.roll] = int(queue->standings().of(record).situation);
        }
        return words;
    }

    QString restart() {
        settle();
        const auto before = words();
        queue.reset();
        film.restart();
        open();
        settle();
        QStringList changed;
        const auto now = words();
        for (auto word = before.begin(); word != before.end(); ++word)
            if (now.contains(word.key()) && now[word.key()] != *word)
                changed << u"%1: %2, before %3"_s.arg(word.key()).arg(now[word.key()]).arg(*word);
        return changed.join(u", "_s);
    }

    bool isCopied(const QString& file) const {
        return std::ranges::any_of(drives, [&](const Drive& drive) { return drive.holds.contains(file); });
    }
    bool isWhole(const QStringList& files) const {
        return std::ranges::all_of(files, [&](const QString& file) {
            return std::ranges::count_if(drives,
                                         [&](const Drive& drive) { return drive.holds.contains(file); }) >= 2;
        });
    }

    // Nobody calls a card safe whose content is not whole on two drives.
    // What the application knows, for whoever reads why a day went wrong.
    std::string state() const {
        QStringList lines;
        for (const CardRecord& record : film.context->history->cards()) {
            QStringList copies;
            for (const VerifiedCopy& copy : record.copies)
                copies << copy.volumeName + (copy.lostAt ? u" (lost)"_s : QString());
            lines << u"%1 on %2: situation %3, %4, copies %5, %6 files, %7"_s.arg(
                record.roll, record.cardVolumeUUID.value_or(QString()).left(8),
                QString::number(int(queue->standings().of(record).situation)), rawValue(record.status),
                copies.join(u'+'), QString::number(record.files.size()),
                record.notSafeReason().value_or(LText()).en);
        }
        for (const CardSight& sight : film.context->history->seen.cards())
            lines << u"seen %1: %2, %3 files"_s.arg(sight.volumeUUID.value_or(sight.name).left(8),
                                                    rawValue(sight.fate),
                                                    QString::number(sight.files.size()));
        for (const CardItemPtr& item : queue->items())
            lines << u"queue %1: %2 %3"_s.arg(item->state().logName(), rawValue(item->state().stage),
                                              item->state().message.value_or(LText()).en);
        return lines.join(u'\n').toStdString();
    }

    void check() {
        for (const CardRecord& record : film.context->history->cards()) {
            if (!isSafe(queue->standings().of(record).situation) || !record.cardVolumeUUID) continue;
            // A former roll, whose clips have all gone from the card, may stay green.
            const Listing& onCard = seen[*record.cardVolumeUUID];
            const bool isOnCard =
                std::any_of(onCard.constKeyValueBegin(), onCard.constKeyValueEnd(), [&](const auto& file) {
                    return record.fileHashes.contains(file.first) && isCopied(file.second);
                });
            if (!isOnCard) continue;
            ++safeWords;
            EXPECT_TRUE(isWhole(onCard.values())) << record.roll.toStdString() << " is called safe";
        }
        if (queue->worstStatus() != TrafficLight::safe) return;
        for (auto card = seen.begin(); card != seen.end(); ++card)
            EXPECT_TRUE(isWhole(card->values())) << "the light is green for " << card.key().toStdString();
    }

    std::mt19937 random{std::mt19937::result_type(number("FILM_SET_SEED", 1))};
    UsbDisks disks;
    TestProduction film;
    std::vector<Card> cards;
    std::vector<Drive> drives;
    QMap<QString, QString> uuids;  // of the cards' volumes, by image
    QMap<QString, Listing> seen;   // the footage of each card volume when it was last connected
    std::optional<AutomationController> queue;
    int safeWords = 0;  // that were checked
};

TEST_F(FilmSet, NoCardIsCalledSafeThatIsNot) {
    // It begins with cards that are safe, or there would be nothing to lose.
    copyAll();
    settle();
    acknowledgeAll();
    check();
    EXPECT_GT(safeWords, 0) << state();

    QStringList day;
    for (int i = 0; i < number("FILM_SET_STEPS", 40) && !HasFailure(); ++i) {
        const QString what = step();
        if (what.isEmpty()) continue;
        day << what;
        // Sometimes the next thing happens before the queue is done with this one.
        if (random() % 4 != 0) {
            settle();
            check();
        }
    }
    if (HasFailure()) ADD_FAILURE() << day.join(u'\n').toStdString() << "\n\n" << state();
}

}  // namespace
