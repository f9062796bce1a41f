/*
 * Talks to the account server: links this device, uploads files, sends mail and manages the phones
 * that get notifications. Calls build a request with authorized(), or with request() while there
 * is no token yet, and pass it through send(), which turns failures into AccountError and notes
 * what the answer says about the token. Linking takes two steps, beginLink() and finishLink(),
 * joined by a pending verifier under the lock. The token lives in the token store and the address
 * in the preferences, and both have to change together.
 */
#include "Account/AccountClient.h"

#include <errno.h>
#include <openssl/rand.h>

#include <QUrlQuery>

#include "Hashing/Hashing.h"
#include "Platform/Preferences.h"
#include "Support/JSON.h"
#include "Support/Paths.h"
#include "Support/ReadFile.h"
#include "Support/Text.h"

using namespace std::chrono_literals;

namespace {

using Reason = AccountError::Reason;

const QByteArray bearer = "Bearer ";
constexpr auto shortPatience = 20s;

struct TokenRequest {
    QString code, verifier, device;
    JSON_FIELDS(TokenRequest, code, verifier, device)
};
struct TokenAnswer {
    QString deviceToken;
    std::optional<QString> email;
    JSON_FIELDS(TokenAnswer, deviceToken, email)
};
struct Verdict {
    std::optional<bool> ok;
    std::optional<QString> message;
    JSON_FIELDS(Verdict, ok, message)
};
struct UploadAnswer {
    std::optional<QString> url;
    JSON_FIELDS(UploadAnswer, url)
};
struct PhoneList {
    QList<AccountClient::Phone> phones;
    JSON_FIELDS(PhoneList, phones)
};

// Made when it is first needed.
QString knownDevice() {
    // Two threads that ask for the first time together would otherwise each create an ID, and one
    // of them would go on using the ID that was overwritten.
    static std::mutex lock;
    const std::lock_guard guard(lock);
    if (const auto known = Preferences::accountDeviceID.stored()) return *known;
    const QString created = QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    Preferences::accountDeviceID.set(created);
    return created;
}

QString base64url(const QByteArray& data) {
    return QString::fromLatin1(data.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals));
}

// By RFC 7636, the server learns this first and the verifier only with the code: nobody else can use the
// code.
QString challengeFor(const QString& verifier) {
    // The hash comes as hexadecimal text, but the challenge is made from its 32 raw bytes, so it
    // is converted back first.
    return base64url(Hashing::hexToBytes(SHA256::hex(verifier.toUtf8())));
}

// The same content under the same name has the same key, so that the server can tell a repetition.
QByteArray idempotencyKey(const QByteArray& data, const QString& name) {
    return SHA256::hex(data).toLatin1() + '+' + name.toUtf8();
}

// Reads the token from the request itself, because the stored one may have changed while the
// request was under way. Nothing means that the request was made without one, as in finishLink().
std::optional<QString> tokenOf(const HTTPClient::Request& request) {
    for (const auto& [name, value] : request.headers)
        if (name == "Authorization") return QString::fromUtf8(value.mid(bearer.size()));
    return std::nullopt;
}

void setJSON(HTTPClient::Request& request, const QByteArray& body) {
    request.headers.emplaceBack("Content-Type", "application/json");
    request.body = body;
}

// A server may also refuse with an answer that looks like success. One that can't be read is success.
void requireAccepted(const QByteArray& answer) {
    Verdict told;
    try {
        told = fromJSON<Verdict>(parseJSON(answer));
    } catch (const TMError&) {
        return;
    }
    // Only an explicit false is a refusal; an absent value is unequal to false as well and so
    // counts as accepted.
    if (told.ok != false) return;
    // The server's message comes in one language, so it stands for both.
    throw AccountError::server(
        200, told.message ? LText{*told.message, *told.message} : text(u"Abgelehnt."_s, u"Refused."_s));
}

// For places where a line break would begin a new header.
QString withoutControls(QString text) {
    text.removeIf([](QChar c) { return c < u' ' || c == QChar(0x7f); });
    return text;
}

