#pragma once

#include <QStringList>
#include <QUrl>
#include <optional>

// The user's desktop and its programs.
namespace Desktop {

// Opens a file or an address in the program that the user has chosen for it. False when there is none. Does
// not wait; for the main thread only.
bool open(const QUrl& url);

// Shows these files and folders in the file manager, selected. Waits for it: not for the main thread.
void show(const QStringList& paths);

// Opens a new mail in the user's mail program, which sends nothing by itself. False when none opens. Waits a
// few seconds for that: not for the main thread.
struct Mail {
    QStringList to;
    QString subject;
    QString text;
    QString attachment;  // a file's path
};
bool compose(const Mail& mail);

// From now on the desktop opens addresses with these schemes in this program, wherever it lies. Gives the
// reason when that fails. Not for the main thread.
std::optional<QString> takeAddresses(const QStringList& schemes);

// Whether the program itself was installed, and not started from where it was built.
bool isInstalled();

// Lets the desktop start the installed program when the user logs in, or no longer. Gives the reason when
// that fails. Not for the main thread.
std::optional<QString> setStartsAtLogin(bool on);
bool startsAtLogin();  // the user may have changed it in the desktop's settings

}  // namespace Desktop
