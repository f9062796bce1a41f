#include <gtest/gtest.h>

#include "Automation/AutomationController.h"
#include "Kit/Eventually.h"
#include "Kit/TestDrive.h"
#include "Kit/TestProduction.h"
#include "Kit/UsbDisks.h"
#include "Platform/Disks.h"

// Cards and drives come and go on a running queue, which copies to them in earnest.
namespace {

using namespace std::chrono_literals;
using Stage = PipelineStage;

class CardQueue : public testing::Test {
protected:
    UsbDisks disks;
    TestProduction film;
    AutomationController queue{film.context};

    void SetUp() override {
        NEEDS_DISKS();
        GlobalSettings settings = film.context->global();
        settings.ejectCards = true;
        film.context->setGlobal(settings);
        queue.setCountdownSeconds(0);
    }

    static QString name(const char* card) {
        return QString::fromLatin1(card) + QString::number(getpid() % 1000);
    }

    // The newest card with this name, once it is there.
    CardItemPtr card(const QString& volume) {
        CardItemPtr found;
        happens([&] {
            for (const CardItemPtr& item : queue.items())
                if (!found && item->state().volume && item->state().volume->name == volume) found = item;
            return found != nullptr;
        });
        if (!found) throw std::runtime_error("The card does not come");
        return found;
    }

    static bool comesTo(const CardItemPtr& card, Stage stage) {
        const bool hasCome = happens([&] { return card->state().stage == stage; });
        if (!hasCome)
            ADD_FAILURE() << card->state().logName().toStdString() << " is "
                          << rawValue(card->state().stage).toStdString() << ": "
                          << card->state().message.value_or(LText()).en.toStdString();
        return hasCome;
    }

    static std::string whyNotSafe(const CardItemPtr& card) {
        if (!card->state().result) return "no result";
        return card->state().result->record.notSafeReason().value_or(LText()).en.toStdString();
    }

    static bool isMounted(const CardItemPtr& card) {
        const auto disk = Disks::current()->describe(*card->state().bsdName);
        return disk && disk->mountPath;
    }
};

TEST_F(CardQueue, CopiesWhatIsPluggedIn) {
    TestDrive early({.name = name("A"), .fileSystem = "exfat"});
    TestDrive late({.name = name("B"), .fileSystem = "exfat"});
    TestProduction::shoot(early.path(), "A001C001_260301AB");
    TestProduction::shoot(late.path(), "B001C001_260301AB", 1);
    late.eject();
    const auto started = std::chrono::steady_clock::now();
    queue.start(true);

    // It was there before, so it waits for a click. There are no drives yet, either.
    const CardItemPtr first = card(name("A"));
    EXPECT_TRUE(first->state().volume->isReadOnly);
    ASSERT_TRUE(comesTo(first, Stage::failed));
    TestDrive driveA({.name = "FILM_A"}), driveB({.name = "FILM_B"});
    ASSERT_TRUE(comesTo(first, Stage::waiting));
    EXPECT_TRUE(
        happens([&] { return first->state().readyToStart() && film.project().destinations.size() == 2; }));
    EXPECT_EQ(first->state().prepared->destinations.size(), 2);
    queue.startNow(first);
    ASSERT_TRUE(comesTo(first, Stage::done));
    EXPECT_EQ(whyNotSafe(first), "");
    EXPECT_TRUE(happens([&] { return !isMounted(first); }));
    EXPECT_EQ(queue.worstStatus(), TrafficLight::safe);

    // From now on everything happens by itself.
    happens([&] { return std::chrono::steady_clock::now() - started > 21s; });
    late.connect();
    const CardItemPtr second = card(name("B"));
    ASSERT_TRUE(comesTo(second, Stage::done));
    EXPECT_EQ(whyNotSafe(second), "");
}

}  // namespace
