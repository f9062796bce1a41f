/*
 * Lets phones reach this computer through a server, without a connection of their own. Each start
 * creates a Session with two detached threads: one tells the server the state whenever it changes,
 * the other fetches commands, runs them through the same router as local requests and posts the
 * results. Both share the running flag, which the lock guards, and a cancel token that breaks off
 * calls under way. A session is never restarted: stop ends it and the next start makes a new one.
 * What the threads report is posted to the main thread and counts only while their session is the
 * current one.
 */
#include "TallowmereRemote/RemoteRelay.h"

#include <QPointer>

#include "Support/MainThread.h"
#include "TallowmereRemote/HTTPParser.h"
#include "TallowmereRemote/RoutePattern.h"

using namespace std::chrono_literals;

namespace {

// Counted before the result is encoded as JSON: 716,800 bytes still pass.
constexpr qsizetype maxResultBytes = 700 * 1024;
constexpr double maxCommandLifetime = 120;  // seconds

using Clock = std::chrono::steady_clock;

// What the server learns of the state.
struct StateBody {
    // Goes out as true with every state. The message that the remote is off is a fixed text at the
    // end of tellStates and carries no state.
    bool remoteEnabled = true;
    RemoteState state;
    JSON_FIELDS(StateBody, remoteEnabled, state)
};

// Gives the path in a normal form, or none when the command may not be run from afar. Only the
// pairs of method and path in the list pass, so a new route of the router stays closed here until
// it is added.
std::optional<QString> allowedPath(const RemoteRelay::Command& command) {
    // Without "%" no encoded form such as "%2e%2e" can get past the comparison with ".." below.
    if (command.path.contains(u'%') || command.path.contains(u'\\')) return std::nullopt;
    const QStringList path = command.path.split(u'/', Qt::SkipEmptyParts);
    if (path.contains(u"."_s) || path.contains(u".."_s)) return std::nullopt;
    static const QList<std::pair<QString, QString>> allowed{
        {u"GET"_s, u"api/state"_s},      {u"POST"_s, u"api/cards/*/start"_s},
        {u"POST"_s, u"api/jobs/*/*"_s},  {u"GET"_s, u"api/jobs/*/report"_s},
        {u"POST"_s, u"api/automatik"_s}, {u"GET"_s, u"api/roots"_s},
        {u"GET"_s, u"api/browse"_s},     {u"GET"_s, u"api/clip"_s},
        {u"GET"_s, u"api/still"_s},
    };
    const QString method = command.method.toUpper();
    const bool isAllowed = std::any_of(allowed.begin(), allowed.end(), [&](const auto& entry) {
        return entry.first == method && matchRoute(path, entry.second);
    });
    if (!isAllowed) return std::nullopt;
    if (method != "GET"_L1) {
        // A command that waited too long may start a card that nobody thinks of any more.
        const double left = command.expiresAt.value_or(0) - secondsSince1970(currentDate());
        // A command without an expiry counts as 0 and is refused. One with 90 seconds left passes,
        // one with 0 or 121 does not; the upper limit also refuses an expiry that lies too far
        // ahead.
        if (!(left > 0 && left <= maxCommandLifetime)) return std::nullopt;
    }
    // Rebuilt from its parts, so "//api/roots/" becomes "/api/roots" and the router gets just what
    // was checked.
    return u'/' + path.join(u'/');
}

// The body may come as Base64 or as plain text. A JSON object stays as it is, since "{" is no
// Base64 character and the strict decoding fails.
QByteArray bytesOf(const QString& body) {
    const QByteArray text = body.toUtf8();
    const auto decoded = QByteArray::fromBase64Encoding(text, QByteArray::AbortOnBase64DecodingErrors);
    return decoded && text.size() % 4 == 0 ? *decoded : text;
}

RemoteRelay::Result refusal(int status, const QString& text) {
    return {status, u"text/plain"_s, text.toUtf8()};
}

}  // namespace

// Turns a command into the request that a paired phone would send. Path, method and expiry are
// checked before, the token is added after, so nothing that the list refuses ever carries it.
std::optional<HTTPRequest> RemoteRelay::request(const Command& command, const RemoteAuth& auth) {
    const auto path = allowedPath(command);
    const QByteArray body = bytesOf(command.body.value_or(QString()));
    // The limit applies to the decoded bytes, not to their longer Base64 form.
    if (!path || body.size() > HTTPParser::maxBodyBytes) return std::nullopt;
    HTTPRequest request{
        command.method.toUpper(), *path, command.query.value_or(QMap<QString, QString>()), {}, body};
    request.query.remove(u"since"_s);  // the server does the waiting
    // A command has no headers of its own. These make the router see a paired phone that sends
    // JSON, including the header that a foreign website couldn't add.
    request.headers = {{u"authorization"_s, u"Bearer "_s + auth.token},
                       {RemoteAuth::csrfHeader, u"1"_s},
                       {u"content-type"_s, u"application/json"_s}};
    return request;
}

