#pragma once

#include <QWidget>

// The tooltip of a widget, which screen readers read as its description. Texts from outside stay plain text.
void setHelp(QWidget* widget, const QString& help);
