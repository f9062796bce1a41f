// Makes a proxy of a clip, in a process of its own and only with what others leave of the computer. A program
// beside MediaHelper, which would start much slower with FFmpeg's filters.
//
//   ProxyHelper FILE hevc|h264 WIDTH HEIGHT TIMECODE LUTFOLDER
//
// The proxy fits into that size. An empty text stands for no timecode. The last folder holds the look-up
// table as "lut.cube"; an empty text stands for none. Descriptor 3 is the file to write.
#include <cstdlib>
#include <cstring>
#include <iostream>

#include "MediaHelper/HelperStatus.h"
#include "MediaHelper/Limits.h"
#include "MediaHelper/MediaFile.h"
#include "Platform/StepBack.h"
#include "Proxy.h"

extern "C" {
#include <libavutil/log.h>
}

// The HEVC encoder keeps some memory, and the leak sanitizer would call that a failure.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libx265";
}

int main(int argc, char** argv) {
    if (argc != 7) {
        std::cerr << "usage: ProxyHelper FILE hevc|h264 WIDTH HEIGHT TIMECODE LUTFOLDER\n";
        return helperBadRequest;
    }
    endWithApplication();
    limitMemory(12);
    stepBack();
    av_log_set_level(AV_LOG_QUIET);
    try {
        makeProxy({.clip = argv[1],
                   .isHEVC = !std::strcmp(argv[2], "hevc"),
                   .width = std::atoi(argv[3]),
                   .height = std::atoi(argv[4]),
                   .timecode = argv[5],
                   .lutFolder = argv[6]},
                  3);
        return helperDone;
    } catch (const MediaError& error) {
        std::cerr << error.what() << '\n';
        return helperNoMedia;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return helperFailed;
    }
}
