#pragma once

#include "Automation/CardItem.h"
#include "Automation/CardMedium.h"
#include "Automation/CardSteps.h"
#include "Support/InBackground.h"

// What the queue's workers need to know of it. They never wait for the main thread.
class QueueFacts {
public:
    QSet<QString> cardPaths() const;
    void setCardPaths(const QSet<QString>& paths);
    QList<QString> freshDrives() const;  // the UUIDs of drives connected while we run, the latest last
    void addFreshDrive(const QString& uuid);

private:
    mutable std::mutex lock;  // guards what follows
    QSet<QString> paths;
    QList<QString> fresh;
};

// What only the queue knows of a card.
struct CardNotes {
    std::shared_ptr<CardPipeline> pipeline;  // of its latest preparation
    std::shared_ptr<CancelToken> search;     // of the search for its copies that is under way
    std::optional<CardMedium> medium;        // that holds it; none on the system's own disk
    bool isMounted = true;                   // that medium
    bool wasPulled = false;                  // since it was planned; it may be back
    bool isRunning = false;                  // from the start of its run until the result has come
    bool userStopped = false;                // the run that ends or has ended
    bool startWhenReady = false;             // without a countdown
    bool isHeld = false;                     // somebody has stopped its countdown
    bool waitsForSwitch = false;             // it would count down if the automation were on
    int autoRetries = 0;
    std::optional<LText> whyItWaits;   // for the user, whatever the automation would do
    std::optional<QUuid> interrupted;  // the record whose copy was cut off when the program ended
    quint64 bytes = 0;                 // on the card, when it was last read
    bool isUnreadable = false;         // its preparation failed at the card itself: no drive changes that
};

// The cards, shared by the parts of the queue. Lives on the main thread.
class CardBoard : public Observable {
public:
    CardBoard(ContextPtr context, CardSteps steps);

    const ContextPtr context;
    const CardSteps steps;
    const std::shared_ptr<QueueFacts> facts = std::make_shared<QueueFacts>();

    const QList<CardItemPtr>& items() const { return cards; }
    CardItemPtr item(const QUuid& id) const;
    // The entry that a record belongs to: its copy is or was made there, or would go on with it.
    CardItemPtr itemOf(const CardRecord& record) const;
    // A card that is still in its reader, though somebody did not want it copied.
    CardItemPtr leftOut(const QUuid& sight) const;
    CardNotes& notes(const CardItemPtr& card) { return notesByID[card->id()]; }
    bool isMounted(const CardItemPtr& card) const {
        const auto notes = notesByID.constFind(card->id());
        return notes == notesByID.constEnd() || notes->isMounted;
    }
    void insert(const CardItemPtr& card, const std::optional<CardMedium>& medium);
    void remove(const CardItemPtr& card);
    void replace(const QList<CardItemPtr>& items);

    // An unfinished card, or one that failed, at this place. One that was pulled comes back as a new one.
    bool hasOpen(const QString& path, const std::optional<CardMedium>& medium) const;
    // The card that was listed at this one's place since.
    CardItemPtr successor(const CardItemPtr& card) const;

    // What is mounted now, by device name; without a volume UUID that is known to be another disk's.
    QMap<QString, DiskInfo> disks;

    // Stores that a disk was seen that may be a card. Until it is read, nobody knows what is on it.
    QUuid see(const VolumeInfo& volume, const QUuid& id = {});
    // The same for a camera's clips on a drive that is not in the queue. What somebody left out there stays
    // left out until more comes.
    QUuid see(const VolumeInfo& drive, const QList<ScannedFile>& clips, const QUuid& id);
    // Stores what is on a card, unless all of it is known already.
    void noteContent(const CardItemPtr& card);
    void leaveOut(const CardItemPtr& card);  // somebody does not want it copied
    void pull(const CardItemPtr& card);      // it went before its copy began
    void takeOff(const QUuid& sight);        // and knows that it is not
    void settle(const CardItemPtr& card);    // its record knows all that is to be known

    // Changes a card and announces it.
    void change(const CardItemPtr& card, const std::function<void(CardState&)>& edit);
    void announce();
    void publish();  // which cards there are, and which of them are in their readers
    qint64 revision() const { return revision_; }

    QString today() const;  // the shooting day

private:
    // Of a card on which nothing is new.
    std::optional<CardRecord> recordOf(const CardPlan& plan, const CardSight& sight) const;

    QList<CardItemPtr> cards;  // the newest first
    QMap<QUuid, CardNotes> notesByID;
    qint64 revision_ = 0;
};
