/*
 * Checks which paths count as clips on a card, and which sets of files still count as an empty
 * card.
 */
#include "Cards/MediaTypes.h"

#include <gtest/gtest.h>

namespace {

TEST(MediaTypes, KnowsAFileByItsExtension) {
    // Only the text after the last dot of the last path component decides, in any case.
    const std::pair<const char*, bool> cases[] = {
        {"A001.mov", true},        {"Clip/A001.C001.MOV", true},
        {"A001.mov/notes", false}, {"mov", false},
        {"A001.mov.tmp", false},   {"A001.", false},
        {"A001.movmovmov", false}, {"", false},
        {"00000.m2ts", true},      {"DSC_0001.NEV", true},
        {"GS010001.360", true},    {"VID_0001.insv", true},
        {"ZOOM0001.MP3", true},    {"T01.RF64", true},
    };
    for (const auto& [path, isClip] : cases)
        EXPECT_EQ(MediaTypes::ofFile(QString(path)).is(MediaUse::cardClip), isClip) << path;
}

TEST(MediaTypes, KnowWhatLiesOnAnEmptyCard) {
    // Each map gives paths with their sizes in bytes. Small housekeeping files leave a card empty,
    // but a STATUS.BIN of 30 MB does not, and a clip counts however small it is.
    const std::pair<QMap<QString, quint64>, bool> cases[] = {
        {{}, true},
        {{{"M4ROOT/MEDIAPRO.XML", 900}, {"M4ROOT/STATUS.BIN", 40}}, true},
        {{{"M4ROOT/STATUS.BIN", 30'000'000}}, false},
        {{{"M4ROOT/CLIP/C0001.MP4", 900}}, false},
        // Windows writes there as soon as it sees a card.
        {{{"System Volume Information/IndexerVolumeGuid", 76}, {"System Volume Information/a.dat", 12}},
         true},
        {{{"System Volume Information/a.dat", 12}, {"C0001.MP4", 900}}, false},
    };
    for (const auto& [files, isEmpty] : cases)
        EXPECT_EQ(MediaTypes::areOfEmptyCard(files), isEmpty) << qPrintable(files.keys().join(u' '));
}

}  // namespace
