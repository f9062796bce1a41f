/*
 * Plays random days on a fake film set and asks the judge after every step that did something
 * whether the program has said anything false. A story is a list of seeds, one for each step, so
 * it can be played again and cut down. A story without false words ends with a clean-up, after
 * which the light has to be green. When a story fails, shorter lists are played for as long as
 * they fail in the same way, and the last of them is reported. One more test plays a fixed story
 * on the same set.
 */
#include <gtest/gtest.h>

#include <random>

#include "Cards/ShootDay.h"
#include "Kit/TestClock.h"
#include "OpenCardsJudge.h"

using namespace std::chrono_literals;

// Days on a film set at random, judged by the clips alone. Of a set that falls, the shortest story is told.
//
// OPEN_CARDS_SETS takes another number of sets than the one that runs with all tests, OPEN_CARDS_SEED the
// first of them. With TMPDIR=/dev/shm, no step waits for a disk.
namespace {

// Indexes into the cards of the set. The other cards are always inserted in a reader that can read
// them; these two may get a faulty one.
constexpr int A = 0, B = 1;  // cards with an id of their own

// A variable that is set to something other than a number gives 0, not the usual value.
int number(const char* name, int usual) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

class FilmDays {
public:
    // The seed settles which cards take part and how many: two for an even seed, three for an odd
    // one. Another standard library may shuffle differently, so a seed is sure to name the same
    // cards only with the same library.
    explicit FilmDays(unsigned seed = 0) : generator(seed) {
        for (int i = 0; i < int(set.cards.size()); ++i) inUse.push_back(i);
        std::ranges::shuffle(inUse, generator);
        inUse.resize(2 + seed % 2);  // with few cards, more happens to each
    }

    // Does something, and says what; nothing when that was not possible. At the same point of a story, the
    // same seed does the same.
    QString step(unsigned seed);
    // All cards are copied to two drives, and somebody takes off what is left. Then nothing speaks against a
    // green light.
    QStringList end();
    QString shown() const;

    FakeFilmSet set;
    // Has to stand below the set, because it keeps a reference to it.
    OpenCardsJudge judge{set};

private:
    QString happenToCard(int card);
    QString happenToCopy(int card);
    QString happenElsewhere();
    void takeOff(const KnownCard& row);
    void takeOffLine();
    void tidyUp();
    bool isGreen() const { return set.program().worstStatus() == TrafficLight::safe; }
    // Gives 0 to below - 1. With 0 it would divide by zero, so callers make sure that a list has
    // entries before they draw from it.
    int random(int below) { return int(generator() % unsigned(below)); }

