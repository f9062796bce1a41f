/*
 * Answers HTTP requests in stages: handle() first tries the paths that need no login, then checks
 * the login and, for a POST, an extra header, and only then lets route() choose the work. Code
 * further down reports refusals by throwing, and handle() turns them into status codes. The
 * backend supplies the state and takes the commands, while reports are read through the
 * DriveAccess that the browsing routes share. Login and options sit behind one mutex and are
 * handed out as copies, so a change takes effect at the next look.
 */
#include "TallowmereRemote/RemoteRouter.h"

#include <QFile>

#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/Text.h"
#include "TallowmereRemote/RoutePattern.h"

namespace {

// The limit given to readFile() for a report, which is held in memory as a whole before it is
// sent.
constexpr qint64 maxReportBytes = 100'000'000;

const QString html = u"text/html; charset=utf-8"_s;

const QString manifest =
    u"{\"name\":\"Vasterline\",\"short_name\":\"Vasterline\",\"start_url\":\"/"
    u"\",\"display\":\"standalone\",\n"
    " \"background_color\":\"#111214\",\"theme_color\":\"#111214\"}"_s;

struct AutomatikSwitch {
    bool enabled = false;
    JSON_FIELDS(AutomatikSwitch, enabled)
};

QByteArray ownPage() {
    QFile page(u":/remote/remote.html"_s);
    return page.open(QIODevice::ReadOnly) ? page.readAll() : QByteArray();
}

// There is no default case, so a compiler that checks switches can point out a kind added later;
// until then such a kind answers 500.
int status(const RemoteError& error) {
    switch (error.kind()) {
        case RemoteError::Kind::notFound:
            return 404;
        case RemoteError::Kind::rejected:
            return 409;
        case RemoteError::Kind::invalid:
            return 400;
    }
    return 500;
}

// The policy comes from the caller because the app has to run its own scripts while a report must
// run none.
HTTPResponse page(const QByteArray& bytes, const QString& policy) {
    return {200,
            {{u"Content-Type"_s, html},
             {u"Cache-Control"_s, u"no-store"_s},
             {u"Content-Security-Policy"_s, policy}},
            bytes};
}

}  // namespace

// The members are set up in the order of their declaration: `backend_` and `drives_` have to stay
// ahead of `files`, which is built from both. Only a missing page leads to ownPage(); an empty one
// that was passed in is served as it is.
RemoteRouter::RemoteRouter(std::shared_ptr<RemoteBackend> backend, RemoteAuth auth, Options options,
                           std::optional<QByteArray> webApp)
    : backend_(std::move(backend)),
      drives_(std::make_shared<DriveAccess>(std::chrono::duration<double>(options.drivePatience))),
      files(backend_, drives_),
      webApp(webApp ? *webApp : ownPage()),
      snapshots(backend_),
      auth_(std::move(auth)),
      options_(options) {}

RemoteAuth RemoteRouter::auth() const {
    const std::lock_guard guard(lock);
    return auth_;
}

void RemoteRouter::setAuth(const RemoteAuth& auth) {
    const std::lock_guard guard(lock);
    auth_ = auth;
}

RemoteRouter::Options RemoteRouter::options() const {
    const std::lock_guard guard(lock);
    return options_;
}

void RemoteRouter::setOptions(const Options& options) {
    const std::lock_guard guard(lock);
    options_ = options;
}

HTTPResponse RemoteRouter::handle(const HTTPRequest& received, const HasGone& hasGone) {
    HTTPRequest request = received;
    // HEAD takes the GET routes and so gets the same status and headers.
    if (request.method == "HEAD"_L1) request.method = u"GET"_s;
    // This has to come before the login check, or a new phone could never reach the pairing path.
    if (const auto answer = openPath(request)) return *answer;
    // One copy serves both the check and the cookie below. With a second look, a token changed in
    // between would be handed to a phone that only knew the old one.
    const RemoteAuth current = auth();
    if (!current.isAuthorized(request))
        return HTTPResponse::error(401, RL(u"Nicht verbunden. Bitte den QR-Code am Mac scannen."_s,
                                           u"Not connected. Please scan the QR code on the Mac."_s));
    // A form on a foreign web page can make a browser send a POST, but cannot add a header of its
    // own. GET is not checked here, so a route that changes something has to be a POST.
    if (request.method == "POST"_L1 && request.header(RemoteAuth::csrfHeader) != u"1"_s)
        return HTTPResponse::error(403, u"Anfrage abgelehnt."_s);
    try {
        HTTPResponse answer = route(request, hasGone);
        if (current.needsNewCookie(request))
            answer.headers << HTTPResponse::Header{u"Set-Cookie"_s, current.sessionCookie()};
        return answer;
    } catch (const RemoteError& error) {
        return HTTPResponse::error(status(error), error.text());
    } catch (const std::exception& error) {
        return HTTPResponse::error(500, u"Fehler: "_s + errorDescription(error));
    }
}

