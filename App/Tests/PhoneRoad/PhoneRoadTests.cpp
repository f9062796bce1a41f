// Somebody on the film set has only a phone in the hand.
#include <gtest/gtest.h>

#include "../../../TallowmereCore/Tests/RemotePage/PhoneBrowser.h"
#include "../Road/DrivenApp.h"
#include "Account/TokenStore.h"
#include "Kit/AccountServer.h"
#include "Kit/Eventually.h"
#include "Kit/Keyring.h"
#include "Kit/TestDrive.h"
#include "Kit/TestProduction.h"
#include "Platform/Preferences.h"

// Two cards are copied without a click on either in the window: the first is started from the
// phone's page, the second by a command through the account server. Both must then read as safe on
// the same page.
TEST(PhoneRoad, LeadsFromTheCodeToSafeCardsHereAndFromAnywhere) {
    NEEDS_DISKS();
    TestDrive first({.name = "A001", .fileSystem = "exfat"}), second({.name = "B001", .fileSystem = "exfat"});
    TestProduction::shoot(first.path(), u"A001C001_260301AB"_s);
    TestProduction::shoot(second.path(), u"B001C001_260301AB"_s);
    // Filled first and then ejected, so that each card turns up only when the test connects it.
    first.eject(), second.eject();
    const Keyring keyring;
    AccountServer account;
    // Joined at once, so the token is stored before the app starts.
    std::thread([token = account.linkDevice()] {
        TokenStore(u"vasterline.account.test"_s).write(token);
    }).join();
    Preferences::set(u"account.server"_s, account.url().toString());
    Preferences::set(u"remote.fromAnywhere"_s, true);
    Preferences::set(u"automation.on"_s, false);  // the cards wait for the phone
    // Written out before DrivenApp is created, as the app has to find these settings when it
    // starts.
    Preferences::flush();

    DrivenApp app;
    SEES("Create a project first.");
    CLICKS("Create project");
    ASSERT_TRUE(app.createProject("Northern Light")) << app.texts().toStdString();
    CLICKS("Settings");
    CLICKS("Phone");
    CLICKS("Phone access over Wi-Fi");
    SEES("Running on port");
    QString link;
    // scan returns nothing until the window shows the link, so it is repeated. The last result
    // stays in link.
    ASSERT_TRUE(eventually([&] { return !(link = app.scan()).isEmpty(); }));
    PhoneBrowser phone(u"en"_s, PhoneBrowser::Light::dark);
    phone.open(QUrl(link));
    ASSERT_TRUE(phone.shows(u"No card"_s)) << phone.text().toStdString();

    const TestDrive one({.name = "FILM_A"}), two({.name = "FILM_B"});
    // The phone has to know the destination before the card arrives.
    ASSERT_TRUE(phone.shows(u"FILM_B"_s));
    first.connect();
    ASSERT_TRUE(phone.shows(u"Start now"_s)) << phone.text().toStdString();
    ASSERT_TRUE(phone.until([&] { return phone.tap(u"Start now"_s); }));
    // Exactly one, so that the count of two further down proves the second card.
    ASSERT_TRUE(phone.until([&] { return phone.text().count(u"Safe to format"_s) == 1; }))
        << phone.text().toStdString();

    // The next one is started from somewhere else.
    second.connect();
    // Looks at the newest state that reached the account and returns the ID of its first card, but
    // only once that card can be started. Until then the string is empty.
    const auto waiting = [&]() -> std::string {
        const Json cards = account.states().last()["state"]["cards"];
        return cards.empty() || !cards[0]["startable"] ? std::string() : cards[0]["id"].get<std::string>();
    };
    ASSERT_TRUE(eventually([&] { return !waiting().empty(); }));
    // Names the card by that ID in the path and is valid for one minute from now.
    account.sendCommand({{"id", "1"},
                         {"method", "POST"},
                         {"path", "/api/cards/" + waiting() + "/start"},
                         {"expiresAt", secondsSince1970(currentDate()) + 60}});
    EXPECT_TRUE(phone.until([&] { return phone.text().count(u"Safe to format"_s) == 2; }))
        << phone.text().toStdString();
    // The reports of both lie in the account's storage.
    ASSERT_TRUE(eventually([&] { return account.uploads().size() == 2; }));
    // One PDF for each card, filed under the name of the project.
    EXPECT_TRUE(account.uploads().firstKey().startsWith(u"Northern Light/"_s));
    for (const QByteArray& report : account.uploads()) EXPECT_TRUE(report.startsWith("%PDF"));
}
