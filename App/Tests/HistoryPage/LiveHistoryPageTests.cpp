/*
 * Tests the history page inside a window, together with a real AppModel. The tests write records
 * into the model's history, wait until the page's tables show them, and then act as a user would:
 * search, choose a card, open its report or leave the page. Loading and searching take their time,
 * so nearly all results are awaited with happens(). The page's own parts, such as cards, inspector
 * and footage, are reached directly through its members.
 */
#include "HistoryPage/LiveHistoryPage.h"

#include <gtest/gtest.h>

#include <QDesktopServices>
#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>
#include <QTextBrowser>
#include <QVBoxLayout>

#include "Design/Button.h"
#include "Kit/Eventually.h"
#include "Kit/Profile.h"
#include "Kit/TestFiles.h"
#include "Platform/Preferences.h"
#include "SampleCards.h"
#include "Shell/MenuActions.h"

namespace {

class LiveHistoryPageTests : public testing::Test {
protected:
    LiveHistoryPageTests() {
        Preferences::set(u"app.language"_s, u"en"_s);
        // The model is optional so that it can be made here, after the language was set; a plain
        // member would be built before this body runs.
        model.emplace();
        page = new LiveHistoryPage(*model);
        (new QVBoxLayout(&window))->addWidget(page);
        window.resize(1000, 600);
    }
    ~LiveHistoryPageTests() override {
        model->flush();
        // Switching to the clips stores history.mode, which would otherwise carry over into the
        // next test.
        for (const auto& key : {u"app.language"_s, u"history.mode"_s}) Preferences::remove(key);
    }
    // Finds hidden buttons too. A missing one is reported as a failure, but null is still
    // returned, and the callers use the result unchecked.
    Button* button(const QString& name) {
        for (auto* button : window.findChildren<Button*>())
            if (button->accessibleName() == name) return button;
        ADD_FAILURE() << "no button " << name.toStdString();
        return nullptr;
    }
    bool shows(qsizetype cards) {
        return happens([&] { return page->cards->model()->rowCount() == cards; });
    }

    // The order matters at the end: members are destroyed from the last to the first, so the
    // window takes the page with it before the model goes, and the model goes before the profile.
    const Profile profile;
    std::optional<AppModel> model;
    QWidget window;
    LiveHistoryPage* page;
};

}  // namespace

TEST_F(LiveHistoryPageTests, FollowsTheHistoryAndOpensTheReportThatIsShown) {
    QTextBrowser opener;  // in place of the desktop's programs
    // File addresses now go to the setSource slot of this local object, so the handler has to be
    // unset before the test ends.
    QDesktopServices::setUrlHandler(u"file"_s, &opener, "setSource");
    CardRecord old = SampleCards::done(u"A001"_s), next = SampleCards::done(u"A002"_s);
    // A002 is the newer card and has a report of its own. So openLastReport() below can open the
    // old report only if it goes by the card that is shown.
    next.createdAt += std::chrono::minutes(1);
    next.reportFiles = {TestFolder::path() + u"/next.html"_s};
    old.reportFiles = {TestFolder::path() + u"/old.html"_s};
    model->context->history->upsert(old);
    window.show();
    ASSERT_TRUE(shows(1));
    model->context->history->upsert(next);
    // The record was written straight into the history, past model->records, so the test itself
    // gives the signal that makes the page load again.
    emit model->records.changed();
    ASSERT_TRUE(shows(2));
    page->setSearch(u"a001"_s);
    ASSERT_TRUE(shows(1));
    // All three keys carry a text, but only the letter may start a search. It replaces "a001"
    // instead of being added to it, and Space and Escape leave the search alone.
    for (const auto& [key, text] :
         {std::pair(Qt::Key_Q, u"q"_s), {Qt::Key_Space, u" "_s}, {Qt::Key_Escape, u"\x1b"_s}}) {
        QKeyEvent press(QEvent::KeyPress, key, {}, text);
        QApplication::sendEvent(page->cards, &press);
    }
    EXPECT_EQ(page->search(), u"q"_s);  // whoever just types wants to search
    ASSERT_TRUE(shows(0));
    page->setSearch(u"a001"_s);
    ASSERT_TRUE(shows(1));

    EXPECT_FALSE(page->inspector->isVisible());
    page->cards->selectRow(0);
    ASSERT_TRUE(happens([&] { return page->inspector->isVisible(); }));
    // Neither its report nor a drive with a copy is there.
    for (const auto& name : {u"Open report"_s, u"Show in Finder"_s})
        EXPECT_TRUE(happens([&] { return !button(name)->isEnabled(); })) << name.toStdString();
    TestFiles::write(old.reportFiles.first(), "page");
    // The report's file exists from here on, and A001 is the chosen card, although not the newest.
    MenuActions::openLastReport(*model);
    EXPECT_TRUE(happens([&] { return opener.source().toLocalFile() == old.reportFiles.first(); }));
    QDesktopServices::unsetUrlHandler(u"file"_s);

    // Another page is opened, and this one again.
    page->hide();
    // Leaving the page closes the opened record. Coming back starts afresh, without the search or
    // the details, and with both cards.
    EXPECT_EQ(model->records.opened(), std::nullopt);
    page->show();
    EXPECT_EQ(page->search(), QString());
    EXPECT_TRUE(shows(2));
    EXPECT_FALSE(page->inspector->isVisible());
}

