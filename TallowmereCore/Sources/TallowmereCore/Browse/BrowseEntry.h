#pragma once

#include "Cards/FileKind.h"
#include "Support/Date.h"

// One file or folder in the media browser.
struct BrowseEntry {
    using Kind = FileKind;

    QString path;
    QString name;
    Kind kind = Kind::other;
    quint64 size = 0;
    std::optional<Date> modified;
    std::optional<QString> group;  // in a flat listing, the subfolder it was found in: "/A/B"

    bool isClip() const { return kind == Kind::video || kind == Kind::audio || kind == Kind::raw; }

    bool operator==(const BrowseEntry&) const = default;
};
