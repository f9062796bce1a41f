// A film set at random, whose application has all that its windows and phones show: they never differ in what
// they say of a card, and the day is only called backed up when it is.
//
// FILM_SET_STEPS and FILM_SET_SEED take another, longer day than the one that runs with all tests.
#include <gtest/gtest.h>

#include <QDir>

#include "CardRows/LiveRows.h"
#include "Kit/Eventually.h"
#include "Kit/FilmCrew.h"
#include "Kit/Profile.h"
#include "Kit/TestClock.h"
#include "Kit/UsbDisks.h"
#include "Phones/PhoneState.h"
#include "Shell/TrayContent.h"

namespace {

using namespace std::chrono_literals;
using Step = DayCloser::Step;

// Reports without their PDF, which takes longer than all else.
ContextPtr openStores() {
    const ContextPtr opened = AppModel::openStores();
    const auto context = std::make_shared<TallowmereContext>(opened->projects, opened->history, opened->jobs,
                                                             opened->volumes, opened->clock, nullptr);
    context->setTreatDiskImagesAsSeparateDevices(true);
    return context;
}

// The set knows what was filmed and where it truly lies, the crew works the queue of the
// application, and the model and the phone state are what is tested. step() lets one thing happen;
// once the crew has settled, check() compares. disagreements() holds each place that names a card
// against the standing of that card, and closeDay() holds the verdict on a day against the set.
class FilmSetPlaces : public testing::Test {
protected:
    void SetUp() override {
        NEEDS_DISKS();
        disks.leaveOutService();
        QDir(TestFolder::path() + "/Support").removeRecursively();
        open();
        model->projects.newProject("Film");
        set.emplace(FilmSet::seed(), FilmSet::Options{.hasTwins = true});
        // The crew asks for the queue each time, because open() replaces the model and a pointer
        // kept from before would dangle. Where there is no model it gets null.
        crew.emplace(*set, [this] { return model ? &model->controller : nullptr; });
    }

    void TearDown() override {
        // The phone state is built from parts of the model, so it has to go first.
        phone.reset();
        model.reset();
    }

    void open() {
        phone.reset();
        // emplace() alone would not do: its argument opens the stores before the old model is
        // ended, and both would have them open at once.
        model.reset();
        model.emplace(openStores());
        // The clips are none that could be played.
        AutomationController& queue = model->controller;
        // Connected before start(), so that cards which turn up right away are caught too. Setting
        // an option may lead back here, but that ends, as only items which still have it on are
        // touched.
        QObject::connect(&queue, &Observable::changed, &queue, [&queue] {
            for (const CardItemPtr& item : queue.items())
                if (item->state().options.analyseClips)
                    queue.setOptions(item, [](PipelineOptions& options) { options.analyseClips = false; });
        });
        model->start();
        phone.emplace(PhoneParts{model->controller, model->settings, model->drives, model->maintenance,
                                 model->records});
    }

    QStringList disagreements() {
        QStringList found;
        const CardStandings& standings = model->controller.standings();
        const auto compare = [&](const QString& place, const QString& card, const QString& said,
                                 const CardStanding& standing) {
            const QString word = CardVisualState::of(standing).word();
            if (said != word) found << u"%1 says of %2: %3, not %4"_s.arg(place, card, said, word);
        };
        const RemoteState onPhone = phone->now();
        for (const KnownCard& card : model->controller.cards().today()) {
            // A card in the queue without a result is compared by its live state, in its row and
            // in the tray. Otherwise its record counts, in its row and in the history.
            if (card.item && !card.item->state().result) {
                const CardState& state = card.item->state();
                compare(u"its row"_s, card.name(), cardRow(*model, state).state.word(), card.standing);
                const TrayCard inTray = TrayCard::of(state, standings.of(card.item));
                // While the tray has seconds to show, its word is not compared.
                if (inTray.seconds.isEmpty()) compare(u"the tray"_s, card.name(), inTray.word, card.standing);
            } else if (card.record) {
                compare(u"its row"_s, card.name(), doneRow(*model, card).state.word(), card.standing);
                compare(u"the history"_s, card.name(), model->records.state(*card.record).word(),
                        card.standing);
            }
            // A job has to fit in both its word and its permission to format; a tile is compared
            // by its word alone.
            const bool isOnPhone =
                std::ranges::any_of(onPhone.jobs,
                                    [&](const RemoteJob& job) {
                                        return job.safeToFormat == isSafe(card.standing.situation) &&
                                               job.statusText == CardVisualState::of(card.standing).word();
                                    }) ||
                std::ranges::any_of(onPhone.cards, [&](const RemoteCard& tile) {
                    return tile.statusText == CardVisualState::of(card.standing).word();
                });
            if (!isOnPhone) found << u"phones say something else of "_s + card.name();
            // Green speaks for all cards of today. The only one that may be beside it without
            // being safe is a replaced one.
            if (model->controller.worstStatus() == TrafficLight::safe && !isSafe(card.standing.situation) &&
                card.standing.situation != CardSituation::replaced)
                found << u"the light is green beside "_s + card.name();
        }
        return found;
    }

