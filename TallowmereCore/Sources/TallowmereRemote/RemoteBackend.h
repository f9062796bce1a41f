#pragma once

#include "TallowmereRemote/RemoteBrowse.h"
#include "TallowmereRemote/RemoteError.h"
#include "TallowmereRemote/RemoteStartOptions.h"
#include "TallowmereRemote/RemoteState.h"

// All that a phone can see and do. The application implements it; the remote knows nothing else of it.
//
// The operations are plain calls that may block. They come from the threads of the requests, several at once
// and never from the main thread, so an implementation may wait for the main thread; whoever switches the
// remote off there is never made to wait for them in turn. A card or a drive may hang: limit the time.
//
// An operation refuses by throwing a RemoteError; whatever else it throws is an internal error. An identifier
// that has gone since the phone saw it is notFound.
class RemoteBackend {
public:
    virtual ~RemoteBackend() = default;

    // Everything at this moment, always. Cheap: it is asked for four times a second while phones wait for a
    // change. Two states without a change between them have the same revision (RemoteRevision).
    virtual RemoteState snapshot() = 0;

    // Hands a waiting card to the queue and returns. Rejected when it can't start now.
    virtual void startCard(const QString& volumeID, const RemoteStartOptions& options) = 0;

    virtual void cancelJob(const QString& id) = 0;

    // Holds the countdown, so that the job doesn't start by itself.
    virtual void stopCountdown(const QString& jobID) = 0;

    // Ends the countdown and starts. Rejected when none runs.
    virtual void startNow(const QString& jobID) = 0;

    // Prepares a failed or cancelled job again. Any other stays as it is, without an error.
    virtual void retryJob(const QString&) {
        throw RemoteError::rejected(u"Erneut versuchen geht nur am Mac."_s);
    }

    // Switches the automatic start of cards; the state tells the result.
    virtual void setAutomatik(bool on) = 0;

    virtual QList<RemoteBrowseRoot> browseRoots() = 0;

    // A JPEG or PNG picture of a clip or an image, at most so large in either direction.
    virtual std::optional<QByteArray> still(const QString& /*path*/, int /*maxPixel*/) { return {}; }

    virtual QList<RemoteMetadataField> clipMetadata(const QString& /*path*/) { return {}; }

    // The file with the job's card report.
    virtual std::optional<QString> reportHTML(const QString& /*jobID*/) { return {}; }
};
