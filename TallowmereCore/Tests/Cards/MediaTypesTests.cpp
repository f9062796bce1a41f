#include "Cards/MediaTypes.h"

#include <gtest/gtest.h>

namespace {

TEST(MediaTypes, KnowsAFileByItsExtension) {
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

}  // namespace
