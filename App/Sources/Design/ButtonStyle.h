#pragma once

#include <QStyleOption>

class QPainter;

// How the style measures and paints push buttons: our own, and those of Qt's dialogs.
namespace ButtonStyle {

QSize size(const QStyleOptionButton& option, const QWidget* widget);
void paint(QPainter& painter, const QStyleOptionButton& option, const QWidget* widget);

// A title without the signs that mark its shortcut.
QString plain(const QString& title);

}  // namespace ButtonStyle
