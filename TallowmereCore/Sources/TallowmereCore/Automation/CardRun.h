#pragma once

#include "Automation/CardPipeline.h"
#include "Automation/ClipStage.h"
#include "MHL/MHLJob.h"
#include "Planning/JobFolders.h"
#include "Reports/ReportWriter.h"
#include "Volumes/VolumeFolder.h"

// The way of one prepared card: copied and proved, listed, its clips looked at, reported, locked if wanted.
//
// Never throws and always ends. A drive that fails, hangs or goes is named and left out; the others finish.
// What is known of the card is in the history after every step, so that nothing is lost when the application
// ends in between.
class CardRun {
public:
    CardRun(const CardPipeline& pipeline, const PreparedCard& card, const PipelineOptions& options);

    PipelineResult run();

private:
    // A drive that takes the card, in the order of the job's destinations.
    struct Drive {
        VolumeInfo volume;
        JobFolders::Created folders;
        std::optional<QString> failure = {};  // why nothing more is written to it

        VolumeFolder::Volume id() const { return {volume.mountPath, volume.uuid}; }
    };

    PipelineResult goThrough();
    PipelineResult end(PipelineStage stage, CardStatus status,
                       const std::optional<LText>& message = std::nullopt);

    void openRecord();
    void noteDay(CardRecord& stored) const;
    void makeFolders();
    void copy();
    void findUnproved();
    void writeHashLists();
    void leaveFailedDrives();
    void noteCopies();
    QSet<QString> sameFiles(const CardRecord& earlier) const;
    void keepFacts();
    void keepDeleted(const CardRecord& earlier, CardRecord& stored) const;
    void noteNewClips(const CardRecord& earlier, CardRecord& stored) const;
    void keepVerdicts(const CardRecord& earlier);
    QList<Issue> issuesOf(const ClipStage::Result& verdicts) const;
    void noteDrives();
    void noteReader();
    void analyse();
    void noteVerdicts(CardRecord& stored) const;
    void writeReport();
    void lockCard();
    void writeExports();
    void tidy();
    void writeContentLists();

    CardStatus status() const;
    // Changes the record as the history has it by now, and reads it back: others note things there too.
    void save(const std::function<void(CardRecord&)>& change);
    // The same, with this run's issues in place of the earlier ones: once there is something to say.
    void saveFindings(const std::function<void(CardRecord&)>& change);
    void tell(PipelineStage stage, const std::optional<CopyProgress>& progress = std::nullopt,
              const std::optional<LText>& message = std::nullopt) const;
    bool isGone(const Drive& drive) const;
    QList<QString> reportFolders() const;  // on the drives that still take part

    const CardPipeline& pipeline;
    const ContextPtr context;
    const PreparedCard& card;
    const CardPlan& plan;
    const PipelineOptions options;
    const std::optional<Project> project;  // it may have been deleted since the card was prepared
    const QString today;                   // the shooting day on which it began

    QList<Issue> issues;      // of this run
    QList<Issue> keptIssues;  // of earlier ones, about clips that are not looked at again
    CardRecord record;
    QList<JobState> earlierJobs;      // of this card
    QList<VerifiedCopy> provedSince;  // the last of them began
    JobState job;
    QList<Drive> drives;
    QMap<QString, MHLJob::Written> hashLists;
    QList<VerifiedCopy> copies;  // made by this run
    ClipStage::Result clips;
    WrittenReport report;
};
