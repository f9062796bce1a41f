#pragma once

#include "Cards/ClipMetadata.h"
#include "Support/CancelToken.h"

// The outside tool ffprobe, asked where the media framework leaves the codec or the frame rate open.
// Everything works without it.
namespace FFprobe {

// Where it is installed, if it is. Looked up once.
std::optional<QString> path();

// No value without the tool, or when it has no answer.
std::optional<ClipMetadata> probe(const QString& file, const CancelToken* cancel = nullptr);

// Reads its answer about a file.
std::optional<ClipMetadata> read(const QByteArray& answer, const QString& file);

}  // namespace FFprobe
