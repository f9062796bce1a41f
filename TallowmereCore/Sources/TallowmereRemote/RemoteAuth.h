#pragma once

#include "TallowmereRemote/HTTPRequest.h"

// The access token that pairs phones with this computer: whoever has it may do what they may. Never log it.
struct RemoteAuth {
    QString token;
    // One that was given out while the keyring was locked. It still counts in this run, and whoever comes
    // with it gets the lasting one.
    std::optional<QString> interim = std::nullopt;

    // By the session cookie or by an "authorization" header.
    bool isAuthorized(const HTTPRequest& request) const;
    bool needsNewCookie(const HTTPRequest& request) const;
    bool matches(const std::optional<QString>& candidate) const;
    // The value of the header that lets a phone's browser keep the token for a year.
    QString sessionCookie() const;

    // 256 random bits, in letters that fit into an address.
    static QString generateToken();
    // Takes equally long wherever the texts differ.
    static bool constantTimeEquals(const QByteArray& a, const QByteArray& b);

    // Other websites can send a phone's cookie along with a POST, but not this header.
    static inline const QString csrfHeader = u"x-tallowmere"_s;
    static inline const QString cookieName = u"tm_session"_s;
};
