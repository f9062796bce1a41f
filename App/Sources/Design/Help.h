#pragma once

#include <QWidget>

// A text as Qt's tooltips want it: as rich text they break long lines. Texts from outside stay plain text.
QString toolTipOf(const QString& text);

// The tooltip of a widget, which screen readers read as its description.
void setHelp(QWidget* widget, const QString& help);
