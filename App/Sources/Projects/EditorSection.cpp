#include "Projects/EditorSection.h"

#include "Components/SectionLabel.h"
#include "Design/Label.h"

namespace {

constexpr int labelWidth = 168, gap = 12;

}  // namespace

EditorSection::EditorSection(const QString& title) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(8);
    column->addWidget(new SectionLabel(title));
    auto* card = new Card;
    rows = new QVBoxLayout(card);
    rows->setContentsMargins(16, 14, 16, 14);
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
    row->addWidget(control, 1);
    control->setAccessibleName(label);
    addWidget(widget);
    return widget;
}

void EditorSection::addWidget(QWidget* row) {
    rows->addWidget(row);
}

void EditorSection::addNote(QWidget* note) {
    auto* widget = new QWidget;
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(labelWidth + gap, 0, 0, 0);
    row->addWidget(note);
    addWidget(widget);
}
