#include "Design/WindowFront.h"

#include <QApplication>
#include <QDialog>
#include <QTimer>
#include <QWindow>

using namespace std::chrono_literals;

namespace {

bool hasFocus(const QWidget& window) {
    const QWidget* active = QApplication::activeWindow();
    while (active && active != &window) active = active->parentWidget();
    return active;
}

}  // namespace

bool WindowFront::isOnWayland() {
    return QGuiApplication::platformName().startsWith(u"wayland");
}

void WindowFront::bring(QWidget& window) {
    window.setWindowState(window.windowState() & ~Qt::WindowMinimized);
    window.show();
    window.raise();
    window.activateWindow();
    // Wayland raises a window only for a token that says who was clicked, and terminals give none. What is
    // shown anew comes to the front everywhere.
    if (isOnWayland())
        QTimer::singleShot(300ms, &window, [&window] {
            if (window.isVisible() && !hasFocus(window)) showAnew(window);
        });
}

void WindowFront::showAnew(QWidget& window) {
    QList<QWindow*> windows{window.windowHandle()};
    for (const QDialog* sheet : window.findChildren<QDialog*>())
        if (sheet->isVisible() && sheet->windowHandle()) windows << sheet->windowHandle();
    for (auto one = windows.crbegin(); one != windows.crend(); ++one) (*one)->setVisible(false);
    for (QWindow* one : std::as_const(windows)) {
        one->setWindowStates(one->windowStates() & ~Qt::WindowMinimized);
        one->setVisible(true);
    }
}
