#pragma once

#include "CardRows/CardRow.h"
#include "CardRows/DoneRow.h"
#include "Design/ListBox.h"
#include "DeviceTest/DeviceTestPanel.h"
#include "Today/DayPlanBox.h"
#include "Today/DrivesRow.h"
#include "Today/EmptyToday.h"
#include "Today/HeldBackCard.h"
#include "Today/ProxyStatusLine.h"
#include "Today/TodayHeader.h"
#include "Today/TodayNotices.h"
#include "Updates/UpdateBanner.h"
#include "Window/ScrollPage.h"

class SafeBanner;

// The cards of the day, and everything that may need a hand, from top to bottom.
struct TodayContent {
    TodayHeaderContent header;
    QList<Notice> notices;
    Notice openCards;  // of earlier days, in one line
    ProxyStatus proxies;
    Notice battery;
    std::optional<DrivesRowContent> drives;
    std::optional<DayPlanContent> plan;
    Notice forecast;
    std::optional<ResultBanner> result;
    std::optional<EmptyTodayContent> empty;
    qsizetype ready = 0;  // cards that can be started
    qint64 atOnce = 1;    // so many are copied side by side
    QList<HeldBackCardContent> heldBack;
    std::optional<UpdateOffer> update;
    QList<Notice> damagedFiles;
    QString dataLoss;  // what is missing, until somebody has accepted it
    QList<CardRowContent> running;
    QList<DoneRowContent> open;  // of earlier days
    QList<DoneRowContent> done;
    QList<CardRowContent> failed;
};

// Makes the rows of the cards.
struct TodayRows {
    std::function<CardRow*(const CardRowContent&)> card = [](const auto&) { return new CardRow; };
    std::function<DoneRow*(const DoneRowContent&)> done = [](const auto&) { return new DoneRow; };
};

// Shows the day. What the user does leaves it through its parts and signals.
class TodayPage : public ScrollPage {
    Q_OBJECT
public:
    explicit TodayPage(const TodayRows& rows = {});
    void display(const TodayContent& content);

    TodayHeader* const header;
    ProxyStatusLine* const proxies;
    DrivesRow* const drives;
    DayPlanBox* const plan;
    DeviceTestPanel* const deviceTest;
    UpdateBanner* const update;

signals:
    void newProjectRequested();
    void projectsRequested();  // the page
    void startAllRequested();
    void dataLossAccepted();
    void openCardsHidden();
    void mountRequested(const QString& heldBackCard);
    void heldBackDismissed(const QString& heldBackCard);

private:
    QWidget* makeStartAll();
    QWidget* makeDataLoss();
    QWidget* makeOpenCards();
    HeldBackCard* makeHeldBack(const QString& id);

    ListBox<NoticeLine, Notice>* notices;
    NoticeLine* openCardsLine;
    QWidget* openCards;
    NoticeLine* battery;
    QWidget* alerts;
    NoticeLine* forecast;
    SafeBanner* result;
    EmptyToday* empty;
    Label* ready;
    Button* start;
    QWidget* startAll;
    ListBox<HeldBackCard, HeldBackCardContent>* heldBack;
    ListBox<NoticeLine, Notice>* damagedFiles;
    Label* lost;
    QWidget* dataLoss;
    ListBox<CardRow, CardRowContent>* running;
    QWidget* stillOpen;
    ListBox<DoneRow, DoneRowContent>* open;
    QWidget* doneToday;
    ListBox<DoneRow, DoneRowContent>* done;
    ListBox<CardRow, CardRowContent>* failed;
};
