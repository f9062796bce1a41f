/*
 * Starts a session bus and a gnome-keyring-daemon on a folder of their own, and points this
 * process at them through environment variables. The constructor brings up the bus before it calls
 * unlock(), because the daemon is looked up there. unlock() notes the daemon's process ID, to
 * which hang() and the destructor send their signals.
 */
#include "Kit/Keyring.h"

#include <signal.h>

#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDir>
#include <QFile>
#include <stdexcept>

#include "Kit/Command.h"
#include "Kit/Eventually.h"
#include "Kit/TestFolder.h"
#include "Platform/Buses.h"
#include "Volumes/Shell.h"

using namespace std::chrono_literals;

Keyring::Keyring() : folder(TestFolder::unused(u"keyring"_s)) {
    // The keyring only uses folders that are the user's alone.
    QDir().mkpath(folder);
    QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(folder));
    // The address comes on the first line and the process ID on the second. Without a second line,
    // `bus` is 0.
    const auto started =
        runTool(u"dbus-daemon"_s, {u"--session"_s, u"--fork"_s, u"--print-address=1"_s, u"--print-pid=1"_s})
            .split('\n');
    bus = started.value(1).toInt();
    qputenv("DBUS_SESSION_BUS_ADDRESS", started.value(0));
    unlock();
}

Keyring::~Keyring() {
    // SIGKILL also ends a daemon that hang() has stopped, where SIGTERM would stay pending. An ID
    // of 0 must not get through: kill() would signal this process's whole group.
    if (daemon > 0) kill(daemon, SIGKILL);
    if (bus > 0) kill(bus, SIGTERM);
    qunsetenv("DBUS_SESSION_BUS_ADDRESS");
    qunsetenv("XDG_RUNTIME_DIR");
}

void Keyring::lock() {
    auto message = QDBusMessage::createMethodCall(u"org.freedesktop.secrets"_s, u"/org/freedesktop/secrets"_s,
                                                  u"org.freedesktop.Secret.Service"_s, u"Lock"_s);
    message << QVariant::fromValue(
        QList<QDBusObjectPath>{QDBusObjectPath(u"/org/freedesktop/secrets/collection/login"_s)});
    const auto answer = SessionBus::call(message, 20s);
    if (answer.type() != QDBusMessage::ReplyMessage)
        throw std::runtime_error(answer.errorMessage().toStdString());
}

void Keyring::unlock() {
    // Only a new one takes a password. It would keep the shell's outputs open.
    const QString command =
        u"XDG_DATA_HOME='%1' gnome-keyring-daemon --replace --unlock --components=secrets >/dev/null 2>&1"_s
            .arg(folder);
    // The daemon reads the password from its standard input. It has to be the same at each call,
    // or a collection that lock() closed would not open again.
    const auto result = Shell::run(u"/bin/sh"_s, {u"-c"_s, command}, QByteArray("password"), 20);
    if (result.status != 0)
        throw std::runtime_error("The keyring does not open: " + result.error.toStdString());
    // It appears on the bus a moment later.
    const auto process = [&] {
        auto message =
            QDBusMessage::createMethodCall(u"org.freedesktop.DBus"_s, u"/org/freedesktop/DBus"_s,
                                           u"org.freedesktop.DBus"_s, u"GetConnectionUnixProcessID"_s);
        message << u"org.freedesktop.secrets"_s;
        return SessionBus::call(message, 20s).arguments().value(0).toInt();
    };
    // While nobody owns the name, the bus answers with an error, whose text toInt() turns into 0,
    // so the wait goes on.
    eventually([&] { return (daemon = process()) > 0; });
}

void Keyring::hang() {
    // A stopped process keeps its connection to the bus, so a call to it waits for its timeout,
    // such as the 20 seconds in lock().
    kill(daemon, SIGSTOP);
}
