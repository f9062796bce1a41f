/*
 * Spawns outside commands and serves each from one poll loop. run makes three pipes, has the
 * starter put the command on their far ends, and moves input and output until both outputs are at
 * their end and the command has ended. The deadline, the cancel token or the reader can stop this
 * sooner; a command that still runs then goes to end, which leaves the last wait to a detached
 * thread.
 */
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

// Both ends close on exec, so a command that another thread starts meanwhile does not inherit them
// and hold the pipe open.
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

// Rounds up, so 0.2 ms left gives 1 and poll does not spin just before the deadline. A negative
// value would make poll wait forever, hence the bound of 0.
int millisecondsUntil(Moment deadline) {
    const auto left =
        std::chrono::ceil<std::chrono::milliseconds>(deadline - std::chrono::steady_clock::now());
    return int(std::clamp<qint64>(left.count(), 0, 3'600'000));
}

constexpr int cancelPatience = 500;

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

Shell::Process Shell::start(const QString& path, const QStringList& arguments, int input, int output,
                            int errors, int file) {
    std::vector<QByteArray> texts{path.toLocal8Bit()};
    for (const QString& argument : arguments) texts.push_back(argument.toUtf8());
    std::vector<char*> argv;
    for (QByteArray& text : texts) argv.push_back(text.data());
    argv.push_back(nullptr);

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    if (input >= 0)
        posix_spawn_file_actions_adddup2(&actions, input, STDIN_FILENO);
    else
        posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    // The actions run in this order. Descriptor 3 is filled last, since one of the pipe ends
    // copied before may have that number.
    posix_spawn_file_actions_adddup2(&actions, output, STDOUT_FILENO);
    posix_spawn_file_actions_adddup2(&actions, errors, STDERR_FILENO);
    if (file >= 0) posix_spawn_file_actions_adddup2(&actions, file, STDERR_FILENO + 1);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    // An ignored signal stays ignored across exec, and run ignores SIGPIPE. The command gets the
    // default back, so that writing to a closed pipe ends it.
    sigset_t defaults;
    sigemptyset(&defaults);
    sigaddset(&defaults, SIGPIPE);
    posix_spawnattr_setsigdefault(&attributes, &defaults);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSIGDEF);
    pid_t process = 0;
    int error = posix_spawn(&process, texts[0].constData(), &actions, &attributes, argv.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&actions);
    const auto reap = [process]() -> std::optional<int> {
        int state = 0;
        waitpid(process, &state, 0);
        return state;
    };
    File handle;
    if (error == 0) {
        handle = File(Host::watchProcess(process));
        if (handle.isOpen()) return {std::move(handle), reap, {}};
        error = errno;  // no descriptor is left, and nothing could end it in time
        kill(process, SIGKILL);
        reap();
    }
    return {{}, nullptr, QString::fromLocal8Bit(std::strerror(error))};
}

void Shell::end(Process process, int patience) {
    Host::signalProcess(process.handle.fd(), SIGTERM);
    pollfd soon{process.handle.fd(), POLLIN, 0};
    poll(&soon, 1, patience);
    std::thread([process = std::move(process)] {
        pollfd ended{process.handle.fd(), POLLIN, 0};
        if (poll(&ended, 1, 2000) <= 0) Host::signalProcess(process.handle.fd(), SIGKILL);
        process.reap();
    }).detach();
}

Shell::Result Shell::run(const QString& path, const QStringList& arguments,
                         const std::optional<QByteArray>& input, double timeout, const Reader& reader,
                         const CancelToken* cancel, int file) {
    const auto starter = [&](int in, int out, int err) { return start(path, arguments, in, out, err, file); };
    return run(starter, path + u' ' + arguments.join(u' '), input, timeout, reader, cancel);
}

Shell::Result Shell::run(const Starter& start, const QString& name, const std::optional<QByteArray>& input,
                         double timeout, const Reader& reader, const CancelToken* cancel) {
    // A command that stops reading its input must not end this process.
    static const auto ignored = signal(SIGPIPE, SIG_IGN);
    (void)ignored;

    Pipe in, out, err;
    if (!in.isOpen() || !out.isOpen() || !err.isOpen())
        return {-1, std::nullopt, QString::fromLocal8Bit(std::strerror(errno))};
    Process process = start(input ? in.reading.fd() : -1, out.writing.fd(), err.writing.fd());
    if (!process.handle.isOpen()) return {-1, std::nullopt, process.error};
    // If this process kept the command's ends open, the outputs would not come to their end and
    // the loop would run into the deadline.
    in.reading.close();
    out.writing.close();
    err.writing.close();
    // Empty input closes the pipe at once, so the command reads an end of file. Other input is
    // written without blocking: a full pipe could otherwise stall this loop while the command
    // waits for its output to be read.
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
    // Moves the process away unless it has exited, so the caller must leave the function
    // afterwards.
    const auto end = [&](int patience = 0) {
        if (exited)
            process.reap();  // somebody it started still holds its output
        else
            Shell::end(std::move(process), patience);
    };
    // Output may still lie in a pipe after the command has ended, and a command may close its
    // outputs before it ends, so all three are waited for.
    while (out.reading.isOpen() || err.reading.isOpen() || !exited) {
        // A closed pipe has the descriptor -1, which poll passes over.
        std::array<pollfd, 4> waiting{
            pollfd{out.reading.fd(), POLLIN, 0}, pollfd{err.reading.fd(), POLLIN, 0},
            pollfd{in.writing.fd(), POLLOUT, 0}, pollfd{exited ? -1 : process.handle.fd(), POLLIN, 0}};
        // poll does not watch the token, so with one it returns after 50 ms at most.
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
            return {-2, std::nullopt, u"timeout after %1 s: "_s.arg(qint64(timeout)) + name};
        }
        // Any event counts, because a pipe without writers may report only POLLHUP. drain then
        // reads 0 bytes and closes it, and the reader is called once more with nothing new.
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
            // If 65536 of 100000 bytes were taken, the next write starts there with 34464 left.
            // Closing the pipe after the last byte tells the command that no more comes.
            const ssize_t written =
                write(in.writing.fd(), input->constData() + sent, size_t(input->size() - sent));
            if (written > 0) sent += written;
            if ((written < 0 && errno != EAGAIN && errno != EINTR) || sent == input->size())
                in.writing.close();
        }
        if (waiting[3].revents) exited = true;
    }
    const auto state = process.reap();
    if (!state) return {-1, std::nullopt, u"nobody knows how it ended"_s};
    // A command that was ended by a signal reports the signal's number, which is never 0.
    const int status = WIFEXITED(*state) ? WEXITSTATUS(*state) : WTERMSIG(*state);
    return {status, status == 0 ? std::optional(output) : std::nullopt, QString::fromUtf8(errors)};
}
