/*
 * Checks the drive names made from a pattern, a project and a running number, within what each
 * file system takes.
 */
#include "Support/DriveFormat.h"

#include <gtest/gtest.h>

namespace {

using FileSystem = DriveFormat::FileSystem;

TEST(DriveFormat, NamesDrives) {
    const QString usual = DriveFormat().namePattern;
    struct Case {
        QString pattern, project;
        qint64 number;
        FileSystem fileSystem;
        QString name;
    };
    // Odd numbers give copy A, even ones and 0 give B. exFAT names end at 11 characters and the
    // long HFS one at 63. The project is shortened before the copy letter: Dreharbeiten becomes
    // Dreharbei_A. Without a project in the pattern, the last character stays and those before it
    // go. Each emoji or line break, however many code points it has, becomes one underscore.
    const Case cases[] = {
        {usual, "Sommer", 1, FileSystem::exfat, "Sommer_A"},
        {usual, "Mein Film", 2, FileSystem::apfs, "Mein_Film_B"},
        {usual, "Dreharbeiten", 3, FileSystem::exfat, "Dreharbei_A"},
        {usual, "Grüße", 1, FileSystem::exfat, "Gruesse_A"},
        {usual, "Gru\u0308\u00dfe", 1, FileSystem::exfat, "Gruesse_A"},  // the umlaut in two parts
        {usual, "Café Nord", 4, FileSystem::hfs, "Cafe_Nord_B"},
        {usual, "Ångø", 0, FileSystem::apfs, "Ang__B"},
        {usual, "👍🏽\r\n👨‍👩‍👧", 1, FileSystem::apfs, "____A"},
        {usual, "{n}{N}", 7, FileSystem::apfs, "7_N__A"},  // the project name is put in first
        {"{project}", "", 2, FileSystem::exfat, "KOPIE_B"},
        {"{project}", "!!!", 2, FileSystem::exfat, "___"},
        {"X{n}", "", -3, FileSystem::exfat, "X-3"},
        {"Backup drive", "", 1, FileSystem::exfat, "Backup_drve"},
        {"Backup.driv", "", 1, FileSystem::exfat, "Backup_driv"},
        {QString(70, 'a') + "{copy}", "", 1, FileSystem::hfs, QString(62, 'a') + "A"},
    };
    for (const Case& test : cases) {
        DriveFormat format;
        format.namePattern = test.pattern;
        format.fileSystem = test.fileSystem;
        EXPECT_EQ(format.name(test.project, test.number), test.name);
    }
}

}  // namespace
