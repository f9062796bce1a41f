#pragma once

#include <QStringList>
#include <functional>
#include <optional>
#include <thread>

// The computer and the user's account.
namespace Host {

// The user's languages, best first, such as "de-AT".
QStringList preferredLanguages();

// The name that the kernel knows, without ".local"; none when it cannot be read.
std::optional<QString> hostName();

// The name that the user gave the computer, if any.
std::optional<QString> prettyName();

// The user's name for the system, and the name that people know; the same where there is no other.
QString loginName();
QString fullName();

// The arguments that this process was started with, its own name first.
QStringList arguments();

// A descriptor that becomes readable when a child process ends.
int watchProcess(int process);

// Sends a signal to the process of such a descriptor: never to a later one that has its number.
void signalProcess(int watched, int signal);

// Called on the main thread when somebody ends the process: the system that shuts down, or Ctrl+C. Once.
void onTermination(std::function<void()> call);

// Names a thread for debuggers and process lists.
void nameThread(std::thread& thread, const QString& name);

// Whether the program runs inside the sandbox of Flatpak or Snap.
bool isSandboxed();

// Ends the process at once. An ordinary end would take away what threads still use that nobody can wait for:
// one that is stuck in a dead drive, or a phone's request. Flush what has to be saved before.
[[noreturn]] void leave(int code);

// The folder for the application's own data (XDG_DATA_HOME). Not created.
QString dataFolder();

}  // namespace Host
