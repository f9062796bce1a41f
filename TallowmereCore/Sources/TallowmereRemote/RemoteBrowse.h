#pragma once

#include "Support/Date.h"
#include "Support/Record.h"

// What phones may look at: folders, their entries and clips. Paths are relative to their root, with "/".

// A folder that phones may browse, with its path on the computer, which never reaches them.
struct RemoteBrowseRoot {
    enum class Kind { card, target };

    QString id;  // unique among the roots: "card-" or "target-" and the identifier of the card or target
    QString name;
    Kind kind = Kind::card;
    QString path;

    bool operator==(const RemoteBrowseRoot&) const = default;
};
RAW_VALUES(RemoteBrowseRoot::Kind, card, target)

// The same as the phone sees it.
struct RemoteBrowseRootDTO {
    QString id;
    QString name;
    RemoteBrowseRoot::Kind kind = RemoteBrowseRoot::Kind::card;

    JSON_FIELDS(RemoteBrowseRootDTO, id, name, kind)
    bool operator==(const RemoteBrowseRootDTO&) const = default;
};

struct RemoteEntry {
    QString name;
    QString path;
    bool isDirectory = false;
    std::optional<qint64> size;
    std::optional<Date> modified;
    bool isClip = false;
    bool isPlayable = false;  // by a phone's browser

    JSON_FIELDS(RemoteEntry, name, path, isDirectory, size, modified, isClip, isPlayable)
    bool operator==(const RemoteEntry&) const = default;
};

struct RemoteListing {
    RemoteBrowseRootDTO root;
    QString path;  // empty for the root itself
    QList<RemoteEntry> entries;
    bool truncated = false;  // there were more

    JSON_FIELDS(RemoteListing, root, path, entries, truncated)
    bool operator==(const RemoteListing&) const = default;
};

// A row of a clip's metadata, as it is shown.
struct RemoteMetadataField {
    QString label;
    QString value;

    JSON_FIELDS(RemoteMetadataField, label, value)
    bool operator==(const RemoteMetadataField&) const = default;
};

struct RemoteClipInfo {
    QString name;
    QString path;
    std::optional<qint64> size;
    std::optional<Date> modified;
    bool isPlayable = false;
    bool hasStill = false;
    QList<RemoteMetadataField> metadata;

    JSON_FIELDS(RemoteClipInfo, name, path, size, modified, isPlayable, hasStill, metadata)
    bool operator==(const RemoteClipInfo&) const = default;
};
