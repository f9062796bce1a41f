#include "Kit/Command.h"

#include <QStandardPaths>
#include <stdexcept>

#include "Volumes/Shell.h"

// Not with QProcess: the thread sanitizer loses sight of every thread that has started one.
QByteArray runTool(const QString& program, const QStringList& arguments) {
    const Shell::Result result =
        Shell::run(QStandardPaths::findExecutable(program), arguments, std::nullopt, 60);
    if (result.output) return *result.output;
    throw std::runtime_error(u"%1 %2: %3"_s.arg(program, arguments.join(u' '), result.error).toStdString());
}
