#pragma once

#include "Platform/Preferences.h"
#include "TallowmereRemote/BrowseRoutes.h"
#include "TallowmereRemote/RemoteAuth.h"
#include "TallowmereRemote/SharedSnapshots.h"

// Turns a phone's request into the answer: the page, pairing, the state, commands and what lies on cards and
// drives. It knows nothing of sockets: the server in the local network and the relay use it. Any thread.
class RemoteRouter {
public:
    struct Options {
        // Phones may start cards, act on jobs and switch the automatic start.
        bool allowControl = Preferences::remoteAllowControl.standard;
        // They may look at the files of cards and drives.
        bool allowBrowse = Preferences::remoteAllowBrowse.standard;
        double longPollTimeout = 20;
        double longPollInterval = 0.25;  // between two looks at the state, while a phone waits for a change
        qsizetype maxListing = 2000;
        double drivePatience = 20;  // how long a card or a drive may take; fixed at the beginning
    };

    // Without a page it serves its own.
    RemoteRouter(std::shared_ptr<RemoteBackend> backend, RemoteAuth auth, Options options,
                 std::optional<QByteArray> webApp = std::nullopt);

    // Each may be changed at any time and holds from then on.
    RemoteAuth auth() const;
    void setAuth(const RemoteAuth& auth);
    Options options() const;
    void setOptions(const Options& options);

    // Whether the phone has given up meanwhile: that ends its wait for a change.
    using HasGone = std::function<bool()>;

    // Never fails: every failure is an answer.
    HTTPResponse handle(const HTTPRequest& request, const HasGone& hasGone = nullptr);

    // With the revision that a phone has, it waits for another one, within the time limit.
    RemoteState state(std::optional<quint64> since = std::nullopt, const HasGone& hasGone = nullptr);

    DriveAccess& drives() const { return *drives_; }

    // Whether a phone may give a card this camera name.
    static bool isSafeName(const QString& name);

private:
    std::optional<HTTPResponse> openPath(const HTTPRequest& request) const;
    HTTPResponse pair(const HTTPRequest& request) const;
    HTTPResponse route(const HTTPRequest& request, const HasGone& hasGone);
    void startCard(const QString& id, const QByteArray& body);
    bool act(const QString& jobID, const QString& action);  // false for an unknown action
    HTTPResponse report(const QString& jobID) const;
    void needControl() const;
    void needBrowse() const;

    const std::shared_ptr<RemoteBackend> backend_;
    const std::shared_ptr<DriveAccess> drives_;
    const BrowseRoutes files;
    const QByteArray webApp;
    SharedSnapshots snapshots;

    mutable std::mutex lock;  // guards what follows
    RemoteAuth auth_;
    Options options_;
};
