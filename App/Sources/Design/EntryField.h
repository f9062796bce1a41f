#pragma once

#include <QLineEdit>

// A field whose text only counts once it is entered, with the Return key or with the sign that the field
// shows until then. Both are told by returnPressed().
class EntryField : public QLineEdit {
    Q_OBJECT
public:
    EntryField();
    void enter();  // what was typed and not entered yet

private:
    QAction* entering;
};
