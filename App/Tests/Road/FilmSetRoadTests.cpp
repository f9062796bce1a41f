// A film set at random, with the real program: what stands on its screen is compared with the files.
//
// FILM_SET_STEPS and FILM_SET_SEED take another, longer day than the one that runs with all tests.
#include <gtest/gtest.h>

#include "DrivenApp.h"
#include "Kit/Eventually.h"
#include "Kit/FilmCrew.h"
#include "Kit/TestFolder.h"
#include "Kit/TestProduction.h"
#include "Model/CardRecords.h"

namespace {

using namespace std::chrono_literals;

// The set plugs, fills and empties the media while the application runs beside it in its own
// process. What the screen says is then compared with what the set finds in the files.
class FilmSetRoad : public testing::Test {
protected:
    void SetUp() override {
        NEEDS_DISKS();
        set.emplace(FilmSet::seed(), FilmSet::Options{.playable = true, .movesClock = false});
        {
            // The project is prepared with a card and two drives connected, and the card is taken
            // out again. The application starts last, so it finds the support folder filled.
            set->cards[0].medium->connect();
            TestProduction(TestFolder::path() + "/Support")
                .prepare(set->cards[0].medium->path(),
                         {set->drives[0].disk->path(), set->drives[1].disk->path()});
            set->cards[0].medium->eject();
        }
        app.emplace();
    }

    // Until the screen has not changed for a while and says that nothing goes on.
    void settle() {
        QString before;
        // The moment of the last change. Every new text and every busy word moves it on, so the
        // wait ends only after more than three quiet seconds in a row. A countdown counts as busy
        // because copying follows it.
        auto since = std::chrono::steady_clock::now();
        eventually(
            [&] {
                const QString now = app->texts();
                const bool isBusy =
                    std::ranges::any_of(QStringList{u"Copying"_s, u"Verifying"_s, u"Starts in"_s,
                                                    u"Reading card"_s, u"Checking by"_s},
                                        [&](const QString& word) { return now.contains(word); });
                if (isBusy || now != before) since = std::chrono::steady_clock::now();
                before = now;
                std::this_thread::sleep_for(200ms);
                return std::chrono::steady_clock::now() - since > 3s;
            },
            180s);
        set->noteAllRead();
        set->look();
    }

    // Buttons are only there when there is something to do.
    bool clicks(const QString& name) { return app->texts().contains(name) && app->click(name); }

    void copyAll() {
        // The buttons appear only once the cards have been read, hence the wait before the clicks.
        // When not all can be started at once, a single start is tried.
        set->connectAll();
        settle();
        clicks(u"Later"_s);  // the day plan can wait
        if (!clicks(u"Start all"_s)) clicks(u"Start now"_s);
    }

    QString step() {
        // Starting everything has three numbers so that it comes up more often than a kill or a
        // single button. Numbers above 5 leave the step to the set. An empty text means that the
        // button was not there.
        switch (set->random(14)) {
            case 0:
                // Waits first, so the kill does not hit a copy that is under way.
                settle();
                app->kill();
                app->start();
                return u"the application is killed and starts again"_s;
            case 1:
                return clicks(u"Start now"_s) ? u"a card is started"_s : QString();
            case 2:
                return clicks(u"Don't copy"_s) ? u"a card is left out"_s : QString();
            case 3:
            case 4:
            case 5:
                copyAll();
                return u"everything is connected and started"_s;
            default:
                return set->goOn();
        }
    }

    // What a page says of each card, by its roll. In the history, the word stands before the roll.
    QMap<QString, QString> words(const QList<CardRecord>& records) {
        QMap<QString, QString> words;
        QString roll;
        const QStringList lines = app->texts().split(u'\n');
        for (qsizetype i = 0; i < lines.size(); ++i) {
            const auto isRoll = [&](const QString& line) {
                return std::ranges::find(records, line, &CardRecord::roll) != records.end();
            };
            if (isRoll(lines[i])) roll = lines[i];
            if (!allWords().contains(lines[i])) continue;
            // A roll right after the word wins, as in the history; otherwise the word belongs to
            // the last roll above it. With the lines A001, word, A002 it therefore goes to A002,
            // and with A001, word, other text to A001. Only the first word found for a roll is
            // kept.
            const QString of = isRoll(lines.value(i + 1)) ? lines[i + 1] : roll;
            if (!of.isEmpty() && !words.contains(of)) words[of] = lines[i];
        }
        return words;
    }
    // Only these words are recognised on a page. A state that is missing here is read as if the
    // card had no word, and so is not compared.
    static QStringList allWords() {
        QStringList words;
        for (const auto kind :
             {CardVisualState::ready, CardVisualState::warning, CardVisualState::error, CardVisualState::safe,
              CardVisualState::locked, CardVisualState::known, CardVisualState::copiesMissing})
            words << CardVisualState{kind}.word();
        return words;
    }

