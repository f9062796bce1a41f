#include <gtest/gtest.h>

#include <QCoreApplication>

#include "Kit/TestFolder.h"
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
    qputenv("VASTERLINE_TESTS", "1");
    qputenv("LC_ALL",
            "C.UTF-8");  // tools speak English, also where LANG names a locale that is not installed
    Program::setHelperFolder(TEST_BIN_DIR);
    const QCoreApplication application(argc, argv);
    const int result = RUN_ALL_TESTS();
    TestFolder::remove();
    return result;
}
