#pragma once

#include "Reports/CardReport.h"
#include "Reports/DayReport.h"

// Reports as real shooting days make them, for tests, for benchmarks and to look at.
namespace TestReports {

// With stills, every clip has a picture of its own.
CardReport card(int clips, bool stills = false, ReportLanguage language = ReportLanguage::de);

DayReport day(int cards, ReportLanguage language = ReportLanguage::de);

}  // namespace TestReports
