#pragma once

#include "Reports/ReportHTML.h"

// The pieces from which both report pages are made. Values have to be escaped, labels are our own.
namespace PageParts {

// `…` as the class "ok", "warn", "err", "info" or "muted".
QString mark(const QString& style, const QString& content);
QString badge(const QString& style, const QString& content);
QString heading(const QString& content);
QString row(const QString& label, const QString& value);  // of a table with two columns
QString columns(const QStringList& heads);                // the first row of any other table
QString footer(Date generated, ReportLanguage language);
QString image(const QByteArray& jpeg, const QString& alt = {});

}  // namespace PageParts