// Two loops from one start to its stop. They own all that they use, since they may outlive the relay.
class RemoteRelay::Session {
public:
    Session(const RemoteRelay& relay, std::function<void(const LText&)> report)
        : router(relay.router),
          server(relay.server),
          token(relay.token),
          client(relay.client),
          report(std::move(report)) {}

    // Each thread holds the session by a shared pointer, so stopping never has to wait for them:
    // the last one to finish frees it.
    static void run(const std::shared_ptr<Session>& self) {
        std::thread([self] { self->tellStates(); }).detach();
        std::thread([self] { self->fetchCommands(); }).detach();
    }

    bool isRunning() const {
        const std::lock_guard guard(lock);
        return running;
    }

    // May come from outside or from either loop. The last word is reported before running turns
    // false and under the same lock, so nothing that the other loop tells can follow it.
    void stop(bool notify, const std::optional<LText>& lastWord = std::nullopt) {
        const std::lock_guard guard(lock);
        if (running && lastWord) report(*lastWord);
        // A session that is already over, for instance after a 401, has nothing left to announce.
        notifies = notify && running;
        running = false;
        // Cancelling breaks off a request under way, the signal wakes a loop that pauses; both are
        // needed for a quick end.
        over->cancel();
        changed.notify_all();
    }

private:
    bool notifiesAtTheEnd() const {
        const std::lock_guard guard(lock);
        return notifies;
    }

    // False when it is over by then.
    bool pause(Clock::duration time) {
        std::unique_lock guard(lock);
        // The condition looks at running, so a stop that comes just before the wait is noticed as
        // well.
        return !changed.wait_for(guard, time, [&] { return !running; });
    }

    HTTPClient::Answer call(const QByteArray& method, const QUrl& url, std::optional<QByteArray> body,
                            std::shared_ptr<const CancelToken> cancel) const {
        // Asked for with every call, so a changed token counts from the next one. Without a token
        // this throws, which the loops treat like a failed connection.
        const auto known = token();
        if (!known) throw TMError::message(text("Konto nicht verknüpft", "Account not linked"));
        // The 40 seconds are longer than the 25 that fetchCommands names in its address, so a
        // quiet wait doesn't count as a failure.
        HTTPClient::Request request{
            .method = method, .url = url, .body = body, .patience = 40s, .cancel = cancel};
        request.headers << std::pair(QByteArray("Authorization"), "Bearer " + known->toUtf8());
        if (body) request.headers << std::pair(QByteArray("Content-Type"), QByteArray("application/json"));
        return client.send(request);
    }

    void end() { stop(false, text("Konto: Mac nicht verknüpft", "Account: Mac not linked")); }

    // Not after the end: the other loop's last word stays.
    void tell(const LText& text) const {
        const std::lock_guard guard(lock);
        if (running) report(text);
    }

    void tellStates() {
        // One at a time: what is told last has to be the newest, also after switching off and on.
        static std::mutex& line = *new std::mutex;
        // Held until the function returns, farewell included. After a quick stop and start the new
        // session waits here, so the old "false" can't arrive after its first state. The mutex is
        // never destroyed, since detached threads may outlast the static objects.
        const std::lock_guard turn(line);
        const QUrl url = HTTPClient::below(server, u"api/v1/devices/self/state"_s);
        std::optional<std::pair<quint64, bool>> known;  // what the server has
        Clock::time_point told;
        while (isRunning()) {
            try {
                const RemoteState state = router->state();
                const std::pair version(state.revision, state.canControl);
                // Nothing is known at first, so the first round always sends. Later it takes a new
                // revision, a change of canControl or more than 60 seconds since the last success.
                if (known != version || Clock::now() - told > 60s) {
                    const int status =
                        call("PUT", url,
                             RemoteJSON::encode(StateBody{true, state}, DateForm::secondsSince2001), over)
                            .status;
                    if (status == 401) return end();
                    if (status >= 200 && status < 300) {
                        // Noted only after a success: a failed state is sent again in the next
                        // round, a second later.
                        known = version;
                        told = Clock::now();
                        tell(text("verbunden", "connected"));
                    } else {
                        tell(text("Konto-Server antwortet %1, versuche erneut",
                                  "Account server answers %1, retrying", status));
                    }
                }
            } catch (const std::exception&) {
                tell(text("offline, versuche erneut", "offline, retrying"));
            }
            pause(1s);
        }
        // After a stop the cancelled call throws, its message is dropped because running is false,
        // the pause ends at once, and the loop leads here.
        if (!notifiesAtTheEnd()) return;
        try {
            // Without the cancel token, which is already cancelled and would break off this last
            // message too.
            call("PUT", url, R"({"remoteEnabled":false})", nullptr);
        } catch (const std::exception&) {
            // The server finds out by itself that nobody tells it anything any more.
        }
    }

