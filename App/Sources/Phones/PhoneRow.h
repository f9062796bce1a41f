#pragma once

#include <QWidget>

#include "Account/AccountClient.h"

class Label;

// A phone that is paired through the account.
struct PhoneEntry {
    QString id;
    QString name;
    QString lastSeen;  // "3 minutes ago"
    bool operator==(const PhoneEntry&) const = default;

    static PhoneEntry of(const AccountClient::Phone& phone, Date now);
};

class PhoneRow : public QWidget {
    Q_OBJECT
public:
    PhoneRow();
    void display(const PhoneEntry& phone);

signals:
    void signOutRequested();

private:
    Label* name;
    Label* lastSeen;
};
