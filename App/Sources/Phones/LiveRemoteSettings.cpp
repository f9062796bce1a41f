/*
 * Keeps the phone tab in step with the controller. State goes one way: accessOf() reads the whole
 * of it afresh and display() shows it, once in the constructor and then through the redraw. What
 * the user does goes the other way, as signals to the controller or its pairing. The clock and the
 * pairing are tied to the tab being visible.
 */
#include "Phones/LiveRemoteSettings.h"

#include "Design/Redraw.h"

namespace {

PhoneAccess accessOf(const RemoteController& remote) {
    const PhonePairing& pairing = remote.pairing;
    PhoneAccess access{.enabled = remote.enabled(),
                       .allowControl = remote.allowControl(),
                       .allowBrowse = remote.allowBrowse(),
                       .server = remote.status(),
                       .hasNetwork = remote.hasNetwork(),
                       .fromAnywhere = remote.fromAnywhere(),
                       .pushOn = remote.pushOn(),
                       .hasAccount = remote.hasAccount(),
                       .relayStatus = remote.relayStatus(),
                       .isPairing = pairing.isRunning(),
                       .pairingError = pairing.codeError(),
                       .newPhone = pairing.newPhone(),
                       .phones = pairing.phones(),
                       .phonesError = pairing.phonesError()};
    // Without an address the link stays unset; of several, the first is shown.
    if (!remote.urls().isEmpty()) access.link = remote.urls().first();
    if (pairing.code()) {
        // Parsed strictly, so a malformed address gives no pairing link instead of a corrected
        // one.
        const QUrl link(pairing.code()->url, QUrl::StrictMode);
        if (link.isValid()) access.pairingLink = link;
    }
    return access;
}

}  // namespace

// The lambda says `this->remote` because the bare name would be the constructor's parameter, which
// it doesn't capture.
LiveRemoteSettings::LiveRemoteSettings(RemoteController& remote)
    : remote(remote), redraw(new Redraw(this, [this] { display(accessOf(this->remote)); })) {
    redraw->watch(remote);
    connect(this, &RemoteSettingsView::chosen, this, &LiveRemoteSettings::choose);
    connect(this, &RemoteSettingsView::newTokenRequested, &remote, &RemoteController::newToken);
    connect(this, &RemoteSettingsView::pairingRequested, &remote.pairing, &PhonePairing::start);
    connect(this, &RemoteSettingsView::pairingEnded, &remote.pairing, &PhonePairing::stop);
    connect(this, &RemoteSettingsView::newPhoneAccepted, &remote.pairing, &PhonePairing::acceptNewPhone);
    connect(this, &RemoteSettingsView::signOutRequested, &remote.pairing, &PhonePairing::signOut);
    // Runs only while the tab is shown, as showEvent() starts the clock and hideEvent() stops it.
    connect(&clock, &QTimer::timeout, this, [this] {
        this->remote.refreshURLs();
        redraw->request();
    });
    display(accessOf(remote));
}

void LiveRemoteSettings::choose(Choice choice, bool isOn) {
    switch (choice) {
        case Choice::enabled:
            return remote.setEnabled(isOn);
        case Choice::allowControl:
            return remote.setAllowControl(isOn);
        case Choice::allowBrowse:
            return remote.setAllowBrowse(isOn);
        case Choice::fromAnywhere:
            return remote.setFromAnywhere(isOn);
        case Choice::pushOn:
            return remote.setPushOn(isOn);
    }
}

// Refreshes at once, since the clock's first tick comes only after 5 seconds.
void LiveRemoteSettings::showEvent(QShowEvent* event) {
    RemoteSettingsView::showEvent(event);
    remote.refreshURLs();
    remote.pairing.load();
    clock.start(5000);
}

// Nobody sees the code any more.
void LiveRemoteSettings::hideEvent(QHideEvent* event) {
    RemoteSettingsView::hideEvent(event);
    clock.stop();
    remote.pairing.stop();
}
