/*
 * Keeps one program running and has it start a process for each job over a socket. The first
 * isReady launches a thread with keepLoaded, which starts the program, waits for its first
 * message, publishes the socket for requests and stays until the program ends; the next isReady
 * then loads it again. Meanwhile start sends the arguments and descriptors and wraps the answer as
 * a Shell::Process. The lock guards the state they share and is not held while waiting for the
 * program.
 */
#include "Metadata/LoadedHelper.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/time.h>

#include <memory>
#include <mutex>
#include <thread>

#include "Files/AppLog.h"
#include "MediaHelper/HelperMessage.h"

namespace {

using RawIO::File;

constexpr timeval loadingLimit{10, 0};
constexpr timeval answerLimit{5, 0};  // it only makes a copy of itself

struct LoadedProgram {
    std::mutex lock;
    QString path;                    // the first that was asked for; no other is loaded
    bool isStarted = false;          // also while it is loading, or when it takes no requests
    // Shared, so that a request under way keeps the socket open when keepLoaded lets go of it.
    std::shared_ptr<File> requests;  // present while it takes them
};

// Never destroyed: its thread outlives the end of `main`.
LoadedProgram& loaded() {
    static LoadedProgram& program = *new LoadedProgram;
    return program;
}

struct SocketPair {
    File ours, theirs;
    explicit SocketPair(timeval limit) {
        int ends[2];
        // This type of socket keeps the bounds between messages. If no pair can be made, both ends
        // stay closed, which start checks for.
        if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) return;
        ours = File(ends[0]);
        theirs = File(ends[1]);
        // Without a limit, a program that hangs would block the receiver for ever.
        setsockopt(ours.fd(), SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
    }
};

// Starts the program and stays with it: the kernel ends it together with the thread that has started it.
void keepLoaded(const QString& path) {
    LoadedProgram& program = loaded();
    SocketPair sockets(loadingLimit);
    const File nothing(open("/dev/null", O_RDWR | O_CLOEXEC));
    Shell::Process process = Shell::start(path, {}, sockets.theirs.fd(), nothing.fd(), nothing.fd());
    // While a copy of this end stays open here, the death of the program would not show as the end
    // of the connection.
    sockets.theirs.close();
    // Leaving here or below keeps isStarted true, so a program that failed to load is not tried
    // again at every call.
    if (!process.handle.isOpen()) return;
    if (!receiveMessage(sockets.ours.fd())) {
        AppLog::write(path + u" takes no requests"_s);
        Shell::end(std::move(process));
        return;
    }
    {
        const std::lock_guard guard(program.lock);
        program.requests = std::make_shared<File>(std::move(sockets.ours));
    }
    // Waits without the lock, so that others can send requests during the program's whole life.
    process.reap();
    const std::lock_guard guard(program.lock);
    program.requests.reset();
    program.isStarted = false;
}

}  // namespace

bool LoadedHelper::isReady(const QString& path) {
    LoadedProgram& program = loaded();
    const std::lock_guard guard(program.lock);
    if (program.path.isEmpty()) program.path = path;
    if (program.path != path) return false;
    // The flag is set under the same lock, so two callers cannot load the program twice.
    if (!program.isStarted) std::thread(keepLoaded, path).detach();
    program.isStarted = true;
    return program.requests != nullptr;
}

Shell::Process LoadedHelper::start(const QStringList& arguments, int output, int errors) {
    LoadedProgram& program = loaded();
    std::shared_ptr<File> requests;
    {
        // The pointer is copied under the lock and used outside it, so a slow answer holds up
        // nobody else.
        const std::lock_guard guard(program.lock);
        requests = program.requests;
    }
    SocketPair sockets(answerLimit);
    std::string text;
    // A NUL ends each argument, so blanks within one and empty ones survive.
    for (const QString& argument : arguments) text.append(argument.toStdString()).push_back('\0');
    if (requests && sockets.theirs.isOpen() &&
        sendMessage(requests->fd(), text, {output, errors, sockets.theirs.fd()})) {
        sockets.theirs.close();
        const auto answer = receiveMessage(sockets.ours.fd());
        // The answer has to bring exactly one descriptor, the handle of the new process.
        if (answer && answer->files.size() == 1) {
            // The socket lives on in this function, as the exit state arrives through it later.
            // The shared pointer allows the function to be copied.
            const auto reap = [end =
                                   std::make_shared<File>(std::move(sockets.ours))]() -> std::optional<int> {
                const auto last = receiveMessage(end->fd());
                int state = 0;
                // No message, or one of another size, means that the exit state is unknown.
                if (!last || last->text.size() != sizeof state) return std::nullopt;
                std::memcpy(&state, last->text.data(), sizeof state);
                return state;
            };
            return {File(answer->files[0]), reap, {}};
        }
    }
    return {{}, nullptr, u"the loaded program does not answer"_s};
}
