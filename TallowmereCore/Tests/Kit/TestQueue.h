#pragma once

#include "Automation/AutomationController.h"
#include "Kit/TemporaryFolder.h"
#include "Planning/GlobalSettingsStore.h"

// Volumes that a test makes up.
class FakeVolumes : public VolumeProvider {
public:
    struct Drive {
        QString name;
        QString uuid = {};     // twins have the same; by default it is the name
        QString tableID = {};  // the disk's; by default made of the name
        QString serial = {};   // or that of the dock in which the disk is
    };
    // One with a folder and an identity, as real drives have them. Two of the same name get two folders, and
    // each keeps its own.
    VolumeInfo connect(const Drive& drive);

    QList<VolumeInfo> mountedVolumes() override;
    std::optional<VolumeInfo> volumeFor(const QString& path) override;
    std::optional<VolumeInfo> info(const QString& mountPath) override;

    void set(const VolumeInfo& volume);  // replaces an earlier one at its place
    void remove(const QString& mountPath);

    std::atomic<int> listings = 0;  // how often somebody asked for all of them

private:
    const TemporaryFolder folder;
    std::mutex lock;
    QMap<QString, VolumeInfo> volumes;  // by mount path; guarded by the lock
    int connections = 0;                // guarded by the lock
};

// A card queue whose cards are folders and whose copies do what the test says.
//
//     TestQueue queue;
//     const CardItemPtr card = queue.add({.name = "A001"});
//     queue.controller.startNow(card);
//     queue.tell(card, {.stage = PipelineStage::copying});
//     queue.finish(card, CardStatus::verified);
class TestQueue {
public:
    struct Card {
        QString name;
        CardKind kind = CardKind::video;
        QString letter = u"A"_s;
        quint64 bytes = 1000;  // 0: it is empty
        std::optional<CardRecord> previous;
        std::optional<Issue> problem;
    };

    TestQueue();

    // Waits until the card is prepared and nothing is under way for it.
    CardItemPtr add(const Card& card);
    void set(const Card& card);  // what the next preparation finds
    CardItemPtr settled(const CardItemPtr& card);
    PlanOverrides overrides(const CardItemPtr& card);  // those of its last preparation
    int preparations(const CardItemPtr& card);

    void tell(const CardItemPtr& card, const PipelineEvent& event);  // from the running copy
    void finish(const CardItemPtr& card, CardStatus status, const QList<Issue>& issues = {},
                const JobState& job = {});
    bool isCopying(const CardItemPtr& card);

    const TemporaryFolder folder;
    const std::shared_ptr<GlobalSettingsStore> settings =
        std::make_shared<GlobalSettingsStore>(folder.path(u"settings.json"_s), std::nullopt);
    const std::shared_ptr<FakeVolumes> volumes = std::make_shared<FakeVolumes>();
    const ContextPtr context;
    VolumeInfo drive;  // where all cards go; of 100 bytes for each percent
    const Project project{u"Film"_s};

private:
    struct Offloads;
    const std::shared_ptr<Offloads> offloads;

public:
    AutomationController controller;
};
