/*
 * Drives the remote web page in an embedded browser against a RemoteServer on this machine, with a
 * simulated shooting day behind it. A test changes the day directly or taps the page, then waits
 * with shows() or until(), because page and server catch up on their own time. Checks that
 * something is absent do not wait, so they come after a wait that proves the page has reached the
 * new state. The fixture builds a new day, router, server and browser for each test, and each test
 * runs once per Look.
 */
#include <gtest/gtest.h>

#include "Kit/ShootingDay.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClips.h"
#include "Kit/TestFiles.h"
#include "PhoneBrowser.h"
#include "Platform/Preferences.h"
#include "TallowmereRemote/RemoteServer.h"

namespace {

using Light = PhoneBrowser::Light;

struct Look {
    QString language;
    Light light;
};
// GoogleTest finds this through the argument's namespace and uses it to name the parameter in
// messages, so it has to stay beside Look.
void PrintTo(const Look& look, std::ostream* out) {
    *out << look.language.toStdString();
}

// The whole way of a phone, from the code to the clip, against the real server. Every state leaves a picture.
class RemotePage : public testing::TestWithParam<Look> {
protected:
    // The members are already built when this body runs, which is why the phone takes its language
    // from GetParam() and not from the preference. The preference is stored before the server
    // starts to answer.
    RemotePage() {
        Preferences::set(u"app.language"_s, GetParam().language);
        server.start();
    }
    // The preference would outlive the fixture, so it is taken back here for whatever runs next.
    ~RemotePage() override { Preferences::remove(u"app.language"_s); }

    // Whatever is not "de" counts as English, so a third language in the Looks would need a branch
    // here.
    QString t(const QString& de, const QString& en) const { return GetParam().language == "de"_L1 ? de : en; }
    QUrl address(const QString& path) const {
        return QUrl(u"http://127.0.0.1:%1%2"_s.arg(server.status().port).arg(path));
    }
    // A failed ASSERT leaves only this function, not the test that called it. The test then goes
    // on with an unpaired phone, and its own checks fail as well.
    void pair() {
        phone.open(address(u"/pair?k="_s + router->auth().token));
        ASSERT_TRUE(phone.shows(u"Nordlicht"_s)) << phone.text().toStdString();
    }

