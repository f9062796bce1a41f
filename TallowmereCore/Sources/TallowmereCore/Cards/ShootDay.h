#pragma once

#include <QString>
#include <QTimeZone>

#include "Support/Date.h"

// Shooting days, written "yyyy-MM-dd". A day runs from 06:00 to 06:00: what is shot after midnight belongs to
// the evening's day.
namespace ShootDay {

constexpr int dayStartHour = 6;

// The calendar date of an instant in UTC; callers shift the instant beforehand.
QString dayString(Date date);

// The shooting day of an instant as seen in a time zone.
QString day(Date date, const QTimeZone& timeZone);

// Midnight UTC of a day; the present moment when the text is no such day.
Date date(const QString& day);

}  // namespace ShootDay
