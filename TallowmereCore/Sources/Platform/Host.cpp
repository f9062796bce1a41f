/*
 * Answers questions about the computer, the account and the running process, and wraps what is
 * needed to watch, signal and end processes. The account is looked up once and shared by both name
 * functions. Termination takes a longer path: a signal handler writes a byte to a pipe, a waiting
 * thread reads it and posts the call to the main thread.
 */
#include "Platform/Host.h"

#include <errno.h>
#include <fcntl.h>
#include <pthread.h>
#include <pwd.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <QFile>
#include <QLocale>
#include <QSettings>
#include <QStandardPaths>
#include <array>
#include <cstdio>

#include "Support/MainThread.h"
#include "Support/Paths.h"

namespace {

struct Account {
    QString login;
    QString name;
};

// Looked up once: it may come from a server.
const Account& account() {
    // Concurrent first callers wait until the one lookup is done.
    static const Account account = [] {
        std::array<char, 16384> memory{};
        passwd entry{};
        passwd* found = nullptr;
        getpwuid_r(getuid(), &entry, memory.data(), memory.size(), &found);
        // The entry is null when the user is unknown or the lookup fails; then the environment has
        // to do.
        const QString login = found ? QString::fromLocal8Bit(found->pw_name) : qEnvironmentVariable("USER");
        // Office and telephone may follow, and "&" stands for the login name.
        const QString full = found ? QString::fromLocal8Bit(found->pw_gecos).section(u',', 0, 0) : QString();
        // With the login "guest", an entry of "& account,Room 5" gives "guest account". An empty
        // one falls back to the login name.
        const QString name = QString(full).replace(u'&', login).trimmed();
        return Account{login, name.isEmpty() ? login : name};
    }();
    return account;
}

}  // namespace

QStringList Host::preferredLanguages() {
    return QLocale::system().uiLanguages();
}

std::optional<QString> Host::hostName() {
    std::array<char, 256> name{};
    // The last byte is kept back and stays zero, since a name that is cut off need not be
    // terminated.
    if (gethostname(name.data(), name.size() - 1) != 0 || name[0] == 0) return std::nullopt;
    return QString::fromLocal8Bit(name.data());
}

std::optional<QString> Host::prettyName() {
    // What the desktop's settings store through systemd-hostnamed.
    const QSettings machine(u"/etc/machine-info"_s, QSettings::IniFormat);
    const QString name = machine.value(u"PRETTY_HOSTNAME"_s).toString().trimmed();
    return name.isEmpty() ? std::nullopt : std::optional(name);
}

QString Host::loginName() {
    return account().login;
}

QString Host::fullName() {
    return account().name;
}

QStringList Host::arguments() {
    QFile line(u"/proc/self/cmdline"_s);
    if (!line.open(QIODevice::ReadOnly)) return {};
    // The kernel ends each argument with a zero byte. Skipping empty parts drops the piece after
    // the last one, and empty arguments with it.
    return QString::fromLocal8Bit(line.readAll()).split(QChar(0), Qt::SkipEmptyParts);
}

// The caller has to close the descriptor; it is -1 when the process cannot be watched.
int Host::watchProcess(int process) {
    return int(syscall(SYS_pidfd_open, process, 0));
}

void Host::signalProcess(int watched, int signal) {
    syscall(SYS_pidfd_send_signal, watched, signal, nullptr, 0);
}

void Host::onTermination(std::function<void()> call) {
    // A signal's handler may do next to nothing; a thread waits for its byte.
    static std::array<int, 2> pipe{};
    // The pipe must exist before the handlers are installed. It is static because a handler cannot
    // capture anything.
    if (pipe2(pipe.data(), O_CLOEXEC) != 0) return;
    std::thread([call = std::move(call)] {
        char byte = 0;
        while (read(pipe[0], &byte, 1) < 0 && errno == EINTR) {
        }
        // The thread ends after one byte, so further signals do not call again.
        MainThread::post(call);
    }).detach();
    struct sigaction action {};
    action.sa_handler = [](int) {
        // The handler may interrupt code that is about to read errno, so its value is put back.
        const int error = errno;
        if (write(pipe[1], "", 1) < 0) {  // then a byte is there already
        }
        errno = error;
    };
    // Lets interrupted system calls resume, where they can, instead of failing with EINTR.
    action.sa_flags = SA_RESTART;
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) sigaction(signal, &action, nullptr);
}

// Longer names would be refused, not cut. The second cut counts bytes: 15 letters "ä" are 30 bytes
// in UTF-8.
void Host::nameThread(std::thread& thread, const QString& name) {
    // The kernel keeps 15 bytes.
    pthread_setname_np(thread.native_handle(), name.left(15).toUtf8().left(15).constData());
}

bool Host::isSandboxed() {
    if (QFile::exists(u"/.flatpak-info"_s)) return true;
    // Programs that a snap starts, such as a terminal, also see its variable.
    const QString snap = qEnvironmentVariable("SNAP");
    // The variable alone is not enough: the running program itself has to lie in the snap.
    return !snap.isEmpty() && Paths::liesIn(QFile::symLinkTarget(u"/proc/self/exe"_s), snap);
}

void Host::leave(int code) {
    // _exit runs no destructors or exit handlers and leaves stdio's buffers unwritten, so they are
    // flushed first.
    std::fflush(nullptr);
    _exit(code);
}

QString Host::dataFolder() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
}
