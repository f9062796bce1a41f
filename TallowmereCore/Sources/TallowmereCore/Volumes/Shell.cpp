#include "Volumes/Shell.h"

#include <errno.h>
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <cstring>
#include <thread>
#include <vector>

#include "Files/RawIO.h"
#include "Platform/Host.h"

namespace {

using Moment = std::chrono::steady_clock::time_point;
using RawIO::File;

struct Pipe {
    File reading, writing;
    Pipe() {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) == 0) {
            reading = File(ends[0]);
            writing = File(ends[1]);
        }
    }
    bool isOpen() const { return reading.isOpen(); }
};

int millisecondsUntil(Moment deadline) {
    const auto left =
        std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
    return int(std::clamp<qint64>(left.count(), 0, 3'600'000));
}

constexpr int cancelPatience = 500;

// Ends a command that is still running, politely, and waits for so many milliseconds. What is left to do is
// done on a thread of its own: after 2 s by force.
void terminate(pid_t process, File handle, int patience) {
    kill(process, SIGTERM);
    pollfd soon{handle.fd(), POLLIN, 0};
    poll(&soon, 1, patience);
    std::thread([process, handle = std::move(handle)] {
        pollfd ended{handle.fd(), POLLIN, 0};
        if (poll(&ended, 1, 2000) <= 0) kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
    }).detach();
}

// Reads what is there. Closes the pipe at its end.
void drain(File& pipe, QByteArray& into) {
    std::array<char, 65536> buffer;
    const ssize_t got = read(pipe.fd(), buffer.data(), buffer.size());
    if (got > 0)
        into.append(buffer.data(), got);
    else if (got == 0 || (errno != EINTR && errno != EAGAIN))
        pipe.close();
}

}  // namespace

Shell::Result Shell::run(const QString& path, const QStringList& arguments,
                         const std::optional<QByteArray>& input, double timeout, const Reader& reader,
                         const CancelToken* cancel, int file) {
    // A command that stops reading its input must not end this process.
    static const auto ignored = signal(SIGPIPE, SIG_IGN);
    (void)ignored;

    Pipe in, out, err;
    if (!in.isOpen() || !out.isOpen() || !err.isOpen())
        return {-1, std::nullopt, QString::fromLocal8Bit(std::strerror(errno))};

    std::vector<QByteArray> texts{path.toLocal8Bit()};
    for (const QString& argument : arguments) texts.push_back(argument.toUtf8());
    std::vector<char*> argv;
    for (QByteArray& text : texts) argv.push_back(text.data());
    argv.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (input)
        posix_spawn_file_actions_adddup2(&actions, in.reading.fd(), STDIN_FILENO);
    else
        posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_adddup2(&actions, out.writing.fd(), STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&actions, err.writing.fd(), STDERR_FILENO);
    if (file >= 0) posix_spawn_file_actions_adddup2(&actions, file, STDERR_FILENO + 1);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    sigset_t defaults;
    sigemptyset(&defaults);
    sigaddset(&defaults, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes, &defaults);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
    pid_t process = 0;
    const int error =
        posix_spawn(&process, texts[0].constData(), &actions, &attributes, argv.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    if (error != 0) return {-1, std::nullopt, QString::fromLocal8Bit(std::strerror(error))};

    File handle(Host::watchProcess(process));
    in.reading.close();
    out.writing.close();
    err.writing.close();
    if (!input || input->isEmpty())
        in.writing.close();
    else
        fcntl(in.writing.fd(), F_SETFL, O_NONBLOCK);

    // One deadline for everything: the input, both outputs, and the end of the command itself.
    const Moment deadline =
        std::chrono::steady_clock::now() + std::chrono::duration_cast<std::chrono::steady_clock::duration>(
                                               std::chrono::duration<double>(std::clamp(timeout, 0.0, 1e9)));
    QByteArray output, errors;
    qsizetype sent = 0;
    bool exited = false;
    const auto end = [&](int patience = 0) {
        if (exited)
            waitpid(process, nullptr, 0);  // somebody it started still holds its output
        else
            terminate(process, std::move(handle), patience);
    };
    while (out.reading.isOpen() || err.reading.isOpen() || !exited) {
        // A closed pipe has the descriptor -1, which poll passes over.
        std::array<pollfd, 4> waiting{
            pollfd{out.reading.fd(), POLLIN, 0}, pollfd{err.reading.fd(), POLLIN, 0},
            pollfd{in.writing.fd(), POLLOUT, 0}, pollfd{exited ? -1 : handle.fd(), POLLIN, 0}};
        const int patience = std::min(millisecondsUntil(deadline), cancel ? 50 : 3'600'000);
        const int ready = poll(waiting.data(), waiting.size(), patience);
        if (ready < 0 && errno == EINTR) continue;
        if (cancel && cancel->isCancelled()) {
            end(cancelPatience);
            return {-4, std::nullopt, u"cancelled"_s};
        }
        // A command that never stops writing is out of time as well. One poll may be shorter than the limit.
        if (ready < 0 || std::chrono::steady_clock::now() >= deadline) {
            end();
            return {-2, std::nullopt,
                    u"timeout after %1 s: "_s.arg(qint64(timeout)) + path + u' ' + arguments.join(u' ')};
        }
        if (waiting[0].revents) {
            drain(out.reading, output);
            try {
                if (reader && !reader(output)) {
                    end();
                    return {-3, std::nullopt, QString::fromUtf8(errors)};
                }
            } catch (...) {
                end();
                throw;
            }
        }
        if (waiting[1].revents) drain(err.reading, errors);
        if (waiting[2].revents) {
            const ssize_t written =
                write(in.writing.fd(), input->constData() + sent, size_t(input->size() - sent));
            if (written > 0) sent += written;
            if ((written < 0 && errno != EAGAIN && errno != EINTR) || sent == input->size())
                in.writing.close();
        }
        if (waiting[3].revents) exited = true;
    }
    int state = 0;
    waitpid(process, &state, 0);
    // A command that was ended by a signal reports the signal's number, which is never 0.
    const int status = WIFEXITED(state) ? WEXITSTATUS(state) : WTERMSIG(state);
    return {status, status == 0 ? std::optional(output) : std::nullopt, QString::fromUtf8(errors)};
}
