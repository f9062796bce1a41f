#pragma once

#include "History/CardRecord.h"

// The whole content of history.json.
struct HistoryData {
    qint64 version = 1;
    QList<CardRecord> cards;
    QMap<QString, QString> cameraNamesBySerial;
    QMap<QString, QString> cameraNamesByCard;  // by card volume UUID, for cameras without a known serial
    QMap<QString, qint64> readerMismatches;
    QMap<QString, Date> mhlChecks;  // by the drive's volume UUID, else its volume name
    std::optional<qint64> events;   // how often it was changed: it grows whatever the clock says
    std::optional<QMap<QString, Date>> daysClosedAt;  // when a shooting day was last closed, by project
    // Serial numbers that several drives have: they say nothing.
    std::optional<QList<QString>> sharedSerials;
    std::optional<bool> keepsOpen;  // cards that are not backed up stay listed until somebody hides them

    JSON_FIELDS(HistoryData, version, cards, cameraNamesBySerial, cameraNamesByCard, readerMismatches,
                mhlChecks, events, daysClosedAt, sharedSerials, keepsOpen)
    bool operator==(const HistoryData&) const = default;
};