// Two parts, the target path and then the file's bytes. A quotation mark would end the file name
// early, so a"b.pdf is sent as a_b.pdf. The spare 1000 bytes are for the part headers, so that
// large data is seldom copied again.
QByteArray form(const QByteArray& boundary, const QString& path, const QString& fileName,
                const QByteArray& data) {
    const bool isPDF = fileName.endsWith(u".pdf", Qt::CaseInsensitive);
    const QString quoted = withoutControls(fileName).replace(u'"', u'_');
    QByteArray body;
    body.reserve(data.size() + 1000);
    body += "--" + boundary + "\r\nContent-Disposition: form-data; name=\"path\"\r\n\r\n" + path.toUtf8() +
            "\r\n";
    body += "--" + boundary + "\r\nContent-Disposition: form-data; name=\"file\"; filename=\"" +
            quoted.toUtf8() +
            "\"\r\nContent-Type: " + (isPDF ? "application/pdf" : "application/octet-stream") + "\r\n\r\n";
    body += data;
    body += "\r\n--" + boundary + "--\r\n";
    return body;
}

// The ending counts towards the limit: 100 characters cut to 80 with an ellipsis are the first 79
// and the ellipsis. The ending must not be longer than the limit.
QString shortened(const QString& text, qsizetype most, const QString& ending) {
    const QStringList characters = Text::characters(text);
    if (characters.size() <= most) return text;
    return characters.first(most - ending.size()).join(QString()) + ending;
}

}  // namespace

std::optional<QUrl> AccountClient::defaultServer() {
    const QUrl server(Preferences::accountServer.value());
    return server.host().isEmpty() ? std::nullopt : std::optional(server);
}

AccountClient::AccountClient(std::optional<QUrl> baseURL, HTTPClient http, std::unique_ptr<TokenStore> store)
    : baseURL(std::move(baseURL)), http(std::move(http)), tokens(std::move(store)) {}

// Reaches every request that request() has made, since they share this one object. The farewell in
// signOut() is exempt.
void AccountClient::stop() {
    stopped->cancel();
}

QString AccountClient::deviceID() const {
    return knownDevice();
}

std::optional<QString> AccountClient::token() {
    return tokens.token();
}

// noteAnswer() has the store forget a revoked token but leaves the address, whereas signOut()
// removes both. An address without a token therefore tells a lost sign-in from a wanted one.
bool AccountClient::needsNewSignIn() {
    return !token() && email() && tokens.isRefused();
}

std::optional<QString> AccountClient::email() const {
    return Preferences::accountEmail.stored();
}

std::optional<QString> AccountClient::account() const {
    return tokens.isMissing() ? std::nullopt : email();
}

void AccountClient::noteEmail(const QString& email) {
    Preferences::accountEmail.set(email);
}

// The mark names the token it was made for, so a new token is not rejected even while the old mark
// still stands.
bool AccountClient::isRejected() {
    const auto present = token();
    const std::lock_guard guard(lock);
    return present && present == rejectedToken;
}

void AccountClient::setTokenObserver(std::function<void()> observer) {
    tokens.setObserver(std::move(observer));
}

HTTPClient::Request AccountClient::request(const QByteArray& method, const QString& path) const {
    const QString none = u"Kein Server eingestellt."_s;
    if (!baseURL) throw AccountError::transport({none, none});
    return {.method = method, .url = HTTPClient::below(*baseURL, path), .patience = 120s, .cancel = stopped};
}

// The token is read once, here; a later change does not alter a request already made.
HTTPClient::Request AccountClient::authorized(const QByteArray& method, const QString& path) {
    auto made = request(method, path);
    const auto secret = token();
    if (!secret) throw AccountError(Reason::notLinked);
    made.headers.emplaceBack("Authorization", bearer + secret->toUtf8());
    return made;
}

QByteArray AccountClient::send(const HTTPClient::Request& request) {
    HTTPClient::Answer answer;
    try {
        answer = http.send(request);
    } catch (const TMError& error) {
        // A cancelled request is passed on as it is, so that callers can tell it from a failed
        // connection.
        if (error.isCancelled()) throw;
        throw AccountError::transport(error.text());
    }
    const bool isDone = answer.status >= 200 && answer.status < 300;
    const auto failure =
        isDone ? std::nullopt : std::optional(AccountError::answered(answer.status, answer.body));
    // Comes before the throw, so that a refused token is noted even though the caller only sees an
    // exception.
    if (const auto used = tokenOf(request)) noteAnswer(*used, failure);
    if (failure) throw *failure;
    return answer.body;
}

// A revoked token is forgotten, while one that is not linked stays and is only marked. Success
// with the same token lifts the mark. Other failures, such as a server error, say nothing about
// the token and change nothing. Each step names the token that was used, so a late answer can't
// harm a newer one.
void AccountClient::noteAnswer(const QString& used, const std::optional<AccountError>& failure) {
    if (failure && failure->reason() == Reason::revoked) tokens.forget(used);
    const std::lock_guard guard(lock);
    if (failure && failure->reason() == Reason::notLinked)
        rejectedToken = used;
    else if (!failure && rejectedToken == used)
        rejectedToken.reset();
}

