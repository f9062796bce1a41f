#pragma once

#include "Browse/MediaBrowser.h"
#include "Cards/ClipMetadata.h"
#include "Model/BrowseSource.h"

// Where the media browser is, and what it has found there.
struct BrowseState {
    std::optional<BrowseSource> source;
    QStringList stack;  // the folders that were entered below the source's root, outermost first
    bool flat = false;  // all clips below the folder, not its own files
    bool loading = false;
    BrowseListing listing;
    std::optional<QString> folderCamera;  // which camera seems to have recorded this

    std::optional<BrowseEntry> selection;
    std::optional<ClipMetadata> meta;  // of the selection
    bool metaLoading = false;

    std::optional<BrowseEntry> playing;

    QString current() const;  // the folder on show; empty without a source
};
