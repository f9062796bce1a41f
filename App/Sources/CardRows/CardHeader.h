#pragma once

#include <QPushButton>

#include "CardRows/CardRowContent.h"
#include "Components/MetaChip.h"

class FlowLayout;
class Label;
class StatusBadge;
class SymbolView;

// What a card is and how it stands. All of it is one button, which opens the details.
class CardHeader : public QPushButton {
    Q_OBJECT
public:
    CardHeader();
    void display(const CardRowContent& content, bool isExpanded);

    static constexpr int margin = 6;  // for the ring that shows the focus
    QSize sizeHint() const override { return layout()->totalSizeHint(); }
    QSize minimumSizeHint() const override { return layout()->totalMinimumSize(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    SymbolView* kind;
    Label* roll;
    Label* camera;
    SymbolView* chevron;
    FlowLayout* facts;
    QList<MetaChip*> chips;
    Label* volume;
    StatusBadge* badge;
};
