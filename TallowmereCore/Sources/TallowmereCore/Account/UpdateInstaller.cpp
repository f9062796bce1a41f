/*
 * Brings a published release from the server to a staged folder beside the installed one, ready to
 * be swapped in. download() gives an image whose size and digest fit the feed. stage() unpacks it
 * into a private folder next to the installation, sets the modes, finds the app, checks
 * identifier, build, signer and libraries, and only then moves it to its fixed staging place. A
 * step that fails throws, and the temporary folders go with their owners; the installed version is
 * not touched here.
 */
#include "Account/UpdateInstaller.h"

#include <errno.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>

#include "Account/Release.h"
#include "Files/RawIO.h"
#include "Files/SaveProblems.h"
#include "Hashing/Hashing.h"
#include "Platform/FileIO.h"
#include "Platform/FolderWalk.h"
#include "Support/Numbers.h"
#include "Support/Paths.h"
#include "Volumes/Shell.h"

using namespace std::chrono_literals;

namespace {

using UpdateInstaller::Failure;
using Reason = Failure::Reason;

constexpr qint64 largestRelease = 4'000'000'000;
const QString unpackedPrefix = u".Vasterline-Update-"_s;

LText both(const QString& text) {
    return {text, text};
}

// The detail fills the %1, or is the whole message for Reason::other. The reasons without a
// placeholder ignore it.
LText textOf(Reason reason, const LText& detail) {
    switch (reason) {
        case Reason::notAnImage:
            return text(u"Die DMG ließ sich nicht öffnen: %1"_s, u"The DMG could not be opened: %1"_s,
                        detail);
        case Reason::wrongApp:
            return text(u"Die DMG enthält eine andere App (%1)."_s, u"The DMG contains another app (%1)."_s,
                        detail);
        case Reason::notWritable:
            return text(u"Kein Schreibrecht für %1. Bitte im Browser laden und von Hand installieren."_s,
                        u"No write access to %1. Please download in the browser and install by hand."_s,
                        detail);
        case Reason::other:
            return detail;
        case Reason::noChecksum:
            return text(u"Die Download-Seite nennt keine Prüfsumme. Bitte im Browser laden."_s,
                        u"The download page gives no checksum. Please download in the browser."_s);
        case Reason::sizeMismatch:
            return text(u"Der Download ist unvollständig."_s, u"The download is incomplete."_s);
        case Reason::checksumMismatch:
            return text(u"Der Download stimmt nicht mit der Prüfsumme überein und wurde verworfen."_s,
                        u"The download does not match its checksum and was discarded."_s);
        case Reason::noAppInside:
            return text(u"In der DMG ist keine Vasterline-App."_s,
                        u"There is no Vasterline app in the DMG."_s);
        case Reason::notNewer:
            return text(u"Die geladene Version ist nicht neuer als die installierte."_s,
                        u"The downloaded version is not newer than the installed one."_s);
    }
    return {};
}

// A folder of our own that nobody else can look into or change.
std::unique_ptr<QTemporaryDir> privateFolder(const QString& prefix) {
    // The folder is deleted with the object, so whoever holds the pointer decides how long the
    // content lives.
    auto folder = std::make_unique<QTemporaryDir>(prefix + u"XXXXXX"_s);
    if (!folder->isValid()) throw Failure(Reason::other, both(folder->errorString()));
    return folder;
}

// What lies in the way at a place of ours. Of a link only itself, never what it leads to.
void clear(const QString& path) {
    // remove() takes away a file or a link but fails on a folder, and only then is the tree
    // removed.
    if (!QFile::remove(path)) QDir(path).removeRecursively();
}

// Of stagings that a crash cut off.
void removeLeftOvers(const QString& folder) {
    // The dash at the end of the prefix keeps the finished staging, ".Vasterline-Update.app", out
    // of this pattern.
    const QStringList names = QDir(folder).entryList({unpackedPrefix + u'*'}, QDir::Dirs | QDir::Hidden);
    for (const QString& name : names) clear(folder + u'/' + name);
}

// For people, and without the system's own words where the disk is full.
Failure diskFailure(int errorNumber, const QString& path) {
    return Failure(Reason::other, SaveProblems::reason(TMError::io(path, errorNumber), path));
}

// A small file can unpack to more than the disk holds, while cards are copied. So tar asks when it has read
// that many records of 10 KiB, and is ended.
void unpack(const QString& image, const QString& folder) {
    // The limit is 1,024,000,000 / 10,240 = 100,000 records. The action runs in a shell started by
    // tar, so $PPID is tar itself, and its end gives a status other than 0. --no-overwrite-dir
    // keeps an entry for the top folder from changing the mode of our private one.
    const auto result = Shell::run(u"/bin/tar"_s,
                                   {u"--extract"_s, u"--file"_s, image, u"--directory"_s, folder,
                                    u"--no-same-owner"_s, u"--no-same-permissions"_s, u"--no-overwrite-dir"_s,
                                    u"--checkpoint=%1"_s.arg(Release::largest / 10'240),
                                    u"--checkpoint-action=exec=echo 'more than 1 GB' >&2; kill $PPID"_s},
                                   std::nullopt, 300);
    if (result.status == 0) return;
    for (const int full : {ENOSPC, EDQUOT})  // tar speaks the language of this process
        if (result.error.contains(QString::fromLocal8Bit(strerror(full)))) throw diskFailure(full, folder);
    // Whatever else stops tar, the size limit included, is reported as an image that can't be
    // opened, with tar's own words.
    throw Failure(Reason::notAnImage, both(result.error.trimmed()));
}

void setMode(const QString& path, mode_t mode) {
    if (chmod(QFile::encodeName(path).constData(), mode) != 0) throw diskFailure(errno, path);
}

bool isProgram(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) && file.read(4) == "\177ELF";
}

// The maker signs what is in the files, not their modes. With those of the archive, anybody on the way could
// lay down a version that never starts, in the place of one that does.
void setModes(const QString& folder) {
    walkFolder(folder, [&](const FolderEntry& entry) {
        const QString path = folder + u'/' + entry.path;
        if (entry.kind == FolderEntry::Kind::folder) setMode(path, 0755);
        // Links are left out, since chmod() would change what they lead to.
        if (entry.kind != FolderEntry::Kind::file) return true;
        // Readable first: isProgram() could not open a file that was unpacked with mode 0. Then
        // programs, known by their first four bytes, get 0755.
        setMode(path, 0644);
        if (isProgram(path)) setMode(path, 0755);
        return true;
    });
}

// A release for another system, or without the program, would be installed and then never start.
void requireLibraries(const QString& app) {
    const QDir folder(app);
    // The filter goes by the executable bit, so setModes() must have run. Only the top level of
    // the folder is looked at.
    const QStringList programs = folder.entryList(QDir::Files | QDir::Executable);
    for (const QString& name : programs) {
        // ldd may run code of the program it looks at, which is why stage() calls requireSigner()
        // first.
        const auto result = Shell::run(u"/usr/bin/ldd"_s, {folder.filePath(name)}, std::nullopt, 60);
        // It ends well even when something is missing.
        const QString told = QString::fromUtf8(result.output.value_or(QByteArray())) + result.error;
        // After a failed run the first line already throws and becomes the detail; otherwise only
        // a line about a missing library does.
        for (const QString& line : told.split(u'\n'))
            if (result.status != 0 || line.contains(u"not found"))
                throw Failure(Reason::other,
                              text(u"Die neue Version läuft nicht auf diesem System: %1"_s,
                                   u"The new version does not run on this system: %1"_s, line.trimmed()));
    }
    if (!programs.contains(u"Vasterline"_s)) throw Failure(Reason::noAppInside);
}

// Who made it comes first: of anybody else's release, no file is read.
void requireSigner(const QString& app, const QString& team) {
    const auto signer = UpdateInstaller::teamID(app);
    // Another maker and a broken signature get different messages. Without a signature that holds
    // signer is empty, and the test below reports damage.
    if (signer && signer != team)
        throw Failure(
            Reason::other,
            text(u"Die neue Version ist nicht vom selben Entwickler signiert und wurde verworfen."_s,
                 u"The new version is not signed by the same developer and was discarded."_s));
    if (!signer || !Release::isWhole(app))
        throw Failure(Reason::other, text(u"Die Signatur der neuen Version ist beschädigt."_s,
                                          u"The new version's signature is damaged."_s));
}

}  // namespace

