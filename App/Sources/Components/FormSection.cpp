/*
 * Stacks rows on a card and remembers the layout of the newest one, so that a caption can join it.
 * Rows made of a name, a control or a button are wrapped in a widget of their own, which the
 * caller gets back. A finished widget goes in as it is and leaves no row to explain, so a caption
 * has to follow its row directly.
 */
#include "Components/FormSection.h"

#include "Components/SectionLabel.h"
#include "Design/Boxes.h"

FormSection::FormSection(const QString& title) : rows(nullptr) {
    auto* column = columnIn(this, 6);
    if (!title.isEmpty()) column->addWidget(new SectionLabel(title));
    auto* card = new Card({.radius = 10});
    rows = new QVBoxLayout(card);
    rows->setContentsMargins(12, 8, 12, 8);
    rows->setSpacing(8);
    column->addWidget(card);
}

QWidget* FormSection::addRow(const QString& name, QWidget* control) {
    control->setAccessibleName(name);
    return addRow(new Label(name), control);
}

QWidget* FormSection::addRow(Label* name, QWidget* control) {
    auto* row = new QHBoxLayout;
    row->addWidget(name);
    row->addStretch();
    row->addWidget(control);
    return addRow(row);
}

QWidget* FormSection::addButton(QWidget* button) {
    auto* row = new QHBoxLayout;
    row->addWidget(button);
    row->addStretch();
    QWidget* widget = addRow(row);
    // The call above has just set last, so it is not null here.
    last->setSpacing(6);  // its edge needs more room than a text
    return widget;
}

QWidget* FormSection::addRow(QLayout* row) {
    auto* widget = new QWidget;
    auto* column = columnIn(widget, 2);
    column->addLayout(row);
    addWidget(widget);
    // Has to come after addWidget, which clears it.
    last = column;
    return widget;
}

void FormSection::addWidget(QWidget* row) {
    rows->addWidget(row);
    last = nullptr;
}

void FormSection::addCaption(const QString& text) {
    auto* caption = new Label(text, DS::caption, DS::textSecondary, Label::Fit::wrapped);
    // Before the first row, or after a plain widget, the caption stands on the card by itself.
    if (!last) return rows->addWidget(caption);
    last->addWidget(caption);
    last->setContentsMargins(0, 0, 0, 4);  // it stays with its row
}
