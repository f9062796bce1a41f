/*
 * Shows a DayCloseContent and reports what the user asks for as signals; none of its members
 * refers to the application's model. LiveDayClosePage feeds it through the public display() and
 * connects the signals to the objects that do the work. The private overloads of display() each
 * take one part of the same content.
 */
#pragma once

#include "Components/WarningRow.h"
#include "DayClose/DayCloseContent.h"
#include "Design/Button.h"
#include "Design/ListBox.h"
#include "Window/ScrollPage.h"

class SafeBanner;
class Spinner;
class StepHeader;

// Leads through the end of a shooting day. Each step has one filled button, which has the focus: whoever is
// tired presses Return.
class DayClosePage : public ScrollPage {
    Q_OBJECT
public:
    DayClosePage();
    void display(const DayCloseContent& content);

signals:
    void checkRequested(bool quick);
    void stopRequested();
    void reportRequested();
    // Takes a plain local path, not a URL: the receiver in LiveDayClosePage converts it with
    // QUrl::fromLocalFile.
    void fileRequested(const QString& path);
    void handoverRequested();
    void mailRequested();
    void ejectRequested();
    void finishRequested();
    void startOverRequested();

protected:
    void showEvent(QShowEvent* event) override;

private:
    // Declared here without its body, which is enough for the pointer to a ListBox of it below.
    class FileLink;

    QWidget* makeCheck();
    QWidget* makeResult();
    QWidget* makeReport();
    QWidget* makeWrapUp();
    QWidget* makeEnd();
    void display(const DayCloseContent::Check& check);
    void display(const DayCloseContent::Result& result);
    void display(const DayCloseContent::WrapUp& step);
    void display(const DayCloseContent::End& end);
    void focusNext();

    // Unlike next, these pointers have no initial value, so each must be set before a display()
    // may touch it.
    StepHeader* steps;
    Label* summary;
    ListBox<NoticeLine, Notice>* withoutReport;
    Label* resumeHint;

    QWidget* check;
    Button *quickCheck, *fullCheck, *stopCheck;
    Spinner* checking;
    Label* reading;

    QWidget* result;
    NoticeLine* headline;
    Label* explanation;
    ListBox<WarningRow, Issue>* issues;
    QWidget* sound;
    NoticeLine* soundHeadline;
    Label *soundWarnings, *clipsWithoutSound;

    QWidget* report;
    NoticeLine* reportFailure;
    Button* writeReport;
    Spinner* writing;

    QWidget* wrapUp;
    ListBox<NoticeLine, Notice>* warnings;
    ListBox<FileLink, DayCloseContent::File>* files;
    Button* handOver;
    Label* handoverLog;
    QWidget* mailRow;
    Button* mail;
    Label *recipients, *mailLog;
    Label* places;
    Label* apart;
    Button *eject, *keep, *checkAgain;
    Spinner* ejecting;

    QWidget* end;
    SafeBanner* banner;
    Label* delivery;
    Button *ejectAgain, *startOver;
    Spinner* ejectingAgain;

    // Null until a step has named its button, so it must be tested before use.
    Button* next = nullptr;  // the filled one of this step
};
