#pragma once

#include "Account/AccountError.h"
#include "Account/AccountProfile.h"
#include "Account/MailRequest.h"
#include "Account/TokenCache.h"
#include "Support/Date.h"
#include "Support/HTTPClient.h"

// This computer's side of the web account. Whatever asks the server blocks until it has answered or the time
// is up, throws AccountError when it did not do as asked, and is not for the main thread. Everything else
// returns at once, on any thread.
class AccountClient {
public:
    using Profile = AccountProfile;

    enum class PushKind { cardSafe, copyFailed, driveFull, needsAttention };

    struct PairCode {
        QString code;
        QString url;           // a phone that opens it is linked with this computer
        double expiresAt = 0;  // in seconds since 1970
        JSON_FIELDS(PairCode, code, url, expiresAt)
        bool operator==(const PairCode&) const = default;
    };
    struct Phone {
        QString id;
        std::optional<QString> name;
        std::optional<double> createdAt, lastSeen;  // in seconds since 1970
        JSON_FIELDS(Phone, id, name, createdAt, lastSeen)
        bool operator==(const Phone&) const = default;
    };

    static constexpr qint64 uploadLimit = 30 * 1024 * 1024;
    static constexpr qint64 mailAttachmentLimit = 20 * 1024 * 1024;

    // Of the addresses by which the browser comes back to the application.
    static inline const QStringList schemes{u"vasterline"_s, u"tallowmere"_s};

    // The server that the user has set (preference "account.server"). As shipped there is none.
    static std::optional<QUrl> defaultServer();

    explicit AccountClient(std::optional<QUrl> baseURL = defaultServer(), HTTPClient http = HTTPClient(),
                           std::unique_ptr<TokenStore> tokens = std::make_unique<TokenStore>());

    // Ends every request under way and all to come with TMError::cancelled, when the application quits.
    void stop();

    const std::optional<QUrl> baseURL;
    QString deviceID() const;

    // The secret by which the server knows this computer; none when it is not linked. The main thread does
    // not wait for the keyring: it gets what is known, and the observer is called once there is more.
    std::optional<QString> token();
    bool isLinked() { return token().has_value(); }
    // An account was linked, but the keyring does not give its token.
    bool needsNewSignIn();
    std::optional<QString> email() const;
    // The account that is linked, by its address, also while the keyring is locked. None while nobody is
    // signed in, while that changes, and as long as the server has not told the address.
    std::optional<QString> account() const;
    void noteEmail(const QString& email);  // when linking did not tell it
    // The server did not take the token when it was last asked, as if nobody was signed in.
    bool isRejected();
    // Called on the main thread whenever a token has come or gone.
    void setTokenObserver(std::function<void()> observer);

    // Linking. The user opens the address in the browser, compares the check code and signs in there. The
    // browser comes back to the application with an address that holds a code.
    std::optional<QUrl> beginLink(const QString& macName);  // none without a server
    std::optional<QString> linkCheckCode() const;
    static std::optional<QString> linkCode(const QUrl& url);  // none when it has nothing to do with linking
    void finishLink(const QString& code);                     // blocks
    void signOut();                                           // the server is told in the background

    Profile profile();
    // Gives the link to the stored file, if the server tells it. Also throws what reading the file throws.
    // With an account, the file goes to nobody else.
    std::optional<QString> upload(const QString& file, const QString& path,
                                  const std::optional<QString>& account = std::nullopt);
    void mail(const MailRequest& request);

    // Tells the user's phones; gives how many got it.
    int notify(PushKind kind, const QString& title, const QString& body, const QString& tag, Date at);
    PairCode pairCode(const std::optional<QString>& previous);
    void cancelPairCode(const QString& code);
    QList<Phone> phones();
    void removePhone(const std::optional<QString>& id);  // none: all of them

    const HTTPClient& client() const { return http; }  // for whoever else talks to this server

    static QString checkCode(const QString& challenge);
    static QByteArray pushBody(PushKind kind, const QString& title, const QString& body, const QString& tag,
                               Date at);

private:
    HTTPClient::Request request(const QByteArray& method, const QString& path) const;
    HTTPClient::Request authorized(const QByteArray& method, const QString& path);
    QByteArray send(const HTTPClient::Request& request);
    void noteAnswer(const QString& token, const std::optional<AccountError>& failure);

    const HTTPClient http;
    const std::shared_ptr<CancelToken> stopped = std::make_shared<CancelToken>();
    TokenCache tokens;

    mutable std::mutex lock;  // guards what follows
    std::optional<QString> pendingVerifier, pendingCheckCode;
    std::optional<QString> rejectedToken;
};

constexpr auto rawValues(AccountClient::PushKind) {
    using Kind = AccountClient::PushKind;
    return std::array{
        RawName<Kind>{Kind::cardSafe, "card-safe"}, RawName<Kind>{Kind::copyFailed, "copy-failed"},
        RawName<Kind>{Kind::driveFull, "drive-full"}, RawName<Kind>{Kind::needsAttention, "needs-attention"}};
}
