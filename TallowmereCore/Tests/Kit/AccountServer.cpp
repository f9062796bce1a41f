#include "Kit/AccountServer.h"

#include <httplib.h>

#include <QCryptographicHash>
#include <QRegularExpression>
#include <stdexcept>

using namespace std::chrono_literals;

namespace {

using Call = AccountServer::Call;

// Filled with the name, the check code and the link code. confirmLink finds the way back by the
// href in double quotes, so both must keep the same form.
const QString linkPage =
    u"<!doctype html><meta charset=utf-8><title>Link</title>"
    "<p>%1 wants to be linked. Does it show <b>%2</b>?</p><p><a href=\"vasterline://linked?code=%3\">Yes</a></p>"_s;

QByteArray sha256(const QByteArray& data) {
    return QCryptographicHash::hash(data, QCryptographicHash::Sha256);
}

// Without padding, a SHA-256 digest of 32 bytes gives 43 characters, the length that showLink asks
// of a challenge.
QByteArray base64url(const QByteArray& data) {
    return data.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
}

QByteArray bytes(const std::string& text) {
    return QByteArray::fromStdString(text);
}

// Thrown anywhere below handle, which turns it into the HTTP status and a JSON body with error and
// message.
struct Refusal {
    int status;
    std::string code, message;
};

void require(bool holds, const std::string& message) {
    if (!holds) throw Refusal{400, "bad_request", message};
}

// Some callers drop the result and use this only to insist that the field is there and is a
// string.
std::string textOf(const Json& json, const std::string& key) {
    require(json.is_object() && json.contains(key) && json[key].is_string(), key + " is missing");
    return json[key];
}

}  // namespace

// The server's threads and the test's thread both work on this, so everything after the mutex is
// touched only while it is held.
struct AccountServer::State {
    httplib::Server server;
    int port = 0;
    std::thread thread;

    mutable std::mutex lock;  // guards what follows
    // Serves several kinds of change at once, so whoever waits on it must test its own condition
    // again after waking.
    std::condition_variable changed;
    bool isClosing = false;
    // All prefixes share this count: after K1 the next token is token-2, and no name comes twice.
    int lastNumber = 0;
    QMap<QString, std::pair<std::string, std::string>> links;  // by code: the device and its challenge
    QMap<QString, bool> tokens;                                // false: revoked
    QList<Call> calls;
    QMap<QString, QList<Answer>> answers;
    QMap<QString, QByteArray> files, uploads;
    Json profile = {{"email", "crew@example.com"}};
    Json phones = Json::array();
    QList<Json> mails, pushes, states, commands;
    QMap<QString, Json> results;

    // The caller holds the lock.
    std::string newName(const std::string& prefix) { return prefix + std::to_string(++lastNumber); }

    void handle(const httplib::Request& request, httplib::Response& response) {
        // The path loses its leading slash and its query: "/api/v1/me?x=1" becomes "api/v1/me".
        // Prepared answers and files are looked up in this form.
        Call call{QString::fromStdString(request.method),
                  QString::fromStdString(request.target).mid(1).section(u'?', 0, 0)};
        for (const auto& [name, value] : request.params)
            call.query.insert(QString::fromStdString(name), QString::fromStdString(value));
        // Header names don't depend on case in HTTP, so they are stored in lower case and must be
        // looked up that way.
        for (const auto& [name, value] : request.headers)
            call.headers.insert(QString::fromStdString(name).toLower(), QString::fromStdString(value));
        call.body = bytes(request.body);

        std::unique_lock guard(lock);
        // Recorded before anything is checked, so refused calls are found by calls() as well.
        calls << call;
        changed.notify_all();
        auto& waiting = answers[call.path];
        if (!waiting.isEmpty()) {
            const Answer answer = waiting.takeFirst();
            // giveAnswer may pause, and pausing takes this mutex again. Holding it here would lock
            // the thread against itself.
            guard.unlock();
            return giveAnswer(answer, response);
        }
        try {
            // A published file goes before the routes and needs no token, but only for GET.
            const auto file = files.constFind(call.path);
            if (call.method == u"GET" && file != files.constEnd())
                response.set_content(file->toStdString(), "application/octet-stream");
            else if (call.path == u"link")
                response.set_content(showLink(call).toStdString(), "text/html");
            else if (call.path == u"api/v1/devices/token")
                response.set_content(giveToken(call).dump(), "application/json");
            else
                response.set_content(authorized(request, call, guard).dump(), "application/json");
        } catch (const Refusal& refusal) {
            response.status = refusal.status;
            response.set_content(Json{{"error", refusal.code}, {"message", refusal.message}}.dump(),
                                 "application/json");
        }
    }

