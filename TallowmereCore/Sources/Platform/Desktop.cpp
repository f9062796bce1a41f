/*
 * Hands work to the user's desktop: mails, files to show, address schemes and the start at login.
 * It does so through the xdg tools, D-Bus and desktop entries, which are small text files that
 * writeEntry puts into the user's folders. The entries for addresses and for the login both get
 * their command from quotedProgram. Functions that give an optional text return nothing on success
 * and the reason on failure.
 */
#include "Platform/Desktop.h"

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDesktopServices>
#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QSaveFile>
#include <QStandardPaths>
#include <QTemporaryDir>

#include "Platform/Buses.h"
#include "Platform/Host.h"
#include "Support/MainThread.h"
#include "Support/Paths.h"
#include "Support/Program.h"

using namespace std::chrono_literals;

namespace {

// The installed entry and its copy in the autostart folder share this name, so startsAtLogin finds
// what setStartsAtLogin wrote.
QString entryName() {
    return Program::identifier() + u".desktop"_s;
}

// What the package brings for the desktop's menus. Releases keep it beside the program.
std::optional<QString> installedEntry() {
    const QString folder = QCoreApplication::applicationDirPath();
    // For a program in /usr/lib/app the second root leads to /usr/share/applications.
    for (const QString& root : {folder, folder + u"/../.."_s}) {
        const QString entry = root + u"/share/applications/"_s + entryName();
        if (QFile::exists(entry)) return entry;
    }
    return std::nullopt;
}

QString autostartFolder() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u"/autostart"_s;
}

