#pragma once

#include <QTimeZone>

#include "History/CardRecord.h"

// Tells which cards belong to a shooting day: those whose clips are of that day, and those that were copied
// on it, whatever their cameras' clocks said. A card that goes on for days belongs to each of them.
class CardDays {
public:
    // A night that is closed in the morning has a part of the next day too: `until` is the last one.
    explicit CardDays(const QString& day, const std::optional<QString>& until = std::nullopt,
                      const QTimeZone& timeZone = QTimeZone::systemTimeZone());

    bool contain(const CardRecord& card) const;
    // It does not go on from an earlier day.
    bool isNew(const CardRecord& card) const;
    // Each clip of a card that goes on belongs to the day on which it was first backed up. What is copied the
    // next morning would be in no list if they went by when they were shot.
    bool contain(const CardRecord& card, const QString& clip) const;
    bool containCopy(const CardRecord& card) const;  // whatever the dates of its clips are

    // The cards of a night that was closed in the morning, each with the first of its days.
    static QMap<QString, QList<CardRecord>> split(const QString& day, const QString& until,
                                                  const QList<CardRecord>& cards);

private:
    bool containFirstCopy(const CardRecord& card) const;
    bool contain(const QString& day) const { return first <= day && day <= last; }

    const QString first, last;
    const Date begin, end;  // no card that was first copied before or after is looked at closely
    const QTimeZone timeZone;
};
