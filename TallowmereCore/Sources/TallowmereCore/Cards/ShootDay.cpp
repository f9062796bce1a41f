/*
 * Finds the one shooting day to which a card belongs. Each clip gives a day or none: a camera's
 * date goes by its wall clock, a file's date by the time zone of the card's file system. The
 * earliest of these days wins, and with none at all the present day stands in. Both ways to a day
 * move the hours before dayStartHour to the day before, so they must be changed together.
 */
#include "Cards/ShootDay.h"

#include <QDateTime>
#include <cmath>

#include "Support/IssueCode.h"

namespace {

// How far ahead of the computer a camera's clock may be; a clip dated 47 hours from now still
// counts.
constexpr std::chrono::hours clockTolerance(48);

// Dates come from cards and files: what no calendar holds stays within what can be converted.
QDateTime utc(Date date) {
    // In seconds, a little over 3000 years on either side of 1970.
    constexpr double farAway = 1e11;
    return QDateTime::fromSecsSinceEpoch(
        qint64(std::floor(std::clamp(secondsSince1970(date), -farAway, farAway))), Qt::UTC);
}

// None when the clip's date cannot be right.
std::optional<QString> dayOf(const ClipRef& clip, Date now, const QTimeZone& fileDates) {
    // The instant is tested and the wall clock names the day. An implausible camera date gives
    // none here, and the file's date does not step in for it.
    if (clip.meta && clip.meta->creationWallClock && clip.meta->creationDate)
        return ShootDay::plausible(*clip.meta->creationDate, now)
                   ? ShootDay::day(*clip.meta->creationWallClock)
                   : std::nullopt;
    if (!ShootDay::plausible(clip.modificationDate, now)) return std::nullopt;
    return ShootDay::day(clip.modificationDate, fileDates);
}

}  // namespace

QString ShootDay::dayString(Date date) {
    return utc(date).toString(u"yyyy-MM-dd"_s);
}

QString ShootDay::day(Date date, const QTimeZone& timeZone) {
    // An example: 03:30 UTC in a zone two hours east gives 7200 - 21600 = -14400 seconds, so 23:30
    // of the day before. It was 05:30 there, and the day had not begun.
    const int offset = timeZone.offsetFromUtc(utc(date)) - dayStartHour * 3600;
    return dayString(date + std::chrono::seconds(offset));
}

QString ShootDay::today(const Clock& clock) {
    return day(clock.now());
}

std::optional<QString> ShootDay::day(const QString& wallClock) {
    const QDate date =
        QDate::fromString(wallClock.first(std::min<qsizetype>(wallClock.size(), 10)), u"yyyy-MM-dd"_s);
    // Takes "T18:00:00" and leaves out fractions and zone behind it. A text without seconds gives
    // no day.
    const QTime time = QTime::fromString(wallClock.mid(10, 9), u"'T'HH:mm:ss"_s);
    if (!date.isValid() || !time.isValid()) return std::nullopt;
    return (time.hour() < dayStartHour ? date.addDays(-1) : date).toString(u"yyyy-MM-dd"_s);
}

Date ShootDay::date(const QString& day) {
    const QDate parsed = QDate::fromString(day, u"yyyy-MM-dd"_s);
    if (!parsed.isValid()) return currentDate();
    return dateFromSeconds(double(parsed.startOfDay(Qt::UTC).toSecsSinceEpoch()));
}

bool ShootDay::plausible(Date date, Date now) {
    // Both limits are themselves excluded.
    return date > ShootDay::date(u"2015-01-01"_s) && date < now + clockTolerance;
}

ShootDay::Result ShootDay::determine(const CardInfo& card, Date now, const QTimeZone& timeZone,
                                     const QTimeZone& fileDates) {
    Result result;
    qsizetype implausible = 0;
    QSet<QString> days;
    for (const ClipRef& clip : card.clips) {
        if (const auto day = dayOf(clip, now, fileDates))
            days.insert(*day);
        else
            ++implausible;
    }
    if (implausible > 0)
        result.issues << Issue(
            Severity::warning, "camera-clock",
            text(
                u"Die Kamerauhr scheint falsch zu gehen (%1 Clips mit unplausiblem Datum). Die Karte wird trotzdem kopiert. Drehtag bitte prüfen."_s,
                u"The camera clock seems wrong (%1 clips with an implausible date). The card is copied anyway. Please check the shooting day."_s,
                implausible),
            std::nullopt, true);
    result.allDays = days.values();
    // In the form yyyy-MM-dd the order of the texts is the order of the days, so the first is the
    // earliest.
    result.allDays.sort();
    result.fromClips = !days.isEmpty();
    result.day = result.fromClips ? result.allDays.first() : day(now, timeZone);
    if (days.size() >= 2)
        result.issues << Issue(
            Severity::warning, "multi-day-card",
            text(u"Die Karte enthält Clips von %1 Drehtagen (%2). Sie bleibt zusammen und zählt zum %3."_s,
                 u"The card holds clips from %1 shooting days (%2). It stays together under %3."_s,
                 days.size(), result.allDays.join(u", "_s), result.day),
            std::nullopt, true);
    return result;
}
