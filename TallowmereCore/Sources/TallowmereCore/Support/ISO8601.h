#pragma once

#include <QString>
#include <QTimeZone>
#include <optional>

#include "Support/Date.h"

// The one place where ISO 8601 date texts (the RFC 3339 profile) are read and written.
namespace ISO8601 {

// Reads an internet date-time, with or without fractional seconds; no value for anything else.
std::optional<Date> parse(const QString& text);

// "2024-05-01T10:00:00+02:00", with "Z" for an offset of zero; fractional adds three digits.
QString string(Date date, const QTimeZone& timeZone, bool fractional);

}  // namespace ISO8601
