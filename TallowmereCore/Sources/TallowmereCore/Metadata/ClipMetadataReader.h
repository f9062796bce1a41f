#pragma once

#include "Cards/ClipMetadata.h"
#include "Cards/ClipRef.h"
#include "Metadata/BWFInfo.h"
#include "Metadata/MetadataOptions.h"
#include "Support/CancelToken.h"

// Merges what every source knows about a clip into one record. The first source that knows a value wins.
namespace ClipMetadataReader {

// What the list of the card's clips knows already. Opens no file.
ClipMetadata listed(const ClipRef& clip);

// Never fails: what cannot be read contributes nothing.
ClipMetadata read(const ClipRef& clip, const QString& cardRoot, const MetadataOptions& options = {});

// The same for a caller who has asked the media file already.
ClipMetadata read(const ClipRef& clip, const QString& cardRoot, const ClipMetadata& probed,
                  const MetadataOptions& options, const CancelToken* cancel = nullptr);

// Fills what the target does not know yet.
void merge(const ClipMetadata& source, ClipMetadata& target);

// Replaces everything that a Sony sidecar describes, also with nothing where it is silent.
void apply(const SonyClipMeta& sony, ClipMetadata& target);

void apply(const BWFInfo& bwf, ClipMetadata& target);

// Says which timecodes there are and how far they are apart.
void finishTimecode(ClipMetadata& metadata);

}  // namespace ClipMetadataReader
