#pragma once

#include "Support/HTTPClient.h"
#include "Support/JSON.h"

// Finds out whether a newer version of the application has been published.
namespace UpdateCheck {

constexpr std::chrono::hours interval(24);  // between checks that nobody asked for

// One release, as the server describes it.
struct Info {
    QString version;
    std::optional<QString> build;
    QString url;
    std::optional<QString> notes, notesEn;  // one item a line
    std::optional<QString> date;
    std::optional<QString> minMacOS;
    std::optional<qint64> size;
    std::optional<QString> sha256;  // in lower case

    QStringList noteLines() const;  // in the interface language
    // None unless it leads to a trusted host.
    std::optional<QUrl> downloadURL() const;

    JSON_FIELDS(Info, version, build, url, notes, notesEn, date, minMacOS, size, sha256)
    bool operator==(const Info&) const = default;
};

// Asks the server, and an older one when that gives no answer. None when there is nothing newer. Throws
// TMError when nobody answers. Blocks; not for the main thread.
std::optional<Info> fetch(const QString& current, const std::optional<QString>& currentBuild,
                          const HTTPClient& http = HTTPClient(),
                          const std::shared_ptr<const CancelToken>& cancel = nullptr);

struct SystemVersion {
    qint64 major = 0, minor = 0, patch = 0;
    auto operator<=>(const SystemVersion&) const = default;
};

// The release in an answer of the server, if it is one for this computer. A release that asks for another
// system's version never is: this system passes 0.0.0.
std::optional<Info> newer(const QByteArray& feed, const QString& current,
                          const std::optional<QString>& currentBuild, SystemVersion system = {});

bool isNewer(const QString& version, const QString& than);

}  // namespace UpdateCheck
