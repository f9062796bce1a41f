/*
 * Lays out a section of the editor: a title above a card, and in the card a column of rows. The
 * add functions append to that column, so the order of the calls is the order on screen. Fields
 * put label and control side by side or on top of each other, and notes are indented to the
 * controls' column.
 */
#include "Projects/EditorSection.h"

#include "Components/SectionLabel.h"
#include "Design/Button.h"
#include "Design/Card.h"
#include "Design/FlowLayout.h"
#include "Design/Label.h"

EditorSection::EditorSection(const QString& title) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(8);
    column->addWidget(new SectionLabel(title));
    auto* card = new Card;
    rows = new QVBoxLayout(card);
    rows->setContentsMargins(14, 14, 14, 14);
    rows->setSpacing(10);
    column->addWidget(card);
}

QWidget* EditorSection::addField(const QString& label, QWidget* control) {
    auto* widget = new QWidget;
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(gap);
    auto* name = new Label(label, DS::body, DS::textSecondary, Label::Fit::wrapped);
    name->setFixedWidth(labelWidth);
    row->addWidget(name);
    control->setMaximumWidth(widestControl);
    // The control takes nearly all the free width until it reaches widestControl.
    row->addWidget(control, 1000);
    row->addStretch(1);  // what the control can't take
    // The label is a separate widget, so its text is also given to the control for screen readers.
    control->setAccessibleName(label);
    addWidget(widget);
    return widget;
}

QWidget* EditorSection::addWideField(const QString& label, QWidget* control) {
    auto* widget = new QWidget;
    auto* column = new QVBoxLayout(widget);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(6);
    column->addWidget(new Label(label, DS::body, DS::textSecondary));
    column->addWidget(control);
    control->setAccessibleName(label);
    addWidget(widget);
    return widget;
}

// Packs the name and its buttons into one widget, which addField() then treats as the control.
QWidget* EditorSection::addFile(const QString& label, Label* name, const QList<Button*>& buttons) {
    auto* file = new QWidget;
    auto* row = new FlowLayout(8, 6);  // the buttons stand below a long name
    file->setLayout(row);
    row->addWidget(name);
    for (Button* button : buttons) row->addWidget(button);
    return addField(label, file);
}

void EditorSection::addWidget(QWidget* row) {
    rows->addWidget(row);
}

void EditorSection::addNote(QWidget* note) {
    auto* row = new QHBoxLayout;
    // Indented by 168 + 12 = 180 pixels, which is where addField() places its controls.
    row->setContentsMargins(labelWidth + gap, 0, 0, 0);
    row->addWidget(note);
    rows->addLayout(row);  // a layout takes no room while the note is hidden
}
