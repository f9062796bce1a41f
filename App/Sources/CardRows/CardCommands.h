#pragma once

#include <functional>

#include "Automation/CardItem.h"
#include "Design/Button.h"

// What the user can tell the queue to do with a card.
enum class CardCommand {
    hold,        // the countdown
    testFirst,   // readers and drives
    leaveOut,    // the card is not copied
    copyAnyway,  // although there are copies, or nobody knows yet
    start,
    skipAnalysis,
    stop,  // the running copy; the row asks first
    remove,
};

// What the user corrects.
using PlanEdit = std::function<void(PlanOverrides&)>;
using OptionsEdit = std::function<void(PipelineOptions&)>;

// One button of a card's row.
struct CardButton {
    CardCommand id;
    QString text;
    QString help;
    bool isProminent = false;
    bool isEnabled = true;
    bool operator==(const CardButton&) const = default;
};
QList<CardButton> cardButtons(const CardState& card);
CardButton copyAnywayButton();
CardButton removeButton();  // from the list

class CardActionButton : public Button {
    Q_OBJECT
public:
    explicit CardActionButton(bool isProminent);
    void display(const CardButton& content);
};
