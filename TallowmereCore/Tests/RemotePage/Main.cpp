#include <QApplication>

#include "Kit/RunTests.h"

// A browser needs an application with windows, but no screen.
int main(int argc, char** argv) {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_SCALE_FACTOR", "2");
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");  // it does not run as root otherwise
    return runTests<QApplication>(argc, argv, TEST_BIN_DIR);
}
