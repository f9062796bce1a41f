#include "Limits.h"

#include <malloc.h>
#include <poll.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <climits>
#include <cstdint>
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

void expectPictures() {
    constexpr size_t reserve = 256 << 20, largePage = 2 << 20;
    // What pictures give back is kept for the next ones.
    mallopt(M_MMAP_THRESHOLD, 32 << 20);  // the most that it takes
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    mallopt(M_TOP_PAD, reserve);
    void* const first = std::malloc(largePage);  // fetches the whole reserve
    const auto start = (reinterpret_cast<uintptr_t>(first) + largePage - 1) / largePage * largePage;
    if (first) madvise(reinterpret_cast<void*>(start), reserve - largePage, MADV_HUGEPAGE);
    std::free(first);
}
