#pragma once

#include <atomic>

#include "Automation/PipelineRecords.h"
#include "Automation/PreparedCard.h"
#include "Stills/ClipAnalysis.h"
#include "Support/CancelToken.h"
#include "Support/TimedCall.h"

// Looks at the clips of a card once it is copied: what is in them, whether they can be played, and whether
// the card and its copies show the same pictures. Several clips at once, from one of the copies.
//
// Always ends: a clip that makes a decoder hang costs its time limit, and when a drive goes, or somebody
// wants to eject it, the next copy takes its place.
class ClipStage {
public:
    struct Result {
        QList<ClipMetadata> metadata;  // of the clips that could be read, in the card's order
        QList<ClipTestResult> tests;
        QMap<QString, QByteArray> stills;  // JPEG, by ClipMetadata::path
        QList<StillComparison> comparisons;
        QList<Issue> issues;
    };

    // The card, its copies and where its stills go. All have to outlive this object.
    ClipStage(const PreparedCard& card, const QList<VerifiedCopy>& copies, const PipelineOptions& options,
              const QString& stillsFolder, ReportLanguage language,
              std::shared_ptr<const CancelToken> cancel);

    std::function<void(const CopyProgress&)> onProgress;  // called on several threads
    std::chrono::duration<double> patience{devicePatience};

    Result run();

    static Issue defect(const QString& clipName, const ClipTestResult& test);
    static Issue mismatch(const QString& clipName, const QString& path);

private:
    struct Source;
    using SourcePtr = std::shared_ptr<Source>;

    void work();
    std::optional<ClipAnalysis> analyse(const ClipRef& clip);
    std::optional<ClipAnalysis> analyse(const ClipRef& clip, const Source& source) const;
    SourcePtr source();
    void leave(const SourcePtr& source);
    void report(const std::optional<QString>& file);

    Result collect();
    void saveStill(const QString& file, const QByteArray& jpeg) const;
    void compareStills(Result& result) const;
    std::optional<StillComparison> compare(const ClipRef& clip, const QString& position,
                                           double fraction) const;
    // Whether the very volume that is meant is there and answers. The file is one that it should have.
    bool isThere(const QString& folder, const std::optional<QString>& volume, const QString& file) const;

    const PreparedCard& card;
    const QList<ClipRef>& clips;
    const QList<VerifiedCopy>& copies;
    const PipelineOptions& options;
    const QString stillsFolder;
    const ReportLanguage language;
    const std::shared_ptr<const CancelToken> cancel;
    const Heartbeat::Clock::time_point start = Heartbeat::Clock::now();

    std::atomic<bool> isStuck = false;  // no clip can be looked at any more

    std::mutex lock;  // guards what follows
    qsizetype next = 0;
    std::vector<std::optional<ClipAnalysis>> results;  // one for each clip
    std::vector<bool> unanswered;                      // clips that nobody skipped
    CopyProgress progress;
    SourcePtr current;
    qsizetype copiesTried = 0;
};
