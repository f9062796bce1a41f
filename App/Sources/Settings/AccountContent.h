#pragma once

#include "Account/AccountProfile.h"
#include "Components/NoticeLine.h"
#include "Support/LText.h"

// What the application knows of the user's account on the web.
struct AccountState {
    bool hasServer = false;
    bool isLinked = false;
    bool needsNewSignIn = false;            // the keyring does not give the stored sign-in
    bool isRejected = false;                // the server does not take it
    std::optional<AccountProfile> profile;  // as the server last told
    std::optional<QString> email;           // of the last sign-in
    qsizetype uploadsWaiting = 0;
    std::optional<LText> uploadError;
    std::optional<LText> status;
};

// What its tab shows.
struct AccountContent {
    bool hasServer = false;
    bool isLinked = false;
    Notice notice;    // something is in the way
    Notice signedIn;  // who; the rest is only shown to them
    QString storage, mailFrom, recipients, waiting;
    QString uploadError;
    QString status;
    bool operator==(const AccountContent&) const = default;

    static AccountContent of(const AccountState& account);
};
