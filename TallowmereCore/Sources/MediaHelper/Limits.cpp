#include "Limits.h"

#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <cstdlib>

void endWithApplication() {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // It may have ended before that. Then nobody holds the other end of the output.
    pollfd output{STDOUT_FILENO, 0, 0};
    if (poll(&output, 1, 0) > 0 && (output.revents & POLLERR)) std::_Exit(0);
}

void limitMemory([[maybe_unused]] unsigned gigabytes) {
    const rlimit none{0, 0};
    setrlimit(RLIMIT_CORE, &none);
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)  // these need a lot themselves
    const rlimit memory{rlim_t(gigabytes) << 30, rlim_t(gigabytes) << 30};
    setrlimit(RLIMIT_DATA, &memory);
#endif
}
