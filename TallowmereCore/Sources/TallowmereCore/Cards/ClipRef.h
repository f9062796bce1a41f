#pragma once

#include "Cards/SonyClipMeta.h"

// One clip of a card. Paths are relative to the card's root.
struct ClipRef {
    QString name;
    QString mediaPath;  // the first media file
    std::optional<QString> sidecarPath;
    quint64 size = 0;  // of all its files
    Date modificationDate;
    std::optional<SonyClipMeta> meta;
    std::optional<qint64> partCount;            // 2 or more, for a clip of several files
    std::optional<QList<qint64>> missingParts;  // numbers, when any are missing

    JSON_FIELDS(ClipRef, name, mediaPath, sidecarPath, size, modificationDate, meta, partCount, missingParts)
    bool operator==(const ClipRef&) const = default;
};
