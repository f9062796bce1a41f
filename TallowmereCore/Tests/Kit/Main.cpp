#include <QCoreApplication>

#include "Kit/RunTests.h"

int main(int argc, char** argv) {
    return runTests<QCoreApplication>(argc, argv, TEST_BIN_DIR);
}
