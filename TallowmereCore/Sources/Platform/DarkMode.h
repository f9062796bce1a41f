#pragma once

#include <QObject>
#include <functional>

// Whether the desktop wants its programs dark.
namespace DarkMode {

// Tells it soon, and whenever it changes, on the main thread. A desktop that cannot say has no wish.
void watch(QObject* receiver, std::function<void(bool isDark)> tell);

}  // namespace DarkMode
