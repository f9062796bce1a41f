/*
 * Keeps a parent process that waits in one poll loop for new requests on standard input and for
 * the end of the copies it has forked. The copy leaves the loop with its arguments and runs on as
 * the program, while the parent stays and sends the asker first a handle of the process and later
 * its wait status.
 */
#include "Requests.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>

#include "HelperMessage.h"
#include "HelperStatus.h"
#include "Limits.h"

namespace {

constexpr int requests = STDIN_FILENO;
constexpr unsigned firstOther = STDERR_FILENO + 1;

struct Running {
    pid_t process;
    int handle;
    int asker;
};

// Each argument ends at a zero byte: "a\0b\0" gives "a" and "b". An empty argument between two
// others is kept.
std::vector<std::string> split(const std::string& text) {
    std::vector<std::string> arguments;
    for (size_t start = 0; start < text.size(); start += arguments.back().size() + 1)
        arguments.emplace_back(text.c_str() + start);
    return arguments;
}

// For the copy: takes the request's files for its own, and closes all that belongs to others.
void become(const HelperMessage& request, pid_t parent) {
    dup2(request.files[0], STDOUT_FILENO);
    dup2(request.files[1], STDERR_FILENO);
    close_range(firstOther, ~0U, 0);
    close(STDIN_FILENO);
    open("/dev/null", O_RDONLY);  // becomes standard input
    endWithApplication();
    // If the parent ended before the line above took effect, the copy already has another parent
    // and must end itself.
    if (getppid() != parent) std::_Exit(0);
}

// Tells the asker how a process has ended.
void reap(const Running& child) {
    int state = 0;
    waitpid(child.process, &state, 0);
    sendMessage(child.asker, std::string(reinterpret_cast<const char*>(&state), sizeof state));
    close(child.handle);
    close(child.asker);
}

}  // namespace

std::vector<std::string> nextRequest() {
    const pid_t self = getpid();
    close_range(firstOther, ~0U, 0);
    if (!sendMessage(requests, "\n")) return {};
    std::vector<Running> running;
    while (true) {
        std::vector<pollfd> waiting{{requests, POLLIN, 0}};
        for (const Running& child : running) waiting.push_back({child.handle, POLLIN, 0});
        if (poll(waiting.data(), waiting.size(), -1) < 0) {
            if (errno == EINTR) continue;
            std::_Exit(helperFailed);
        }
        // Slot 0 is the socket, so child i has slot i + 1. Going backwards, erasing shifts only
        // children already looked at.
        for (size_t i = running.size(); i-- > 0;) {
            if (!waiting[i + 1].revents) continue;
            reap(running[i]);
            running.erase(running.begin() + ptrdiff_t(i));
        }
        if (!waiting[0].revents) continue;

        const auto request = receiveMessage(requests);
        if (!request) std::_Exit(0);  // and with it all that it has started
        const pid_t process = request->files.size() == 3 ? fork() : -1;
        if (process == 0) {
            become(*request, self);
            return split(request->text);
        }
        // Whoever hears nothing starts the program itself.
        const int handle = process > 0 ? int(syscall(SYS_pidfd_open, process, 0)) : -1;
        const bool isKnown = handle >= 0 && sendMessage(request->files[2], "\n", {handle});
        // Nobody would be told of this copy's end, so it must not go on.
        if (process > 0 && !isKnown) kill(process, SIGKILL);
        // The asker's socket stays open for the wait status; reap closes it.
        for (const int file : request->files)
            if (handle < 0 || file != request->files[2]) close(file);
        if (handle >= 0) running.push_back({process, handle, request->files[2]});
    }
}
