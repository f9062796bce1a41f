#pragma once

#include "History/CardRecord.h"
#include "Scan/ScanResult.h"
#include "Support/TimedCall.h"

// Looks into files whose names and sizes are equal.
namespace SameContent {

// Whether files on a card are those of its record, by their checksums. It takes twice the patience at most:
// what can't be compared in time is not the same. A cancel is thrown as TMError::cancelled.
bool isRecorded(const QString& cardRoot, const CardRecord& record, const QList<ScannedFile>& files,
                std::chrono::duration<double> patience, const std::shared_ptr<const CancelToken>& cancel);

// Whether two files begin with the same bytes, as no two recordings do. Throws TMError::io.
bool beginAlike(const QString& a, const QString& b, Heartbeat& heart);

}  // namespace SameContent
