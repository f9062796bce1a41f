// Opens outside media files for the application, so that neither a crash nor an endless file can harm it. One
// request per process; the answer goes to standard output, the reason for a failure to standard error.
#include <sys/resource.h>
#include <unistd.h>

#include <cstdlib>
#include <iostream>

#include "Facts.h"
#include "Sound.h"

extern "C" {
#include <libavutil/log.h>
}

namespace {

// A file can ask for any amount of memory and time. The application ends a request that takes too long; this
// is for the day when it is no longer there to do so.
void limitResources() {
    alarm(120);
    const rlimit none{0, 0};
    setrlimit(RLIMIT_CORE, &none);
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // these need a lot themselves
    const rlimit memory{2u << 30, 2u << 30};
    setrlimit(RLIMIT_DATA, &memory);
#endif
}

void print(const nlohmann::json& answer) {
    std::cout << answer.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace) << std::endl;
}

}  // namespace

// facts FILE [SECONDS]  the file's facts as JSON on one line, then the first seconds of its sound (Sound.h)
// details FILE          the same facts, after a look at the first pictures
int main(int argc, char** argv) {
    const std::string request = argc > 2 ? argv[1] : "";
    if (request != "facts" && request != "details") {
        std::cerr << "usage: MediaHelper facts FILE [SECONDS] | details FILE\n";
        return 2;
    }
    limitResources();
    av_log_set_level(AV_LOG_QUIET);
    try {
        MediaFile file(argv[2]);
        print(mediaFacts(file, request == "details"));
        const double seconds = argc > 3 ? std::atof(argv[3]) : 0;
        if (seconds > 0) writeSound(file, seconds);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
