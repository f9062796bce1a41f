#pragma once

#include <QTimeZone>
#include <QTimer>

#include "Model/DayVerdict.h"
#include "Model/Ejector.h"
#include "Workflow/DayPapers.h"
#include "Workflow/SyncCheck.h"

class BackgroundWork;
class CardRecords;
class Maintenance;
class ProjectActions;
class ProxyQueue;
class WebAccount;

// The end of a shooting day, step by step: all copies are checked, the day report is written, the drives are
// ejected. It goes on whatever page is shown, and keeps its day from the check to startOver(), also past the
// beginning of the next one.
class DayCloser : public Observable {
public:
    enum class Step { check, report, wrapUp, done };

    struct Ejected {
        QString volumeUUID;
        QString drive;
        std::optional<QString> failure;  // why it stays, for people
        bool operator==(const Ejected&) const = default;
    };

    struct State {
        Step step = Step::check;
        QString day;          // empty until a check begins
        QString until;        // the day on which somebody last got on with it
        QUuid project;        // whose day it is
        bool isQuick = true;  // the check that runs or ran last
        bool isChecking = false;
        QString reading;  // what the check reads now: "A001 – SHOOT_B"
        std::optional<DayCloseResult> check;
        std::optional<SyncCheck::Result> sync;
        bool isWriting = false;  // the report
        QString reportFailure;
        QList<DayPapers::File> reports;
        QStringList withoutReport;  // connected drives that did not get one
        bool isEjecting = false;    // or looks at the drives for the last time
        QList<Ejected> ejected;
        QSet<QUuid> lost;  // cards whose copies were no longer on two drives when these were to be ejected
    };

    struct Parts {
        AutomationController& controller;
        DriveList& drives;
        Ejector& ejector;
        ProxyQueue& proxies;
        BackgroundWork& work;
        Maintenance& maintenance;
        CardRecords& records;
        ProjectActions& projects;
        WebAccount& account;
    };
    explicit DayCloser(const Parts& parts);
    ~DayCloser() override;

    const State& state() const { return state_; }
    // That is closed, or would be. A night shoot may end after the beginning of the next day.
    QString day() const;
    QString until() const;  // the last day that has a part in it
    // Of that day and the morning after; one that was stopped and copied later counts once.
    QList<CardRecord> cards() const;
    DayVerdict verdict() const;  // once the report is written
    // A line for each card that needs somebody, as the verdict has them, without any check.
    QStringList openCards() const;
    // The connected drives that belong to the project or hold copies of the day.
    QList<VolumeInfo> drives() const;
    // What the day's plan and the numbers of its rolls say about cards that nobody has inserted, for people.
    QStringList missingCards() const;

    // The quick check reads a few clips of what was copied within the last day, the full one everything.
    void check(bool quick);
    void stopCheck();
    void writeReport();
    void eject();
    void finish();  // without ejecting anything
    void startOver();

    // The day that is to be closed now, by when one was last closed and by the cards of each. What comes to
    // a card after its night, be it clips or a further copy, does not open that again.
    static QString dayToClose(Date now, const QTimeZone& timeZone, const std::optional<Date>& closedAt,
                              const std::function<QList<CardRecord>(const QString& day)>& cardsOf);

private:
    struct Found;
    void change(const std::function<void(State&)>& edit);
    void read(const QList<CardRecord>& cards);
    void checked(const Found& found, int number);
    void lookOnceMore(const QList<VolumeInfo>& leaving);
    void ejectNext(QList<VolumeInfo> leaving);
    void letGoOfOldDay();
    DayAtItsEnd atItsEnd(const QUuid& project) const;
    QStringList rolls() const;
    void noteClosed();

    const Parts parts;
    State state_;
    int run = 0;  // the number of the last check: what an earlier one finds is not shown any more
    std::shared_ptr<CancelToken> cancel = std::make_shared<CancelToken>();
    std::shared_ptr<void> reading;
    Date touchedAt{};  // when somebody or something last got on with it
    QTimer clock;
};