    void fetchCommands() {
        const QUrl url = HTTPClient::below(server, u"api/v1/devices/self/commands"_s, {{u"wait"_s, u"25"_s}});
        // Failures in a row wait 1, 2, 4, 8, 16 and then 30 seconds each; one success goes back to
        // 1.
        Clock::duration backOff = 1s;
        while (isRunning()) {
            int status = 0;
            QByteArray answer;
            try {
                const auto received = call("GET", url, std::nullopt, over);
                status = received.status;
                answer = received.body;
            } catch (const std::exception&) {
                // The same as an answer that is none.
            }
            // An answer that comes in after the stop is dropped, and its commands are not run.
            if (!isRunning()) return;
            if (status == 401) return end();
            if (status < 200 || status >= 300) {
                pause(backOff);
                backOff = std::min<Clock::duration>(2 * backOff, 30s);
                continue;
            }
            backOff = 1s;
            // Commands run one after the other in this thread, in the order of the answer, and the
            // next ones are fetched only when all are answered.
            for (const Command& command : commands(answer)) {
                if (!isRunning()) return;
                reply(command.id, run(command));
            }
        }
    }

    static QList<Command> commands(const QByteArray& answer) {
        try {
            return fromJSON<QList<Command>>(parseJSON(answer));
        } catch (const TMError&) {
            // An answer that can't be read counts as an empty list, and the loop asks again
            // without a pause.
            return {};
        }
    }

    Result run(const Command& command) const {
        // The token is taken from the router for each command, so the request matches the one that
        // is valid now.
        const auto local = request(command, router->auth());
        if (!local)
            return refusal(403, RL(u"Von unterwegs nicht erlaubt."_s, u"Not allowed from anywhere."_s));
        // The router is told that the asker has gone when the session is stopped, so that it
        // needn't go on waiting for anybody.
        const HTTPResponse response = router->handle(*local, [this] { return over->isCancelled(); });
        // Null when the answer is a file: then status and type go out with an empty body, and the
        // file isn't read.
        const auto* body = std::get_if<QByteArray>(&response.body);
        // Only the answer is refused here; whatever the command does has happened by now.
        if (body && body->size() > maxResultBytes)
            return refusal(413, RL(u"Zu groß für den Zugriff von unterwegs."_s,
                                   u"Too large for access from anywhere."_s));
        const auto type =
            std::find_if(response.headers.begin(), response.headers.end(), [](const auto& header) {
                return header.name.compare("content-type"_L1, Qt::CaseInsensitive) == 0;
            });
        return {response.status, type != response.headers.end() ? type->value : u"application/octet-stream"_s,
                body ? *body : QByteArray()};
    }

    void reply(const QString& id, const Result& result) const {
        try {
            const QString path = u"api/v1/devices/self/commands/%1/result"_s.arg(HTTPClient::encoded(id));
            // Also without the cancel token: a command that was carried out just before a stop
            // still gets its result delivered.
            call("POST", HTTPClient::below(server, path), RemoteJSON::encode(result), nullptr);
        } catch (const std::exception&) {
            // The phone hears nothing and asks again.
        }
    }

    const std::shared_ptr<RemoteRouter> router;
    const QUrl server;
    const std::function<std::optional<QString>()> token;
    const HTTPClient client;
    const std::function<void(const LText&)> report;
    const std::shared_ptr<CancelToken> over = std::make_shared<CancelToken>();  // ends what is under way

    mutable std::mutex lock;  // guards what follows
    std::condition_variable changed;
    bool running = true;
    bool notifies = false;
};

RemoteRelay::RemoteRelay(std::shared_ptr<RemoteRouter> router, const QUrl& server,
                         std::function<std::optional<QString>()> token, HTTPClient client)
    : router(std::move(router)), server(server), token(std::move(token)), client(std::move(client)) {}

RemoteRelay::~RemoteRelay() {
    // No farewell is sent, and the threads aren't waited for; they end by themselves with their
    // shared session.
    if (session) session->stop(false);
}

bool RemoteRelay::isRunning() const {
    return session && session->isRunning();
}

void RemoteRelay::start() {
    // A session that ended by itself is still held but no longer runs, so a new start replaces it.
    if (isRunning()) return;
    // The number is taken before the threads begin. Messages of an earlier session may still wait
    // in the main thread's queue, and there the comparison with starts sorts them out.
    session = std::make_shared<Session>(*this, [self = QPointer(this), number = ++starts](const LText& text) {
        MainThread::post([self, number, text] {
            // What an earlier session tells is no longer true.
            if (!self || !self->session || self->starts != number || self->status_ == text) return;
            self->status_ = text;
            emit self->changed();
        });
    });
    // Only after the member is set: a message that arrives while there is no session would be
    // dropped.
    Session::run(session);
}

void RemoteRelay::stop(bool notify) {
    if (session) session->stop(notify);
    // Messages that are still queued find no session from here on, so they can't bring back the
    // status that is cleared next.
    session.reset();
    status_.reset();
    emit changed();
}
