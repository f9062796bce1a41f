#pragma once

#include "Cards/ClipMetadata.h"
#include "Metadata/MediaFacts.h"
#include "Support/CancelToken.h"

// Describes one media file anywhere, in more detail than a card's clips get.
namespace MediaInspector {

// Never fails: what cannot be read is absent. Slow; once cancelled it ends soon, with what it has.
ClipMetadata read(const QString& path, const CancelToken* cancel = nullptr);

// Adds what the file's tags and its first picture track tell of the camera and the codec.
void details(const MediaFacts& facts, ClipMetadata& metadata);

// The decoder configuration records of H.264 and HEVC: profile and level, chroma subsampling, bits.
void parseAVC(const QByteArray& record, ClipMetadata& metadata);
void parseHEVC(const QByteArray& record, ClipMetadata& metadata);

// The XML file that a Sony camera wrote beside a clip.
std::optional<QString> sonySidecar(const QString& path);

// For people; a code that is not known is its own name.
QString codecName(const QString& codec);
QString colorName(const QString& color);
QString containerName(const QString& extension);

}  // namespace MediaInspector