// No value means that handle() goes on to the login check. What is answered here goes to anyone
// who can reach the router, so nothing from the backend belongs here.
std::optional<HTTPResponse> RemoteRouter::openPath(const HTTPRequest& request) const {
    if (request.method != "GET"_L1) return std::nullopt;
    if (request.path == "/health"_L1) return HTTPResponse::text(200, u"ok"_s, u"text/plain; charset=utf-8"_s);
    if (request.path == "/pair"_L1) return pair(request);
    // Browsers fetch a manifest without cookies unless the page asks for them, so behind the login
    // check it could end in a 401.
    if (request.path == "/manifest.webmanifest"_L1)
        return HTTPResponse::text(200, manifest, u"application/manifest+json"_s);
    if (request.path == "/"_L1 || request.path == "/index.html"_L1)
        return page(
            webApp,
            u"default-src 'self'; img-src 'self' data: blob:; media-src 'self'; style-src 'self' 'unsafe-inline'; script-src 'self' 'unsafe-inline'; connect-src 'self'; frame-ancestors 'none'"_s);
    return std::nullopt;
}

// Trades the key in the link for a cookie. The redirect to the start page also takes the key out
// of the address bar.
HTTPResponse RemoteRouter::pair(const HTTPRequest& request) const {
    const RemoteAuth current = auth();
    if (current.matches(request.queryItem(u"k"_s)))
        return {302,
                {{u"Location"_s, u"/"_s},
                 {u"Set-Cookie"_s, current.sessionCookie()},
                 {u"Cache-Control"_s, u"no-store"_s}},
                QByteArray()};
    const QString text = RL(u"Dieser Link ist nicht mehr gültig. Bitte den QR-Code am Mac neu scannen."_s,
                            u"This link is no longer valid. Please scan the QR code on the Mac again."_s);
    return HTTPResponse::text(
        401,
        u"<!doctype html><meta name=viewport content='width=device-width'><body style='font-family:-apple-system,"
        "sans-serif;padding:2em'><h2>Vasterline</h2><p>%1</p>"_s.arg(text),
        html);
}

HTTPResponse RemoteRouter::route(const HTTPRequest& request, const HasGone& hasGone) {
    // Empty parts are dropped, so a doubled or trailing slash makes no difference.
    const QStringList path = request.path.split(u'/', Qt::SkipEmptyParts);
    // The result holds the parts that stood at the asterisks: POST /api/jobs/17/cancel yields "17"
    // first and "cancel" last.
    const auto match = [&](const QString& method, const QString& pattern) {
        return request.method == method ? matchRoute(path, pattern) : std::nullopt;
    };
    const QString get = u"GET"_s;
    const QString post = u"POST"_s;

    if (match(get, u"api/state"_s)) {
        // With since=7 the answer waits while the revision is 7. A missing or unreadable number
        // gives no value, and the state is sent at once.
        bool isNumber = false;
        const quint64 since = request.query.value(u"since"_s).toULongLong(&isNumber);
        return HTTPResponse::json(state(isNumber ? std::optional(since) : std::nullopt, hasGone));
    }
    if (const auto card = match(post, u"api/cards/*/start"_s)) {
        needControl();
        startCard(card->first(), request.body);
        return HTTPResponse::json(state());
    }
    if (const auto job = match(post, u"api/jobs/*/*"_s)) {
        needControl();
        if (!act(job->first(), job->last())) return HTTPResponse::error(404, u"Unbekannte Aktion."_s);
        return HTTPResponse::json(state());
    }
    if (const auto job = match(get, u"api/jobs/*/report"_s)) return report(job->first());
    if (match(post, u"api/automatik"_s)) {
        needControl();
        backend_->setAutomatik(RemoteJSON::decode<AutomatikSwitch>(request.body).enabled);
        return HTTPResponse::json(state());
    }

    // The answers are functions so that none runs before needBrowse() has agreed. A route added to
    // this table gets that check by itself.
    const struct {
        QString pattern;
        std::function<HTTPResponse()> answer;
    } browsing[] = {
        {u"api/roots"_s, [&] { return files.roots(); }},
        {u"api/browse"_s, [&] { return files.browse(request, options().maxListing); }},
        {u"api/clip"_s, [&] { return files.clip(request); }},
        {u"api/still"_s, [&] { return files.still(request); }},
        {u"api/file"_s, [&] { return files.file(request); }},
    };
    for (const auto& [pattern, answer] : browsing) {
        if (!match(get, pattern)) continue;
        needBrowse();
        return answer();
    }
    return HTTPResponse::error(404, u"Nicht gefunden."_s);
}

