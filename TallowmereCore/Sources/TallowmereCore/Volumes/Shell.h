#pragma once

#include <QByteArray>
#include <QStringList>
#include <optional>

// Outside commands, never without a time limit.
namespace Shell {

struct Result {
    qint32 status = 0;                 // the exit status; -1: not started, -2: out of time
    std::optional<QByteArray> output;  // present only when the status is 0
    QString error;                     // what the command wrote to its standard error, or the reason for -1 and -2
};

// Runs the executable at a full path; never throws. The time limit covers everything, and the command is always
// ended and reaped: asked to end when the time is up, killed 2 s later.
Result run(const QString& path, const QStringList& arguments, const std::optional<QByteArray>& input, double timeout);

}  // namespace Shell