// --- linking ---

QString AccountClient::checkCode(const QString& challenge) {
    // A challenge that begins with abcdefgh is shown as ABCD-EFGH; the rest is left out.
    const QString code = challenge.toUpper();
    return code.size() < 8 ? code : code.left(4) + u'-' + code.mid(4, 4);
}

// Each call replaces the pending verifier, so only the latest link can be finished. The 32 random
// bytes become 43 characters, the least that RFC 7636 allows. The page learns only the challenge;
// the verifier stays here until finishLink().
std::optional<QUrl> AccountClient::beginLink(const QString& macName) {
    QByteArray random(32, Qt::Uninitialized);
    const std::lock_guard guard(lock);
    if (!baseURL || RAND_bytes(reinterpret_cast<unsigned char*>(random.data()), int(random.size())) != 1)
        return std::nullopt;
    const QString verifier = base64url(random), challenge = challengeFor(verifier);
    pendingVerifier = verifier;
    pendingCheckCode = checkCode(challenge);
    const QUrl page = HTTPClient::below(
        *baseURL, u"link"_s, {{u"device"_s, deviceID()}, {u"name"_s, macName}, {u"challenge"_s, challenge}});
    return page.isValid() ? std::optional(page) : std::nullopt;
}

std::optional<QString> AccountClient::linkCheckCode() const {
    const std::lock_guard guard(lock);
    return pendingCheckCode;
}

// Accepts a link of the app's own schemes with the host "linked", such as one ending in
// linked?code=abc, which gives abc. An absent or empty code gives nothing.
std::optional<QString> AccountClient::linkCode(const QUrl& url) {
    if (!schemes.contains(url.scheme()) || url.host() != u"linked") return std::nullopt;
    const QString code = QUrlQuery(url).queryItemValue(u"code"_s, QUrl::FullyDecoded);
    return code.isEmpty() ? std::nullopt : std::optional(code);
}

void AccountClient::finishLink(const QString& code) {
    std::optional<QString> verifier;
    {
        const std::lock_guard guard(lock);
        // Copied, so that the lock is free during the request: that can take long, and beginLink()
        // and linkCheckCode() need the lock meanwhile.
        verifier = pendingVerifier;
    }
    if (!verifier)
        throw AccountError::server(400, text(u"Verknüpfung bitte in der App neu starten."_s,
                                             u"Please start linking again in the app."_s));
    auto made = request("POST", u"api/v1/devices/token"_s);
    setJSON(made, jsonText(toJSON(TokenRequest{code, *verifier, deviceID()}), false));
    const auto answer = fromJSON<TokenAnswer>(parseJSON(send(made)));
    // There is no address while the token changes: whoever finds the same one before and after has asked for
    // the token that belongs to it.
    Preferences::accountEmail.remove();
    tokens.set(answer.deviceToken);
    if (!answer.email.value_or(QString()).isEmpty()) Preferences::accountEmail.set(*answer.email);
    const std::lock_guard guard(lock);
    // The verifier is cleared only after success, so a failed request can be tried again with the
    // same one.
    if (pendingVerifier != verifier) return;  // another link has begun
    pendingVerifier.reset();
    pendingCheckCode.reset();
}

void AccountClient::signOut() {
    try {
        // Made before the token is removed below, since it needs it. Without a token this throws,
        // and only the local part remains.
        auto made = authorized("DELETE", u"api/v1/devices/self"_s);
        made.patience = 10s;
        made.cancel = nullptr;
        // The thread gets copies of the client and the request and nothing of this object, which
        // may be gone before the answer comes. It calls http.send() directly, because send() would
        // note the answer here.
        std::thread([http = http, made] {
            try {
                http.send(made);
            } catch (const std::exception&) {
                // Signed out here all the same.
            }
        }).detach();
    } catch (const AccountError&) {
        // Then there is nobody to tell.
    }
    tokens.set(std::nullopt);
    Preferences::accountEmail.remove();
}

// --- reports ---

AccountClient::Profile AccountClient::profile() {
    return fromJSON<Profile>(parseJSON(send(authorized("GET", u"api/v1/me"_s))));
}

