/*
 * Checks the token that a request brings against the lasting one and, if there is one, the interim
 * one. Cookie and header both end in matches, which compares in constant time.
 */
#include "TallowmereRemote/RemoteAuth.h"

#include <QRandomGenerator>

bool RemoteAuth::isAuthorized(const HTTPRequest& request) const {
    const auto cookies = request.cookies();
    // A cookie that doesn't match is no refusal yet: the header may still hold a valid token.
    if (const auto cookie = cookies.constFind(cookieName); cookie != cookies.constEnd() && matches(*cookie))
        return true;
    const QString header = request.header(u"authorization"_s).value_or(QString());
    const auto bearer = "Bearer "_L1;
    return header.startsWith(bearer) && matches(header.mid(bearer.size()));
}

bool RemoteAuth::needsNewCookie(const HTTPRequest& request) const {
    // The temporary object knows the interim token as its only one, so a request that brings just
    // the lasting token gives false.
    return interim && RemoteAuth{*interim}.isAuthorized(request);
}

bool RemoteAuth::matches(const std::optional<QString>& candidate) const {
    if (!candidate) return false;
    const auto equals = [&](const QString& own) {
        return constantTimeEquals(candidate->toUtf8(), own.toUtf8());
    };
    return equals(token) || (interim && equals(*interim));
}

QString RemoteAuth::sessionCookie() const {
    // This is the lasting token even when the request came with the interim one; that is how a
    // phone changes over.
    return cookieName + u'=' + token + "; Path=/; Max-Age=31536000; HttpOnly; SameSite=Strict"_L1;
}

QString RemoteAuth::generateToken() {
    std::array<quint32, 8> random;
    QRandomGenerator::system()->fillRange(random.data(), random.size());
    // 32 bytes give 44 characters of Base64, of which the last is "=", so 43 remain.
    return QString::fromLatin1(QByteArray(reinterpret_cast<const char*>(random.data()), sizeof random)
                                   .toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals));
}

bool RemoteAuth::constantTimeEquals(const QByteArray& a, const QByteArray& b) {
    if (a.size() != b.size()) return false;
    uchar difference = 0;
    // Differences are collected and the loop runs to the end; only unequal lengths return early.
    for (qsizetype i = 0; i < a.size(); ++i) difference |= uchar(a[i]) ^ uchar(b[i]);
    return difference == 0;
}
