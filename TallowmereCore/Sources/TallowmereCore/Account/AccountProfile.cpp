/*
 * Works out what screens show for the storage, the mail service and the status of an account, with
 * a fallback where the profile has no value.
 */
#include "Account/AccountProfile.h"

#include "Support/LText.h"

namespace {

QString notConnected() {
    return text(u"nicht verknüpft"_s, u"not connected"_s).current();
}

}  // namespace

// A missing `connected` counts as false. storageLabel() dereferences storage and provider only
// after this has returned true.
bool AccountProfile::storageConnected() const {
    return storage && storage->provider && storage->connected.value_or(false);
}

QString AccountProfile::storageLabel() const {
    if (!storageConnected()) return notConnected();
    static const QMap<QString, QString> names{{u"gdrive"_s, u"Google Drive"_s},
                                              {u"dropbox"_s, u"Dropbox"_s},
                                              {u"onedrive"_s, u"OneDrive"_s},
                                              {u"icloud"_s, u"iCloud Drive"_s}};
    return names.value(*storage->provider, u"–"_s);
}

QString AccountProfile::mailLabel() const {
    static const QMap<QString, QString> names{{u"gmail"_s, u"Gmail"_s},
                                              {u"outlook"_s, u"Outlook"_s},
                                              {u"icloudmail"_s, u"iCloud Mail"_s},
                                              {u"tallowmere"_s, u"Vasterline"_s}};
    // A service that is not in the table reads as not connected, just like none at all.
    // storageLabel() shows a dash instead, because there the connection is already established.
    return names.value(mail ? mail->via.value_or(QString()) : QString(), notConnected());
}

std::optional<QString> AccountProfile::statusLabel() const {
    if (status == u"pending")
        return text(u"wartet auf Freischaltung"_s, u"is waiting for activation"_s).current();
    if (status == u"blocked") return text(u"gesperrt"_s, u"blocked"_s).current();
    return std::nullopt;
}