// The exception becomes a 409 in handle(). The options are read anew for each request, so it has
// to be called before the backend is.
void RemoteRouter::needControl() const {
    if (!options().allowControl)
        throw RemoteError::rejected(RL(u"Steuern vom Handy ist am Mac ausgeschaltet."_s,
                                       u"Control from the phone is turned off on the Mac."_s));
}

void RemoteRouter::needBrowse() const {
    if (!options().allowBrowse)
        throw RemoteError::rejected(RL(u"Rohdaten ansehen ist am Mac ausgeschaltet."_s,
                                       u"Browsing raw files is turned off on the Mac."_s));
}

RemoteState RemoteRouter::state(std::optional<quint64> since, const HasGone& hasGone) {
    using Clock = std::chrono::steady_clock;
    RemoteState state = backend_->snapshot();
    const auto limit = std::chrono::duration<double>(options().longPollTimeout);
    const auto deadline = Clock::now() + std::chrono::duration_cast<Clock::duration>(limit);
    // An empty `since` equals no revision, so the loop is skipped. With the defaults of 20 and
    // 0.25 seconds there are about 80 looks at most; after that the unchanged state goes out, and
    // the phone can ask again with the same number.
    while (since == state.revision && Clock::now() < deadline && !(hasGone && hasGone()))
        state = snapshots.next(std::chrono::duration<double>(options().longPollInterval));
    // This can only take control away, never grant what the backend denies. It comes after the
    // wait, so a switch flipped meanwhile is already in the answer.
    state.canControl = state.canControl && options().allowControl;
    return state;
}

void RemoteRouter::startCard(const QString& id, const QByteArray& body) {
    const auto choices = body.isEmpty() ? RemoteStartOptions() : RemoteJSON::decode<RemoteStartOptions>(body);
    if (choices.cameraName && !isSafeName(*choices.cameraName))
        throw RemoteError::invalid(RL(u"Ungültiger Kameraname."_s, u"Invalid camera name."_s));
    backend_->startCard(id, choices);
}

// True says that the action is a known one, not that it had any effect on the job.
bool RemoteRouter::act(const QString& jobID, const QString& action) {
    if (action == "cancel"_L1)
        backend_->cancelJob(jobID);
    else if (action == "stop-countdown"_L1)
        backend_->stopCountdown(jobID);
    else if (action == "start-now"_L1)
        backend_->startNow(jobID);
    else if (action == "retry"_L1)
        backend_->retryJob(jobID);
    else
        return false;
    return true;
}

HTTPResponse RemoteRouter::report(const QString& jobID) const {
    if (const auto path = backend_->reportHTML(jobID)) {
        try {
            // The file may lie on a slow drive, so it is read through DriveAccess, named by its
            // folder. The lambda has its own copy of the path and doesn't depend on this call's
            // variables.
            return page(
                drives_->ask(Paths::parent(*path), [path = *path] { return readFile(path, maxReportBytes); }),
                u"default-src 'self' data:; style-src 'unsafe-inline' 'self'; script-src 'none'"_s);
        } catch (const TMError&) {
            // It cannot be read: there is none.
        }
    }
    throw RemoteError::notFound(u"Kein Bericht vorhanden."_s);
}

bool RemoteRouter::isSafeName(const QString& name) {
    const QString text = Text::trimmed(name);
    // "A7 IV" passes, while ".A7" and "A..7" do not; 40 characters are still allowed, 41 are too
    // many.
    if (text.isEmpty() || text.startsWith(u'.') || text.contains(".."_L1) ||
        Text::characters(text).size() > 40)
        return false;
    // Whole code points are needed because a character outside the basic plane takes two QChars,
    // and neither half has the category of the character. Format characters are refused since they
    // are invisible and can even reverse the direction in which a name is displayed.
    const auto codes = text.toUcs4();
    return std::none_of(codes.begin(), codes.end(), [](char32_t code) {
        const auto category = QChar::category(code);
        return code == '/' || code == ':' || code == '\\' || category == QChar::Other_Control ||
               category == QChar::Other_Format;
    });
}
