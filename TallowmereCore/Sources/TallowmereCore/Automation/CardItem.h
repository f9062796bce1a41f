#pragma once

#include "Automation/BackupCheck.h"
#include "Automation/CardPipeline.h"
#include "MHL/ExistingCopies.h"
#include "Support/Observable.h"

// Everything that is known of one card in the queue, as a plain value: screens are functions of it.
struct CardState {
    QUuid id = QUuid::createUuid();
    QString mountPath;               // of the card, or the folder that the user chose
    std::optional<QString> bsdName;  // of its disk; none for a folder that was added by hand
    std::optional<VolumeInfo> volume;
    Date insertedAt = currentDate();
    std::optional<QUuid> sight;  // what History::seen keeps of it until its copy has ended

    PipelineStage stage = PipelineStage::detected;
    std::optional<PreparedCard> prepared;
    std::optional<qint64> countdown;  // seconds until it starts by itself; none when nothing counts down
    bool countdownStopped = false;    // it waits for the user
    std::optional<CopyProgress> progress;
    std::optional<Date> progressAt;  // when it last got on
    std::optional<PipelineResult> result;
    std::optional<LText> message;  // shown under the card

    bool foundAtLaunch = false;    // it was there before the application: it never starts by itself
    bool mountedWritable = false;  // it could not be mounted read-only
    bool queued = false;           // it waits for its turn to be copied
    bool allowDuplicate = false;   // the user wants a copy although there is one

    std::optional<ExistingCopies::Result> existing;  // copies of this card that were found on the drives
    std::optional<double> checkingExisting;          // 0 to 1 while they are looked for
    std::optional<BackupCheck> backup;               // what is left of its earlier backup

    PlanOverrides overrides;  // the user's edits of the plan
    PipelineOptions options;

    QString roll() const;        // "–" while it is not known
    QString cameraName() const;  // empty while it is not known
    QString volumeName() const;  // else that of its folder
    QString logName() const;     // "A001 (CARD_1)"
    bool isRunning() const;
    bool isFinished() const;
    bool readyToStart() const;

    // In lists and when all are started: pictures first, then by letter and roll.
    struct SortKey {
        int kind;
        QString letter, roll;
        bool operator<(const SortKey& other) const;
    };
    SortKey sortKey() const;

    // The earlier safe backup of this very card, unless the user wants another copy.
    std::optional<CardRecord> knownBackup() const;
    // The same, once its copies were found to be still there.
    std::optional<CardRecord> alreadySafe() const;
    // Copies of it were found on the drives.
    bool hasCopies() const { return existing && !existing->matches.isEmpty(); }

    // For a card that is finished. It may stay listed for weeks, and the history has its files.
    void forgetFiles();
};

// One card in the queue. It lives on the main thread; only the queue changes it (and the demo, and the device
// test through the queue).
class CardItem : public Observable {
public:
    CardItem(const QString& mountPath, const std::optional<QString>& bsdName);

    const CardState& state() const { return state_; }
    const QUuid& id() const { return state_.id; }

    // Announces the change.
    void change(const std::function<void(CardState&)>& edit);

private:
    CardState state_;
};
using CardItemPtr = std::shared_ptr<CardItem>;
