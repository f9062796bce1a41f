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

// What is said about one card: its name, then "Safe to format" and everything else.
using Card = QStringList;

std::string print(const QList<Card>& cards) {
    QStringList lines;
    for (const Card& card : cards) lines << card.join(u" | "_s);
    return lines.join(u'\n').toStdString();
}

class PhoneDay {
public:
    PhoneDay(DrivenApp& app, PhoneBrowser& phone) : app(app), phone(phone) {}

    // Each tile with all its sentences; sizes, times and buttons are left out.
    QList<Card> onPhone() {
        const QString json =
            phone
                .run(
                    u"JSON.stringify([...document.querySelectorAll('section.tile')].filter(e => e.querySelector('.name')).map(e => [e.querySelector('.name').innerText, ...[...e.querySelectorAll('p:not(.small):not(.label)')].flatMap(e => e.innerText.split('\\n')).map(text => text.trim()).filter(text => text && text !== 'Another card has the same name today.')]))"_s)
                .toString();
        QList<Card> cards;
        for (const auto& tile : nlohmann::json::parse(json.isEmpty() ? "[]" : json.toStdString())) {
            cards << Card();
            for (const auto& text : tile) cards.last() << QString::fromStdString(text);
        }
        return cards;
    }

    // The rows of the same cards on Today.
    QList<Card> inWindow(const QStringList& names) {
        QList<Card> rows;
        const QStringList lines = app.texts().split(u'\n');
        for (qsizetype i = 0; i < lines.size(); ++i) {
            // A row has its roll as its name, and begins with it. Elsewhere it is only a label.
            const bool begins = lines.value(i + 1).section(u", "_s, 0, 0) == lines[i];
            if (begins && names.contains(lines[i])) rows << Card();
            if (!rows.isEmpty()) rows.last() << lines[i];
        }
        return rows;
    }

    // Each card has one tile, and everything that it says stands in the card's row, too. So does the light.
    testing::AssertionResult agree(QList<Card> expected) {
        QStringList names;
        for (const Card& card : expected) names << card.first();
        std::ranges::sort(expected);
        QList<Card> there, here;
        QString light;
        const bool isSame = phone.until([&] {
            there = onPhone();
            here = inWindow(names);
            light = phone.run(u"document.querySelector('header .more')?.innerText"_s).toString();
            QList<Card> words;
            for (const Card& tile : there) words << tile.mid(0, 2);
            std::ranges::sort(words);
            return words == expected && app.texts().contains(u"\n%1\n"_s.arg(light)) &&
                   std::ranges::all_of(there, [&](const Card& tile) { return hasRow(here, tile); });
        });
        if (isSame) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "phone: " << light.toStdString() << "\n"
                                           << print(there) << "\nwindow:\n"
                                           << print(here);
    }

private:
    static bool hasRow(const QList<Card>& rows, const Card& tile) {
        return std::ranges::any_of(rows, [&](const Card& row) {
            return row.first() == tile.first() &&
                   std::ranges::all_of(tile, [&](const QString& text) { return row.contains(text); });
        });
    }

    DrivenApp& app;
    PhoneBrowser& phone;
};

}  // namespace

TEST(PhoneRoad, TellsOfEachCardWhatTheWindowTells) {
    NEEDS_DISKS();
    TestDrive first({.name = "A001", .fileSystem = "exfat"});
    TestProduction::shoot(first.path(), u"A001C001_260301AB"_s);
    first.eject();
    TestDrive second(
        {.name = "A001", .fileSystem = "exfat", .faulty = true});  // nobody has changed its label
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
    // The report takes its time on a busy computer.
    const auto copy = [&](const QString& name) {
        ASSERT_TRUE(phone.until([&] { return phone.tap(u"Start now"_s); }));
        SEES(name + u" is safe to format"_s);
    };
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
    copy("A001");
    EXPECT_TRUE(day.agree({{"A001", "Safe to format"}}));
    first.eject();
    EXPECT_TRUE(day.agree({{"A001", "Safe to format"}}));

    // The other one is the window's A002, whatever is written on it.
    const Card safe{"A001", "Safe to format"};
    second.connect();
    EXPECT_TRUE(day.agree({safe, {"A002", "Waiting"}}));
    // Without its roll only the label is left, and nobody may overlook that it is another card.
    second.pull();
    EXPECT_TRUE(day.agree({safe, {"A001", "Do not format"}}));
    EXPECT_TRUE(phone.shows(u"Another card has the same name today."_s));
    SEES("Error");
    second.connect();
    EXPECT_TRUE(day.agree({safe, {"A002", "Waiting"}}));
    CLICKS("Don't copy");
    EXPECT_TRUE(day.agree({safe, {"A001", "Do not format"}}));
    CLICKS("Remove");
    EXPECT_TRUE(day.agree({safe}));
    EXPECT_FALSE(app.texts().contains("All backed up twice"));
    second.pull();
    second.connect();
    EXPECT_TRUE(day.agree({safe, {"A002", "Waiting"}}));

    second.faults().setSpeed(100'000);
    ASSERT_TRUE(phone.until([&] { return phone.tap(u"Start now"_s); }));
    EXPECT_TRUE(phone.shows(u"Copying"_s)) << phone.text().toStdString();
    second.pull();
    SEES("Do not format");
    EXPECT_TRUE(day.agree({safe, {"A002", "Do not format"}}));
    second.connect();
    EXPECT_TRUE(day.agree({safe, {"A002", "Waiting"}}));
    copy("A002");
    EXPECT_TRUE(day.agree({safe, {"A002", "Safe to format"}}));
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
