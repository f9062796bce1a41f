#pragma once

#include "TallowmereRemote/RemoteBackend.h"
#include "TallowmereRemote/RemoteRevision.h"

// Plays the application for phones: cards arrive, count down, are copied one after the other, and turn safe
// or fail. What phones may browse are real folders, with real clips.
//
//     ShootingDay day(card.path(), drive.path());
//     day.insert({.name = "A001", .camera = "A"});
//     day.advance(60);  // time only passes here
class ShootingDay : public RemoteBackend {
public:
    struct Card {
        QString name;
        QString camera;
        QString model = {};
        qint64 bytes = 12'000'000'000;
        bool fails = false;        // a drive drops out
        bool needsCamera = false;  // can't start before somebody names the camera
        QString note = {};         // on an earlier backup
        QString roll = {};         // unless it is the name
        RemoteCardKind kind = RemoteCardKind::video;
    };

    ShootingDay(const QString& card, const QString& backup);

    QString insert(const Card& card);  // gives its id
    void eject(const QString& id);
    void advance(double seconds);

    RemoteState snapshot() override;
    void startCard(const QString& volumeID, const RemoteStartOptions& options) override;
    void cancelJob(const QString& id) override;
    void stopCountdown(const QString& jobID) override;
    void startNow(const QString& jobID) override;
    void retryJob(const QString& id) override;
    void setAutomatik(bool on) override;
    QList<RemoteBrowseRoot> browseRoots() override;
    std::optional<QByteArray> still(const QString& path, int maxPixel) override;
    QList<RemoteMetadataField> clipMetadata(const QString& path) override;
    std::optional<QString> reportHTML(const QString& jobID) override;

private:
    struct Entry {
        Card card;
        QString id;
        RemotePhase phase = RemotePhase::queued;  // queued: it waits for somebody
        double seconds = 0;                       // since the phase began
        double copied = 0;                        // bytes
        std::optional<Date> startedAt, finishedAt;
        std::optional<RemoteStartOptions> options;
    };

    Entry& find(const QString& id);
    void enter(Entry& entry, RemotePhase phase);
    RemoteCard waiting(const Entry& entry) const;
    RemoteJob job(const Entry& entry) const;
    bool isBusy() const;

    const QString card;
    const QString backup;
    RemoteRevision revision;
    std::mutex lock;  // guards what follows
    QList<Entry> entries;
    QList<RemoteMessage> messages;
    bool automatik = true;
    Date now = currentDate();
};
