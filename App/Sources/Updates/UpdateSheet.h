#pragma once

#include "Design/Sheet.h"
#include "Updates/UpdateActions.h"

class QScrollArea;

// Presents a newer version. It may come unasked, so no key presses any of its buttons.
class UpdateSheet : public Sheet {
    Q_OBJECT
public:
    explicit UpdateSheet(QWidget* window);
    void display(const UpdateOffer& offer);

    UpdateActions* const actions;

signals:
    void dismissed();

private:
    void displayNotes(const QStringList& lines, bool isList);

    Label* versions;
    Label* date;
    QScrollArea* notes;
    QStringList shown;
};
