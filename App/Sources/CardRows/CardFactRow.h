#pragma once

#include <QWidget>

#include "CardRows/CardDetails.h"

class Label;
class QLineEdit;
class SymbolView;

// One line of a card's details, with a field when it can be corrected.
class CardFactRow : public QWidget {
    Q_OBJECT
public:
    explicit CardFactRow(CardDetails::Fact::Id fact);
    void display(const CardDetails::Fact& fact);

signals:
    void editingBegan();
    void edited(CardDetails::Fact::Id fact, const QString& text);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    CardDetails::Fact shown;
    bool isApplied = false;  // the field waits for the plan that follows from it
    SymbolView* symbol;
    Label* label;
    Label* value;
    QLineEdit* field;
    Label* suffix;
};
