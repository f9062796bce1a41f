#pragma once

#include "Cards/CardFamily.h"
#include "Cards/ClipMetadata.h"
#include "Cards/ClipRef.h"
#include "Cards/ClipTestResult.h"
#include "Metadata/MetadataOptions.h"
#include "Support/CancelToken.h"

struct ClipAnalysisOptions {
    MetadataOptions metadata = {};
    int stillsMaxSize = 480;
};

// Everything that a card's report tells of one clip: the clip is opened only once for it.
struct ClipAnalysis {
    ClipMetadata metadata;
    ClipTestResult test;
    std::optional<QByteArray> still;  // JPEG; none for a defective clip

    // None when the clip could not be read or the analysis itself failed, and when it was cancelled: it ends
    // at once then.
    static std::optional<ClipAnalysis> of(const ClipRef& clip, const QString& root, CardFamily family,
                                          const ClipAnalysisOptions& options = {},
                                          const CancelToken* cancel = nullptr);
};
