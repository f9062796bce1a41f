/*
 * Drives a web page in an offscreen Qt WebEngine view the size of a phone, so that tests can open,
 * read, tap, turn and photograph it. The engine answers asynchronously, so nearly everything goes
 * through until(), which runs the event loop until a condition holds. run() makes a script call
 * look synchronous that way, and text(), shows() and tap() build on it.
 */
#include "PhoneBrowser.h"

#include <QApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QWebEngineSettings>

namespace {

// Before the application begins: no screen, sharp pictures, and no sandbox, which root can't have.
const bool isPrepared = qputenv("QT_QPA_PLATFORM", "offscreen") && qputenv("QT_SCALE_FACTOR", "2") &&
                        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");

QString quoted(const QString& text) {
    // Backslashes are doubled first; the other way round, those added before the quotes would be
    // doubled too. a"b becomes "a\"b".
    QString result = text;
    return u'"' + result.replace(u'\\', u"\\\\"_s).replace(u'"', u"\\\""_s) + u'"';
}

}  // namespace

PhoneBrowser::PhoneBrowser(const QString& language, Light light)
    : language(language), light(light), page(&profile) {
    profile.setHttpAcceptLanguage(language);
    // tap() clicks by script, which is no user gesture, so playback must be allowed without one.
    page.settings()->setAttribute(QWebEngineSettings::PlaybackRequiresUserGesture, false);
    page.settings()->setAttribute(QWebEngineSettings::ShowScrollBars, false);
    view.setPage(&page);
    view.resize(390, 844);
    view.show();
}

PhoneBrowser::~PhoneBrowser() {
    // Detaches the page so that the view holds no pointer to it while the members are destroyed.
    view.setPage(nullptr);
}

bool PhoneBrowser::until(const std::function<bool()>& holds) {
    QElapsedTimer time;
    time.start();
    while (!holds()) {
        // Gives up after a minute. A condition may call run() and so start an inner until() with
        // its own minute, which makes the whole wait longer.
        if (time.elapsed() > 60'000) return false;
        QApplication::processEvents(QEventLoop::AllEvents, 20);
    }
    return true;
}

void PhoneBrowser::open(const QUrl& url) {
    bool isLoaded = false;
    // Connected before loading, so the signal can't be missed. It sets a local variable and must
    // be disconnected before the function returns. A failed load ends the wait as well.
    const auto connection = QObject::connect(&page, &QWebEnginePage::loadFinished, [&] { isLoaded = true; });
    page.load(url);
    until([&] { return isLoaded; });
    QObject::disconnect(connection);
    dress();
}

// The page asks the system whether it is dark; here the test decides.
void PhoneBrowser::dress() {
    // "all" makes the colour scheme rules apply and "not all" switches them off, so those rules
    // hold the bright look. Only the first style sheet is changed, and loading a page anew undoes
    // it.
    run(u"for (const rule of document.styleSheets[0]?.cssRules || [])"
        " if (rule.media && /scheme/.test(rule.media.mediaText)) rule.media.mediaText = '%1'"_s.arg(
            light == Light::bright ? u"all"_s : u"not all"_s));
}

QVariant PhoneBrowser::run(const QString& script) {
    // Shared with the callback, so that an answer arriving after the time limit still has
    // somewhere to go. The caller gets an empty QVariant then.
    const auto result = std::make_shared<std::optional<QVariant>>();
    page.runJavaScript(script, [result](const QVariant& value) { *result = value; });
    until([&] { return result->has_value(); });
    return result->value_or(QVariant());
}

QString PhoneBrowser::text() {
    return run(u"document.body.innerText"_s).toString();
}

bool PhoneBrowser::shows(const QString& text) {
    return until([&] { return this->text().contains(text); });
}

bool PhoneBrowser::tap(const QString& text) {
    // People don't tap what has only just appeared, and the page doesn't believe it.
    QElapsedTimer time;
    time.start();
    until([&] { return time.elapsed() > 500; });
    // Matches the first line of the label or the aria-label exactly and skips disabled buttons.
    // The first match is clicked; without one the result is false.
    return run(u"(() => { const found = [...document.querySelectorAll('button, a')].filter(e => !e.disabled "
               u"&&"
               " (e.innerText.split('\\n')[0].trim() === %1 || e.getAttribute('aria-label') === %1));"
               " found[0]?.click(); return found.length > 0; })()"_s.arg(quoted(text)))
        .toBool();
}

void PhoneBrowser::setAwake(bool awake) {
    view.setVisible(awake);
}

void PhoneBrowser::turn(Hold hold) {
    const QSize size(390, 844);
    view.resize(hold == Hold::upright ? size : size.transposed());
    // Resizing reaches the page later, so this waits until it reports the new width, 390 upright
    // or 844 on its side.
    until([&] { return run(u"innerWidth"_s).toInt() == view.width(); });
}

void PhoneBrowser::photograph(const QString& name) {
    QElapsedTimer time;
    time.start();
    until([&] { return time.elapsed() > 700; });  // until it is drawn
    const QString folder = QStringLiteral(TEST_BIN_DIR "/../pictures");
    QDir().mkpath(folder);
    view.grab().save(u"%1/remote-%2-%3-%4.png"_s.arg(folder, language,
                                                     light == Light::dark ? u"dark"_s : u"light"_s, name));
}