    std::mt19937 generator;
    // Indexes of the cards that steps are drawn for. The clean-up goes through all cards instead,
    // since it also records on A, which may not be among these.
    std::vector<int> inUse;
};

QString FilmDays::step(unsigned seed) {
    // Every step starts the generator afresh from its own seed. So a step that is left out does
    // not change what the later ones draw, which is what lets a story be shortened.
    generator.seed(seed);
    const int card = inUse[random(int(inUse.size()))];
    const bool isInHurry = random(5) == 0;
    // Half of the steps go to copies, as 2 and 3 both lead there; a quarter each goes to the card
    // itself and to everything else.
    const int kind = random(4);
    const QString what = kind == 0 ? happenElsewhere() : kind == 1 ? happenToCard(card) : happenToCopy(card);
    if (what.isEmpty()) return {};
    // One step in five skips this, so that the judge and the next step meet the program before it
    // has settled.
    if (!isInHurry) set.settle();
    set.look();
    return isInHurry ? what + u", and at once:"_s : what;
}

QString FilmDays::happenToCard(int index) {
    FakeCard& card = set.cards[index];
    // The card still owes its answer. Half of the time it tries to give it, otherwise it is pulled
    // without ever having answered.
    if (card.isInserted() && !card.item && !card.isRead && random(2) == 0)
        return set.answer(index) ? card.label + u" answers"_s : QString();
    if (card.isInserted()) {
        set.pull(index);
        return card.label + u" is pulled"_s;
    }
    // Of 20 draws, 9 insert the card, 8 record a clip, 1 deletes one and 2 format the card. The
    // last two need a clip on it, otherwise the step does nothing.
    const int chosen = random(20);
    if (chosen < 9) {
        // Where several have one id or none, nobody can tell what a faulty reader has hidden.
        card.isReadable = (index != A && index != B) || random(6) > 0;
        set.insert(index);
        // One time in six the answer is not even tried. The card then stays silent until a later
        // step draws it again.
        const bool answers = random(6) > 0 && set.answer(index);
        return u"%1 is inserted%2%3"_s.arg(
            card.label, card.isReadable ? QString() : u" in a reader that can't read its first clip"_s,
            answers ? QString() : u" and does not answer yet"_s);
    }
    if (chosen < 17) return u"Clip %1 is recorded on %2"_s.arg(set.record(index)).arg(card.label);
    if (card.clips.isEmpty()) return {};
    if (chosen < 18) {
        const int clip = card.clips.take(card.clips.firstKey());
        judge.noteDeleted(clip);
        return u"Clip %1 is deleted on %2"_s.arg(clip).arg(card.label);
    }
    // Unlike a deletion, this is not told to the judge: nobody has said that the clips may go, so
    // those that lie on too few drives stay open.
    card.clips.clear();
    card.nextName = 1;
    return card.label + u" is formatted"_s;
}

// Goes by the state of the card: a copy that is under way ends, a card outside any reader goes
// through a whole round in one step, and for an inserted one somebody presses a button.
QString FilmDays::happenToCopy(int index) {
    FakeCard& card = set.cards[index];
    const int drives = random(4);
    const QString ending = drives > 0 ? u"ends on %1 drives"_s.arg(drives) : u"is stopped"_s;
    if (set.isCopying(index)) {
        // A stopped copy counts as whole here and ends as verified on 0 drives. Only one that
        // reaches a drive can end as partial, one time in six.
        const bool isWhole = drives == 0 || random(6) > 0;
        set.endCopy(index, drives, isWhole ? CardStatus::verified : CardStatus::partial);
        return u"The copy of %1 %2%3"_s.arg(card.label, ending, isWhole ? QString() : u", not whole"_s);
    }
    if (card.clips.isEmpty()) return {};
    if (!card.isInserted()) {
        const bool isCopied = set.copy(index, drives);
        set.pull(index);
        return u"%1 is inserted, %2, and it is pulled"_s.arg(
            card.label, isCopied ? u"its copy "_s + ending : u"waits for another copy"_s);
    }
    if (!card.item) return {};
    const CardState& state = card.item->state();
    // The fifth draw falls through to the next case, where a waiting card is refused like one that
    // was just detected.
    if (state.stage == PipelineStage::waiting && random(5) > 0) {
        set.program().copyAnyway(card.item);
        return card.label + u" is to be copied"_s;
    }
    if (state.stage == PipelineStage::waiting || state.stage == PipelineStage::detected) {
        set.program().cancel(card.item, false);
        return card.label + u": Don't copy"_s;
    }
    if (state.stage != PipelineStage::failed || state.result) return {};
    const auto rows = set.program().cards().today();
    const auto row = std::ranges::find(rows, card.item, &KnownCard::item);
    if (row == rows.end()) return {};  // it is of tomorrow
    // Told before the removal, while the row is at hand as Today showed it.
    judge.noteTakenOff(*row);
    set.program().remove(card.item);
    return card.label + u", which can't be copied: Remove"_s;
}

QString FilmDays::happenElsewhere() {
    // Of 20 draws, 6 take off a row, 4 the line of earlier days, 2 lose a copy, 3 move the clock,
    // 3 change the project, 1 closes the day and 1 restarts the program.
    const int chosen = random(20);
    if (chosen < 6) {
        QList<KnownCard> rows = set.program().cards().today();
        rows.removeIf([](const KnownCard& row) { return !row.canBeHidden && !row.wasNotCopied(); });
        if (rows.isEmpty()) return {};
        // A copy of the row, because the text below still names it after it was taken off.
        const KnownCard row = rows[random(int(rows.size()))];
        takeOff(row);
        return u"%1, “%2”: %3"_s.arg(row.name(), row.standing.reason.value_or(LText()).en,
                                     row.canBeHidden ? u"Hide"_s : u"Remove"_s);
    }
    if (chosen < 10) {
        if (set.program().cards().inOneLine().isEmpty()) return {};
        takeOffLine();
        return u"The line of earlier days: Hide"_s;
    }
    if (chosen < 12) {
        FakeDrive& drive = set.drives[random(3)];
        const QList<QUuid> folders = drive.folders.keys();
        if (folders.isEmpty()) return {};
        const QUuid folder = folders[random(int(folders.size()))];
        set.lose(drive, folder);
        return u"The copy of %1 is deleted on %2"_s.arg(set.history().record(folder)->roll, drive.name);
    }
    if (chosen < 15) {
        // Half days from -36 to +96 hours: a draw of 0 gives 12h * -3, a draw of 11 gives 12h * 8.
        // A draw of 3 leaves the clock where it is.
        const auto by = 12h * (random(12) - 3);
        TestClock::move(by);
        return u"The clock moves by %1 hours"_s.arg(by / 1h);
    }
    if (chosen < 18) {
        set.chooseNextProject();
        return u"The other project is chosen"_s;
    }
    if (chosen < 19) {
        set.history().seen.noteNamed(ShootDay::day(currentDate()));
        return u"The day is closed"_s;
    }
    set.restart();
    return u"All cards are pulled, and the program starts again"_s;
}

// As the buttons of the rows do it.
void FilmDays::takeOff(const KnownCard& row) {
    // The clean-up passes every row of Today, also those that have no such button.
    if (!row.canBeHidden && !row.wasNotCopied()) return;
    judge.noteTakenOff(row);
    if (row.canBeHidden)
        set.program().hideCard(row.record->id);
    else
        set.program().takeOff(row.sight->id);
}

void FilmDays::takeOffLine() {
    QList<QUuid> records;
    for (const SharedRecord& record : set.program().cards().inOneLine()) {
        judge.noteTakenOff({.record = *record});
        records << record->id;
    }
    set.program().hide(records);
}

void FilmDays::tidyUp() {
    for (int i = 0; i < int(set.cards.size()); ++i) {
        // Settles after each end and asks again, since another copy of the card may have begun by
        // then.
        for (; set.isCopying(i); set.settle()) set.endCopy(i, 0);
        if (set.cards[i].isInserted()) set.pull(i);
    }
    for (int i = 0; i < int(set.cards.size()); ++i) {
        if (set.cards[i].clips.isEmpty()) continue;
        set.copy(i, 2);
        set.pull(i);
    }
    // What was behind a row may come to light.
    for (int i = 0; i < 3; ++i) {
        for (const KnownCard& row : set.program().cards().today()) takeOff(row);
        takeOffLine();
    }
}

QStringList FilmDays::end() {
    set.settle();
    // Where the clock was set back, it may take until the day that was today before.
    for (int day = 0; day < 12 && !isGreen(); ++day) {
        // The first round stays on the day that the story has reached; up to eleven more days
        // follow while the light is not green.
        TestClock::move(24h * (day > 0));
        for (int project = 0; project < 2; ++project) {
            set.record(A);  // without any card, the light is off
            set.chooseNextProject();
            tidyUp();
        }
    }
    return judge.falseWords() + (isGreen() ? QStringList() : QStringList(u"the light does not get green"_s));
}

QString FilmDays::shown() const {
    QStringList lines{u"Today shows:"_s};
    for (const KnownCard& row : set.program().cards().today())
        lines << u"%1: %2"_s.arg(row.name(), isSafe(row.standing.situation)
                                                 ? u"safe to format"_s
                                                 : row.standing.reason.value_or(LText()).en);
    for (const SharedRecord& record : set.program().cards().inOneLine())
        lines << u"in the line of earlier days: "_s + record->roll;
    return lines.join(u"\n    "_s);
}

using Steps = std::vector<unsigned>;  // their seeds

struct Story {
    QStringList steps, falseWords;
    // Counts seeds, also of steps that did nothing and have no line above, so that the list of
    // seeds can be cut to it.
    std::size_t length = 0;  // of the steps that were played
    QString shown;

