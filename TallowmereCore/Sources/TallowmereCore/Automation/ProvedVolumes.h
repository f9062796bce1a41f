#pragma once

#include <QHash>

#include "Engine/JobStore.h"
#include "History/History.h"
#include "Volumes/VolumeProvider.h"

// The mounted volumes, each with an id that is its own. Those of exFAT, FAT and NTFS are made of a short
// number, and factories stamp whole batches alike. So a volume with the id of a drive that holds copies is
// only listed with it when what lies there proves that it is this drive. Another one has a
// VolumeInfo::sharedUUID instead.
//
// Each disk is looked at once, and the answer holds until it goes. One that does not answer is left out.
class ProvedVolumes final : public VolumeProvider {
public:
    ProvedVolumes(std::shared_ptr<VolumeProvider> system, std::shared_ptr<History> history,
                  std::shared_ptr<JobStore> jobs);

    QList<VolumeInfo> mountedVolumes() override;
    std::optional<VolumeInfo> volumeFor(const QString& path) override;
    std::optional<VolumeInfo> info(const QString& mountPath) override;

private:
    // What speaks for a volume, from the weakest.
    enum class Proof {
        none,
        likely,   // it lies on their disk, or holds copies of ours of which nobody here knows
        certain,  // they lie there, or it had the id before there were any
    };
    struct Known {
        Proof proof = Proof::certain;
        bool hasCopies = false;      // with its id, wherever they are
        bool isAnother = false;      // and has lost the id
        qsizetype arrival = 0;       // of two that are proved alike, the first counts
        std::optional<bool> isCard;  // asked when two have the id
    };
    struct Traces {
        QStringList folders;     // of copies that were recorded with the volume's id, if they are there
        QStringList identities;  // of the drives that held them
    };

    std::optional<VolumeInfo> proved(const std::optional<VolumeInfo>& volume);
    QList<VolumeInfo> prove(const QList<VolumeInfo>& mounted);
    QList<std::pair<QString, Known>> lookAtNew(const QList<VolumeInfo>& mounted);
    static std::optional<Known> look(const VolumeInfo& volume, const QString& key, const Traces& traces);
    Traces tracesOf(const VolumeInfo& volume);
    static std::optional<Proof> find(const VolumeInfo& volume, const Traces& traces);
    void decide(const VolumeInfo& a, Known& knownA, const VolumeInfo& b, Known& knownB);

    const std::shared_ptr<VolumeProvider> system;
    const std::shared_ptr<History> history;
    const std::shared_ptr<JobStore> jobs;

    std::mutex lock;                              // guards what follows
    QHash<QString, Known> known;                  // by the medium and its place
    QHash<QUuid, QList<DestinationState>> begun;  // where jobs were to copy, without their files
};
