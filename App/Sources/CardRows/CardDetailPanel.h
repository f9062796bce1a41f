#pragma once

#include "CardRows/CardCommands.h"
#include "CardRows/CardDetails.h"
#include "Components/WarningRow.h"
#include "Design/WidgetList.h"

class CardFactRow;
class Switch;

// Shows a card's details. While the card waits, its camera, roll and day can be corrected.
class CardDetailPanel : public QWidget {
    Q_OBJECT
public:
    CardDetailPanel();
    void display(const CardDetails& details);

signals:
    void editingBegan();
    void planEdited(const PlanEdit& edit);
    void cameraNamed(const QString& name);
    void optionsEdited(const OptionsEdit& edit);

private:
    CardFactRow* makeFact(CardDetails::Fact::Id id);

    QVBoxLayout* facts;
    WidgetList<CardFactRow, CardDetails::Fact> factList;
    QVBoxLayout* issues;
    WidgetList<WarningRow, Issue> issueList;
    QWidget* options;
    Switch* lock;
    Label* lockWarning;
    Switch* eject;
};