    // The first three words, such as “the light does” of “the light does not get green”. A story
    // without false words has an empty kind, so it never passes for a failing one.
    QString kind() const { return falseWords.value(0).section(u' ', 0, 2); }
};

Story play(unsigned seed, const Steps& steps) {
    FilmDays days(seed);
    Story story;
    for (const unsigned step : steps) {
        ++story.length;
        const QString what = days.step(step);
        if (what.isEmpty()) continue;
        story.steps << what;
        story.falseWords = days.judge.falseWords();
        if (!story.falseWords.isEmpty()) break;
    }
    if (story.falseWords.isEmpty()) {
        story.steps << u"In the end, all cards are copied to two drives, and what is left is taken off"_s;
        story.falseWords = days.end();
    }
    story.shown = days.shown();
    return story;
}

// Leaves out whatever the same kind of fault does not need.
Story shortest(unsigned seed, Steps steps, Story story) {
    steps.resize(story.length);
    // The parts get smaller by halves: 13 steps are tried without 6 at a time, then without 3,
    // then without 1. Half of 1 is 0, which ends the loop.
    for (std::size_t part = std::max<std::size_t>(steps.size() / 2, 1); part >= 1; part /= 2)
        for (std::size_t at = 0; at < steps.size();) {
            Steps fewer = steps;
            fewer.erase(fewer.begin() + long(at), fewer.begin() + long(std::min(at + part, steps.size())));
            const Story next = play(seed, fewer);
            if (next.kind() != story.kind()) {
                at += part;
                continue;
            }
            // The position stays, because the steps after the part have moved up to it. The new
            // story may also fail earlier, so its tail is cut, too.
            story = next;
            steps = fewer;
            steps.resize(story.length);
        }
    return story;
}

}  // namespace

