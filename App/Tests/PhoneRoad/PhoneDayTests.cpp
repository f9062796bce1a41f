// Whoever holds the phone reads the same about each card as whoever sits at the window.
#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "../../../TallowmereCore/Tests/RemotePage/PhoneBrowser.h"
#include "../Road/DrivenApp.h"
#include "Kit/Eventually.h"
#include "Kit/Keyring.h"
#include "Kit/TestDrive.h"
#include "Kit/TestProduction.h"
#include "Platform/Preferences.h"

using namespace std::chrono_literals;

namespace {

// What is said about the cards, by their names: "Safe to format" …
using Words = QMap<QString, QStringList>;

std::string print(const Words& words) {
    QStringList lines;
    for (auto card = words.begin(); card != words.end(); ++card)
        lines << card.key() + u": "_s + card->join(u" | "_s);
    return lines.join(u'\n').toStdString();
}

class PhoneDay {
public:
    PhoneDay(DrivenApp& app, PhoneBrowser& phone) : app(app), phone(phone) {}

    // The words of each tile; of a card that is listed twice, both.
    Words onPhone() {
        const QString json =
            phone
                .run(
                    u"JSON.stringify([...document.querySelectorAll('section.tile')].filter(e => "
                    "e.querySelector('.name')).map(e => [e.querySelector('.name').innerText, "
                    "...[...e.querySelectorAll('.word, .note span')].flatMap(e => "
                    "e.innerText.split('\\n')).map(text => text.trim()).filter(text => text)]))"_s)
                .toString();
        Words words;
        for (const auto& tile : nlohmann::json::parse(json.isEmpty() ? "[]" : json.toStdString()))
            for (size_t i = 1; i < tile.size(); ++i)
                words[QString::fromStdString(tile[0])] << QString::fromStdString(tile[i]);
        return words;
    }

    // What the window says of the same cards on Today.
    Words inWindow(const QStringList& names) {
        Words words;
        QString name;
        const QStringList lines = app.texts().split(u'\n');
        for (qsizetype i = 0; i < lines.size(); ++i) {
            // A row has its roll as its name, and begins with it. Elsewhere it is only a label.
            const bool begins = lines.value(i + 1).section(u", "_s, 0, 0) == lines[i];
            if (begins && names.contains(lines[i])) name = lines[i];
            if (!name.isEmpty()) words[name] << lines[i];
        }
        return words;
    }

    // Everything that the phone says of a card stands in the window, too, and each card has one tile.
    testing::AssertionResult agree(const QMap<QString, QString>& cards) {
        Words there, here;
        const bool isSame = phone.until([&] {
            there = onPhone();
            here = inWindow(cards.keys());
            if (there.keys() != cards.keys()) return false;
            for (auto card = cards.begin(); card != cards.end(); ++card) {
                if (there[card.key()].value(0) != *card) return false;
                for (const QString& text : there[card.key()])
                    if (!here[card.key()].contains(text)) return false;
            }
            return true;
        });
        if (isSame) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "phone:\n" << print(there) << "\nwindow:\n" << print(here);
    }

private:
    DrivenApp& app;
    PhoneBrowser& phone;
};

}  // namespace

TEST(PhoneRoad, TellsOfEachCardWhatTheWindowTells) {
    NEEDS_DISKS();
    TestDrive first({.name = "A001", .fileSystem = "exfat"});
    TestProduction::shoot(first.path(), u"A001C001_260301AB"_s);
    first.eject();
    TestDrive second({.name = "A001", .fileSystem = "exfat"});  // nobody has changed its label
    TestProduction::shoot(second.path(), u"A002C001_260301CD"_s, 1);
    second.eject();
    const Keyring keyring;
    Preferences::set(u"remote.fromAnywhere"_s, false);
    Preferences::set(u"automation.on"_s, false);
    Preferences::flush();

    DrivenApp app;
    SEES("Create a project first.");
    CLICKS("Create project");
    ASSERT_TRUE(app.createProject("Northern Light")) << app.texts().toStdString();
    const TestDrive one({.name = "FILM_A"}), two({.name = "FILM_B"});
    PhoneBrowser phone(u"en"_s, PhoneBrowser::Light::dark);
    PhoneDay day(app, phone);
    // The link in the window. A phone that is paired needs only the address.
    const auto openPage = [&](bool isPaired) {
        QString link;
        ASSERT_TRUE(app.click("Settings"));
        ASSERT_TRUE(app.click("Phone"));
        if (!isPaired) ASSERT_TRUE(app.click("Phone access over Wi-Fi"));
        ASSERT_TRUE(eventually([&] { return !(link = app.scan()).isEmpty(); }));
        phone.open(isPaired ? QUrl(link).resolved(QUrl(u"/"_s)) : QUrl(link));
        ASSERT_TRUE(app.closeWindow());
        ASSERT_TRUE(app.press("Ctrl+1"));
    };
    openPage(false);
    ASSERT_TRUE(phone.shows(u"FILM_B"_s)) << phone.text().toStdString();

    first.connect();
    app.click("Later");  // the day plan can wait
    EXPECT_TRUE(day.agree({{"A001", "Waiting"}}));
    ASSERT_TRUE(phone.until([&] { return phone.tap(u"Start now"_s); }));
    EXPECT_TRUE(day.agree({{"A001", "Safe to format"}}));
    first.eject();
    EXPECT_TRUE(day.agree({{"A001", "Safe to format"}}));

    // The other one is the window's A002, whatever is written on it.
    second.connect();
    EXPECT_TRUE(day.agree({{"A001", "Safe to format"}, {"A002", "Waiting"}}));
    second.pull();
    EXPECT_TRUE(phone.shows(u"Do not format"_s)) << phone.text().toStdString();
    second.connect();
    ASSERT_TRUE(phone.until([&] { return phone.tap(u"Start now"_s); }));
    EXPECT_TRUE(day.agree({{"A001", "Safe to format"}, {"A002", "Safe to format"}}));
    EXPECT_EQ(phone.run(u"document.querySelectorAll('section.tile .name').length"_s).toInt(), 2);
    phone.photograph(u"40-two-cards"_s);

    // The phone stays paired, and today's cards are still there.
    app.kill();
    second.eject();
    app.start();
    SEES("Safe to format");
    openPage(true);
    EXPECT_TRUE(day.agree({{"A001", "Safe to format"}, {"A002", "Safe to format"}}));

    // New clips: the same card, and no longer safe.
    first.connect();
    TestProduction::shoot(first.path(), u"A001C002_260301AB"_s, 2);
    first.eject();
    first.connect();
    EXPECT_TRUE(day.agree({{"A001", "Waiting"}, {"A002", "Safe to format"}}));
    first.pull();
    EXPECT_TRUE(day.agree({{"A001", "Do not format"}, {"A002", "Safe to format"}}));
}
