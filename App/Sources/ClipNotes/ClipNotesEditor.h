#pragma once

#include "ClipNotes/ClipNoteRow.h"
#include "ClipNotes/ClipNotes.h"
#include "Design/Button.h"
#include "Design/LongList.h"

class Disclosure;
class QVBoxLayout;

// The notes on all clips of a card, in a section that can be folded. What is typed is saved when somebody
// says so, and at the latest when another card is shown, the notes go out of view, or the program ends.
class ClipNotesEditor : public QWidget {
    Q_OBJECT
public:
    // The button to save is prominent where nothing else would save.
    ClipNotesEditor(bool startsOpen, Button::Kind saveButton);
    void display(const CardRecord& card);
    void save();  // if something was edited
    bool isEdited() const { return notes.isEdited(); }

    // Stands below the notes, unless somebody has a better place for it.
    Button* const saveButton;

signals:
    void changed();
    void saved(const QUuid& card, const QMap<QString, ClipNote>& changed);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    ClipNoteRow* makeRow();
    void draw();

    QUuid card;
    QStringList clips;
    ClipNotes notes;
    bool isOpen;
    Disclosure* heading;
    QWidget* content;
    QVBoxLayout* rows;
    LongList<ClipNoteRow, ClipNoteLine> rowList;
};
