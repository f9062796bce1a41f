/*
 * Makes the same list of files in two folders and expects equal listings, a fixed modification
 * time and no folder left behind.
 */
#include "Kit/TestFiles.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QFileInfo>

#include "Kit/TemporaryFolder.h"

TEST(TestFiles, TheSameTreeComesOutTheSameEveryTime) {
    const QList<TestFile> files{
        {"DCIM/100/A.MOV", 3'000'001}, {"DCIM/100/B.MOV", 3'000'001}, {"EMPTY/"}, {"ZERO", 0}};
    QString path;
    {
        const TemporaryFolder a, b;
        TestFiles::make(a.path(), files);
        TestFiles::make(b.path(), files);
        const auto listing = TestFiles::listing(a.path());
        EXPECT_EQ(listing.keys(),
                  QStringList({"DCIM/", "DCIM/100/", "DCIM/100/A.MOV", "DCIM/100/B.MOV", "EMPTY/", "ZERO"}));
        EXPECT_EQ(listing, TestFiles::listing(b.path()));
        // Both files have the same size, so the listing must tell contents apart, and the contents
        // must depend on more than the size.
        EXPECT_NE(listing["DCIM/100/A.MOV"], listing["DCIM/100/B.MOV"]);
        EXPECT_EQ(QFileInfo(a.path("DCIM/100/A.MOV")).lastModified().toSecsSinceEpoch(), 1'772'366'400);
        path = a.path();
    }
    EXPECT_FALSE(QFile::exists(path));
}
