#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// Report pages as A4 documents, made by PageHelper in a process of its own. Gives nothing when that fails, is
// missing or takes longer than the limit; the log says why. Blocks: never on the main thread.
namespace ReportPDF {

std::optional<QByteArray> render(const QString& html, double timeout);

// The same with 60 seconds.
std::optional<QByteArray> renderFromAnyThread(const QString& html);

}  // namespace ReportPDF
