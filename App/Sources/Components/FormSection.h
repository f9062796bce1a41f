#pragma once

#include "Design/Card.h"

// Settings that belong together: a heading, and on a card below it one row for each.
class FormSection : public QWidget {
    Q_OBJECT
public:
    explicit FormSection(const QString& title);

    // A row with its name at the left and its control at the right. It gives the control its name for screen
    // readers, and returns the row, to be hidden.
    QWidget* addRow(const QString& name, QWidget* control);
    void addWidget(QWidget* row);

private:
    QVBoxLayout* rows;
};
