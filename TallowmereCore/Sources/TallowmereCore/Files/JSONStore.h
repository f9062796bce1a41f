#pragma once

#include <QSet>

#include "Support/JSON.h"

// The one way in which the application's JSON files are saved and loaded: indented, sorted keys, dates as
// seconds since 1970.
//
// A save never leaves less than one good version on the disk. A load falls back to the previous version
// ("history.json.bak"), and copies a damaged file aside under a new name before anything can write over it.
// Two saves of one file must not run at once; the stores see to that with their own locks.
namespace JSONStore {

template <class T>
void save(const T& value, const QString& path);

// For stores that keep their records' texts: the pieces follow one another in the file.
void saveText(const QList<QByteArray>& pieces, const QString& path);

// Throws the error of the file itself, never that of its backup copy.
template <class T>
T load(const QString& path);

// Copies a damaged file aside, once for each content, and lists it in unreadable().
void keepAside(const QString& path);

QList<QString> unreadable();  // the set-aside copies of this process
QSet<QString> lost();         // files that could be loaded neither from themselves nor from their backup copy
// Nobody knows any more what this file held last: the history, the cards that were seen or the projects are
// lost, or the newest state of the first two was unreadable, or could not be saved before the process ended.
bool essentialDataLost();
// That is all: each file was read as it was last saved, and only what came after that is missing.
bool onlyUnsavedLost();
void acceptLoss();                       // somebody knows of it; the next save of each file ends it for good
bool holdsCards(const QString& path);    // it says which cards are safe
bool takeAccepted(const QString& path);  // whether it was, once: the mark of an earlier process can go
// Remembers beside an essential file that its newest state is in memory only, in case the process ends so.
void noteUnsaved(const QString& path, bool isUnsaved);

namespace Details {
using Reader = std::function<void(const QByteArray&)>;  // throws when the content is not what it should be
void load(const QString& path, const Reader& read);
}  // namespace Details

}  // namespace JSONStore

template <class T>
void JSONStore::save(const T& value, const QString& path) {
    saveText({jsonText(toJSON(value))}, path);
}

template <class T>
T JSONStore::load(const QString& path) {
    std::optional<T> value;
    Details::load(path, [&](const QByteArray& text) { value = fromJSON<T>(parseJSON(text)); });
    return std::move(*value);
}