Failure::Failure(Reason reason, const LText& detail)
    : TMError(TMError::message(textOf(reason, detail))), reason_(reason) {}

QString UpdateInstaller::installedFolder() {
    return QCoreApplication::applicationDirPath();
}

std::optional<QString> UpdateInstaller::teamID(const QString& folder) {
    return Release::signer(folder);
}

bool UpdateInstaller::canReplace(const QString& installed) {
    // An installation without a valid signature has no maker to compare a new version with. The
    // right to write is needed in the parent, because a swap changes the entries there and not the
    // files inside.
    return teamID(installed) && access(QFile::encodeName(Paths::parent(installed)).constData(), W_OK) == 0;
}

UpdateInstaller::Image UpdateInstaller::download(const UpdateCheck::Info& info, const HTTPClient& http,
                                                 const std::shared_ptr<const CancelToken>& cancel) {
    const auto url = info.downloadURL();
    if (!url) throw Failure(Reason::other, both(u"URL"_s));
    if (!info.sha256) throw Failure(Reason::noChecksum);

    // The image owns its folder, so the download disappears when anything below throws, and
    // otherwise when the caller lets go of the image.
    Image image{privateFolder(QDir::tempPath() + u"/Vasterline-Update-"_s)};
    image.path = image.folder->filePath(u"release"_s);
    const auto file = std::make_shared<RawIO::File>(RawIO::createExclusive(image.path));
    HTTPClient::Answer answer;
    try {
        answer =
            http.send({.url = *url,
                       .limit = std::clamp<qint64>(info.size.value_or(largestRelease), 0, largestRelease),
                       .followRedirects = true,
                       .cancel = cancel,
                       .receive = [file](const QByteArray& piece) {
                           RawIO::writeFully(file->fd(), piece.constData(), size_t(piece.size()));
                       }});
    } catch (const TMError& error) {
        // Without an error number it is no failure of the disk, and the error goes on unchanged.
        if (error.errorNumber() == 0) throw;
        throw diskFailure(error.errorNumber(), image.folder->path());
    }
    if (answer.status != 200) throw Failure(Reason::other, both(u"HTTP"_s));
    verifyDownload(image.path, info);
    return image;
}

