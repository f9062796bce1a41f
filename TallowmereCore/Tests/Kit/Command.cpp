#include "Kit/Command.h"

#include <QProcess>
#include <stdexcept>

QByteArray runTool(const QString& program, const QStringList& arguments) {
    QProcess process;
    process.setStandardInputFile(QProcess::nullDevice());
    process.start(program, arguments);
    const bool ended = process.waitForFinished(60'000);
    if (ended && process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0)
        return process.readAllStandardOutput();
    const QString reason =
        ended ? QString::fromLocal8Bit(process.readAllStandardError()) : process.errorString();
    throw std::runtime_error(
        QStringLiteral("%1 %2: %3").arg(program, arguments.join(u' '), reason).toStdString());
}