    QString showLink(const Call& call) {
        const QString challenge = call.query[u"challenge"_s];
        require(call.method == u"GET" && challenge.size() == 43, "the challenge is missing");
        require(!call.query[u"device"_s].isEmpty() && !call.query[u"name"_s].isEmpty(), "who asks?");
        const QString code = QString::fromStdString(newName("K"));
        links.insert(code, {call.query[u"device"_s].toStdString(), challenge.toStdString()});
        // The check code is the start of the challenge: "abcdefgh..." is shown as "ABCD-EFGH".
        const QString check = challenge.left(8).toUpper().insert(4, u'-');
        // The name comes from the query and is escaped for HTML. Passing all three values at once
        // keeps a "%2" inside the name from being replaced.
        return linkPage.arg(call.query[u"name"_s].toHtmlEscaped(), check, code);
    }

    Json giveToken(const Call& call) {
        require(call.method == u"POST" && !call.headers.contains(u"authorization"_s), "no such request");
        const Json body = json(call);
        // take() uses the code up even if a later check refuses the request. An unknown code gives
        // an empty device, which the next line rejects.
        const auto [device, challenge] = links.take(QString::fromStdString(textOf(body, "code")));
        require(!device.empty() && device == textOf(body, "device"), "The code is not valid.");
        // Whoever fetches the token must know the verifier whose hash was sent as the challenge
        // when the link was opened.
        require(base64url(sha256(bytes(textOf(body, "verifier")))).toStdString() == challenge,
                "The verifier does not fit.");
        const std::string token = newName("token-");
        tokens.insert(QString::fromStdString(token), true);
        return {{"deviceToken", token}, {"email", profile.value("email", "")}};
    }

    // The caller's lock comes along because waiting for commands has to release it for a time.
    Json authorized(const httplib::Request& request, const Call& call, std::unique_lock<std::mutex>& guard) {
        // The first seven characters are skipped, the length of "Bearer " with its space.
        const auto token = tokens.constFind(call.headers[u"authorization"_s].mid(7));
        // A token that was never given or has deleted itself is unauthorized, while one that
        // removeDevices has switched off is device_revoked. Both are 401, and only the error code
        // tells them apart.
        if (token == tokens.constEnd()) throw Refusal{401, "unauthorized", "Who are you?"};
        if (!*token) throw Refusal{401, "device_revoked", "This device was removed."};

        const QString what = call.method + u' ' + call.path;
        if (what == u"GET api/v1/me") return profile;
        if (what == u"DELETE api/v1/devices/self") {
            tokens.remove(call.headers[u"authorization"_s].mid(7));
            return Json::object();
        }
        if (what == u"POST api/v1/upload") return takeUpload(request, call);
        if (what == u"POST api/v1/mail") {
            const Json mail = json(call);
            textOf(mail, "subject"), textOf(mail, "text");
            // The key is the hash of the exact body in hex with "+mail" behind it, so a repeated
            // mail has the same key and a changed one doesn't.
            require(call.headers[u"idempotency-key"_s] ==
                        QString::fromLatin1(sha256(call.body).toHex() + "+mail"),
                    "a wrong idempotency key");
            mails << mail;
            return Json::object();
        }
        if (what == u"POST api/v1/devices/self/notify") {
            const Json push = json(call);
            textOf(push, "kind"), textOf(push, "title"), textOf(push, "body"), textOf(push, "tag");
            // A fraction such as 1.5 or a number in quotes is refused.
            require(push.contains("at") && push["at"].is_number_integer(), "at is missing");
            pushes << push;
            return {{"sent", phones.size()}};
        }
        if (what == u"POST api/v1/devices/self/pair-code") {
            require(json(call).is_object(), "no object");
            const std::string code = newName("PAIR-");
            const std::string host = call.headers[u"host"_s].section(u':', 0, 0).toStdString();
            return {{"code", code}, {"url", "https://" + host + "/pair/" + code}, {"expiresAt", 4102444800}};
        }
        if (what == u"POST api/v1/devices/self/pair-code/cancel")
            return {{"ok", !textOf(json(call), "code").empty()}};
        if (what == u"GET api/v1/devices/self/phones") return phones;
        if (what == u"DELETE api/v1/devices/self/phones") return phones = Json::array();
        // The slash at the end keeps this apart from the call above, which removes all phones.
        if (what.startsWith(u"DELETE api/v1/devices/self/phones/"))
            return removePhone(what.section(u'/', -1));

        if (what == u"PUT api/v1/devices/self/state") {
            const Json told = json(call);
            require(told.contains("remoteEnabled") && told["remoteEnabled"].is_boolean(),
                    "remoteEnabled is missing");
            // With remoteEnabled false the state may be left out; with true it is required.
            require(!told["remoteEnabled"] || told.contains("state"), "state is missing");
            states << told;
            return Json::object();
        }
        if (what == u"GET api/v1/devices/self/commands") {
            const auto wait = std::chrono::seconds(call.query[u"wait"_s].toInt());
            // The lock is released while waiting, so sendCommand and other requests get through.
            // Without a wait in the query the time is 0 and the answer comes at once, possibly as
            // an empty list.
            changed.wait_for(guard, wait, [&] { return isClosing || !commands.isEmpty(); });
            Json list = Json::array();
            // Taking the whole list empties it, so a command is handed out only once.
            for (const Json& command : std::exchange(commands, {})) list.push_back(command);
            return list;
        }
        const QString result = u"api/v1/devices/self/commands/"_s;
        if (call.method == u"POST" && call.path.startsWith(result) && call.path.endsWith(u"/result")) {
            // "/result" has seven characters. From "api/v1/devices/self/commands/7/result" the id
            // "7" remains.
            const QString id = call.path.mid(result.size()).chopped(7);
            results.insert(QUrl::fromPercentEncoding(id.toUtf8()), json(call));
            changed.notify_all();
            return Json::object();
        }
        throw Refusal{404, "not_found", "There is no " + what.toStdString()};
    }

