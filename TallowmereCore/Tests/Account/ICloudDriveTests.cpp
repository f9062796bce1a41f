/*
 * Saves a report through ICloudDrive and checks where it lands below the root folder. The helper
 * turns the outcome into a value: nullopt for success, otherwise the reason. The root override
 * would outlive the test, so it is reset at the end.
 */
#include "Account/ICloudDrive.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "Account/AccountError.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

std::optional<AccountError::Reason> failure(const QString& file, const QString& path) {
    try {
        ICloudDrive::save(file, path);
        return std::nullopt;
    } catch (const AccountError& error) {
        return error.reason();
    }
}

}  // namespace

TEST(ICloudDriveTests, KeepsReportsBelowItsFolder) {
    const TemporaryFolder folder;
    const QString report = folder.path(u"report"_s);
    TestFiles::write(report, "one");
    EXPECT_EQ(failure(report, u"a.pdf"_s), AccountError::Reason::iCloudDriveOff);

    ICloudDrive::setRootOverride(folder.path(u"cloud"_s));
    const QString root = folder.path(u"cloud/Vasterline/"_s);
    EXPECT_EQ(failure(report, u"Projekt/Tag 1/bericht.pdf"_s), std::nullopt);
    TestFiles::write(report, "two");
    EXPECT_EQ(failure(report, u"Projekt/Tag 1/bericht.pdf"_s), std::nullopt);
    EXPECT_EQ(TestFiles::read(root + u"Projekt/Tag 1/bericht.pdf"_s), "two");
    // Hidden files are counted too, so a temporary file left by the second save would show.
    EXPECT_EQ(QDir(root + u"Projekt/Tag 1"_s).entryList(QDir::Files | QDir::Hidden).size(), 1);

    // Steps upwards and names that begin with a dot are dropped, which leaves x/report.pdf.
    EXPECT_EQ(failure(report, u"../x/.hidden/./report.pdf"_s), std::nullopt);
    EXPECT_TRUE(QFile::exists(root + u"x/report.pdf"_s));
    for (const QString& path : {u"/"_s, u""_s, u"../.."_s})
        EXPECT_EQ(failure(report, path), AccountError::Reason::iCloudDriveOff);

    // This link leads out of the root, so saving through it has to fail.
    EXPECT_TRUE(QFile::link(folder.path(), root + u"link"_s));
    EXPECT_THROW(ICloudDrive::save(report, u"link/report.pdf"_s), TMError);
    ICloudDrive::setRootOverride(std::nullopt);
}
