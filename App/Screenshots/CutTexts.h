#pragma once

#include <QStringList>

class QWidget;

// The texts that do not fit into their boxes, or whose boxes stand over what holds them.
QStringList cutTexts(const QWidget& window);