void UpdateInstaller::verifyDownload(const QString& image, const UpdateCheck::Info& info) {
    // 64 hex digits make a SHA-256. A text of another length can't match and counts as no checksum
    // at all.
    if (!info.sha256 || info.sha256->size() != 64) throw Failure(Reason::noChecksum);
    const auto status = RawIO::stat(image);
    // Compared before hashing, so a download cut short is called incomplete and not corrupt.
    // Without a size in the feed the digest alone decides.
    if (info.size && (!status || status->st_size != *info.size)) throw Failure(Reason::sizeMismatch);
    if (SHA256::ofFile(image) != *info.sha256) throw Failure(Reason::checksumMismatch);
}

QString UpdateInstaller::stage(const QString& image, const QString& installed, const QString& identifier,
                               const std::optional<QString>& currentBuild) {
    const QString place = Paths::parent(installed);
    const auto team = teamID(installed);
    // The installed maker is kept here, to be compared with the new one in requireSigner().
    if (!team || !canReplace(installed)) throw Failure(Reason::notWritable, both(place));

    // Before our own folder is made, since that one has the same prefix and would be removed too.
    removeLeftOvers(place);
    // Beside the installation and not in the system's temporary folder, because an exchange works
    // only within one file system.
    const auto unpacked = privateFolder(place + u'/' + unpackedPrefix);
    unpack(image, unpacked->path());
    setModes(unpacked->path());
    const QString app = findApp(unpacked->path(), identifier);
    validate(app, identifier, currentBuild);
    requireSigner(app, *team);
    requireLibraries(app);

    // Exchanged and not renamed: that is how the swap will do it, and not every file system can.
    const QString staged = place + u"/.Vasterline-Update.app"_s;
    clear(staged);
    // An exchange needs something on both sides, hence the empty folder. Afterwards that one lies
    // in the unpacked folder and is deleted with it.
    if (!QDir().mkdir(staged) || FileIO::exchange(app, staged) != 0) {
        // rmdir() removes only an empty folder, so it takes back just what was made above.
        QDir().rmdir(staged);
        throw Failure(Reason::notWritable, both(place));
    }
    return staged;
}

QString UpdateInstaller::findApp(const QString& folder, const QString& identifier) {
    // A link could lead out of the unpacked folder, to an app that did not come with the image.
    QStringList names = QDir(folder).entryList({u"*.app"_s}, QDir::Dirs | QDir::Hidden | QDir::NoSymLinks);
    std::sort(names.begin(), names.end());
    // The expected name is tried first, the others in sorted order, so the result does not depend
    // on how the disk lists them.
    if (names.removeOne(appFileName)) names.prepend(appFileName);
    std::optional<QString> other;
    for (const QString& name : std::as_const(names)) {
        const QString app = folder + u'/' + name;
        const auto release = Release::read(app);
        if (!release) continue;
        const QString found = release->identifier.value_or(u"?"_s);
        if (found == identifier) return app;
        // Remembered for the message: if no app fits, the first other identifier is named. A
        // folder without a readable release.json counts as no app.
        if (!other) other = found;
    }
    throw other ? Failure(Reason::wrongApp, both(*other)) : Failure(Reason::noAppInside);
}

void UpdateInstaller::validate(const QString& app, const QString& identifier,
                               const std::optional<QString>& currentBuild) {
    const auto release = Release::read(app);
    if (!release) throw Failure(Reason::noAppInside);
    const QString found = release->identifier.value_or(u"?"_s);
    if (found != identifier) throw Failure(Reason::wrongApp, both(found));
    const auto installed = Numbers::whole(currentBuild.value_or(QString()));
    const auto build = Numbers::whole(release->build.value_or(QString()));
    // With 412 installed, 413 passes, while 412, 411 or no number at all is refused. If the
    // installed build is no whole number, nothing is compared.
    if (installed && (!build || *build <= *installed)) throw Failure(Reason::notNewer);
}
