#pragma once

#include "Support/Record.h"

// What the linked web account offers, and how screens name it.
struct AccountProfile {
    struct Storage {
        std::optional<QString> provider;
        std::optional<bool> connected;
        std::optional<QString> rootFolder;
        JSON_FIELDS(Storage, provider, connected, rootFolder)
        bool operator==(const Storage&) const = default;
    };
    struct Mail {
        std::optional<QString> via, from;
        JSON_FIELDS(Mail, via, from)
        bool operator==(const Mail&) const = default;
    };

    QString email;
    std::optional<QString> name;
    std::optional<Storage> storage;
    std::optional<QList<QString>> reportRecipients;  // who may get reports by mail, besides `email`
    std::optional<Mail> mail;
    std::optional<QString> status;  // "pending" or "blocked"; none for an active account

    bool storageConnected() const;
    // In the interface language.
    QString storageLabel() const;
    QString mailLabel() const;
    std::optional<QString> statusLabel() const;

    JSON_FIELDS(AccountProfile, email, name, storage, reportRecipients, mail, status)
    bool operator==(const AccountProfile&) const = default;
};
