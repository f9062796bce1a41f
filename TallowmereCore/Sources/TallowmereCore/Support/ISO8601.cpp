/*
 * Converts between date texts and seconds since 1970. Reading checks the form first and the
 * calendar second, then takes off the offset; writing looks up the offset that the time zone has
 * at that moment.
 */
#include "Support/ISO8601.h"

#include <QDateTime>
#include <QRegularExpression>
#include <cmath>

std::optional<Date> ISO8601::parse(const QString& text) {
    static const QRegularExpression form(
        u"\\A([0-9]{4})-([0-9]{2})-([0-9]{2})T([0-9]{2}):([0-9]{2}):([0-9]{2})"
        "(\\.[0-9]+)?(?:(Z)|([+-])([0-9]{2}):?([0-9]{2}))\\z"_s);
    const auto match = form.match(text);
    if (!match.hasMatch()) return std::nullopt;
    const auto number = [&](int group) { return match.capturedView(group).toInt(); };
    const QDate day(number(1), number(2), number(3));
    const QTime time(number(4), number(5), number(6));
    // The pattern only counts digits, so a 30th of February or a second 60 is refused here. After
    // "Z" the offset groups are empty and read as 0.
    if (!day.isValid() || !time.isValid() || number(10) > 23 || number(11) > 59) return std::nullopt;
    const int offset = (number(10) * 60 + number(11)) * 60 * (match.capturedView(9) == u'-' ? -1 : 1);
    const double fraction = match.captured(7).isEmpty() ? 0 : (u'0' + match.captured(7)).toDouble();
    // Local time is ahead of UTC by the offset: 10:00 with +02:00 is 08:00 UTC.
    const qint64 seconds = QDateTime(day, time, Qt::UTC).toSecsSinceEpoch() - offset;
    return dateFromSeconds(double(seconds) + fraction);
}

QString ISO8601::string(Date date, const QTimeZone& timeZone, bool fractional) {
    // The half millisecond keeps 0.123 from becoming 0.122 on the way through binary fractions.
    const auto milliseconds = qint64(std::floor(secondsSince1970(date) * 1000 + (fractional ? 0.5 : 0.001)));
    const QDateTime local = QDateTime::fromMSecsSinceEpoch(milliseconds, timeZone);
    QString text = local.toString(fractional ? u"yyyy-MM-ddTHH:mm:ss.zzz"_s : u"yyyy-MM-ddTHH:mm:ss"_s);
    const int offset = local.offsetFromUtc();
    if (offset == 0) return text + u'Z';
    // The sign is written separately, so -12600 seconds give 210 minutes and "-03:30".
    const int minutes = std::abs(offset) / 60;
    return text + (offset < 0 ? u'-' : u'+') +
           u"%1:%2"_s.arg(minutes / 60, 2, 10, QLatin1Char('0')).arg(minutes % 60, 2, 10, QLatin1Char('0'));
}
