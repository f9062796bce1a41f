#pragma once

#include <QTimeZone>

#include "Cards/CardInfo.h"
#include "Support/Clock.h"

// Shooting days, written "yyyy-MM-dd". A day runs from 06:00 to 06:00: what is shot after midnight belongs to
// the evening's day.
namespace ShootDay {

constexpr int dayStartHour = 6;

// The calendar date of an instant in UTC; callers shift the instant beforehand.
QString dayString(Date date);

// The shooting day of an instant as seen in a time zone.
QString day(Date date, const QTimeZone& timeZone = QTimeZone::systemTimeZone());
QString today(const Clock& clock = SystemClock());

// The shooting day of a camera's local time, "2026-12-31T18:00:00"; whatever follows does not count.
std::optional<QString> day(const QString& wallClock);

// Midnight UTC of a day; the present moment when the text is no such day.
Date date(const QString& day);

// Whether a camera can have recorded at that time.
bool plausible(Date date, Date now);

struct Result {
    QString day;
    QList<QString> allDays;  // of the clips, ascending
    QList<Issue> issues;
    bool fromClips = false;  // else it is today
};

// The one day to which a card belongs: the first of its clips' days. Clips without a camera's date go by
// their file's date, in the time zone in which the card's file system shows it.
Result determine(const CardInfo& card, Date now, const QTimeZone& timeZone, const QTimeZone& fileDates);

}  // namespace ShootDay
