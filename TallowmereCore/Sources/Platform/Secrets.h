#pragma once

#include <QString>

// The user's secrets, in the desktop's keyring. Nothing here ever asks the user: a keyring that is locked,
// stuck or missing refuses. Every call ends within a few seconds, but none is for the main thread.
//
// A secret has the name of its service and that of an account there.
namespace Secrets {

struct Reading {
    // `none` is certain: the keyring is open and does not hold it. All else is `refused`, and may change.
    enum Outcome { found, none, refused } outcome = refused;
    QString secret = {};

    bool operator==(const Reading&) const = default;
};
Reading read(const QString& service, const QString& account);

// Replaces an older one. Whether the keyring holds it now.
bool write(const QString& service, const QString& account, const QString& secret);

// Whether the keyring certainly does not hold it any more. Where it can be changed but not removed, it
// becomes the substitute.
bool remove(const QString& service, const QString& account, const QString& substitute);

// Whether this desktop certainly has no keyring, nor starts one.
bool isMissing();

}  // namespace Secrets