    // Closes the day and tells what is wrong with its last sentence.
    QStringList closeDay() {
        DayCloser& closer = model->dayCloser;
        closer.startOver();
        closer.check(set->random(2) == 0);
        if (closer.state().day.isEmpty()) return {};  // nothing was copied
        // The steps end in the background, so the next may only be asked for when the closer has
        // got there. A step that is not reached in time is reported as the fault.
        const auto reaches = [&](Step step) { return happens([&] { return closer.state().step == step; }); };
        if (!reaches(Step::report)) return {u"the check does not end"_s};
        closer.writeReport();
        if (!reaches(Step::wrapUp)) return {u"the report is not written"_s};
        closer.finish();
        if (!reaches(Step::done)) return {u"the day does not end"_s};

        const DayVerdict verdict = closer.verdict();
        const QString said = verdict.title + u" / "_s + verdict.reasons.join(u", "_s);
        ++verdicts[verdict.state];
        QStringList found;
        const QString day = closer.state().day;
        // A green verdict is held against two things: the footage of the set, whatever the
        // application knows of it, and then the cards that the application itself counts to this
        // day.
        if (verdict.state == CardVisualState::safe) {
            for (const FilmSet::Footage& footage : set->footage()) {
                // Those of earlier days that lack only a second copy stay on Today.
                const bool isOfDay = footage.day >= day || footage.medium->isConnected();
                // Footage of this day or later, or on a medium still connected, needs its whole
                // backup; for the rest it is enough that it was copied.
                if (isOfDay ? set->isBackedUp(footage) : set->wasCopied(footage)) continue;
                if (!set->isTakenOff(footage))
                    found << u"%1: but not %2"_s.arg(said, set->nameOf(footage.medium));
            }
            for (const KnownCard& card : model->controller.cards().atEndOf(day, CardRecords::today()))
                if (const auto look = CardVisualState::of(card.standing);
                    !look.isSafe() && look.kind != CardVisualState::known)
                    found << u"%1: but %2 is “%3”"_s.arg(said, card.name(), look.word());
        } else if (verdict.state == CardVisualState::error && day == CardRecords::today() &&
                   model->controller.worstStatus() == TrafficLight::safe) {
            // Asked only for today, as the light tells how things stand now and may well be green
            // after a bad day in the past.
            found << u"%1: but the light is green"_s.arg(said);
        }
        closer.startOver();
        return found;
    }

    QString step() {
        // Of twenty numbers one restarts the application, two close the day, six let the crew act
        // and the other eleven let the set go on.
        switch (set->random(20)) {
            case 0:
                crew->settle();
                open();
                return u"the application starts again"_s;
            case 1:
            case 2:
                crew->settle();
                EXPECT_EQ(closeDay().join(u'\n').toStdString(), "");
                return u"the day is closed"_s;
            case 3:
            case 4:
            case 5:
            case 6:
            case 7:
            case 8:
                return crew->act();
            default:
                return set->goOn();
        }
    }

    void check() {
        EXPECT_EQ(crew->falseWords().join(u'\n').toStdString(), "");
        EXPECT_EQ(disagreements().join(u'\n').toStdString(), "");
    }

    // Members end in reverse order, so the disks outlast the set and the crew, and the profile
    // outlasts them all. TearDown() has emptied the model and the phone by then.
    const Profile profile;
    UsbDisks disks;
    std::optional<AppModel> model;
    std::optional<PhoneState> phone;
    std::optional<FilmSet> set;
    std::optional<FilmCrew> crew;
    QMap<CardVisualState::Kind, int> verdicts;
};

}  // namespace

TEST_F(FilmSetPlaces, AllSayTheSame) {
    crew->copyAll();
    crew->settle();
    crew->acknowledgeAll();
    check();
    // Otherwise the comparisons could all pass without a single card having been called safe.
    EXPECT_GT(crew->safeWords, 0) << crew->state().toStdString();
    EXPECT_EQ(closeDay().join(u'\n').toStdString(), "");
    // closeDay() has no complaint either when nothing was copied, so the green verdict itself is
    // asked for.
    EXPECT_EQ(verdicts.value(CardVisualState::safe), 1);

    const QStringList day = FilmSet::live(
        12, [&] { return step(); },
        [&](const QString& what) {
            // Sometimes the next thing happens before the queue is done with this one. A drive that has lost
            // something stays until somebody had a chance to see it.
            if (set->random(4) == 0 && !what.contains(u"is deleted"_s)) return;
            crew->settle();
            check();
        });
    // After a failure the way to green would only add more failures to the first.
    if (!HasFailure()) {
        EXPECT_EQ(crew->endInGreen().toStdString(), "");
        check();
    }
    // `day` holds what happened step by step, without which a random day could hardly be retraced.
    if (HasFailure()) ADD_FAILURE() << day.join(u'\n').toStdString() << "\n\n" << crew->state().toStdString();
}
