// The account's tab in each of its states.
#include "Scene.h"
#include "Settings/AccountSettings.h"

namespace {

// The base for the two states below, which take a copy and change it. Profile, storage and mail
// are all filled, so inTrouble() can reach into them without a test.
AccountState linked() {
    return {.hasServer = true,
            .isLinked = true,
            .profile = AccountProfile{.email = u"ada@example.com"_s,
                                      .storage = AccountProfile::Storage{u"gdrive"_s, true, {}},
                                      .reportRecipients = {{u"post@example.com"_s, u"insurance@example.com"_s,
                                                            u"production@example.com"_s}},
                                      .mail = AccountProfile::Mail{u"gmail"_s, u"ada@example.com"_s}}};
}

AccountState inTrouble() {
    AccountState account = linked();
    account.profile->status = u"pending"_s;
    account.profile->storage->connected = false;
    account.uploadsWaiting = 3;
    account.uploadError = text(u"Der Server ist nicht erreichbar."_s, u"The server can't be reached."_s);
    return account;
}

AccountState rejected() {
    AccountState account = linked();
    account.isRejected = true;
    account.status = text(u"Nicht angemeldet."_s, u"Not signed in."_s);
    return account;
}

// The lambda copies the state, because the arguments are temporaries that are gone before the page
// is built. Each call makes a new page without a parent.
Scene scene(const QString& name, const AccountState& account) {
    return {u"settings-account-"_s + name,
            [=] {
                auto* page = new AccountSettings;
                page->display(AccountContent::of(account));
                return page;
            },
            {660}};
}

// Has to stand above `scenes`: both are filled at start in the order of this file, and one scene
// copies this text.
const LText checkCode = text(
    u"Anmeldung im Browser geöffnet … Prüfcode im Browser: 4711. Nur bestätigen, wenn dort derselbe Code steht."_s,
    u"Sign-in opened in the browser … Check code in the browser: 4711. Only confirm if it shows the same code."_s);

// From no server over signing in to a linked account, then the two that went wrong. Fields that
// are not named keep their defaults.
const Scene scenes[] = {
    scene(u"no-server"_s, {}),
    scene(u"signed-out"_s, {.hasServer = true}),
    scene(u"signing-in"_s, {.hasServer = true, .needsNewSignIn = true, .status = checkCode}),
    scene(u"new"_s, {.hasServer = true, .isLinked = true, .email = u"ada@example.com"_s}),
    scene(u"linked"_s, linked()),
    scene(u"trouble"_s, inTrouble()),
    scene(u"rejected"_s, rejected())};

}  // namespace
