/*
 * Shows the settings in the three states of a pairing: the old link alone, the wait for a pairing
 * link, and the link itself. A camera reads any code on the screen, so the old one must be out of
 * sight by the end.
 */
#include "Phones/RemoteSettingsView.h"

#include <gtest/gtest.h>

#include "Kit/Eventually.h"
#include "Phones/PhoneCode.h"

// Somebody clicks "Pair phone …" and holds the phone against the screen.
TEST(RemoteSettingsView, ACameraSeesOnlyTheNewCode) {
    RemoteSettingsView view;
    view.resize(660, 460);
    view.show();
    PhoneAccess access{.enabled = true,
                       .server = RemoteServer::Status{RemoteServer::Status::Kind::running, 8787, {}},
                       .link = QUrl("http://192.168.1.2:8787/pair?k=old"),
                       .fromAnywhere = true,
                       .hasAccount = true};
    view.display(access);
    access.isPairing = true;
    view.display(access);
    access.pairingLink = QUrl("https://example.org/pair/new");
    view.display(access);
    // A code counts only if it is visible in full. Hidden or partly covered ones have a smaller
    // visible region.
    const auto seen = [&] {
        QList<QUrl> links;
        for (const auto* code : view.findChildren<PhoneCode*>())
            if (code->visibleRegion().boundingRect() == code->rect()) links << *code->link();
        return links;
    };
    EXPECT_TRUE(happens([&] { return seen() == QList{*access.pairingLink}; }, std::chrono::seconds(5)));
}
