#pragma once

#include "CardRows/DoneRowContent.h"
#include "Components/WarningRow.h"
#include "Design/Card.h"
#include "Design/WidgetList.h"

class Button;
class CopyLine;
class StatusBadge;

// The row of a finished card. It changes nothing by itself; what the user wants leaves it as a signal, and
// the answers come back through its functions.
class DoneRow : public Card {
    Q_OBJECT
public:
    DoneRow();
    void display(const DoneRowContent& content);
    void setExpanded(bool isExpanded);  // shows the details

    void noteReport(bool wasFound);
    void noteFolder(int copy, bool wasFound);
    void askToRemove(const PartialCopyCleaner::Plan& plan);
    void noteRemoval(const QString& result);

signals:
    void reportRequested();
    void notesRequested();
    void resumeRequested();
    void removalPlanRequested();
    void removalConfirmed(const PartialCopyCleaner::Plan& plan);
    void folderRequested(int copy);
    void acknowledged(const QUuid& issue);
    void hidden();  // the user knows of the card

private:
    QLayout* makeHeader();
    QWidget* makeResume();
    QWidget* makeRemoval();
    CopyLine* makeCopy(int id);
    WarningRow* makeIssue();
    void arrange();

    DoneRowContent shown;
    bool isExpanded = false;
    bool isReportMissing = false;
    bool isRemoving = false;
    SymbolView* kind;
    Label* roll;
    Label* camera;
    Label* size;
    StatusBadge* badge;
    Button* report;
    Button* notes;
    Button* more;
    NoticeLine* reportNote;
    QWidget* resume;
    Label* resumeMessage;
    QWidget* removal;
    Label* removalResult;
    Spinner* removalSpinner;
    Button* remove;
    QVBoxLayout* missingCopies;
    WidgetList<NoticeLine, Notice> missingCopyList;
    QWidget* details;
    QVBoxLayout* copies;
    WidgetList<CopyLine, DoneRowContent::Copy> copyList;
    Label* noCopy;
    Label* secondRead;
    QWidget* attention;
    Label* reason;
    Button* hideCard;
    QVBoxLayout* issues;
    WidgetList<WarningRow, Issue> issueList;
    Label* moreIssues;
};
