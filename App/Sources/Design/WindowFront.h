#pragma once

#include <QWidget>

// A window in front of all others, also of those of other programs.
namespace WindowFront {

void bring(QWidget& window);

// Where programs hardly know how their windows stand on the screen.
bool isOnWayland();

// Takes the window and its open sheets away from the desktop and shows them again, as they were.
void showAnew(QWidget& window);

}  // namespace WindowFront
