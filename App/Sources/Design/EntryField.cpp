/*
 * Shows a sign in the field while its text is changed but not entered; a click on the sign is
 * passed on as returnPressed(), so both ways run the same slots.
 */
#include "Design/EntryField.h"

#include <QAction>

#include "Design/Fmt.h"
#include "Design/Symbol.h"

EntryField::EntryField()
    : entering(addAction(Symbol(Symbol::enter).icon(DS::accent), QLineEdit::TrailingPosition)) {
    entering->setToolTip(ui(u"Übernehmen (Eingabetaste)"_s, u"Apply (Return)"_s));
    entering->setVisible(false);
    connect(entering, &QAction::triggered, this, &EntryField::enter);
    // setText() clears the modified flag, so a text set by the program shows no sign.
    connect(this, &QLineEdit::textChanged, entering, [this] { entering->setVisible(isModified()); });
    // Connected first, so slots connected later already find the field unmodified.
    connect(this, &QLineEdit::returnPressed, entering, [this] {
        setModified(false);
        entering->setVisible(false);
    });
}

void EntryField::enter() {
    if (isModified()) emit returnPressed();
}
