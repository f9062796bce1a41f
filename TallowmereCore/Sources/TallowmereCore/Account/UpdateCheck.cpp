/*
 * Fetches a feed, reads it into an Info and decides whether that release is worth offering.
 * fetch() takes the first server whose answer can be parsed and hands the body to newer(), which
 * checks address, build or version, and system in that order. Anything that fails a check comes
 * out as none; an exception is kept for the case that no server gave a usable answer, or that the
 * caller cancelled.
 */
#include "Account/UpdateCheck.h"

#include <QRegularExpression>

#include "Account/AccountClient.h"
#include "Platform/Preferences.h"
#include "Support/Numbers.h"
#include "Support/Text.h"

using namespace std::chrono_literals;

namespace {

using UpdateCheck::Info;

constexpr qint64 largestFeed = 65'535;

// Where releases were published before the account had a server.
std::optional<QUrl> legacyServer() {
    const QUrl server(Preferences::updatesLegacyServer.value());
    return server.host().isEmpty() ? std::nullopt : std::optional(server);
}

// Only version and address are required. Whatever else has an unexpected type counts as missing.
Info readInfo(const Json& feed) {
    // The value is assigned only after the conversion has worked, so a wrong type leaves the field
    // empty and the rest of the feed is still read.
    const auto optional = [&]<class T>(const char* key, std::optional<T>& value) {
        try {
            if (feed.contains(key)) value = fromJSON<T>(feed[key]);
        } catch (const TMError&) {
        }
    };
    Info info;
    info.version = fromJSON<QString>(feed.value("version", Json()));
    info.url = fromJSON<QString>(feed.value("url", Json()));
    std::optional<qint64> buildNumber;
    optional("build", buildNumber);
    // The feed may give the build as a number or as text: 412 and "412" both end as "412".
    if (buildNumber)
        info.build = QString::number(*buildNumber);
    else
        optional("build", info.build);
    optional("notes", info.notes);
    optional("notesEn", info.notesEn);
    optional("date", info.date);
    optional("minMacOS", info.minMacOS);
    optional("size", info.size);
    optional("sha256", info.sha256);
    // verifyDownload() compares the text as it stands, so digests in capitals have to be lowered
    // here.
    if (info.sha256) info.sha256 = info.sha256->toLower();
    return info;
}

std::optional<Info> parse(const QByteArray& feed) {
    try {
        const Json json = parseJSON(feed);
        return json.is_object() ? std::optional(readInfo(json)) : std::nullopt;
    } catch (const TMError&) {
        return std::nullopt;
    }
}

// "1.2.3-beta4" reads as 1, 2, 3, and so does "v1.2.3".
QList<qint64> numbers(const QString& version) {
    // The first digit starts the match and the first character that is neither digit nor dot ends
    // it, which leaves out "-beta4". Without a digit the list is empty.
    static const QRegularExpression dotted(u"[0-9][0-9.]*"_s);
    QList<qint64> numbers;
    for (const QString& piece : dotted.match(version).captured().split(u'.', Qt::SkipEmptyParts))
        numbers << Numbers::whole(piece).value_or(0);
    return numbers;
}

UpdateCheck::SystemVersion systemVersion(const QString& text) {
    QList<qint64> numbers;
    for (const QString& piece : text.split(u'.', Qt::SkipEmptyParts))
        numbers << Numbers::whole(piece).value_or(0);
    // Parts that are not there count as 0, so "13" is 13.0.0. Further ones are ignored.
    return {numbers.value(0), numbers.value(1), numbers.value(2)};
}

}  // namespace

QStringList Info::noteLines() const {
    const bool isEnglish = uiLanguage() == ReportLanguage::en;
    const auto& first = isEnglish ? notesEn : notes;
    const auto& second = isEnglish ? notes : notesEn;
    static const QRegularExpression lineBreak(u"[\\n\\v\\f\\r\\x{85}\\x{2028}\\x{2029}]"_s);
    QStringList lines;
    // The other language steps in only when the first is missing, not when it is empty. The two
    // characters of a "\r\n" split off an empty line, which is dropped below.
    for (const QString& line : first.value_or(second.value_or(QString())).split(lineBreak)) {
        QString shown = Text::trimmed(line);
        if (shown.startsWith(u"- ") || shown.startsWith(u"• ")) shown.remove(0, 2);
        if (!shown.isEmpty()) lines << shown;
    }
    return lines;
}

std::optional<QUrl> Info::downloadURL() const {
    const QUrl address(url, QUrl::StrictMode);
    if (!HTTPClient::isSecure(address)) return std::nullopt;
    // The host must be equal to that of a known server; a subdomain of it does not count.
    for (const auto& server : {AccountClient::defaultServer(), legacyServer()})
        if (server && server->host() == address.host()) return address;
    return std::nullopt;
}

bool UpdateCheck::isNewer(const QString& version, const QString& than) {
    QList<qint64> a = numbers(version), b = numbers(than);
    const qsizetype length = std::max(a.size(), b.size());
    // The shorter list is filled up with zeros, so "1.2" and "1.2.0" are equal and neither is
    // newer.
    a.resize(length), b.resize(length);
    // Asks whether the second version comes before the first, number by number: 1.9 is below 1.10,
    // which a comparison of texts would get wrong.
    return std::lexicographical_compare(b.begin(), b.end(), a.begin(), a.end());
}

std::optional<Info> UpdateCheck::newer(const QByteArray& feed, const QString& current,
                                       const std::optional<QString>& currentBuild, SystemVersion system) {
    const auto info = parse(feed);
    if (!info || !info->downloadURL()) return std::nullopt;
    const auto build = Numbers::whole(info->build.value_or(QString()));
    const auto installed = Numbers::whole(currentBuild.value_or(QString()));
    // Builds decide when both are whole numbers, whatever the versions say: 413 beats 412 even
    // under the same version. If one is missing, the versions are compared.
    if (!(build && installed ? *build > *installed : isNewer(info->version, current))) return std::nullopt;
    if (info->minMacOS && system < systemVersion(*info->minMacOS)) return std::nullopt;
    return info;
}

std::optional<Info> UpdateCheck::fetch(const QString& current, const std::optional<QString>& currentBuild,
                                       const HTTPClient& http,
                                       const std::shared_ptr<const CancelToken>& cancel) {
    QList<QUrl> feeds;
    if (const auto server = AccountClient::defaultServer())
        feeds << HTTPClient::below(*server, u"download/latest.json"_s);
    if (const auto server = legacyServer()) feeds << HTTPClient::below(*server, u"download/version.json"_s);
    for (const QUrl& feed : std::as_const(feeds)) {
        try {
            const auto answer = http.send({.url = feed,
                                           .headers = {{"User-Agent", "Vasterline/" + current.toUtf8()}},
                                           .patience = 15s,
                                           .limit = largestFeed,
                                           .followRedirects = true,
                                           .cancel = cancel});
            // The first feed that can be read settles it, also when it offers nothing newer.
            // Another status or an unreadable body leads on to the next server.
            if (answer.status == 200 && parse(answer.body)) return newer(answer.body, current, currentBuild);
        } catch (const TMError& error) {
            // Without this a cancelled check would go on to the next server.
            if (error.isCancelled()) throw;
        }
    }
    throw TMError::message(
        text(u"Die Download-Seite ist nicht erreichbar."_s, u"The download page cannot be reached."_s));
}
