#pragma once

#include "Automation/AutomationController.h"
#include "Kit/FilmSet.h"

// Whoever sits at the computer of a film set and clicks what comes to mind. It compares what the application
// says of the cards with what the set knows.
class FilmCrew {
public:
    // The queue is another one after each restart, and null in between.
    FilmCrew(FilmSet& set, std::function<AutomationController*()> running);

    // Somebody does something. Gives what it was, or nothing if it was not possible.
    QString act();
    void copyAll();       // after everything was connected
    qsizetype holdAll();  // the same, but each countdown is held: gives how many
    void acknowledgeAll();
    void useDrives();    // for the active project, as far as they are connected
    void takeOffRest();  // whatever Today offers to remove or to hide
    // Copies all cards and takes off the rest. Gives what still is to be done, on the next day at the latest.
    QString endInGreen();
    void settle();  // until nothing happens by itself any more

    // Cards that are called safe and are not, disks that were taken for something else, and what was written
    // there. What a drive has lost may take a moment to be noticed.
    QStringList falseWords();
    // Whether this tells of a clip that lay there. Numbers say nothing.
    static bool isAbout(const CardRecord& record, const FilmSet::Footage& footage);
    // What the application says of the cards that are not in a reader: after a restart it says the same.
    QMap<QString, QString> words() const;
    // What it knows, for whoever reads why a day went wrong.
    QString state() const;

    int safeWords = 0;  // that were checked

private:
    using Judge = bool (FilmSet::*)(const FilmSet::Footage&) const;
    QStringList falseWords(Judge isBackedUp);
    QStringList mistakenDisks() const;
    AutomationController& queue() const { return *running(); }
    const History& history() const { return *queue().context()->history; }
    ProjectStore& projects() const { return *queue().context()->projects; }
    bool isKnown(const FilmSet::Footage& footage) const;
    bool isEachCardKnown() const;
    void noticeLosses();
    void noteTakenOff(const std::optional<CardRecord>& record, const std::optional<CardSight>& sight);
    bool copyFromSSD();

    FilmSet& set;
    const std::function<AutomationController*()> running;
    QSet<const TestDrive*> takenOut;  // of the list, while they were in their readers
};
