/*
 * Checks what kind of distribution a build reports and which folder named in SNAP counts as a
 * sandbox.
 */
#include "Account/Distribution.h"

#include <gtest/gtest.h>

#include <QCoreApplication>

#include "Platform/Host.h"

TEST(DistributionTests, KnowsWhetherItRunsInASandbox) {
    EXPECT_EQ(currentDistribution(), Distribution::direct);
    EXPECT_TRUE(ownUpdater(Distribution::direct));
    EXPECT_FALSE(ownUpdater(Distribution::appStore));

    // The test program does not lie below this folder, so a SNAP that is merely set proves
    // nothing.
    qputenv("SNAP", "/snap/some-terminal/12");
    EXPECT_FALSE(Host::isSandboxed());
    qputenv("SNAP", QCoreApplication::applicationDirPath().toUtf8());
    EXPECT_TRUE(Host::isSandboxed());
    qunsetenv("SNAP");
}
