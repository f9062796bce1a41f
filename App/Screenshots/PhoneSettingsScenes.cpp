// The phone tab of the settings, in each state.

#include "Phones/RemoteSettingsView.h"
#include "Scene.h"

namespace {

using Kind = RemoteServer::Status::Kind;

// Has to stand above the scenes array: inWiFi reads it while that array is being built, and
// globals of one file are initialised from top to bottom.
const QString secret(43, u'x');

// Captures the state by value, because the argument is gone by the time the view is built. The
// Scene is created directly in its array element, so the address that its constructor registers
// stays valid.
Scene scene(const QString& name, const PhoneAccess& access) {
    return {u"phone-settings-"_s + name,
            [access] {
                auto* view = new RemoteSettingsView;
                view->display(access);
                return view;
            },
            {660}};
}

PhoneAccess local(const RemoteServer::Status& status) {
    return {.enabled = true, .server = status};
}

// The link carries the same port, 8787, that the running server reports.
PhoneAccess inWiFi() {
    PhoneAccess access = local({Kind::running, 8787, {}});
    access.link = QUrl(u"http://192.168.178.24:8787/pair?k="_s + secret);
    return access;
}

PhoneAccess offline() {
    PhoneAccess access = local({Kind::running, 8787, {}});
    access.hasNetwork = false;
    return access;
}

PhoneAccess anywhere() {
    return {.fromAnywhere = true, .hasAccount = true, .relayStatus = text("verbunden", "connected")};
}

// Without a link this is the state of waiting for a code; noCode adds an error to it.
PhoneAccess pairing(const std::optional<QUrl>& link) {
    PhoneAccess access = inWiFi();
    access.fromAnywhere = access.hasAccount = access.isPairing = true;
    access.relayStatus = text("verbunden", "connected");
    access.pairingLink = link;
    return access;
}

PhoneAccess noCode() {
    PhoneAccess access = pairing(std::nullopt);
    access.pairingError = text("Kein Koppel-Code vom Server: Keine Verbindung zum Server.",
                               "No pairing code from the server: No connection to the server.");
    return access;
}

// The new phone is also in the list of phones, with the same id in both places.
PhoneAccess newPhone(const QString& name) {
    PhoneAccess access = anywhere();
    access.newPhone = PhoneAccess::Phone{.id = u"1"_s, .name = name};
    access.phones = {*access.newPhone};
    return access;
}

PhoneAccess tenPhones() {
    PhoneAccess access = anywhere();
    // Taken from the state's own time, so the ages below are exact differences.
    const double now = secondsSince1970(access.now);
    // The phones were last seen 9 to the power of their index seconds ago: 1, 9, 81 and 729
    // seconds up to about 12 years for the last, which covers every unit of time.
    for (int number = 0; number < 10; ++number)
        access.phones << PhoneAccess::Phone{.id = QString::number(number),
                                            .name = u"Handy %1"_s.arg(number + 1),
                                            .lastSeen = now - std::pow(9, number)};
    access.phones[3].name =
        u"Ein Handy mit einem Namen, der viel länger ist als alles, was in eine Zeile passt"_s;
    // A phone without any name, next to the one with the overlong name.
    access.phones[4].name.reset();
    access.phonesError = text("Abmelden hat nicht geklappt (kein Netz?). Bitte noch einmal versuchen.",
                              "Signing out did not work (no network?). Please try again.");
    return access;
}

// These states are built before main starts, when there is no QApplication yet. They may hold data
// only; widgets have to wait for the lambda in scene.
const Scene scenes[] = {
    scene(u"off"_s, {}),
    scene(u"on"_s, inWiFi()),
    scene(u"starting"_s, {.enabled = true, .server = std::nullopt}),
    scene(u"no-network"_s, offline()),
    scene(u"port-taken"_s, local({Kind::failed, 0,
                                  text("Port 8787 ist schon belegt. Läuft Vasterline zweimal?",
                                       "Port 8787 is already in use. Is Vasterline running twice?")})),
    scene(u"not-linked"_s, {.fromAnywhere = true}),
    scene(u"linked"_s, anywhere()),
    scene(u"waiting-for-code"_s, pairing(std::nullopt)),
    scene(u"no-code"_s, noCode()),
    scene(u"code"_s, pairing(QUrl(u"https://account.example.com/pair/7F3K-99QD-22LM"_s))),
    scene(u"new-phone"_s, newPhone(u"iPhone"_s)),
    scene(u"new-phone-long"_s, newPhone(u"iPhone von Ada Øvergård-Sørensen, Kamera"_s)),
    scene(u"ten-phones"_s, tenPhones())};

}  // namespace