std::optional<QString> AccountClient::upload(const QString& file, const QString& path,
                                             const std::optional<QString>& account) {
    QByteArray data;
    try {
        data = readFile(file, uploadLimit);
    } catch (const TMError& error) {
        if (error.errorNumber() == EFBIG) throw AccountError(Reason::tooLarge);
        throw;
    }
    const QString target = withoutControls(path);
    const QByteArray boundary = "tm-" + QUuid::createUuid().toByteArray(QUuid::WithoutBraces).toUpper();
    auto made = authorized("POST", u"api/v1/upload"_s);
    // Compared after authorized() has read the token. finishLink() removes the address while the
    // token changes, so finding the expected address here means that the token in the request
    // belongs to that account.
    if (account && this->account() != account) throw AccountError(Reason::notLinked);
    made.headers.emplaceBack("Content-Type", "multipart/form-data; boundary=" + boundary);
    // Made from the content and the target and not from the body, whose boundary is new each time:
    // a repeated upload keeps its key.
    made.headers.emplaceBack("Idempotency-Key", idempotencyKey(data, target));
    made.body = form(boundary, target, Paths::name(file), data);
    const QByteArray answer = send(made);
    requireAccepted(answer);
    try {
        return fromJSON<UploadAnswer>(parseJSON(answer)).url;
    } catch (const TMError&) {
        return std::nullopt;  // it arrived; only the link is missing
    }
}

void AccountClient::mail(const MailRequest& mail) {
    auto made = authorized("POST", u"api/v1/mail"_s);
    setJSON(made, jsonText(toJSON(mail), false));
    // The key covers the whole JSON text, so the same mail sent twice has the same key, and any
    // change to it gives another.
    made.headers.emplaceBack("Idempotency-Key", idempotencyKey(*made.body, u"mail"_s));
    requireAccepted(send(made));
}

// --- phones ---

QByteArray AccountClient::pushBody(PushKind kind, const QString& title, const QString& body,
                                   const QString& tag, Date at) {
    const QString ellipsis = u"…"_s;
    const QString shown = shortened(title.trimmed(), 80, ellipsis);
    return jsonText(Json{{"kind", toJSON(kind)},
                         {"title", toJSON(shown.isEmpty() ? u"Vasterline"_s : shown)},
                         {"body", toJSON(shortened(body, 300, ellipsis))},
                         {"tag", toJSON(shortened(tag, 80, {}))},
                         {"at", qint64(secondsSince1970(at))}},
                    false);
}

// Gives the number the server names as sent. The request has succeeded by the time that is read,
// so an answer without a readable number gives 0 and not an error.
int AccountClient::notify(PushKind kind, const QString& title, const QString& body, const QString& tag,
                          Date at) {
    auto made = authorized("POST", u"api/v1/devices/self/notify"_s);
    made.patience = shortPatience;
    setJSON(made, pushBody(kind, title, body, tag, at));
    const QByteArray answer = send(made);
    try {
        const Json told = parseJSON(answer);
        return told.is_object() && told.contains("sent") ? fromJSON<int>(told["sent"]) : 0;
    } catch (const TMError&) {
        return 0;
    }
}

AccountClient::PairCode AccountClient::pairCode(const std::optional<QString>& previous) {
    auto made = authorized("POST", u"api/v1/devices/self/pair-code"_s);
    made.patience = shortPatience;
    Json body = Json::object();
    if (previous) body["previous"] = toJSON(*previous);
    setJSON(made, jsonText(body, false));
    const auto code = fromJSON<PairCode>(parseJSON(send(made)));
    const QUrl url(code.url);
    // The link has to use https and lead to the same host as the request; an answer with any other
    // link is treated like a failed connection.
    if (url.scheme() != u"https" || url.host() != made.url.host())
        throw AccountError::transport({u"pair url"_s, u"pair url"_s});
    return code;
}

void AccountClient::cancelPairCode(const QString& code) {
    auto made = authorized("POST", u"api/v1/devices/self/pair-code/cancel"_s);
    made.patience = shortPatience;
    setJSON(made, jsonText(Json{{"code", toJSON(code)}}, false));
    send(made);
}

QList<AccountClient::Phone> AccountClient::phones() {
    auto made = authorized("GET", u"api/v1/devices/self/phones"_s);
    made.patience = shortPatience;
    const Json answer = parseJSON(send(made));
    // The list may come bare or as an object with the field "phones"; both are read.
    return answer.is_array() ? fromJSON<QList<Phone>>(answer) : fromJSON<PhoneList>(answer).phones;
}

// Without an ID the request goes to the whole list and so removes every phone; callers must not
// pass nothing by accident.
void AccountClient::removePhone(const std::optional<QString>& id) {
    const QString all = u"api/v1/devices/self/phones"_s;
    auto made = authorized("DELETE", id ? all + u'/' + HTTPClient::encoded(*id) : all);
    made.patience = shortPatience;
    send(made);
}
