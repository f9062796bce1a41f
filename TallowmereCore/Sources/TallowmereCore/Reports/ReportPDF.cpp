/*
 * Hands the page as UTF-8 to the helper process and accepts its output only if that begins like a
 * PDF. Otherwise the exit status and the end of the error text go to the log.
 */
#include "Reports/ReportPDF.h"

#include "Files/AppLog.h"
#include "Support/Program.h"
#include "Volumes/Shell.h"

std::optional<QByteArray> ReportPDF::render(const QString& html, double timeout) {
    const auto result = Shell::run(Program::helper(u"PageHelper"_s), {}, html.toUtf8(), timeout);
    if (result.output && result.output->startsWith("%PDF")) return result.output;
    constexpr qsizetype enough = 500;  // the reason comes last
    AppLog::write(u"no PDF of a report: PageHelper ended with %1 %2"_s.arg(
        QString::number(result.status), result.error.trimmed().right(enough)));
    return std::nullopt;
}

std::optional<QByteArray> ReportPDF::renderFromAnyThread(const QString& html) {
    return render(html, 60);
}
