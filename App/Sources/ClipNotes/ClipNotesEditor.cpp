/*
 * Shows the notes on a card's clips in a section that folds, and hands changes out for saving. An
 * edit goes from its row into notes, and draw then refreshes heading, button and rows from there.
 * Every way of saving ends in save, which does nothing without edits.
 */
#include "ClipNotes/ClipNotesEditor.h"

#include <QApplication>
#include <QHideEvent>

#include "Components/Disclosure.h"
#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Planning/CardListing.h"

ClipNotesEditor::ClipNotesEditor(bool startsOpen, Button::Kind kind)
    : saveButton(new Button(ui(u"Notizen speichern"_s, u"Save notes"_s), kind, Symbol::none,
                            ui(u"Strg+S"_s, u"Ctrl+S"_s))),
      isOpen(startsOpen),
      heading(new Disclosure),
      content(new QWidget),
      rows(new QVBoxLayout),
      rowList(rows, [this] { return makeRow(); }) {
    auto* column = columnIn(this, 4);
    column->addWidget(heading);
    column->addWidget(content);
    auto* inContent = columnIn(content, 8);
    rows->setSpacing(4);
    inContent->addLayout(rows);
    inContent->addWidget(saveButton, 0, Qt::AlignRight);
    saveButton->setKeys(Qt::CTRL | Qt::Key_S);
    connect(saveButton, &QPushButton::clicked, this, &ClipNotesEditor::save);
    connect(qApp, &QCoreApplication::aboutToQuit, this, &ClipNotesEditor::save);
    connect(heading, &QPushButton::clicked, this, [this] {
        isOpen = !isOpen;
        draw();
    });
}

ClipNoteRow* ClipNotesEditor::makeRow() {
    auto* row = new ClipNoteRow;
    // resizeEvent reaches only rows that exist already, so a new one is arranged for the present
    // width here.
    row->arrange(width() >= ClipNoteRow::leastWidthOfOneLine);
    connect(row, &ClipNoteRow::edited, this, [this](const QString& clip, const ClipNote& note) {
        notes.set(clip, note);
        draw();
    });
    return row;
}

void ClipNotesEditor::display(const CardRecord& record) {
    // Must come before card is replaced, as save emits the old id with the old notes.
    if (card != record.id) save();
    // If the same card is displayed again during editing, the unsaved notes stay and those of the
    // record are not loaded.
    if (!notes.isEdited()) notes = ClipNotes(record);
    card = record.id;
    clips = CardListing::clipsOf(record);
    draw();
}

void ClipNotesEditor::draw() {
    const QString title = ui(u"Clip-Notizen"_s, u"Clip notes"_s);
    heading->display(notes.count() > 0 ? u"%1 (%2)"_s.arg(title).arg(notes.count()) : title, isOpen);
    content->setVisible(isOpen);
    saveButton->setEnabled(notes.isEdited());
    emit changed();
    // While folded, the rows are left as they are; opening the section calls draw again and fills
    // them.
    if (!isOpen) return;
    QList<ClipNoteLine> lines;
    for (const QString& clip : clips) lines << ClipNoteLine{clip, notes.of(clip)};
    rowList.display(lines);
}

void ClipNotesEditor::save() {
    if (!notes.isEdited()) return;
    // takeChanges clears the edited mark before the signal goes out, so a receiver that calls
    // display does not cause a second save.
    emit saved(card, notes.takeChanges());
    draw();
}

// A window that is only minimized comes back as it was.
void ClipNotesEditor::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    if (!event->spontaneous()) save();
}

void ClipNotesEditor::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    for (ClipNoteRow* row : rowList.made()) row->arrange(width() >= ClipNoteRow::leastWidthOfOneLine);
}
