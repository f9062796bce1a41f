/*
 * Tests the search for footage from three sides: how the places of a clip are judged and worded,
 * how FootageTable keeps its selection, and how FootageFinder deals with questions that follow
 * quickly on each other. A Hit is one found file with the places where copies of it are;
 * clipPlaces(), inShort() and fileToShow() derive texts, colors and the path to open from it. The
 * finder answers later and through a signal, so its test gathers the answers and waits for it to
 * settle.
 */
#include <gtest/gtest.h>

#include "HistoryPage/FootageFinder.h"
#include "HistoryPage/FootageTable.h"
#include "Kit/Eventually.h"
#include "Platform/Preferences.h"
#include "SampleCards.h"

namespace {

using FootageIndex::Hit;
using FootageIndex::Place;

// A copy in the best condition: its drive is connected and the file is there. The tests spoil
// single fields of it.
Place place(const QString& drive) {
    return {.volumeName = drive, .path = u'/' + drive, .verifiedAt = {}, .connected = true, .present = true};
}

}  // namespace

TEST(Footage, PrefersACopyThatCounts) {
    // Three ways in which a copy falls short: on a drive that isn't connected, so that nobody
    // knows whether the file is there; missing from a connected drive; and there, but damaged.
    Place away = place(u"AWAY"_s), gone = place(u"GONE"_s), damaged = place(u"BAD"_s);
    away.connected = false;
    away.present.reset();
    gone.present = false;
    damaged.state = CopyState::damaged;
    Hit clip;
    // A clip without any place still gets one entry, in the color of an error, instead of an empty
    // cell.
    EXPECT_EQ(clipPlaces(clip).size(), 1);
    EXPECT_EQ(clipPlaces(clip).first().color, DS::error);
    clip.places = {away, gone};
    EXPECT_EQ(fileToShow(clip), std::nullopt);
    EXPECT_EQ(clipPlaces(clip).last().dot, DS::error);
    clip.places << damaged;
    // A damaged copy is better than none, but it gives way to the good one, although that comes
    // later in the list.
    EXPECT_EQ(fileToShow(clip), u"/BAD"_s);
    clip.places << place(u"GOOD"_s);
    EXPECT_EQ(fileToShow(clip), u"/GOOD"_s);
    EXPECT_EQ(clipPlaces(clip).last().dot, DS::safe);

    Preferences::set(u"app.language"_s, u"en"_s);
    EXPECT_EQ(clipPlaces(clip)[2].text, u"BAD damaged"_s);
    // Four places are put into one short text, and the bad ones among them decide its color.
    EXPECT_EQ(inShort(clipPlaces(clip)).text, u"+4"_s);
    EXPECT_EQ(inShort(clipPlaces(clip)).color, DS::error);
    clip.places.first().state = CopyState::gone;  // its drive was erased
    EXPECT_EQ(clipPlaces(clip).first().text, u"AWAY (files missing)"_s);
    Preferences::remove(u"app.language"_s);
}

TEST(Footage, ChosenClipsStayChosenWhenMoreAreFound) {
    QList<Hit> hits;
    for (const auto& name : {u"a"_s, u"b"_s, u"c"_s, u"d"_s, u"e"_s}) hits << Hit{.path = name};
    FootageTable table;
    table.display(hits, {});
    // Adds the rows of a, b and d one by one; Select without Clear leaves the earlier ones
    // selected.
    for (const int row : {0, 1, 3})
        table.selectionModel()->select(table.model()->index(row, 0),
                                       QItemSelectionModel::Select | QItemSelectionModel::Rows);
    const QVariantList chosen{hits[0].id(), hits[1].id(), hits[3].id()};
    ASSERT_EQ(table.chosen(), chosen);
    // Moves b and d down by one row. The choice has to follow the ids, for row numbers would now
    // point to other clips.
    hits.insert(1, Hit{.path = u"new"_s});
    table.display(hits, {});
    EXPECT_EQ(table.chosen(), chosen);
    hits.removeAt(0);
    table.display(hits, {});
    // The removed clip a drops out of the choice; b and d stay.
    EXPECT_EQ(table.chosen(), chosen.mid(1));
}

TEST(Footage, OnlyTheNewestQuestionIsAnswered) {
    FootageFinder finder;
    CardRecord card = SampleCards::done();
    card.files = {{u"a.mov"_s, 1}, {u"ab.mov"_s, 1}, {u"abc.mov"_s, 1}, {u"abc.txt"_s, 1}};
    FootageFinder::Question question{.cards = {card}, .volumes = SampleCards::drives()};
    QList<qsizetype> answers;
    QObject::connect(&finder, &Observable::changed, [&] {
        if (!finder.isSearching()) answers << finder.hits().size();
    });
    const auto settles = [&] { return happens([&] { return !answers.isEmpty() && !finder.isSearching(); }); };
    // The three questions are asked without returning to the event loop. Answers to "a" or "ab"
    // would bring 3 or 2 clips; the single answer of 1 is abc.mov, as abc.txt is no clip.
    for (const auto& text : {u"a"_s, u"ab"_s, u"abc"_s}) {
        question.text = text;
        finder.ask(question);
    }
    ASSERT_TRUE(settles());
    EXPECT_EQ(answers, QList<qsizetype>{1});

    // Free space changes all the time during a copy and must not start a new search; another uuid
    // means another drive and must.
    question.volumes.first().available = 5;  // somebody copies
    EXPECT_TRUE(question.isSameAs({question.text, true, question.cards, {}, SampleCards::drives()}));
    question.volumes.first().uuid = u"another drive in its place"_s;
    EXPECT_FALSE(question.isSameAs({question.text, true, question.cards, {}, SampleCards::drives()}));
    // Now abc.txt counts as well, which makes two hits.
    question.onlyClips = false;
    finder.ask(question);
    answers.clear();
    ASSERT_TRUE(settles());
    EXPECT_EQ(answers, QList<qsizetype>{2});
}
