/*
 * Times a piece of work in seconds and gives disk benchmarks a common frame: a Qt application, a
 * check that ends with the reason and exit code 1 before any work, and the final removal of the
 * test folder.
 */
#pragma once

#include <QCoreApplication>
#include <QElapsedTimer>
#include <cstdio>
#include <functional>

#include "Kit/TestDrive.h"
#include "Kit/TestFolder.h"

inline double secondsFor(const std::function<void()>& work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

// What main() does in a benchmark that needs disks.
inline int runOnDisks(int& argc, char** argv, const std::function<void()>& work) {
    const QCoreApplication application(argc, argv);
    if (const auto missing = TestDrive::missing()) {
        std::printf("%s\n", qPrintable(*missing));
        return 1;
    }
    work();
    TestFolder::remove();
    return 0;
}
