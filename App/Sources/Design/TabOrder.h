#pragma once

#include <QWidget>

// The way of the Tab key: in the order in which things stand in their layouts. Qt's own order is that in
// which widgets were made, which says nothing about lists that change. Windows use it like this:
//
//     bool focusNextPrevChild(bool next) override { return TabOrder::move(*this, next); }
namespace TabOrder {

bool move(QWidget& window, bool next);
QList<QWidget*> of(const QWidget& window);

}  // namespace TabOrder