TEST(OpenCards, StayOpenUntilTheyAreBackedUpOrTakenOff) {
    const int first = number("OPEN_CARDS_SEED", 50), sets = number("OPEN_CARDS_SETS", 50);
    for (int seed = first; seed < first + sets; ++seed) {
        std::mt19937 generator{unsigned(seed)};
        // Gives 40, 80, 120 or 160 steps: seed 50 leaves 2 and gets 120, seed 52 leaves 0 and gets
        // 40.
        Steps steps(40 + seed % 4 * 40);
        for (unsigned& step : steps) step = unsigned(generator());
        Story story = play(unsigned(seed), steps);
        if (story.falseWords.isEmpty()) continue;
        story = shortest(unsigned(seed), steps, story);
        ADD_FAILURE() << "Set " << seed << ":\n"
                      << story.steps.join(u'\n').toStdString() << "\n! "
                      << story.falseWords.join(u"\n! "_s).toStdString() << '\n'
                      << story.shown.toStdString();
    }
}

// Chance hardly finds this one.
TEST(OpenCards, AReplacedCopySaysNothingOfWhatWaits) {
    // Only the set and its judge are used here; no step is drawn.
    FilmDays days;
    FakeFilmSet& set = days.set;
    const auto copy = [&](int card, int drives) {
        set.record(card);
        set.copy(card, drives);
        set.pull(card);
    };
    copy(B, 0);  // it was begun for the wrong project
    set.chooseNextProject();
    // The clip whose copy was stopped now lies on two drives, so it is no longer open.
    set.copy(B, 2);
    set.pull(B);
    TestClock::move(24h);
    set.chooseNextProject();
    copy(A, 2);
    EXPECT_EQ(set.program().worstStatus(), TrafficLight::safe);
    // This clip lies on no drive. The copies of the day before must not make the program pass over
    // it.
    set.record(B);
    set.insert(B);
    set.answer(B);
    set.settle();
    EXPECT_EQ(days.judge.falseWords().join(u'\n').toStdString(), "");
}
