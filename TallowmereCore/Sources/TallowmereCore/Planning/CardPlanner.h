#pragma once

#include "History/History.h"
#include "Planning/CardPlan.h"
#include "Planning/PlanOverrides.h"
#include "Projects/Project.h"
#include "Support/Clock.h"
#include "Support/TimedCall.h"
#include "Volumes/VolumeInfo.h"

// Decides everything about a mounted card before it is copied: its shooting day, camera, roll and folders.
// Writes nothing. Reads the card and the drives, so never on the main thread; what is silent for too long
// counts as absent.
class CardPlanner {
public:
    explicit CardPlanner(const Clock& clock, std::chrono::duration<double> patience = devicePatience,
                         std::shared_ptr<const CancelToken> cancel = nullptr)
        : clock(clock), patience(patience), cancel(std::move(cancel)) {}

    // The files of a card as they were each time when a copy of it began.
    std::function<QList<ScannedFile>(const CardRecord&)> filesOfJobs;
    std::function<QSet<QString>(const CardRecord&)> writtenCopies;  // see CardOnDrives::Written

    // Fails only with TMError::cancelled. Planned again, a card keeps what it had. `project` is a copy that
    // learns the card's camera and the number of its day; the caller stores that with carryOver().
    CardPlan plan(const QString& cardRoot, const std::optional<VolumeInfo>& cardVolume,
                  const ScanResult& scan, Project& project, const History& history,
                  const QList<QString>& destinationRoots, const PlanOverrides& overrides = {}) const;

    // Brings what planning changed in a copy into the stored project, and nothing else: others may have
    // changed that one meanwhile.
    //
    //     Project planned = project;
    //     const CardPlan plan = CardPlanner(clock).plan(…, planned, …);
    //     store.mutate(project.id, [&](Project& p) { CardPlanner::carryOver(project, planned, p); });
    static void carryOver(const Project& before, const Project& planned, Project& stored);

private:
    using Earlier = std::optional<CardRecord>;
    void planDay(CardPlan& plan, const Earlier& earlier, Project& project,
                 const PlanOverrides& overrides) const;
    void planCamera(CardPlan& plan, const Earlier& earlier, Project& project, const History& history,
                    const PlanOverrides& overrides) const;
    void planRoll(CardPlan& plan, const Earlier& earlier, const History& history,
                  const PlanOverrides& overrides) const;
    void planFolders(CardPlan& plan, const Project& project, const QList<QString>& destinationRoots,
                     const PlanOverrides& overrides) const;

    const Clock& clock;
    const std::chrono::duration<double> patience;
    const std::shared_ptr<const CancelToken> cancel;
};
