#pragma once

#include "Design/Card.h"

class Label;

// Settings that belong together: a heading, and on a card below it one row for each.
class FormSection : public QWidget {
    Q_OBJECT
public:
    explicit FormSection(const QString& title = {});

    // A row with its name at the left and its control at the right. It gives the control its name for screen
    // readers, and returns the row, to be hidden.
    QWidget* addRow(const QString& name, QWidget* control);
    QWidget* addRow(Label* name, QWidget* control);  // for a name that changes
    QWidget* addButton(QWidget* button);             // at the left; returns the row
    void addWidget(QWidget* row);
    // Explains the row above it, and is hidden together with it.
    void addCaption(const QString& text);

private:
    QWidget* addRow(QLayout* row);

    QVBoxLayout* rows;
    QVBoxLayout* last = nullptr;  // the row that a caption explains
};
