#pragma once

#include <QWidget>

#include "Components/WarningRow.h"
#include "Design/LongList.h"
#include "Design/WidgetList.h"
#include "HistoryPage/RecordInspectorContent.h"

class Button;
class Card;
class ClipCell;
class ClipNotesEditor;
class CopyEntry;
class QScrollArea;
class SectionLabel;
class StatusBadge;

// The details of one card of the history. It changes nothing by itself; what the user wants leaves it as a
// signal.
class RecordInspector : public QWidget {
    Q_OBJECT
public:
    RecordInspector();
    void display(const RecordInspectorContent& content);
    void displayNotes(const CardRecord& record);
    void noteUnlock(const QUuid& card, const QString& result);
    void startOver();  // saves what was typed, and forgets what was said

    static constexpr int leastWidth = 290, usualWidth = 340, mostWidth = 420;
    QSize sizeHint() const override { return {usualWidth, 400}; }

signals:
    void reportRequested();
    void copiesRequested();
    void checkRequested();
    void unlockConfirmed();
    void acknowledged(const QUuid& issue);
    void notesSaved(const QUuid& card, const QMap<QString, ClipNote>& changed);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QLayout* makeHeader();
    QLayout* makeButtons();
    Card* makeReminder();
    void askToUnlock();

    QScrollArea* page;
    RecordInspectorContent shown;
    QSet<QUuid> unlocking;  // cards
    Label* roll;
    StatusBadge* badge;
    Label* camera;
    Label* reason;
    Button* report;
    Button* copiesFolder;
    Button* check;
    Button* unlock;
    NoticeLine* missing;  // what can't be opened, and why
    NoticeLine* checkResult;
    NoticeLine* unlockResult;
    ClipNotesEditor* notes;
    QVBoxLayout* copies;
    WidgetList<CopyEntry, RecordInspectorContent::Copy> copyList;
    SectionLabel* issuesTitle;
    QVBoxLayout* issues;
    LongList<WarningRow, Issue> issueList;
    Label* moreIssues;
    QLayout* clips;
    LongList<ClipCell, RecordInspectorContent::Clip> clipList;
};
