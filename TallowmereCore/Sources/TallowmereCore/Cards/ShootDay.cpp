#include "Cards/ShootDay.h"

#include <QDateTime>
#include <cmath>

namespace {

// Dates come from cards and files: what no calendar holds stays within what can be converted.
QDateTime utc(Date date) {
    constexpr double farAway = 1e11;
    return QDateTime::fromSecsSinceEpoch(
        qint64(std::floor(std::clamp(secondsSince1970(date), -farAway, farAway))), Qt::UTC);
}

}  // namespace

QString ShootDay::dayString(Date date) {
    return utc(date).toString(u"yyyy-MM-dd"_s);
}

QString ShootDay::day(Date date, const QTimeZone& timeZone) {
    const int offset = timeZone.offsetFromUtc(utc(date)) - dayStartHour * 3600;
    return dayString(date + std::chrono::seconds(offset));
}

Date ShootDay::date(const QString& day) {
    const QDate parsed = QDate::fromString(day, u"yyyy-MM-dd"_s);
    if (!parsed.isValid()) return currentDate();
    return dateFromSeconds(double(parsed.startOfDay(Qt::UTC).toSecsSinceEpoch()));
}
