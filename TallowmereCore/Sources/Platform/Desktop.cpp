#include "Platform/Desktop.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QDir>
#include <QProcess>
#include <QSaveFile>
#include <QStandardPaths>

#include "Platform/Buses.h"
#include "Platform/Host.h"
#include "Support/MainThread.h"
#include "Support/Paths.h"
#include "Support/Program.h"

using namespace std::chrono_literals;

namespace {

QString entryName() {
    return Program::identifier() + u".desktop"_s;
}

// What the package brings for the desktop's menus. Releases keep it beside the program.
std::optional<QString> installedEntry() {
    const QString folder = QCoreApplication::applicationDirPath();
    for (const QString& root : {folder, folder + u"/../.."_s}) {
        const QString entry = root + u"/share/applications/"_s + entryName();
        if (QFile::exists(entry)) return entry;
    }
    return std::nullopt;
}

// The program's own path, as entries write it.
QByteArray quotedProgram() {
    QByteArray quoted;
    for (const char letter : QFile::encodeName(QCoreApplication::applicationFilePath())) {
        if (QByteArrayView("\"`$").contains(letter)) quoted += "\\\\";
        if (letter == '\\') quoted += "\\\\\\";
        if (letter == '%') quoted += '%';
        quoted += letter;
    }
    return '"' + quoted + '"';
}

std::optional<QString> writeEntry(const QString& folder, const QString& name, const QByteArray& text) {
    QDir().mkpath(folder);
    QSaveFile file(folder + u'/' + name);
    if (file.open(QIODevice::WriteOnly) && file.write(text) == text.size() && file.commit())
        return std::nullopt;
    return file.errorString();
}

}  // namespace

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
    const QByteArray entry =
        "[Desktop Entry]\nType=Application\nName=" + Program::name().toUtf8() +
        "\nIcon=" + Program::identifier().toUtf8() + "\nExec=" + quotedProgram() +
        " %u\nStartupNotify=true\nNoDisplay=true\nMimeType=" + types.join(u';').toUtf8() + ";\n";
    const QString folder =
        QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + u"/applications"_s;
    if (const auto failure = writeEntry(folder, name, entry)) return failure;

    QProcess tool;
    tool.start(u"xdg-mime"_s, QStringList{u"default"_s, name} + types);
    if (tool.waitForFinished(10'000) && tool.exitStatus() == QProcess::NormalExit && tool.exitCode() == 0)
        return std::nullopt;
    const QString told = QString::fromUtf8(tool.readAllStandardError()).trimmed();
    return u"xdg-mime: "_s + (told.isEmpty() ? tool.errorString() : told);
}

bool Desktop::isInstalled() {
    return installedEntry().has_value();
}

std::optional<QString> Desktop::setStartsAtLogin(bool on) {
    const QString folder =
        QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u"/autostart"_s;
    const QString path = folder + u'/' + entryName();
    if (!on) {
        QFile file(path);
        return file.remove() || !file.exists() ? std::nullopt : std::optional(file.errorString());
    }
    const auto installed = installedEntry();
    if (!installed) return u"the program is not installed"_s;
    QFile entry(*installed);
    if (!entry.open(QIODevice::ReadOnly)) return entry.errorString();
    QByteArray text;
    for (const QByteArray& line : entry.readAll().trimmed().split('\n'))
        text += (line.startsWith("Exec=") ? "Exec=" + quotedProgram() : line) + '\n';
    return writeEntry(folder, entryName(), text);
}
