/*
 * Turns a failed answer of the server into an AccountError that carries a reason, a text in German
 * and English, and the status where it matters. answered() reads the JSON body, picks the reason
 * from the status together with the error code, and the constructor then gets the text from
 * textOf(). Whoever catches the error goes by its reason or by isTransient() and
 * waitsForAccount(), which look at nothing but the stored reason and status.
 */
#include "Account/AccountError.h"

#include "Support/JSON.h"

namespace {

using Reason = AccountError::Reason;

struct ServerError {
    std::optional<QString> error, message;
    JSON_FIELDS(ServerError, error, message)
};

// Only server, transport and limit make use of the message, and only server of the status; the
// other reasons have a fixed text.
LText textOf(Reason reason, int status, const LText& message) {
    switch (reason) {
        case Reason::server:
            return text(u"Server %1: %2"_s, u"Server %1: %2"_s, status, message);
        case Reason::transport:
            return message;
        case Reason::limit:
            // limit() puts the same string in both languages, so a look at the German one is
            // enough. When the server sent no message, the text below stands in.
            if (!message.de.isEmpty()) return message;
            return text(u"Tagesgrenze des Kontos erreicht, morgen geht es weiter."_s,
                        u"Daily limit of the account reached, it continues tomorrow."_s);
        case Reason::notLinked:
            return text(u"Nicht angemeldet."_s, u"Not signed in."_s);
        case Reason::revoked:
            return text(u"Dieser Mac wurde im Konto entfernt. Bitte neu verknüpfen."_s,
                        u"This Mac was removed from the account. Please link it again."_s);
        case Reason::storageNotConnected:
            return text(u"Im Konto ist noch kein Cloud-Speicher verknüpft."_s,
                        u"No cloud storage is connected in the account yet."_s);
        case Reason::mailNotConnected:
            return text(u"Im Konto ist noch kein Mail-Konto verknüpft."_s,
                        u"No mail account is connected in the account yet."_s);
        case Reason::tooLarge:
            return text(u"Datei zu groß für den Upload."_s, u"File too large to upload."_s);
        case Reason::accountPending:
            return text(u"Dein Konto wartet auf Freischaltung."_s,
                        u"Your account is waiting for activation."_s);
        case Reason::accountBlocked:
            return text(u"Dein Konto ist gesperrt."_s, u"Your account is blocked."_s);
        case Reason::recipientNotAllowed:
            return text(u"Diese Adresse steht nicht in den Berichtsempfängern des Kontos."_s,
                        u"This address is not in the account's report recipients."_s);
        case Reason::storageLocal:
            return text(u"iCloud Drive ist gewählt, der Mac legt die Berichte selbst ab."_s,
                        u"iCloud Drive is selected, the Mac files the reports itself."_s);
        case Reason::iCloudDriveOff:
            return text(
                u"iCloud Drive ist auf diesem Mac aus. Einschalten unter Systemeinstellungen › Apple Account › iCloud › iCloud Drive."_s,
                u"iCloud Drive is off on this Mac. Turn it on in System Settings › Apple Account › iCloud › iCloud Drive."_s);
        case Reason::iCloudDriveNoAccess:
            return text(
                u"Vasterline darf nicht in iCloud Drive schreiben. Erlauben unter Systemeinstellungen › Datenschutz & Sicherheit › Dateien und Ordner."_s,
                u"Vasterline may not write to iCloud Drive. Allow it in System Settings › Privacy & Security › Files and Folders."_s);
    }
    // Reached only with a value outside the enum. As the switch has no default, a compiler can
    // warn about a new reason that has no text.
    return {};
}

}  // namespace

AccountError::AccountError(Reason reason, int status, const LText& message)
    : TMError(TMError::message(textOf(reason, status, message))), reason_(reason), status_(status) {}

AccountError AccountError::answered(int status, const QByteArray& body) {
    // Stays without code and message when the body can't be read as this record, so that none of
    // the pairs below matches.
    ServerError told;
    try {
        told = fromJSON<ServerError>(parseJSON(body));
    } catch (const TMError&) {
        // Then the status alone has to do.
    }
    const struct {
        int status;
        const char* code;
        Reason reason;
    } meanings[] = {
        {401, "device_revoked", Reason::revoked},
        {403, "account_pending", Reason::accountPending},
        {403, "account_blocked", Reason::accountBlocked},
        {403, "recipient_not_allowed", Reason::recipientNotAllowed},
        {409, "storage_not_connected", Reason::storageNotConnected},
        {409, "storage_local", Reason::storageLocal},
        {409, "mail_not_connected", Reason::mailNotConnected},
    };
    // Code and status must both match, and this has to come before the checks of the status alone:
    // 401 with device_revoked means revoked, 401 with another code or none means notLinked. A 403
    // or 409 with an unknown code falls through to server.
    for (const auto& meaning : meanings)
        if (status == meaning.status && told.error == QLatin1String(meaning.code))
            return AccountError(meaning.reason);
    if (status == 401) return AccountError(Reason::notLinked);
    if (status == 413) return AccountError(Reason::tooLarge);
    if (status == 429) return limit(told.message.value_or(QString()));
    // Without a message in the JSON, the body itself is shown, cut to 300 bytes so that a whole
    // error page does not end up in the text. A character split by the cut decodes to a
    // replacement character.
    const QString message = told.message.value_or(QString::fromUtf8(body.left(300)));
    return server(status, {message, message});
}

// The upload queue does not count an attempt that failed this way. A server error with 503 is
// transient, one with 404 is not.
bool AccountError::isTransient() const {
    switch (reason_) {
        case Reason::server:
            return status_ == 429 || status_ >= 500;
        case Reason::transport:
        case Reason::limit:
        case Reason::accountPending:
            return true;
        default:
            return false;
    }
}

// accountPending is here and in isTransient() too, so the order of asking matters:
// CloudUploadQueue::failed() asks this first and leaves the entry where it is.
bool AccountError::waitsForAccount() const {
    switch (reason_) {
        case Reason::storageNotConnected:
        case Reason::notLinked:
        case Reason::revoked:
        case Reason::accountPending:
        case Reason::accountBlocked:
        case Reason::iCloudDriveOff:
        case Reason::iCloudDriveNoAccess:
            return true;
        default:
            return false;
    }
}
