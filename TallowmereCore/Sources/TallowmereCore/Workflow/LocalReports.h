#pragma once

#include "Reports/CardReport.h"

// The reports of a shooting day that every copy leaves in the local report folder. A day without any has
// none; a file that cannot be read is left out.
namespace LocalReports {

QList<CardReport> cardReports(const QString& project, const QString& day);  // by roll
QList<QString> pdfs(const QString& project, const QString& day);            // card and day reports, by name

}  // namespace LocalReports