    // The order of the members matters: the day needs both folders, the router needs the day, and
    // the server needs the router. They are destroyed the other way round, so the phone goes first
    // and the folders are removed last.
    const TemporaryFolder card;
    const TemporaryFolder drive;
    const std::shared_ptr<ShootingDay> day = std::make_shared<ShootingDay>(card.path(), drive.path());
    const std::shared_ptr<RemoteRouter> router =
        std::make_shared<RemoteRouter>(day, RemoteAuth{RemoteAuth::generateToken()}, RemoteRouter::Options());
    // Port 0 lets the system choose a free one, so that runs side by side do not collide.
    RemoteServer server{router, {.port = 0, .serviceName = {}}};
    PhoneBrowser phone{GetParam().language, GetParam().light};
};

TEST_P(RemotePage, followsAndSteersTheDay) {
    phone.open(address(u"/"_s));
    EXPECT_TRUE(phone.shows(t(u"Nicht verbunden"_s, u"Not connected"_s)));
    phone.photograph(u"01-unpaired"_s);
    pair();
    EXPECT_TRUE(phone.shows(t(u"Keine Karte"_s, u"No card"_s)));
    phone.photograph(u"02-empty"_s);

    const QString first = day->insert({.name = u"A001"_s, .camera = u"A-Cam"_s, .model = u"FX6"_s});
    EXPECT_TRUE(phone.shows(t(u"Startet in 10 s"_s, u"Starts in 10 s"_s)));
    // Three of the ten seconds pass, so the picture shows a running countdown and the tap on Hold
    // still comes in time.
    day->advance(3);
    phone.photograph(u"03-countdown"_s);
    EXPECT_TRUE(phone.tap(t(u"Anhalten"_s, u"Hold"_s)));
    EXPECT_TRUE(phone.shows(t(u"Optionen"_s, u"Options"_s)));
    // Holding only stops the countdown: the card has to stay in the list.
    EXPECT_EQ(day->snapshot().cards.size(), 1);
    day->insert({.name = u"B007"_s, .camera = u"B-Cam"_s, .needsCamera = true});
    day->setAutomatik(false);
    day->insert({.name = u"T001"_s,
                 .camera = t(u"Ton"_s, u"Sound"_s),
                 .model = u"MixPre-6 II"_s,
                 .bytes = 3'200'000'000,
                 .note = t(u"Am 28.02. auf 2 Platten gesichert\n3 Clips sind neu"_s,
                           u"Backed up to 2 drives on 28/02\n3 clips are new"_s),
                 .kind = RemoteCardKind::audio});
    EXPECT_TRUE(phone.shows(u"T001"_s));
    phone.photograph(u"04-waiting"_s);
    // tap() wants the exact text, so the ellipsis belongs to the label here.
    EXPECT_TRUE(phone.tap(t(u"Optionen …"_s, u"Options …"_s)));
    EXPECT_TRUE(phone.shows(t(u"Kameraname"_s, u"Camera name"_s)));
    EXPECT_TRUE(phone.tap(t(u"Ja"_s, u"Yes"_s)));
    phone.photograph(u"05-options"_s);
    EXPECT_TRUE(phone.tap(t(u"Sichern"_s, u"Back up"_s)));
    EXPECT_TRUE(phone.shows(t(u"Vorbereiten"_s, u"Preparing"_s)));
    // The day's clock moves only in these steps: 14 s, then 24 s, then 60 s. The page should be
    // copying at 14, verifying at 38 and finished at 98, so a change to one step shifts the phases
    // after it.
    day->advance(14);
    EXPECT_TRUE(phone.shows(t(u"Kopieren"_s, u"Copying"_s)));
    phone.photograph(u"06-copying"_s);
    // A second copy is asked for while the first still runs. The day must refuse it, and the page
    // must say why.
    EXPECT_TRUE(phone.tap(t(u"Neue Clips sichern"_s, u"Back up new clips"_s)));
    EXPECT_TRUE(phone.shows(t(u"Es läuft schon eine Kopie."_s, u"A copy is already running."_s)));
    phone.photograph(u"07-refused"_s);
    day->advance(24);
    EXPECT_TRUE(phone.shows(t(u"Prüfen"_s, u"Verifying"_s)));
    phone.photograph(u"08-verifying"_s);
    day->advance(60);
    EXPECT_TRUE(phone.shows(t(u"Darf formatiert werden"_s, u"Safe to format"_s)));
    EXPECT_TRUE(phone.tap(t(u"Bericht"_s, u"Report"_s)));
    EXPECT_TRUE(phone.until([&] { return phone.run(u"document.querySelectorAll('iframe').length"_s) == 1; }));
    phone.photograph(u"09-report"_s);
    EXPECT_TRUE(phone.tap(t(u"Zurück"_s, u"Back"_s)));

    for (const RemoteCard& waiting : day->snapshot().cards) day->eject(waiting.id);
    EXPECT_TRUE(phone.until([&] { return !phone.text().contains(u"T001"_s); }));
    phone.photograph(u"10-safe"_s);
    // With automation on, nobody taps Back up for the next card: it has to start, and fail, by
    // itself within the 60 s.
    day->setAutomatik(true);
    day->insert({.name = u"Untitled"_s, .camera = u"B-Cam"_s, .fails = true, .roll = u"B002"_s});
    day->advance(60);
    EXPECT_TRUE(phone.shows(t(u"Nicht formatieren"_s, u"Do not format"_s)));
    EXPECT_TRUE(phone.shows(u"B002"_s)) << "Which of all those without a name?";
    phone.photograph(u"11-failed"_s);
    phone.turn(PhoneBrowser::Hold::sideways);
    phone.photograph(u"11-failed-sideways"_s);
    phone.turn(PhoneBrowser::Hold::upright);
    EXPECT_TRUE(phone.tap(t(u"Erneut versuchen"_s, u"Try again"_s)));
    EXPECT_TRUE(phone.until([&] { return day->snapshot().cards.size() == 1; }));

    phone.run(u"scrollTo(0, 9999)"_s);
    phone.photograph(u"12-bottom"_s);
    EXPECT_TRUE(phone.tap(t(u"Automatik"_s, u"Automation"_s)));
    // The tap travels through the server before the day changes, so the day is polled and not read
    // once.
    EXPECT_TRUE(phone.until([&] { return !day->snapshot().automatik; }));
    // The options change while the page is open, and it has to learn of them without being loaded
    // again.
    router->setOptions({.allowControl = false, .allowBrowse = false});
    day->eject(first);
    EXPECT_TRUE(
        phone.shows(t(u"Steuern ist am Mac ausgeschaltet."_s, u"Control is turned off on the Mac."_s)));
    EXPECT_FALSE(phone.tap(t(u"Sichern"_s, u"Back up"_s)));
    EXPECT_TRUE(phone.tap(u"Clips"_s));
    EXPECT_TRUE(phone.shows(
        t(u"Rohdaten ansehen ist am Mac ausgeschaltet."_s, u"Browsing raw files is turned off"_s)));
    phone.photograph(u"13-no-browsing"_s);
}

TEST_P(RemotePage, neverShowsAnOldVerdict) {
    const QString safe = t(u"Darf formatiert werden"_s, u"Safe to format"_s);
    pair();
    day->insert({.name = u"A001"_s, .camera = u"A-Cam"_s});
    day->advance(100);
    ASSERT_TRUE(phone.shows(safe));

    // It sleeps, and the computer is gone when it wakes up.
    phone.setAwake(false);
    // Waits until the page knows that it is hidden. The next check does not wait: by then the
    // verdict must already be gone, or a waking phone could show it for a moment.
    ASSERT_TRUE(phone.until([&] { return phone.run(u"document.hidden"_s).toBool(); }));
    EXPECT_FALSE(phone.text().contains(safe));
    server.stop();
    phone.setAwake(true);
    EXPECT_TRUE(phone.shows(t(u"Keine Verbindung seit"_s, u"No connection since"_s)));
    EXPECT_FALSE(phone.text().contains(safe));
    EXPECT_FALSE(phone.tap(t(u"Bericht"_s, u"Report"_s)));
    phone.photograph(u"20-disconnected"_s);

    // Half a minute passes without an answer.
    const quint16 port = phone.run(u"Number(location.port)"_s).toUInt();
    // The page can only find the new server at its old address, so the port is read from the page.
    // The router is the same one and keeps its token, so the phone stays paired.
    RemoteServer again(router, {.port = port, .serviceName = {}});
    again.start();
    ASSERT_TRUE(phone.shows(safe));
    EXPECT_TRUE(phone.tap(t(u"Bericht"_s, u"Report"_s)));
    EXPECT_TRUE(phone.until([&] { return phone.run(u"document.querySelectorAll('iframe').length"_s) == 1; }));
    const QString now = t(u"Jetzt gilt: Unbekannt"_s, u"Now: Unknown"_s);
    // Proves that the notice is absent while the server answers, so that its appearance below
    // means something.
    EXPECT_FALSE(phone.text().contains(now));
    again.stop();
    // Moves the page's clock 31 s ahead instead of waiting, just past the half minute. bind() is
    // needed because performance.now fails without its object, and the braces keep the constant
    // from clashing with the page's own names.
    phone.run(u"{ const now = performance.now.bind(performance); performance.now = () => now() + 31000; }"_s);
    EXPECT_TRUE(phone.shows(t(u"Keine Verbindung seit"_s, u"No connection since"_s)));
    EXPECT_TRUE(phone.shows(now));  // the report itself still calls the card safe
    phone.photograph(u"21-old-report"_s);
    EXPECT_TRUE(phone.tap(t(u"Zurück"_s, u"Back"_s)));
    EXPECT_FALSE(phone.text().contains(safe));
}

TEST_P(RemotePage, looksAtClips) {
    TestFiles::make(card.path(), {{u"DCIM/T001.WAV"_s, 2'000'000}, {u"DCIM/SUB/a.txt"_s, 10}});
    TestClips::make(card.path(u"DCIM/A001C001.MP4"_s), u"-c:v libx264 -pix_fmt yuv420p -c:a aac"_s);
    TestClips::make(card.path(u"DCIM/A001C002.MXF"_s), u"-c:v mpeg2video -c:a pcm_s16le -ar 48000"_s);
    // A file name full of markup has to appear letter by letter. Were it taken as HTML, the broken
    // image would set the title to "stolen", which the title check below would notice; "&amp;"
    // would shrink to "&", and a bare "#" would cut off an address.
    const QString hostile = u"<img src=x onerror=\"document.title='stolen'\">&amp;#1.txt"_s;
    TestFiles::make(card.path(), {{u"DCIM/"_s + hostile, 10}});
    pair();
    EXPECT_TRUE(phone.tap(u"Clips"_s));
    EXPECT_TRUE(phone.shows(u"A001"_s));
    phone.photograph(u"30-roots"_s);
    EXPECT_TRUE(phone.tap(u"A001"_s));
    EXPECT_TRUE(phone.shows(u"DCIM"_s));
    EXPECT_TRUE(phone.tap(u"DCIM"_s));
    EXPECT_TRUE(phone.shows(hostile));
    // Two pictures are expected for the MP4 and the MXF; the sound file, the text file and the
    // subfolder have none.
    EXPECT_TRUE(
        phone.until([&] { return phone.run(u"document.querySelectorAll('img.shown').length"_s) == 2; }));
    phone.photograph(u"31-folder"_s);
    EXPECT_TRUE(phone.tap(hostile));
    EXPECT_TRUE(phone.shows(u"10 B"_s));
    EXPECT_EQ(phone.run(u"document.title"_s), u"Vasterline"_s);
    EXPECT_TRUE(phone.tap(t(u"Zurück"_s, u"Back"_s)));
    EXPECT_TRUE(phone.shows(u"A001C001.MP4"_s));

    EXPECT_TRUE(phone.tap(u"A001C001.MP4"_s));
    EXPECT_TRUE(phone.shows(u"320 × 180"_s));
    EXPECT_TRUE(
        phone.until([&] { return phone.run(u"document.querySelectorAll('img.shown').length"_s) == 1; }));
    phone.photograph(u"32-clip"_s);
    phone.turn(PhoneBrowser::Hold::sideways);
    // The lowest edge of the film and the buttons must not reach below the top of the navigation
    // bar. It is polled because the layout follows the turn with a delay.
    EXPECT_TRUE(phone.until([&] {
        return phone
            .run(
                u"Math.max(...[...document.querySelectorAll('.stage, .button')].map(e => e.getBoundingClientRect().bottom)) <= document.querySelector('nav').getBoundingClientRect().top"_s)
            .toBool();
    })) << "The film and its button are not to be seen together";
    phone.photograph(u"32-clip-sideways"_s);
    phone.turn(PhoneBrowser::Hold::upright);
    EXPECT_TRUE(phone.tap(t(u"Abspielen"_s, u"Play"_s)));
    EXPECT_TRUE(phone.until([&] {
        return phone.run(u"document.querySelector('video')?.currentTime"_s).toDouble() > 0.2;
    })) << phone.text().toStdString();
    phone.photograph(u"33-playing"_s);
    // Jumps ahead so that the test need not sit through the film, and still sees it end.
    phone.run(u"document.querySelector('video').currentTime = 1.5"_s);
    EXPECT_TRUE(phone.until([&] { return phone.run(u"document.querySelector('video').ended"_s).toBool(); }));
    EXPECT_TRUE(phone.tap(t(u"Zurück"_s, u"Back"_s)));
    EXPECT_TRUE(phone.tap(u"A001C002.MXF"_s));
    EXPECT_TRUE(phone.shows(u"320 × 180"_s));
    // The MXF gets its details and dimensions like any clip, but no button to play it.
    EXPECT_FALSE(phone.tap(t(u"Abspielen"_s, u"Play"_s)));
}

// The language becomes the end of the test's name, as in Looks/RemotePage.looksAtClips/de. Such
// names must be unique, so a second Look in the same language would need another suffix.
INSTANTIATE_TEST_SUITE_P(Looks, RemotePage,
                         testing::Values(Look{u"de"_s, Light::dark}, Look{u"en"_s, Light::bright}),
                         [](const auto& info) { return info.param.language.toStdString(); });

}  // namespace