    Json takeUpload(const httplib::Request& request, const Call& call) {
        require(request.has_file("path") && request.has_file("file"), "path or file is missing");
        const auto file = request.get_file_value("file");
        const QString path = QString::fromStdString(request.get_file_value("path").content);
        require(!path.isEmpty() && !file.filename.empty() && !file.content_type.empty(), "a name is missing");
        // The key joins the hash of the content and the target path, so the same content under two
        // paths has two keys.
        require(call.headers[u"idempotency-key"_s] ==
                    QString::fromLatin1(sha256(bytes(file.content)).toHex()) + u'+' + path,
                "a wrong idempotency key");
        // A second upload to the same path replaces the first.
        uploads.insert(path, bytes(file.content));
        changed.notify_all();
        return {{"ok", true}, {"url", "https://storage.example.com/" + path.toStdString()}};
    }

    Json removePhone(const QString& encoded) {
        const std::string id = QUrl::fromPercentEncoding(encoded.toUtf8()).toStdString();
        for (size_t i = 0; i < phones.size(); ++i) {
            if (phones[i]["id"] != id) continue;
            // Erasing moves the later entries forward, which does no harm because the loop is left
            // at once.
            phones.erase(i);
            return Json::object();
        }
        throw Refusal{404, "not_found", "There is no such phone."};
    }

    static Json json(const Call& call) {
        // The whole value is compared, so a type with a charset behind it is refused.
        require(call.headers[u"content-type"_s] == u"application/json", "not application/json");
        // With exceptions switched off, broken text gives a discarded value, which becomes a
        // refusal with status 400.
        const Json body = Json::parse(call.body.toStdString(), nullptr, false);
        require(!body.is_discarded(), "no JSON");
        return body;
    }

    // Runs without the lock, since pause takes it.
    void giveAnswer(const Answer& answer, httplib::Response& response) {
        response.status = answer.status;
        for (auto header = answer.headers.begin(); header != answer.headers.end(); ++header)
            response.set_header(header.key().toStdString(), header.value().toStdString());
        // Returns true when the full time has passed and false as soon as the server closes, so
        // even the hour of a hanging answer ends with the destructor.
        const auto pause = [this](std::chrono::duration<double> time) {
            std::unique_lock guard(lock);
            return !changed.wait_for(guard, time, [&] { return isClosing; });
        };
        if (answer.delay.count() > 0) pause(answer.delay);
        if (answer.fault == Answer::hangs) {
            pause(1h);
        } else if (answer.fault == Answer::trickles) {
            // Sends one space every 100 ms and never marks the end, so the body goes on until the
            // server closes or the client leaves.
            response.set_chunked_content_provider("text/plain", [=](size_t, httplib::DataSink& sink) {
                return pause(100ms) && sink.write(" ", 1);
            });
        } else if (answer.fault == Answer::breaksOff) {
            const std::string body = answer.body.toStdString();
            // Announces 1000 bytes more than there are: a body of 20 bytes is declared as 1020.
            // After the first write the provider returns false, and the connection breaks off
            // before the promised length.
            response.set_content_provider(body.size() + 1000, "text/plain",
                                          [=](size_t sent, size_t, httplib::DataSink& sink) {
                                              return sent == 0 && sink.write(body.data(), body.size());
                                          });
        } else {
            response.set_content(answer.body.toStdString(), "application/json");
        }
    }
};

