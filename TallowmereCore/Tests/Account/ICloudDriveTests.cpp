#include "Account/ICloudDrive.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "Account/AccountError.h"
#include "Kit/TemporaryFolder.h"
#include "Support/ReadFile.h"

namespace {

QString write(const QString& path, const QByteArray& content) {
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
    return path;
}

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
    const QString report = write(folder.path(u"report"_s), "one");
    EXPECT_EQ(failure(report, u"a.pdf"_s), AccountError::Reason::iCloudDriveOff);

    ICloudDrive::setRootOverride(folder.path(u"cloud"_s));
    const QString root = folder.path(u"cloud/Vasterline/"_s);
    EXPECT_EQ(failure(report, u"Projekt/Tag 1/bericht.pdf"_s), std::nullopt);
    write(report, "two");
    EXPECT_EQ(failure(report, u"Projekt/Tag 1/bericht.pdf"_s), std::nullopt);
    EXPECT_EQ(readFile(root + u"Projekt/Tag 1/bericht.pdf"_s, 100), "two");
    EXPECT_EQ(QDir(root + u"Projekt/Tag 1"_s).entryList(QDir::Files | QDir::Hidden).size(), 1);

    EXPECT_EQ(failure(report, u"../x/.hidden/./report.pdf"_s), std::nullopt);
    EXPECT_TRUE(QFile::exists(root + u"x/report.pdf"_s));
    for (const QString& path : {u"/"_s, u""_s, u"../.."_s})
        EXPECT_EQ(failure(report, path), AccountError::Reason::iCloudDriveOff);

    EXPECT_TRUE(QFile::link(folder.path(), root + u"link"_s));
    EXPECT_THROW(ICloudDrive::save(report, u"link/report.pdf"_s), TMError);
    ICloudDrive::setRootOverride(std::nullopt);
}
