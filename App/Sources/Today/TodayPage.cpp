/*
 * Builds the widgets of the day once, in a fixed order, and from then on fills, shows and hides
 * them. display() takes a complete TodayContent and hands each part to its widget; the page itself
 * keeps no copy of it. Input runs the other way: buttons and parts are connected to signals of the
 * page, and a click changes nothing here until the next display() brings new content. The rows of
 * the card lists come from the functions in TodayRows, so a caller can supply rows that are
 * already connected.
 */
#include "Today/TodayPage.h"

#include "Components/SafeBanner.h"
#include "Components/SectionLabel.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"

namespace {

// The card lists pass a gap of 16 between rows and the lists of finished cards 8; the other two
// values are the same for both.
ColumnLayout* columns(int rowGap) {
    return new ColumnLayout(640, 16, rowGap);
}

ListBox<NoticeLine, Notice>* noticeList() {
    return new ListBox<NoticeLine, Notice>(lines(8));
}

// Anything below 2, including 0, reads as one after another; from 2 on the number appears in the
// text, so 3 gives "Up to 3 at once".
QString startAllHelp(qint64 atOnce) {
    if (atOnce < 2)
        return ui(u"Nacheinander in der Reihenfolge A, B, C …, Ton zuletzt"_s,
                  u"One after another, order A, B, C …, sound last"_s);
    return ui(u"Bis zu %1 gleichzeitig, Reihenfolge A, B, C …, Ton zuletzt"_s,
              u"Up to %1 at once, order A, B, C …, sound last"_s, atOnce);
}

}  // namespace

// Members are initialised in the order the header declares them, whatever the order here. The
// makers rely on it: makeOpenCards() uses openCardsLine, makeStartAll() uses ready and start, and
// makeDataLoss() uses lost. Moving one of those fields below its container in the header would
// hand an uninitialised pointer to a layout.
TodayPage::TodayPage(const TodayRows& rows)
    : header(new TodayHeader),
      proxies(new ProxyStatusLine),
      drives(new DrivesRow),
      plan(new DayPlanBox),
      deviceTest(new DeviceTestPanel),
      update(new UpdateBanner),
      notices(noticeList()),
      openCardsLine(new NoticeLine),
      openCards(makeOpenCards()),
      battery(new NoticeLine),
      alerts(new QWidget),
      forecast(new NoticeLine),
      result(new SafeBanner),
      empty(new EmptyToday),
      ready(new Label(DS::body, DS::textSecondary)),
      start(new Button(Button::Kind::prominent)),
      startAll(makeStartAll()),
      heldBack(new ListBox<HeldBackCard, HeldBackCardContent>(
          lines(12), [this](const HeldBackCardContent& card) { return makeHeldBack(card.id); })),
      damagedFiles(noticeList()),
      lost(new Label(DS::body, DS::error, Label::Fit::wrapped)),
      dataLoss(makeDataLoss()),
      running(new ListBox<CardRow, CardRowContent>(columns(16), rows.card)),
      stillOpen(new QWidget),
      open(new ListBox<DoneRow, DoneRowContent>(columns(8), rows.done)),
      doneToday(new QWidget),
      done(new ListBox<DoneRow, DoneRowContent>(columns(8), rows.done)),
      failed(new ListBox<CardRow, CardRowContent>(columns(16), rows.card)) {
    // The four share one container, so that display() can take the whole block out of the page
    // when none of them has anything to say.
    auto* inAlerts = columnIn(alerts, 8);
    for (QWidget* line : std::initializer_list<QWidget*>{openCards, notices, proxies, battery})
        inAlerts->addWidget(line);
    // Heading and list sit in one widget, so hiding it for an empty list takes the heading along.
    // The same holds for the cards done today.
    auto* inOpen = columnIn(stillOpen, 12);
    inOpen->addWidget(new SectionLabel(ui(u"Noch offen"_s, u"Still open"_s)));
    inOpen->addWidget(open);
    auto* inDone = columnIn(doneToday, 12);
    inDone->addWidget(new SectionLabel(ui(u"Erledigt heute"_s, u"Done today"_s)));
    inDone->addWidget(done);

    // What somebody has to decide before any card is copied has to be in view, however much the day holds. So
    // has what became of the last card: the offer to test devices, back after each copy, moves nothing but
    // rows.
    for (QWidget* section : std::initializer_list<QWidget*>{
             header, damagedFiles, dataLoss, alerts, drives, plan, forecast, result, deviceTest, empty,
             startAll, heldBack, update, running, failed, stillOpen, doneToday})
        sections()->addWidget(section);
    // TodayContent has no part for the device test, so display() leaves this panel alone. It
    // starts without content here, and later changes have to go through the public member.
    deviceTest->display(std::nullopt);
    connect(header, &TodayHeader::newProjectRequested, this, &TodayPage::newProjectRequested);
    connect(header, &TodayHeader::projectsRequested, this, &TodayPage::projectsRequested);
    connect(drives, &DrivesRow::projectsRequested, this, &TodayPage::projectsRequested);
    connect(empty, &EmptyToday::projectsRequested, this, &TodayPage::projectsRequested);
}

