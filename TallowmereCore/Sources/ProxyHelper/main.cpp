// Makes a proxy of a clip, in a process of its own and only with what others leave of the computer. A program
// beside MediaHelper, which would start much slower with FFmpeg's filters.
//
//   ProxyHelper FILE hevc|h264 WIDTH HEIGHT TIMECODE LUTFOLDER
//
// The proxy fits into that size. An empty text stands for no timecode. The last folder holds the look-up
// table as "lut.cube"; an empty text stands for none. Descriptor 3 is the file to write.
#include <sched.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <iostream>

#include "MediaHelper/HelperStatus.h"
#include "MediaHelper/Limits.h"
#include "MediaHelper/MediaFile.h"
#include "Proxy.h"

extern "C" {
#include <libavutil/log.h>
}

namespace {

void stepBack() {
    const sched_param none{};
    sched_setscheduler(0, SCHED_IDLE, &none);
    setpriority(PRIO_PROCESS, 0, 19);
    constexpr int ofProcess = 1, idle = 3 << 13;
    syscall(SYS_ioprio_set, ofProcess, 0, idle);
}

}  // namespace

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
    if (!std::getenv("VASTERLINE_TESTS"))
        stepBack();  // tests keep every core busy, and nothing would be left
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