AccountServer::AccountServer(int port) : state(std::make_unique<State>()) {
    auto& server = state->server;
    // The plain pointer stays valid because the destructor joins the server's thread before State
    // is destroyed.
    const auto handler = [state = state.get()](const httplib::Request& request, httplib::Response& response) {
        state->handle(request, response);
    };
    server.Get(".*", handler).Post(".*", handler).Put(".*", handler).Delete(".*", handler);
    // One request per connection, so an idle connection doesn't keep a worker of the server busy.
    server.set_keep_alive_max_count(1);
    // A wanted port that is taken gives way to any free one, so callers have to ask url() for the
    // real address.
    state->port =
        port != 0 && server.bind_to_port("127.0.0.1", port) ? port : server.bind_to_any_port("127.0.0.1");
    if (state->port <= 0) throw std::runtime_error("The account server does not start");
    state->thread = std::thread([&server] { server.listen_after_bind(); });
    while (!server.is_running()) std::this_thread::sleep_for(1ms);
}

AccountServer::~AccountServer() {
    {
        const std::lock_guard guard(state->lock);
        // Set under the lock, so a waiting request can't miss it between testing its condition and
        // falling asleep. The flag and the wake-up come before stop and join, because the thread
        // ends only when its running requests do.
        state->isClosing = true;
    }
    state->changed.notify_all();
    state->server.stop();
    state->thread.join();
}

QUrl AccountServer::url() const {
    return QUrl(u"http://127.0.0.1:%1"_s.arg(state->port));
}

// Scheme, host and port are replaced while path and query stay, so addresses of the real service
// arrive here.
HTTPClient AccountServer::client() const {
    return HTTPClient([port = state->port](QUrl url) {
        url.setScheme(u"http"_s);
        url.setHost(u"127.0.0.1"_s);
        url.setPort(port);
        return url;
    });
}

// Plays the user who presses Yes: it opens the page and returns the address behind the link
// without following it. If the page has no such link, the result is an empty address.
QUrl AccountServer::confirmLink(const QUrl& link) {
    const QByteArray page = client().send({.url = link}).body;
    static const QRegularExpression back(u"href=\"([^\"]+)\""_s);
    return QUrl(back.match(QString::fromUtf8(page)).captured(1));
}

// A short way to a valid token, without the page, the code and the verifier.
QString AccountServer::linkDevice() {
    const std::lock_guard guard(state->lock);
    const QString token = QString::fromStdString(state->newName("token-"));
    state->tokens.insert(token, true);
    return token;
}

void AccountServer::removeDevices() {
    const std::lock_guard guard(state->lock);
    // The tokens stay in the map as revoked; removing them would change the answer from
    // device_revoked to unauthorized.
    for (bool& isValid : state->tokens) isValid = false;
}

QList<AccountServer::Call> AccountServer::calls(const QString& path) const {
    const std::lock_guard guard(state->lock);
    QList<Call> found;
    for (const Call& call : state->calls)
        if (call.path == path) found << call;
    return found;
}

// The answers wait in a queue for the path, whatever the method. With times = 3 the next three
// calls get this answer and the fourth is handled normally again.
void AccountServer::answerNext(const QString& path, const Answer& answer, int times) {
    const std::lock_guard guard(state->lock);
    for (int i = 0; i < times; ++i) state->answers[path] << answer;
}

void AccountServer::publish(const QString& path, const QByteArray& file) {
    const std::lock_guard guard(state->lock);
    state->files.insert(path, file);
}

void AccountServer::setProfile(const Json& profile) {
    const std::lock_guard guard(state->lock);
    state->profile = profile;
}

void AccountServer::addPhone(const Json& phone) {
    const std::lock_guard guard(state->lock);
    state->phones.push_back(phone);
}

// Returns a copy made under the lock, so a test can read it while further requests come in.
QMap<QString, QByteArray> AccountServer::uploads() const {
    const std::lock_guard guard(state->lock);
    return state->uploads;
}

QList<Json> AccountServer::mails() const {
    const std::lock_guard guard(state->lock);
    return state->mails;
}

QList<Json> AccountServer::pushes() const {
    const std::lock_guard guard(state->lock);
    return state->pushes;
}

QList<Json> AccountServer::states() const {
    const std::lock_guard guard(state->lock);
    return state->states;
}

void AccountServer::sendCommand(const Json& command) {
    {
        const std::lock_guard guard(state->lock);
        // If nobody is waiting, the command stays in the list until the next request for commands.
        state->commands << command;
    }
    state->changed.notify_all();
}

// The keys are the command ids with percent-encoding undone, and a later result for the same id
// replaces the earlier one.
QMap<QString, Json> AccountServer::results() const {
    const std::lock_guard guard(state->lock);
    return state->results;
}
