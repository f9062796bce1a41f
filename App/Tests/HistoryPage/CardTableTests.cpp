/*
 * Checks how CardTable searches, sorts and keeps its state when its cards change. Records go in
 * through display() together with the project names and a search text; the order is read back from
 * the model, and the choice from chosenCard() and chosen(). The search is also tested without a
 * table, through the static CardTableModel::find(), which returns positions in the list it was
 * given. The last test checks that the table is narrow enough in both languages.
 */
#include "HistoryPage/CardTable.h"

#include <gtest/gtest.h>

#include <QHeaderView>
#include <QScrollBar>

#include "HistoryPage/RecordInspector.h"
#include "Platform/Preferences.h"
#include "SampleCards.h"

namespace {

const QUuid film = QUuid::createUuid();
const ProjectNames projects{{film, u"Arrival"_s}};
const QList<CardTableModel::SortKey> newestFirst{{}};

// The minutes are added to the sample's time, so a higher number makes a newer card, which stands
// further up until a title is clicked.
CardRecord card(const QString& roll, int minute = 0) {
    CardRecord card = SampleCards::done(roll);
    card.projectID = film;
    card.cardName = u"Untitled"_s;
    card.createdAt += std::chrono::minutes(minute);
    return card;
}

QStringList rolls(const CardTable& table) {
    QStringList rolls;
    for (int row = 0; row < table.model()->rowCount(); ++row)
        rolls << table.model()->index(row, CardTableModel::roll).data().toString();
    return rolls;
}

// Emits what the header would emit after a real click, so no mouse position has to be worked out.
void clickTitle(CardTable& table, int column) {
    emit table.horizontalHeader()->sectionClicked(column);
}

}  // namespace

TEST(CardTable, FindsOnePieceOfText) {
    // Differs from the first card in camera and has neither model nor project, so a search can hit
    // one of the two alone. "arri", for instance, comes from the project Arrival.
    CardRecord sound = card(u"T001"_s);
    sound.cameraName = u"Ton Ä"_s;
    sound.model.reset();
    sound.projectID = QUuid();
    const QList<CardRecord> cards{card(u"A001"_s), sound};
    const auto find = [&](const QString& text) {
        return CardTableModel::find(cards, projects, text, newestFirst);
    };
    const QList<qsizetype> first{0}, second{1}, both{0, 1};
    EXPECT_EQ(find({}), both);
    EXPECT_EQ(find(u"001 a-c"_s), first);  // across the end of the roll
    EXPECT_EQ(find(u"arri"_s), first);
    EXPECT_EQ(find(u"a001 fx6"_s), QList<qsizetype>());  // no separate words
    EXPECT_EQ(find(u"ton ä"_s), second);
    // A capital A followed by a combining diaeresis has to match the single letter ä, so both
    // spellings must be brought to one form before they are compared. A plain "a" still doesn't
    // match it, as the next line shows.
    EXPECT_EQ(find(u"TON A\u0308"_s), second);  // as some file systems write it
    EXPECT_EQ(find(u"ton a"_s), QList<qsizetype>());
    // Dates are found as year-month-day; the German way of writing the same day finds nothing.
    EXPECT_EQ(find(u"2026-12-31"_s), both);
    EXPECT_EQ(find(u"31.12."_s), QList<qsizetype>());
    EXPECT_EQ(find(u" "_s), both);
}

TEST(CardTable, SortsByTheLastTitlesFirst) {
    CardTable table([](const CardRecord&) { return CardVisualState(); });
    CardRecord other = card(u"a001"_s, 1);
    other.cameraName = u"Z"_s;
    // The minutes 2, 1 and 3 give B001, B002, a001 as the order from new to old.
    table.display({card(u"B002"_s, 2), other, card(u"B001"_s, 3)}, projects, {});
    EXPECT_EQ(rolls(table), QStringList({u"B001"_s, u"B002"_s, u"a001"_s}));
    // The first click sorts upwards, which happens to give the same order as before. It is the
    // second click, which turns it round, that shows the title at work.
    clickTitle(table, CardTableModel::roll);
    EXPECT_EQ(rolls(table), QStringList({u"B001"_s, u"B002"_s, u"a001"_s}));  // capitals first
    clickTitle(table, CardTableModel::roll);
    EXPECT_EQ(rolls(table), QStringList({u"a001"_s, u"B002"_s, u"B001"_s}));
    // The roll was last sorted downwards, so B002 stays before B001 within their camera; a001
    // comes last because its camera is Z.
    clickTitle(table, CardTableModel::camera);  // cards of one camera stay in the order of their rolls
    EXPECT_EQ(rolls(table), QStringList({u"B002"_s, u"B001"_s, u"a001"_s}));
    clickTitle(table, CardTableModel::size);  // can't be sorted by
    EXPECT_EQ(table.horizontalHeader()->sortIndicatorSection(), CardTableModel::camera);
}

TEST(CardTable, KeepsChoiceAndPlaceWhenCardsCome) {
    CardTable table([](const CardRecord&) { return CardVisualState(); });
    table.resize(600, 400);
    QList<CardRecord> cards;
    for (int number = 0; number < 100; ++number)
        cards << card(u"A%1"_s.arg(number, 3, 10, QChar(u'0')), number);
    table.display(cards, projects, {});
    table.show();
    QCoreApplication::processEvents();
    // The newest card is on top: row 0 holds number 99, so row 50 holds number 99 - 50 = 49.
    table.selectRow(50);
    ASSERT_EQ(table.chosenCard(), cards[49].id);
    table.verticalScrollBar()->setValue(700);
    const QVariant top = table.indexAt({0, 0}).data(TableView::idRole);

    const int width = table.columnWidth(CardTableModel::camera);
    int choices = 0;
    // Connected after the first choice, so that just the signals caused by the following display()
    // calls are counted. There must be none, because the user has chosen nothing new.
    QObject::connect(&table, &CardTable::cardChosen, [&] { ++choices; });
    // Both are newer than the other hundred and push in above them. The scroll position has to
    // move along by two rows for the same card to stay at the top edge.
    cards << card(u"B001"_s, 200) << card(u"B002"_s, 201);
    table.display(cards, projects, {});
    EXPECT_EQ(table.indexAt({0, 0}).data(TableView::idRole), top);
    EXPECT_EQ(table.chosen(), QVariantList{cards[49].id});
    table.display(cards, projects, u"B00"_s);
    EXPECT_EQ(rolls(table).size(), 2);
    EXPECT_EQ(table.chosenCard(), cards[49].id);  // hidden, but still the one
    table.display(cards, projects, {});
    EXPECT_EQ(table.chosen(), QVariantList{cards[49].id});
    EXPECT_EQ(choices, 0);
    EXPECT_EQ(table.columnWidth(CardTableModel::camera), width);
}

TEST(CardTable, FitsBesideTheDetailsOnASmallScreen) {
    for (const auto& language : {u"de"_s, u"en"_s}) {
        Preferences::set(u"app.language"_s, language);
        // Made anew for each language, after it was set, since the width depends on the titles.
        // The table holds no cards, so its least width has to be known without them.
        const CardTable table([](const CardRecord&) { return CardVisualState(); });
        constexpr int page = 1280 - 211;  // what the sidebar leaves
        EXPECT_LT(table.leastWidth(), page - RecordInspector::leastWidth) << language.toStdString();
    }
    Preferences::remove(u"app.language"_s);
}
