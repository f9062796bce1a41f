#pragma once

#include <QKeyEvent>
#include <QWidget>

// The way of the Tab key: in the order in which things stand in their layouts. Qt's own order is that in
// which widgets were made, which says nothing about lists that change. Windows use it like this:
//
//     bool focusNextPrevChild(bool next) override { return TabOrder::move(*this, next); }
namespace TabOrder {

bool move(QWidget& window, bool next);
// Return presses the button that one has reached, as the space bar does: on "Cancel" it must never press the
// dialog's other one. Called by windows for keys that nobody has taken.
bool press(const QWidget& window, const QKeyEvent& key);
QList<QWidget*> of(const QWidget& window);

}  // namespace TabOrder
