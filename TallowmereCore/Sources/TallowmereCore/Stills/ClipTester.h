#pragma once

#include <QSet>

#include "Cards/CardFamily.h"
#include "Cards/ClipTestResult.h"
#include "Metadata/MediaHelper.h"
#include "Support/CancelToken.h"

// Does a clip open, does its picture decode at the start, in the middle and at the end, and can its sound be
// read? A clip that is called defective keeps its card from being formatted, so only what is surely broken
// is. The file is only read.
namespace ClipTester {

// No verdict when the file could not be read or the test itself failed: nothing is known of the clip then.
// Ends at once when it is cancelled, also without a verdict. Without a relative path the result names the
// file.
std::optional<ClipTestResult> test(const QString& file, const std::optional<QString>& relativePath = {},
                                   std::optional<CardFamily> family = {}, bool fullStream = false,
                                   const CancelToken* cancel = nullptr);

// The two halves of it, for a caller who asks MediaHelper more about the clip at the same time. The first one
// knows what needs no decoding; the second tells what the answers mean.
std::optional<ClipTestResult> examine(const QString& file, const QString& relativePath);
std::optional<ClipTestResult> judge(const QString& file, const QString& relativePath,
                                    std::optional<CardFamily> family, const MediaHelper::Answers& answers,
                                    const CancelToken* cancel = nullptr);

// The same test of the pictures with the outside tool ffmpeg, for codecs that only a tool of the user's
// knows. None when it is not installed or can't decode the clip either.
std::optional<ClipTestResult> ffmpegTest(const QString& file, const QString& relativePath,
                                         const CancelToken* cancel = nullptr);

// The extensions of formats that cannot be decoded here, in lower case.
const QSet<QString>& undecodableExtensions();
// The same of a track's codec.
bool isUndecodable(const MediaTrack& track);

}  // namespace ClipTester
