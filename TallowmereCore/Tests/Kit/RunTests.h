#pragma once

#include <gtest/gtest.h>

#include "Kit/TestFolder.h"
#include "Platform/Host.h"
#include "Support/Program.h"

// Every test program runs in a home of its own, so that no test sees or changes the user's files. `programs`
// is the folder of what was built.
template <class Application>
int runTests(int argc, char** argv, const char* programs) {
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
    Program::setHelperFolder(QString::fromLocal8Bit(programs));
    const Application application(argc, argv);
    const int result = RUN_ALL_TESTS();
    TestFolder::remove();
    Host::leave(result);
}
