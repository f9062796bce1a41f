#pragma once

#include "CardRows/CardDetailPanel.h"
#include "CardRows/CardRowContent.h"
#include "Design/Card.h"
#include "Design/WidgetList.h"

class CardHeader;
class CopyBars;
class ExistingCopiesWarning;
class Label;

// The row of a card in progress. It changes nothing by itself; what the user wants leaves it as a signal.
class CardRow : public Card {
    Q_OBJECT
public:
    CardRow();
    void display(const CardRowContent& content);
    void setExpanded(bool isExpanded);  // shows the details

signals:
    void commanded(CardCommand command);
    void planEdited(const PlanEdit& edit);
    void cameraNamed(const QString& name);  // to be remembered for this camera
    void optionsEdited(const OptionsEdit& edit);

private:
    QWidget* makeCountdown();
    QWidget* makeDetails();
    CardActionButton* makeButton(const CardButton& content);
    void askToStop();

    CardRowContent shown;
    bool isExpanded = false;
    CardHeader* header;
    CopyBars* progress;
    QVBoxLayout* notices;
    WidgetList<NoticeLine, Notice> noticeList;
    ExistingCopiesWarning* existingCopies;
    ExistingFolderChoiceView* existingFolder;
    QWidget* countdown;
    Label* countdownText;
    Button* testFirst;
    QWidget* details;
    CardDetailPanel* detailPanel;
    QWidget* actions;
    QHBoxLayout* buttons;
    WidgetList<CardActionButton, CardButton> buttonList;
};
