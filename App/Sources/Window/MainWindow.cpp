#include "Window/MainWindow.h"

MainWindow::MainWindow(AppModel&) {
    setWindowTitle(u"Vasterline"_s);
    setMinimumSize(980, 640);
}
