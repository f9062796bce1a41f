#pragma once

#include "Reports/CardReport.h"
#include "Reports/DayReport.h"

// Reports as pages that need nothing outside themselves: the style and all pictures are inside. Any thread.
namespace ReportHTML {

QString card(const CardReport& report);
QString day(const DayReport& report);

// The whole document around a body.
QString page(const QString& title, ReportLanguage language, const QString& body);

// Every text that is not our own goes through here. Code point by code point: an accent behind a "<" must not
// hide it.
QString esc(const QString& text);

// What is missing is "–". Dates have the form of the report's language.
QString fmtDay(const QString& day, ReportLanguage language);
QString fmtDate(const std::optional<Date>& date, ReportLanguage language, bool time);
QString fmtDuration(const std::optional<double>& seconds);  // "1:02:03"
QString fmtRate(double fps);                                // "23.976", whatever the computer's language

QString issuesTable(const QList<Issue>& issues, ReportLanguage language);

}  // namespace ReportHTML
