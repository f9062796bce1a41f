#include "Support/DateText.h"

#include <QDateTime>
#include <cmath>

QString DateText::local(Date date, const QString& pattern) {
    // Dates come from cards and files: what no calendar holds stays within what can be converted.
    constexpr double farAway = 1e11;
    const double seconds = std::clamp(secondsSince1970(date), -farAway, farAway);
    return QDateTime::fromSecsSinceEpoch(qint64(std::floor(seconds))).toString(pattern);
}
