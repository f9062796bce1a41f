#pragma once

#include "Components/CardVisualState.h"
#include "Design/Card.h"

class Label;
class SymbolView;

// The large result at the top of a page, to be read from across the room.
class SafeBanner : public Card {
    Q_OBJECT
public:
    SafeBanner();
    void display(const CardVisualState& state, const QString& title, const QString& detail);
    void fadeAway();

private:
    SymbolView* symbol;
    Label* title;
    Label* detail;
};