// The program's own path, as entries write it. Quoted only where it has to be: xdg-open knows no quotes.
QByteArray quotedProgram() {
    const QByteArray path = QFile::encodeName(QCoreApplication::applicationFilePath());
    const auto isPlain = [](char letter) {
        return (letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') ||
               (letter >= '0' && letter <= '9') || QByteArrayView("/._-+").contains(letter);
    };
    // Letters outside ASCII are not plain either, so a path with an accent gets quotes.
    if (std::all_of(path.begin(), path.end(), isPlain)) return path;
    QByteArray quoted;
    for (const char letter : path) {
        // Entries are unescaped twice, first as a text and then as a quoted argument. So a$b is
        // written as a\\$b, and one backslash becomes four. A percent sign would begin a field
        // code such as %u, and is doubled.
        if (QByteArrayView("\"`$").contains(letter)) quoted += "\\\\";
        if (letter == '\\') quoted += "\\\\\\";
        if (letter == '%') quoted += '%';
        quoted += letter;
    }
    return '"' + quoted + '"';
}

// Mail programs take an attachment apart at an apostrophe or a comma in its path. So they get a copy without
// any, which stays: nobody tells when they have read it.
std::optional<QString> plainCopy(const QString& file) {
    static const QRegularExpression special(u"[^A-Za-z0-9._-]+"_s);
    QTemporaryDir folder;
    // A file named "Tom's bill, May.pdf" becomes "Tom_s_bill_May.pdf": each run of special
    // characters turns into one underscore.
    const QString copy = folder.filePath(Paths::name(file).replace(special, u"_"_s));
    if (!folder.isValid() || !QFile::copy(file, copy)) return std::nullopt;
    // Only now is the folder meant to stay. When the copy fails, it is removed on return.
    folder.setAutoRemove(false);
    return copy;
}

// Starts a command in a session of its own, which may outlive ours. True when it has ended well or still runs
// after the limit.
bool startDetached(const QStringList& command, std::chrono::milliseconds limit) {
    // These own the bytes that the pointers in arguments lead to, so they have to stay unchanged
    // until the process is started. The null pointer ends the list.
    std::vector<QByteArray> texts;
    for (const QString& part : command) texts.push_back(QFile::encodeName(part));
    std::vector<char*> arguments;
    for (QByteArray& text : texts) arguments.push_back(text.data());
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    // The command may run longer than we do, so it must not hold on to our terminal or pipes.
    for (const int file : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        posix_spawn_file_actions_addopen(&files, file, "/dev/null", O_RDWR, 0);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);
    pid_t process = 0;
    // The command is looked up in PATH. Errors come back as the return value, not in errno.
    const int error = posix_spawnp(&process, arguments[0], &files, &attributes, arguments.data(), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    if (error != 0) return false;

    pollfd end{Host::watchProcess(process), POLLIN, 0};
    // Zero means that the limit has passed with the process still running.
    const bool hasEnded = poll(&end, 1, int(limit.count())) > 0;
    close(end.fd);
    if (!hasEnded) {
        // An ended child stays a zombie until somebody waits for it. This thread does that without
        // holding up the caller.
        std::thread([process] { waitpid(process, nullptr, 0); }).detach();
        return true;
    }
    int status = 0;
    // The process has already ended, so this does not block. Death by a signal counts as failure,
    // like any exit code but 0.
    waitpid(process, &status, 0);
    return WIFEXITED(status) && WEXITSTATUS(status) == 0;
}

std::optional<QString> writeEntry(const QString& folder, const QString& name, const QByteArray& text) {
    QDir().mkpath(folder);
    // The text goes to a temporary file that takes the entry's name only at commit, so a failed
    // write leaves an earlier entry as it was.
    QSaveFile file(folder + u'/' + name);
    if (file.open(QIODevice::WriteOnly) && file.write(text) == text.size() && file.commit())
        return std::nullopt;
    return file.errorString();
}

}  // namespace

bool Desktop::compose(const Mail& mail) {
    const auto attachment = plainCopy(mail.attachment);
    if (!attachment) return false;
    QStringList command{u"xdg-email"_s, u"--utf8"_s, u"--subject"_s, mail.subject,
                        u"--body"_s,    mail.text,   u"--attach"_s,  *attachment};
    for (const QString& address : mail.to) command << u"--to"_s << address;  // never taken for an option
    // A mail tool that is still running after five seconds counts as opened.
    return startDetached(command, 5s);
}

bool Desktop::open(const QUrl& url) {
    return QDesktopServices::openUrl(url);
}

void Desktop::show(const QStringList& paths) {
    QStringList uris;
    for (const QString& path : paths) uris << QString::fromLatin1(QUrl::fromLocalFile(path).toEncoded());
    if (uris.isEmpty()) return;
    const QString service = u"org.freedesktop.FileManager1"_s;
    auto request =
        QDBusMessage::createMethodCall(service, u"/org/freedesktop/FileManager1"_s, service, u"ShowItems"_s);
    request << uris << QString();
    // An error or no answer within the limit leads to the fallback, which opens just the folder of
    // the first path. It is posted because open belongs on the main thread.
    if (SessionBus::call(request, 10s).type() == QDBusMessage::ReplyMessage) return;
    // Not every file manager can select something, but each can open a folder.
    MainThread::post([folder = Paths::parent(paths.first())] { open(QUrl::fromLocalFile(folder)); });
}

std::optional<QString> Desktop::takeAddresses(const QStringList& schemes) {
    if (Host::isSandboxed()) return std::nullopt;  // the package has told the desktop
    QStringList types;
    for (const QString& scheme : schemes) types << u"x-scheme-handler/"_s + scheme;
    // Beside the package's own entry, which may lead to another copy of the program.
    const QString name = Program::identifier() + u"-address.desktop"_s;
    // The %u stands for the address to open, and NoDisplay keeps this second entry out of the
    // menus. The types are separated by semicolons, with one more at the end.
    const QByteArray entry =
        "[Desktop Entry]\nType=Application\nName=" + Program::name().toUtf8() +
        "\nIcon=" + Program::identifier().toUtf8() + "\nExec=" + quotedProgram() +
        " %u\nStartupNotify=true\nNoDisplay=true\nMimeType=" + types.join(u';').toUtf8() + ";\n";
    const QString folder =
        QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/applications"_s;
    // The entry has to be in place before xdg-mime makes it the default by its name.
    if (const auto failure = writeEntry(folder, name, entry)) return failure;

    QProcess tool;
    tool.start(u"xdg-mime"_s, QStringList{u"default"_s, name} + types);
    if (tool.waitForFinished(10'000) && tool.exitStatus() == QProcess::NormalExit && tool.exitCode() == 0)
        return std::nullopt;
    // What the tool itself wrote says most. It wrote nothing if it could not be started, and then
    // Qt's own error is given.
    const QString told = QString::fromUtf8(tool.readAllStandardError()).trimmed();
    return u"xdg-mime: "_s + (told.isEmpty() ? tool.errorString() : told);
}

bool Desktop::isInstalled() {
    return installedEntry().has_value();
}

std::optional<QString> Desktop::setStartsAtLogin(bool on) {
    const QString folder = autostartFolder(), path = folder + u'/' + entryName();
    if (!on) {
        QFile file(path);
        // An entry that was not there to begin with is a success too.
        return file.remove() || !file.exists() ? std::nullopt : std::optional(file.errorString());
    }
    const auto installed = installedEntry();
    if (!installed) return u"the program is not installed"_s;
    QFile entry(*installed);
    if (!entry.open(QIODevice::ReadOnly)) return entry.errorString();
    QByteArray text;
    // The whole command is replaced, including its arguments: "Exec=app %u" keeps only the path of
    // the running program. Other lines are copied unchanged.
    for (const QByteArray& line : entry.readAll().trimmed().split('\n'))
        text += (line.startsWith("Exec=") ? "Exec=" + quotedProgram() : line) + '\n';
    return writeEntry(folder, entryName(), text);
}

bool Desktop::startsAtLogin() {
    QFile entry(autostartFolder() + u'/' + entryName());
    if (!entry.open(QIODevice::ReadOnly)) return false;
    // Desktops switch an entry off in one of these ways, without removing it.
    const QList<QByteArray> lines = entry.readAll().replace(' ', "").split('\n');
    return !lines.contains("Hidden=true") && !lines.contains("X-GNOME-Autostart-enabled=false");
}
