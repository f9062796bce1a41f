/*
 * Writes a day's report next to the card's copies on the connected drives and checks where the
 * files go and which drives are named as left without one. Plain folders serve as drives, and a
 * copy belongs to a drive when their UUIDs match.
 */
#include "Workflow/DayPapers.h"

#include <gtest/gtest.h>

#include <QDir>

#include "Files/AppPaths.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"

namespace {

const QString file = "/DT03_2026-12-31_Day_Report.html";

// Drives are folders here.
VolumeInfo drive(const TemporaryFolder& folder, const QString& name) {
    return {.mountPath = folder.path(name), .name = name, .uuid = "uuid " + name};
}

}  // namespace

TEST(DayPapers, NamesTheConnectedDrivesWithoutAReport) {
    const TemporaryFolder folder;
    AppPaths::setOverride(folder.path("support"));
    CardRecord card{.roll = "A001"};
    // A has its roll folder, B is connected but has lost it, and AWAY is not among the drives
    // given. Only B is reported: a drive that is not there is not expected to have a report.
    for (const char* name : {"A", "B", "AWAY"})
        card.copies << VerifiedCopy{.volumeUUID = QString("uuid ") + name,
                                    .volumeName = name,
                                    .rollPath = folder.path(QString(name) + "/Film/Day 3/A-Cam/A001"),
                                    .pathInVolume = "Film/Day 3/A-Cam/A001"};
    QDir().mkpath(card.copies[0].rollPath);
    QDir().mkpath(folder.path("B"));  // its roll folder is gone
    const TallowmereContext context(std::make_shared<ProjectStore>(folder.path("projects.json")),
                                    std::make_shared<History>(folder.path("history.json")), nullptr, nullptr,
                                    nullptr, nullptr);
    const DayReport report{
        .language = ReportLanguage::en, .project = "Film", .day = "2026-12-31", .dayNumber = 3};
    const auto result = DayPapers::write(report, {card}, {drive(folder, "A"), drive(folder, "B")}, context);
    EXPECT_EQ(result.withoutReport, QStringList("B"));
    EXPECT_FALSE(result.failure);
    ASSERT_FALSE(result.files.isEmpty());
    EXPECT_EQ(result.files.first(), (DayPapers::File{folder.path("A/Film/Day 3/Z_Copy_Report") + file, "A"}));
    // The last file has no drive, so one report is kept apart from those on the drives.
    EXPECT_FALSE(result.files.last().drive);
    AppPaths::setOverride(std::nullopt);
}

TEST(DayPapers, NeverLieAboveTheDrive) {
    // The report folder is two levels above the roll, beside the camera folder. From /media/A/A001
    // that would be /media, outside the drive, so it stops at the mount path.
    const auto folderFor = [](const QString& roll) {
        return DayPapers::folderFor(roll, "/media/A", ReportLanguage::de);
    };
    EXPECT_EQ(folderFor("/media/A/Film/A001"), "/media/A/Z_Kopierbericht");
    EXPECT_EQ(folderFor("/media/A/A001"), "/media/A/Z_Kopierbericht");
}
