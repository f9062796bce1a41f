/*
 * Declares the routes that turn a phone's request into a response, using a shared backend for what
 * is known about clips and a shared DriveAccess for the disk.
 */
#pragma once

#include "TallowmereRemote/DriveAccess.h"
#include "TallowmereRemote/HTTPRequest.h"
#include "TallowmereRemote/HTTPResponse.h"
#include "TallowmereRemote/RemoteBackend.h"

// What phones may look at on cards and drives. Every failure is thrown as a RemoteError.
class BrowseRoutes {
public:
    BrowseRoutes(std::shared_ptr<RemoteBackend> backend, std::shared_ptr<DriveAccess> drives)
        : backend(std::move(backend)), drives(std::move(drives)) {}

    HTTPResponse roots() const;
    HTTPResponse browse(const HTTPRequest& request, qsizetype maxListing) const;
    HTTPResponse clip(const HTTPRequest& request) const;
    HTTPResponse still(const HTTPRequest& request) const;
    HTTPResponse file(const HTTPRequest& request) const;

    static QString mimeType(const QString& extension);

private:
    // The root that a request names, together with the place below it. Both are copies, so they
    // stay valid when the list of roots changes.
    struct Found {
        RemoteBrowseRoot root;
        SafePath::Place place;
    };
    Found resolve(const HTTPRequest& request) const;
    RemoteFile findFile(const Found& found) const;

    // Shared, because work handed to DriveAccess may keep its own reference to the backend after
    // the request has failed.
    const std::shared_ptr<RemoteBackend> backend;
    const std::shared_ptr<DriveAccess> drives;
};
