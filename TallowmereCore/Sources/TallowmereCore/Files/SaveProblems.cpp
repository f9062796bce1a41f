/*
 * Keeps, for each path, the issue of its last failed save, and turns error numbers into sentences
 * for people. report() and clear() change the map under one lock, then, outside it, update the
 * mark in JSONStore, write to the log and post a call of the observer to the main thread.
 * Preferences join in once setObserver() has run: their results go through the same two functions.
 */
#include "Files/SaveProblems.h"

#include <QFileInfo>
#include <QMap>
#include <mutex>

#include "Files/AppLog.h"
#include "Files/JSONStore.h"
#include "Platform/Preferences.h"
#include "Support/IssueCode.h"
#include "Support/MainThread.h"
#include "Support/Paths.h"
#include "Support/TMError.h"

namespace {

// Never destroyed: threads may still save while the process ends.
auto& lock = *new std::mutex;  // guards what follows
auto& problems = *new QMap<QString, Issue>;
auto& changed = *new std::function<void()>;

// The observer is copied under the lock and called without it, so it may itself call all() or
// concernCards(); the mutex is not recursive and would block there.
void announce() {
    MainThread::post([] {
        std::function<void()> observer;
        {
            const std::lock_guard guard(lock);
            observer = changed;
        }
        if (observer) observer();
    });
}

}  // namespace

LText SaveProblems::reason(const std::exception& error, const QString& path) {
    const auto* known = dynamic_cast<const TMError*>(&error);
    // Zero stands for exceptions that are no TMError, so they fall to the default and keep their
    // own text.
    switch (known ? known->errorNumber() : 0) {
        case EACCES:
        case EPERM:
        case EROFS:
            return text("In den Ordner „%1“ darf nicht geschrieben werden.",
                        "The folder “%1” can't be written to.", Paths::parent(path));
        case ENOENT:
        case ENOTDIR:
            return text("Den Ordner „%1“ gibt es nicht.", "The folder “%1” does not exist.",
                        Paths::parent(path));
        case ENOSPC:
        case EDQUOT:
            return text("In „%1“ ist kein Platz mehr.", "There is no space left in “%1”.",
                        Paths::parent(path));
        default:
            return errorText(error);
    }
}

void SaveProblems::report(const QString& path, const std::exception& error) {
    const QString name = QFileInfo(path).fileName();
    const LText message = text("„%1“ konnte nicht gespeichert werden: %2", "“%1” could not be saved: %2",
                               name, reason(error, path));
    {
        const std::lock_guard guard(lock);
        const auto known = problems.constFind(path);
        // A retry that fails for the same reason ends here, without log or notice. A full disk
        // reported twice gives one entry; if the folder then becomes read-only, the message
        // differs and replaces it.
        if (known != problems.constEnd() && known->message == message)
            return;  // one line for each new reason
        problems.insert(path, Issue(Severity::error, "save-failed", message, path));
    }
    JSONStore::noteUnsaved(path, true);
    AppLog::write(u"Saving %1 failed: %2"_s.arg(path, errorText(error).en));
    announce();
}

void SaveProblems::clear(const QString& path) {
    {
        const std::lock_guard guard(lock);
        // An ordinary successful save ends here: nothing was listed, and no accepted loss was
        // waiting for this file.
        if (problems.remove(path) == 0 && !JSONStore::takeAccepted(path)) return;
    }
    JSONStore::noteUnsaved(path, false);
    AppLog::write(u"Saved %1 after all"_s.arg(path));
    announce();
}

QList<Issue> SaveProblems::all() {
    const std::lock_guard guard(lock);
    return problems.values();
}

bool SaveProblems::concernCards() {
    const std::lock_guard guard(lock);
    return std::any_of(problems.keyBegin(), problems.keyEnd(), JSONStore::holdsCards);
}

void SaveProblems::setObserver(std::function<void()> observer) {
    {
        const std::lock_guard guard(lock);
        changed = std::move(observer);
    }
    Preferences::setObserver([](const QString& path, bool saved) {
        if (saved)
            clear(path);
        else
            report(path, TMError::message(
                             {u"Die Datei lässt sich nicht schreiben."_s, u"The file cannot be written."_s}));
    });
}
