#pragma once

#include <QByteArray>
#include <QStringList>
#include <functional>
#include <optional>

#include "Files/RawIO.h"
#include "Support/CancelToken.h"

// Outside commands, never without a time limit. Not QProcess: that waits for a command that is stuck in a
// dead drive, and the thread sanitizer loses sight of every thread that starts one.
namespace Shell {

struct Result {
    qint32 status = 0;                 // the exit status; -1: not started, or nobody knows how it ended, -2:
                                       // out of time, -3: ended by the reader, -4: cancelled
    std::optional<QByteArray> output;  // present only when the status is 0
    QString error;  // what the command wrote to its standard error, or the reason for -1 and -2
};

// Runs the executable at a full path; never throws. The time limit covers everything, and the command is
// always ended and reaped: asked to end when the time is up, killed 2 s later.
//
// A reader sees the output whenever more of it has come, and may take away what it has read. It says whether
// it wants more; if not, the command is ended. What it throws ends the command too, and is thrown here.
using Reader = std::function<bool(QByteArray& output)>;
//
// A cancelled command is ended at once. Its files are closed then, unless it is stuck: nobody waits longer
// than half a second. The command gets `file`, an open descriptor, as its descriptor 3.
Result run(const QString& path, const QStringList& arguments, const std::optional<QByteArray>& input,
           double timeout, const Reader& reader = nullptr, const CancelToken* cancel = nullptr,
           int file = -1);

// A command that runs.
struct Process {
    RawIO::File handle;                        // becomes readable when it has ended (pidfd)
    std::function<std::optional<int>()> reap;  // waits for its end, and gives its state as waitpid does
    QString error;                             // why it was not started; then there is nothing else
};

// Starts the executable with these as its input, output and errors, and `file` as its descriptor 3.
Process start(const QString& path, const QStringList& arguments, int input, int output, int errors,
              int file = -1);

// Asks it to end, and waits for so many milliseconds. Ends it by force 2 s later, and reaps it.
void end(Process process, int patience = 0);

// The same as above for a command that is started in another way. `name` is for the error message. There is
// no input when the descriptor is -1.
using Starter = std::function<Process(int input, int output, int errors)>;
Result run(const Starter& start, const QString& name, const std::optional<QByteArray>& input, double timeout,
           const Reader& reader = nullptr, const CancelToken* cancel = nullptr);

}  // namespace Shell
