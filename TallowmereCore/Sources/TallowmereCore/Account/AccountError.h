#pragma once

#include "Support/TMError.h"

// Why the account's server did not do what it was asked for. Every operation of the account throws it.
class AccountError : public TMError {
public:
    enum class Reason {
        server,     // any other answer that is a failure
        transport,  // no answer, no server, or an answer that cannot be trusted
        limit,      // as much as the account may do in a day
        notLinked,
        revoked,
        storageNotConnected,
        mailNotConnected,
        tooLarge,
        accountPending,
        accountBlocked,
        recipientNotAllowed,
        storageLocal,
        iCloudDriveOff,
        iCloudDriveNoAccess,
    };

    explicit AccountError(Reason reason) : AccountError(reason, 0, {}) {}
    static AccountError server(int status, const LText& message) { return {Reason::server, status, message}; }
    static AccountError transport(const LText& reason) { return {Reason::transport, 0, reason}; }
    static AccountError limit(const QString& message) { return {Reason::limit, 0, {message, message}}; }
    // What an answer outside of 200 to 299 means.
    static AccountError answered(int status, const QByteArray& body);

    Reason reason() const { return reason_; }
    int status() const { return status_; }  // of the server's answer; 0 unless it is `server`

    bool isTransient() const;  // passes by itself
    bool isLimit() const { return reason_ == Reason::limit; }
    bool waitsForAccount() const;  // until the user has done something about it

private:
    AccountError(Reason reason, int status, const LText& message);

    Reason reason_;
    int status_;
};
