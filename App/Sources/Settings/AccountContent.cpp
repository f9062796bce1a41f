/*
 * Turns the state of the account into the texts, symbols and colours to be shown. Without a linked
 * account it stops early, with at most a status and the request to sign in again. Otherwise it
 * fills in the rest and takes placeholders for what the profile doesn't tell.
 */
#include "Settings/AccountContent.h"

#include "Design/Fmt.h"

namespace {

// Stands for what is not known while there is no profile. It differs from the dash in receivers(),
// which also stands for an empty list.
const QString unknown = u"…"_s;

QString sender(const std::optional<AccountProfile>& profile) {
    if (!profile) return unknown;
    // Both the mail settings and the sender in them may be missing. The label then stands alone,
    // without brackets.
    const auto from = profile->mail ? profile->mail->from : std::nullopt;
    return from ? u"%1 (%2)"_s.arg(*from, profile->mailLabel()) : profile->mailLabel();
}

QString receivers(const std::optional<AccountProfile>& profile) {
    const auto all = profile ? profile->reportRecipients : std::nullopt;
    return all && !all->isEmpty() ? QStringList(*all).join(u", "_s) : u"–"_s;
}

}  // namespace

AccountContent AccountContent::of(const AccountState& account) {
    const auto& profile = account.profile;
    AccountContent content{.hasServer = account.hasServer, .isLinked = account.isLinked};
    if (account.status) content.status = ui(*account.status);
    // The fields below keep their defaults when no account is linked.
    if (!account.isLinked) {
        if (account.needsNewSignIn)
            content.notice = {
                .text = ui(
                    u"Bitte einmal neu anmelden. macOS gibt die gespeicherte Anmeldung für diese Version nicht frei. Berichte warten so lange am Mac."_s,
                    u"Please sign in once more. macOS does not release the stored sign-in to this version. Reports wait on the Mac until then."_s),
                .symbol = {Symbol::person, Symbol::Badge::alert},
                .color = DS::warn};
        return content;
    }
    // The profile's address goes first, then the one in the account state, then the placeholder.
    const QString email = profile ? profile->email : account.email.value_or(unknown);
    const auto label = profile ? profile->statusLabel() : std::nullopt;
    // A rejected account gets the warning below instead of this line, so the two never stand
    // together.
    if (!account.isRejected)
        content.signedIn = {.text = ui(u"Angemeldet als %1"_s, u"Signed in as %1"_s, email),
                            .symbol = Symbol::safe,
                            .color = DS::safe,
                            .font = DS::body};
    // There is room for one notice, and the rejection goes before the status label: with both,
    // only the rejection is shown.
    if (account.isRejected)
        content.notice = {
            .text = ui(
                u"Der Server nimmt die Anmeldung als %1 nicht mehr an. Abmelden und neu anmelden hilft."_s,
                u"The server no longer accepts the sign-in as %1. Signing out and in again helps."_s, email),
            .symbol = {Symbol::person, Symbol::Badge::alert},
            .color = DS::warn};
    else if (label)
        content.notice = {
            .text = ui(u"Dein Konto %1. Berichte und Mails warten so lange am Mac."_s,
                       u"Your account: %1. Reports and mails wait on the Mac until then."_s, *label),
            .symbol = Symbol::waiting,
            .color = DS::warn};
    content.storage = profile ? profile->storageLabel() : unknown;
    content.mailFrom = sender(profile);
    content.recipients = receivers(profile);
    content.waiting = QString::number(account.uploadsWaiting);
    // Stays unset when there was no error.
    if (account.uploadError) content.uploadError = ui(*account.uploadError);
    return content;
}
