#pragma once

#include "Automation/TallowmereContext.h"
#include "Support/CancelToken.h"

// Somebody has written into a copy since it was proved, say a program that corrects the name of a take in its
// recording: name and size are as before. The file's date tells, and its content decides.
namespace ChangedFiles {

// Looks through all copies on connected drives and tells the history of those that are no longer what was
// copied. Reads whole files.
void find(const TallowmereContext& context, const std::shared_ptr<const CancelToken>& cancel = nullptr);

// The same on a thread of its own, where it may hang in a drive. False while an earlier one is under way.
bool findInBackground(const ContextPtr& context, const std::shared_ptr<const CancelToken>& cancel);

}  // namespace ChangedFiles
