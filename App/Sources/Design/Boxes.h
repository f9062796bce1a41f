#pragma once

#include <QBoxLayout>

// Widgets below or beside each other, with a gap between them and no edge around them.
inline QVBoxLayout* columnIn(QWidget* widget, int gap) {
    auto* column = new QVBoxLayout(widget);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(gap);
    return column;
}

inline QHBoxLayout* rowIn(QWidget* widget, int gap) {
    auto* row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(gap);
    return row;
}

// For a ListBox, or inside another layout.
inline QVBoxLayout* lines(int gap) {
    return columnIn(nullptr, gap);
}
