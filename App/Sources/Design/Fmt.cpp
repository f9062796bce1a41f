/*
 * Turns durations, dates, speeds and paths into short texts; where the languages write them
 * differently, ui() chooses between two forms.
 */
#include "Design/Fmt.h"

#include <QDateTime>
#include <cmath>

#include "Cards/ShootDay.h"

QString Fmt::duration(double seconds) {
    constexpr double longest = 1e15;  // beyond it whole seconds are no longer exact
    if (!std::isfinite(seconds) || seconds < 0 || seconds > longest) return u"–"_s;
    // Rounded before it is split, so 59.7 becomes "1 min 0 s" and not "60 s".
    const auto whole = qint64(std::round(seconds));
    if (whole < 60) return u"%1 s"_s.arg(whole);
    if (whole < 3600) return u"%1 min %2 s"_s.arg(whole / 60).arg(whole % 60);
    return u"%1 h %2 min %3 s"_s.arg(whole / 3600).arg(whole / 60 % 60).arg(whole % 60);
}

QString Fmt::dateTime(Date date) {
    const auto local = QDateTime::fromMSecsSinceEpoch(qint64(secondsSince1970(date) * 1000));
    return local.toString(ui(u"dd.MM.yy, HH:mm"_s, u"dd/MM/yyyy, HH:mm"_s));
}

QString Fmt::speed(double bytesPerSecond) {
    if (bytesPerSecond < 1e9) return u"%1 MB/s"_s.arg(bytesPerSecond / 1e6, 0, 'f', 0);
    const QString number = QString::number(bytesPerSecond / 1e9, 'f', 1);
    // 1.5e9 gives "1,5 GB/s" in German and "1.5 GB/s" in English.
    return ui(QString(number).replace(u'.', u','), number) + u" GB/s"_s;
}

// The ellipsis counts too: with longest 10 the last 9 characters remain.
QString Fmt::path(const QString& path, int longest) {
    return path.size() > longest ? u"…"_s + path.right(longest - 1) : path;
}

QString Fmt::day(const QString& day) {
    // Read in UTC, unlike dateTime(), so that the local time zone cannot shift the day.
    const auto date = QDateTime::fromSecsSinceEpoch(qint64(secondsSince1970(ShootDay::date(day))), Qt::UTC);
    return date.toString(ui(u"dd.MM.yyyy"_s, u"yyyy-MM-dd"_s));
}

QString Fmt::shootDay(qint64 number, const QString& day) {
    // At least two digits: 4 becomes "DT04", 112 stays "DT112".
    return u"DT%1 %2"_s.arg(number, 2, 10, QChar(u'0')).arg(Fmt::day(day));
}
