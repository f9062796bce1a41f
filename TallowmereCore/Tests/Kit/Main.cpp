#include <gtest/gtest.h>

#ifdef QT_WIDGETS_LIB  // the application's tests compile this file too
#include <QApplication>
using Application = QApplication;
#else
#include <QCoreApplication>
using Application = QCoreApplication;
#endif

#include "Kit/TestFolder.h"
#include "Platform/Host.h"
#include "Support/Program.h"

// Every test program runs in a home of its own, so that no test sees or changes the user's files.
int main(int argc, char** argv) {
    testing::InitGoogleTest(&argc, argv);
    if (testing::GTEST_FLAG(list_tests)) return RUN_ALL_TESTS();  // the build only asks for the names
    const QString home = TestFolder::path() + "/home";
    qputenv("HOME", home.toUtf8());
    qputenv("XDG_DATA_HOME", (home + "/data").toUtf8());
    qputenv("XDG_CONFIG_HOME", (home + "/config").toUtf8());
    qputenv("XDG_CACHE_HOME", (home + "/cache").toUtf8());
    qunsetenv("DBUS_SESSION_BUS_ADDRESS");  // nor the user's keyring
    qunsetenv("XDG_RUNTIME_DIR");
    qputenv("VASTERLINE_TESTS", "1");
    qputenv("LC_ALL",
            "C.UTF-8");  // tools speak English, also where LANG names a locale that is not installed
    Program::setHelperFolder(TEST_BIN_DIR);
    const Application application(argc, argv);
    const int result = RUN_ALL_TESTS();
    TestFolder::remove();
    Host::leave(result);
}
