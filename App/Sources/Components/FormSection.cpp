#include "Components/FormSection.h"

#include "Components/SectionLabel.h"

FormSection::FormSection(const QString& title) : rows(nullptr) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(6);
    column->addWidget(new SectionLabel(title));
    auto* card = new Card({.radius = 10});
    rows = new QVBoxLayout(card);
    rows->setContentsMargins(12, 8, 12, 8);
    rows->setSpacing(8);
    column->addWidget(card);
}

QWidget* FormSection::addRow(const QString& name, QWidget* control) {
    auto* widget = new QWidget;
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(new Label(name));
    row->addStretch();
    row->addWidget(control);
    control->setAccessibleName(name);
    addWidget(widget);
    return widget;
}

void FormSection::addWidget(QWidget* row) {
    rows->addWidget(row);
}
