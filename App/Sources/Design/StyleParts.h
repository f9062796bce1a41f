#pragma once

#include <QStyleOption>

class QPainter;

// How the style paints its parts, one function for each.
namespace StyleParts {

void field(QPainter& painter, const QStyleOption& option);
void checkBox(QPainter& painter, const QStyleOption& option);
void radioButton(QPainter& painter, const QStyleOption& option);
void toggle(QPainter& painter, const QStyleOption& option);
void focusRing(QPainter& painter, const QRect& box);

QSize menuItemSize(const QStyleOptionMenuItem& option);
void menuItem(QPainter& painter, const QStyleOptionMenuItem& option);

void menuBarItem(QPainter& painter, const QStyleOptionMenuItem& option);

// What lies behind a row of a list or table, and behind the titles of its columns.
void listItem(QPainter& painter, const QStyleOption& option);
void headerSection(QPainter& painter, const QStyleOption& option);

QRect scrollThumb(const QStyleOptionSlider& option);
void scrollBar(QPainter& painter, const QStyleOptionSlider& option);

}  // namespace StyleParts
