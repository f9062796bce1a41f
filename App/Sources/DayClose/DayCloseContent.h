#pragma once

#include "Components/NoticeLine.h"
#include "Model/DayCloser.h"

// The day close as the application knows it.
struct DayCloseState {
    DayCloser::State closing;
    QString today;
    QList<CardRecord> cards;  // of the day that is closed
    QStringList openCards;    // without any of that day: what is to be said of others
    std::optional<Project> project;
    DayVerdict verdict;
    bool hasReport = false;  // that can be mailed
    bool isMailing = false;
    QString mailLog;
    bool isHandingOver = false;
    QString handoverLog;
};

// What the page shows: what stands above each step, and the step itself.
struct DayCloseContent {
    struct Check {
        QString quick, full;  // the buttons
        bool canStart = false;
        bool isRunning = false;
        QString reading;
        bool operator==(const Check&) const = default;
    };

    // What the last check found.
    struct Result {
        Notice headline;
        QString explanation;
        QList<Issue> issues;
        Notice sound;  // whether it fits the picture
        QStringList soundWarnings;
        QString clipsWithoutSound;
    };

    struct Report {
        bool isWriting = false;
        Notice failure;
    };

    struct File {
        QString id;  // its path
        QString title;
    };

    struct WrapUp {
        QList<File> files;
        QList<Notice> warnings;  // drives without the report, cards that are not backed up yet
        bool canHandOver = false;
        QString handoverLog;
        bool canMail = false;
        bool hasMail = false;
        QString recipients;
        QString mailLog;
        QStringList places;         // where each drive is to be stored
        bool canStartOver = false;  // something came up since the check
        QString startOver;
        bool canEject = false;
        bool isEjecting = false;
    };

    struct End {
        DayVerdict verdict;
        QString detail;
        QString delivery;  // how the mail and the hand-over went: they may end after the drives have left
        bool canEjectAgain = false;
        QString startOver;
        bool isEjecting = false;
    };

    DayCloser::Step step = DayCloser::Step::check;
    QString summary;
    QList<Notice> withoutReport;  // the day's cards that have none; on a day without cards, all that are open
    QString resumeHint;
    Check check;
    std::optional<Result> result;
    Report report;
    WrapUp wrapUp;
    End end;
};
DayCloseContent dayCloseContent(const DayCloseState& state);