TEST_F(LiveHistoryPageTests, FindsAClipByItsNote) {
    CardRecord card = SampleCards::done();
    card.files = {{u"C0001.MP4"_s, 1}, {u"C0002.MP4"_s, 1}};
    model->context->history->upsert(card);
    window.show();
    // Goes through the button rather than choose(), because the stored mode is checked at the end.
    button(u"Clips and drives"_s)->click();
    const auto clips = [&] { return page->footage->table->model()->rowCount(); };
    EXPECT_TRUE(happens([&] { return clips() > 0; }));
    // No note has the word yet. The search stays as it is from here on, so the later hit shows
    // that saving a note makes the page search again by itself.
    page->setSearch(u"soft"_s);
    EXPECT_TRUE(happens([&] { return clips() == 0; }));
    // Written with a capital, while the search is in small letters: case must not matter. One hit
    // means that the other clip of the same card is left out.
    const ClipNote note{.good = false, .scene = {}, .take = {}, .comment = u"Soft at the end"_s};
    model->records.saveClipNotes(card.id, {{u"C0002.MP4"_s, note}});
    EXPECT_TRUE(happens([&] { return clips() == 1; }));
    EXPECT_EQ(Preferences::integer(u"history.mode"_s), 1);
}

TEST_F(LiveHistoryPageTests, ShowsAllColumnsBesideTheDetailsOfACard) {
    window.layout()->setContentsMargins({});
    // The same 1280 - 211 = 1069 as in the test of CardTable's least width, here with the page
    // really laid out.
    window.resize(1069, 600);  // what the sidebar leaves on a small screen
    for (int minute = 0; minute < 40; ++minute) {
        CardRecord card = SampleCards::done(u"A%1"_s.arg(minute));
        // An id of its own makes each a separate record, since upsert() replaces a record whose id
        // it already knows.
        card.id = QUuid::createUuid();
        model->context->history->upsert(card);
    }
    window.show();
    page->choose(HistoryPage::showsCards);
    page->cards->selectRow(0);
    ASSERT_TRUE(happens([&] { return page->inspector->isVisible(); }));
    // A maximum of 0 means that there is nothing to scroll sideways, so all columns fit. It is
    // awaited, as the table gets narrower only once the details appear beside it.
    EXPECT_TRUE(
        happens([&] { return page->cards->horizontalScrollBar()->maximum() == 0; }, std::chrono::seconds(10)))
        << page->cards->leastWidth() << " in " << page->cards->width() << ", "
        << page->cards->horizontalHeader()->length() << " in " << page->cards->viewport()->width();
}

TEST_F(LiveHistoryPageTests, TheFirstArrowKeyChoosesTheFirstCard) {
    for (const QString& roll : {u"A001"_s, u"A002"_s}) {
        CardRecord card = SampleCards::done(roll);
        card.id = QUuid::createUuid();
        model->context->history->upsert(card);
    }
    window.show();
    page->choose(HistoryPage::showsCards);
    QApplication::setActiveWindow(&window);
    // Taking the focus must not use up the first step: if it made row 0 the current one, Down
    // would go on to row 1 and skip the first card.
    page->cards->setFocus(Qt::TabFocusReason);
    QKeyEvent down(QEvent::KeyPress, Qt::Key_Down, {});
    QApplication::sendEvent(page->cards, &down);
    EXPECT_TRUE(page->cards->selectionModel()->isRowSelected(0));
}
