#pragma once

#include <QPointer>

#include "Phones/PhoneClips.h"
#include "Phones/PhoneState.h"
#include "TallowmereRemote/RemoteBackend.h"
#include "TallowmereRemote/RemoteRevision.h"

// The application as phones know it. Their requests come on threads of their own, and what concerns the queue
// is done on the main thread, so that phones see and change the same state as the window.
class AppRemoteBackend : public RemoteBackend {
public:
    // `owner` lives as long as the parts. Made on the main thread.
    AppRemoteBackend(QObject* owner, const PhoneParts& app);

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
    // The result of `work`, done on the main thread; an empty one when the application has gone.
    template <class Work>
    std::invoke_result_t<Work&> onMainThread(Work work) const;

    const QPointer<QObject> owner;
    const PhoneParts app;
    const std::shared_ptr<PhoneState> state;  // for the main thread
    const std::shared_ptr<RemoteRevision> revision;
    PhoneClips clips;
};