    // True as soon as one piece of footage is not backed up, and false when there is none at all.
    bool isAnyUnsafe() const {
        return !std::ranges::all_of(
            set->footage(), [&](const FilmSet::Footage& footage) { return set->isBackedUp(footage); });
    }

    // Compares the pages with each other and with the files.
    QStringList falseWords() {
        QStringList found;
        // Read anew each time, as the application goes on writing this file.
        const QList<CardRecord> records = History(TestFolder::path() + "/Support/history.json").cards();
        // words() reads whatever page is open, so each page has to be opened just before. Today
        // comes last because the check of the light at the end needs it.
        app->press(u"Ctrl+3"_s);
        const auto inHistory = words(records);
        app->press(u"Ctrl+1"_s);
        const auto today = words(records);
        for (const CardRecord& record : records) {
            const QString word = inHistory.value(record.roll);
            ++compared;
            const auto isOf = [&](const FilmSet::Footage& footage) {
                return FilmCrew::isAbout(record, footage);
            };
            const auto isInserted = [&](const FilmSet::Footage& footage) {
                return isOf(footage) && footage.medium->isConnected();
            };
            const auto isUnsafe = [&](const FilmSet::Footage& footage) {
                return isOf(footage) && !set->isBackedUp(footage);
            };
            // A roll that is missing on one of the pages is no contradiction, which is why the
            // history's word stands in for today's. While its card is inserted, the two pages may
            // differ.
            if (!word.isEmpty() && today.value(record.roll, word) != word &&
                std::ranges::none_of(set->footage(), isInserted))
                found << u"%1 is “%2” today and “%3” in the history"_s.arg(record.roll, today[record.roll],
                                                                           word);
            // Only a false promise counts. A card that is backed up but not yet called safe is no
            // error here.
            if (word == CardVisualState{CardVisualState::safe}.word() &&
                std::ranges::any_of(set->footage(), isUnsafe))
                found << record.roll + u" is called safe"_s;
        }
        if (app->texts().contains(u"All backed up twice"_s) && isAnyUnsafe())
            found << u"the light is green"_s;
        return found;
    }

    void check() {
        QStringList found;
        // It may take a moment until it notices what a drive has lost.
        eventually([&] { return (found = falseWords()).isEmpty(); }, 90s);
        // Comparing the joined text instead of a flag prints every false word that was left at the
        // end.
        EXPECT_EQ(found.join(u'\n').toStdString(), "");
    }

    // As a tired crew does it.
    void closeDay() {
        const auto comes = [&](const QString& text) { return app->shows(text, 200s); };
        ASSERT_TRUE(app->press(u"Ctrl+5"_s));
        ASSERT_TRUE(app->click(u"Quick check"_s)) << app->texts().toStdString();
        ASSERT_TRUE(comes(u"Write day report"_s)) << app->texts().toStdString();
        ASSERT_TRUE(app->press(u"Return"_s));
        ASSERT_TRUE(comes(u"Transport and store the drives separately."_s)) << app->texts().toStdString();
        ASSERT_TRUE(app->click(u"Don't eject"_s));
        ASSERT_TRUE(comes(u"Day "_s));
        const QString texts = app->texts();
        // A day that is called incomplete is accepted. What must not happen is that it is called
        // backed up while some footage is not.
        EXPECT_EQ(texts.contains(u"Day backed up."_s) && isAnyUnsafe(), false) << texts.toStdString();
    }

    // Filled in SetUp(), after the check for disks. The application is declared after the set, so
    // it is ended before the media go.
    std::optional<FilmSet> set;
    std::optional<DrivenApp> app;
    int compared = 0;
};

}  // namespace

TEST_F(FilmSetRoad, TheScreenSaysWhatIsTrue) {
    set->connectAll();
    const auto isReady = [&] {
        clicks(u"Later"_s);  // the day plan lies over the cards
        return app->texts().contains(u"Start all"_s);
    };
    ASSERT_TRUE(eventually(isReady, 120s)) << app->texts().toStdString();
    copyAll();
    settle();
    check();
    // Without a single compared record, all checks would pass without having looked at anything.
    EXPECT_GT(compared, 0);
    const QStringList day = FilmSet::live(
        8, [&] { return step(); },
        [&](const QString&) {
            settle();
            check();
        });
    // The day is closed only when nothing has failed so far. The failure is asked for again
    // afterwards, as closing can fail too, and then the steps of the day are printed with the last
    // screen.
    if (!HasFailure()) closeDay();
    if (HasFailure()) ADD_FAILURE() << day.join(u'\n').toStdString() << "\n\n" << app->texts().toStdString();
}
