/*
 * Connects the account page to the web account of the model. Requests from the page go to the
 * account or open the browser; in the other direction the account is read into an AccountState,
 * turned into AccountContent and displayed, once at the start and again through Redraw.
 */
#include "Design/Redraw.h"
#include "Model/AppModel.h"
#include "Platform/Desktop.h"
#include "Settings/AccountSettings.h"
#include "Window/HelpLinks.h"

namespace {

AccountState stateOf(const WebAccount& account) {
    return {.hasServer = account.client->baseURL.has_value(),
            .isLinked = account.isLinked(),
            .needsNewSignIn = account.client->needsNewSignIn(),
            .isRejected = account.client->isRejected(),
            .profile = account.profile(),
            .email = account.client->email(),
            .uploadsWaiting = account.uploadsWaiting(),
            .uploadError = account.uploadError(),
            .status = account.status()};
}

// Opens nothing if there is no link to the page. The step becomes the URL's fragment, and the
// default QString from `{}` leaves the URL without one.
void openPage(const QString& step) {
    auto page = HelpLinks::page(u"konto"_s);
    if (!page) return;
    page->setFragment(step);
    Desktop::open(*page);
}

}  // namespace

AccountSettings* AccountSettings::live(AppModel& model) {
    WebAccount& account = model.account;
    auto* page = new AccountSettings;
    connect(page, &AccountSettings::signInRequested, &account, &WebAccount::signIn);
    connect(page, &AccountSettings::signOutRequested, &account, &WebAccount::signOut);
    connect(page, &AccountSettings::refreshRequested, &account, [&account] {
        account.refresh();
        account.uploads.process();
    });
    connect(page, &AccountSettings::pageRequested, [] { openPage({}); });
    connect(page, &AccountSettings::deletionRequested, [] { openPage(u"loeschen"_s); });
    page->display(AccountContent::of(stateOf(account)));
    // The function refers to the account in the model, so the model has to outlive the page. The
    // state is read anew on each redraw.
    auto* redraw =
        new Redraw(page, [page, &account] { page->display(AccountContent::of(stateOf(account))); });
    redraw->watch(account);
    return page;
}