// The stretch keeps the count at the left and the button at the right. Both are still without text
// here; display() sets it.
QWidget* TodayPage::makeStartAll() {
    auto* widget = new QWidget;
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(ready);
    row->addStretch();
    row->addWidget(start);
    connect(start, &QPushButton::clicked, this, &TodayPage::startAllRequested);
    return widget;
}

// Accepting just emits a signal. The block stays in view until display() is called with an empty
// dataLoss.
QWidget* TodayPage::makeDataLoss() {
    auto* widget = new QWidget;
    auto* column = columnIn(widget, 8);
    column->addWidget(lost);
    auto* accept =
        new Button(ui(u"Verstanden, trotzdem kopieren"_s, u"Understood, copy anyway"_s), Button::Kind::plain);
    column->addWidget(accept);
    connect(accept, &QPushButton::clicked, this, &TodayPage::dataLossAccepted);
    return widget;
}

// The line takes all the width the link leaves over. Like the line itself, the link disappears
// with the next content whose openCards text is empty.
QWidget* TodayPage::makeOpenCards() {
    auto* widget = new QWidget;
    auto* row = rowIn(widget, 12);
    row->addWidget(openCardsLine, 1);
    auto* hide = new Button(ui(u"Ausblenden"_s, u"Hide"_s), Button::Kind::link, {},
                            ui(u"Nicht mehr an diese Karten erinnern. Ihre Kopien und ihr Verlauf bleiben."_s,
                               u"No longer remind of these cards. Their copies and their history stay."_s));
    row->addWidget(hide, 0, Qt::AlignTop);
    connect(hide, &QPushButton::clicked, this, &TodayPage::openCardsHidden);
    return widget;
}

// The id is captured by value because the lambdas outlive this call. A card therefore stays tied
// to the id it was made for, and the page's signals carry that id outwards.
HeldBackCard* TodayPage::makeHeldBack(const QString& id) {
    auto* card = new HeldBackCard;
    connect(card, &HeldBackCard::mountRequested, this, [this, id] { emit mountRequested(id); });
    connect(card, &HeldBackCard::dismissed, this, [this, id] { emit heldBackDismissed(id); });
    return card;
}

// May be called as often as the content changes. An optional part is read only if it is there;
// without it the widget keeps its last content and is hidden.
void TodayPage::display(const TodayContent& content) {
    header->display(content.header);
    notices->display(content.notices);
    openCardsLine->display(content.openCards);
    openCards->setVisible(!content.openCards.text.isEmpty());
    proxies->display(content.proxies);
    battery->display(content.battery);
    // Has to name every part of the block: one that is missing from this condition would stay
    // hidden whenever it is the only one with content.
    alerts->setVisible(!content.notices.isEmpty() || !content.openCards.text.isEmpty() ||
                       !content.proxies.text.isEmpty() || !content.battery.text.isEmpty());
    if (content.drives) drives->display(*content.drives);
    drives->setVisible(content.drives.has_value());
    if (content.plan) plan->display(*content.plan);
    plan->setVisible(content.plan.has_value());
    forecast->display(content.forecast);
    // The banner is not switched off with setVisible() like the other optional parts, but is told
    // to fade. That call comes with each content that has no result, not just with the first.
    if (content.result)
        result->display(content.result->state, content.result->title, content.result->detail);
    else
        result->fadeAway();
    if (content.empty) empty->display(*content.empty);
    empty->setVisible(content.empty.has_value());

    ready->display(ui(u"%1 Karten bereit"_s, u"%1 cards ready"_s, content.ready));
    start->display(ui(u"Alle starten"_s, u"Start all"_s), Symbol::start, startAllHelp(content.atOnce));
    // A single card needs no button for all: with 1 ready the row is hidden, with 2 it reads "2
    // cards ready".
    startAll->setVisible(content.ready >= 2);
    heldBack->display(content.heldBack);
    if (content.update) update->display(*content.update);
    update->setVisible(content.update.has_value());
    damagedFiles->display(content.damagedFiles);
    lost->display(content.dataLoss);
    dataLoss->setVisible(!content.dataLoss.isEmpty());
    running->display(content.running);
    open->display(content.open);
    stillOpen->setVisible(!content.open.isEmpty());
    done->display(content.done);
    doneToday->setVisible(!content.done.isEmpty());
    failed->display(content.failed);
}
