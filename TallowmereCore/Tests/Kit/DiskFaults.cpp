/*
 * Starts the program FaultyDisk, which serves an image as a file in a folder of its own, and
 * steers it over a pair of sockets. Each order goes through send, which holds the lock until the
 * answer is there, so that threads can't take each other's answers.
 */
#include "Kit/DiskFaults.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/mount.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDir>
#include <QFile>
#include <stdexcept>

#include "Kit/Eventually.h"
#include "Kit/LoopDevice.h"
#include "Kit/TestFolder.h"

DiskFaults::DiskFaults(const QString& image) : folder(TestFolder::unused(u"faults"_s)) {
    QDir().mkdir(folder);
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0)
        throw std::runtime_error("No sockets left");
    socket = ends[0];
    QByteArray program = TEST_BIN_DIR "/FaultyDisk", from = QFile::encodeName(image),
               to = QFile::encodeName(folder);
    char* const arguments[] = {program.data(), from.data(), to.data(), nullptr};
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    // The program finds its socket as standard input, and the next action closes everything from 3
    // up.
    posix_spawn_file_actions_adddup2(&actions, ends[1], 0);
    posix_spawn_file_actions_addclosefrom_np(&actions, 3);
    const int error = posix_spawn(&process, program, &actions, nullptr, arguments, environ);
    posix_spawn_file_actions_destroy(&actions);
    // With this copy still open, recv would not notice that the program has ended.
    close(ends[1]);
    if (error != 0) throw std::runtime_error("Can't start " + program.toStdString());
    struck();  // is answered as soon as the disk is there
}

DiskFaults::~DiskFaults() {
    LoopDevice::detachAll(folder);  // without the program, nobody could find them any more
    close(socket);
    waitpid(process, nullptr, 0);
    umount2(QFile::encodeName(folder), MNT_DETACH);
    QDir().rmdir(folder);
}

int DiskFaults::send(const QByteArray& command) {
    const std::lock_guard guard(lock);
    char answer[32] = {};
    // Without MSG_NOSIGNAL, writing to a program that has ended would kill the tests with SIGPIPE.
    if (::send(socket, command.data(), size_t(command.size()), MSG_NOSIGNAL) < 0 ||
        recv(socket, answer, sizeof answer - 1, 0) <= 0)
        throw std::runtime_error("The faulty disk doesn't answer");
    return atoi(answer);
}

void DiskFaults::strike(Fault fault, Transfer transfer, const QByteArray& place, int times) {
    // In the order of Fault, whose value is the index.
    constexpr const char* faults[] = {"fail", "change", "hang", "vanish"};
    send("strike " + QByteArray(transfer == Transfer::Read ? "read " : "write ") + faults[int(fault)] + ' ' +
         QByteArray::number(times) + ' ' + place.toHex());
}

QByteArray DiskFaults::nameOnExFAT(const QString& name) {
    // exFAT splits a longer name over several entries, so only its first 15 UTF-16 units stand
    // together: 20 units give 30 bytes.
    constexpr qsizetype unitsOfAnEntry = 15;
    return {reinterpret_cast<const char*>(name.utf16()), std::min(name.size(), unitsOfAnEntry) * 2};
}

void DiskFaults::setSpeed(qint64 bytesPerSecond) {
    send("speed " + QByteArray::number(bytesPerSecond));
}

void DiskFaults::heal() {
    send("heal");
}

int DiskFaults::struck() {
    return send("count");
}

bool DiskFaults::waitUntilStruck(int times) {
    return eventually([&] { return struck() >= times; });
}
