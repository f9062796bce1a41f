#pragma once

#include <QTemporaryDir>

#include "Account/UpdateCheck.h"

// Renews the application where it runs from a folder of its own: loads a release, checks it and lays it down
// beside the installed one. The swap happens when the application has quit (UpdateSwap).
//
// Only a folder that its maker has signed is ever replaced, and only by one of the same maker. A program that
// a package has installed, or that somebody has just built, is not ours to replace.
//
// Nothing here is for the main thread.
namespace UpdateInstaller {

inline const QString appFileName = u"Vasterline.app"_s;
inline const QString legacyAppFileName = u"Tallowmere.app"_s;  // of earlier releases

class Failure : public TMError {
public:
    enum class Reason {
        notAnImage,
        wrongApp,
        notWritable,
        other,
        noChecksum,
        sizeMismatch,
        checksumMismatch,
        noAppInside,
        notNewer,
    };
    // The detail completes the text for people; for `other` it is the text.
    explicit Failure(Reason reason, const LText& detail = {});
    Reason reason() const { return reason_; }

private:
    Reason reason_;
};

// The folder that holds the running program.
QString installedFolder();

// Who signed a release folder, as a text that tells one maker from another; none when nobody did.
std::optional<QString> teamID(const QString& folder);

// Whether the folder can be renewed at all: not that of a package, nor one that nobody has signed.
bool canReplace(const QString& installed);

// A checked download, deleted with the object.
struct Image {
    std::unique_ptr<QTemporaryDir> folder;
    QString path;
};
Image download(const UpdateCheck::Info& info, const HTTPClient& http = HTTPClient(),
               const std::shared_ptr<const CancelToken>& cancel = nullptr);
void verifyDownload(const QString& image, const UpdateCheck::Info& info);

// Gives the folder of the checked new version. Never twice at once.
QString stage(const QString& image, const QString& installed, const QString& identifier,
              const std::optional<QString>& currentBuild);

QString findApp(const QString& folder, const QString& identifier);
void validate(const QString& app, const QString& identifier, const std::optional<QString>& currentBuild);

}  // namespace UpdateInstaller
