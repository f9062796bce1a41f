/*
 * Keeps the user's settings in memory and copies changes to an INI file in the background.
 * Preference<Value> joins its key with an optional ending and goes through the typed functions of
 * Preferences, which turn bools and numbers into text and back, to the one Store. A write changes
 * the map in memory, notes the change as unsaved and queues save(), which takes all noted changes
 * at once; a read only looks into the map. A failed save puts its changes back and tries again
 * later.
 */
#include "Platform/Preferences.h"

#include <QSettings>
#include <mutex>

#include "Support/ScreenshotDemo.h"
#include "Support/WorkQueue.h"

using namespace std::chrono_literals;

namespace {

// QSettings keeps its readers waiting while it writes. So it is only used to load the file, and on the queue.
//
// Its files tell no types but text and list of texts, and a list of one text from neither. Values are kept
// here as they would come back from there, so that they are the same after a restart.
class Store {
public:
    using Observer = std::function<void(const QString& path, bool saved)>;

    Store() {
        const QSettings file = open();
        for (const QString& key : file.allKeys()) {
            const QVariant value = file.value(key);
            values[key] = value.isValid() ? value : QStringList();  // an empty list comes back as nothing
        }
    }

    QVariant value(const QString& key) {
        const std::lock_guard guard(lock);
        return values.value(key);
    }

    // Readers see the value at once, before the file has it. Several calls before the next save
    // are written together; the saves left over find `unsaved` empty.
    void set(const QString& key, const QVariant& value) {
        {
            const std::lock_guard guard(lock);
            if (value.isValid())
                values[key] = value;
            else
                values.remove(key);
            unsaved[key] = value;
        }
        queue.async([this] { save(); });
    }

    void flush() {
        queue.sync([this] { save(); });
    }

    void setObserver(Observer newObserver) {
        const std::lock_guard guard(lock);
        observer = std::move(newObserver);
    }

private:
    static QSettings open() {
        return QSettings(QSettings::IniFormat, QSettings::UserScope, u"Tallowmere"_s, u"Vasterline"_s);
    }

    void save() {
        if (ScreenshotDemo::isOn()) return;  // it leaves the user's files as they are
        QVariantMap changes;
        Observer tell;
        {
            const std::lock_guard guard(lock);
            // Taken out under the lock, so that set() can go on while the disk is slow. `tell`
            // later runs without the lock, so it may read preferences itself.
            changes.swap(unsaved);
            tell = observer;
        }
        if (changes.isEmpty()) return;
        QSettings file = open();
        for (auto change = changes.cbegin(); change != changes.cend(); ++change) {
            if (change->isValid())
                file.setValue(change.key(), *change);
            else
                file.remove(change.key());
        }
        // QSettings would otherwise write at a time of its own, and status() could not yet tell
        // whether it worked.
        file.sync();
        const bool saved = file.status() == QSettings::NoError;
        if (!saved) {
            // If {a: 1, b: 2} failed and {b: 3} was set meanwhile, {a: 1, b: 3} is left to be
            // written.
            const std::lock_guard guard(lock);
            changes.insert(unsaved);  // what was changed meanwhile is newer
            unsaved.swap(changes);
            // At most one retry waits at a time, however many saves fail meanwhile. The flag falls
            // before save() runs, so that another failure can order the next retry.
            if (!std::exchange(retrying, true)) {
                queue.after(10s, [this] {
                    {
                        const std::lock_guard guard(lock);
                        retrying = false;
                    }
                    save();
                });
            }
        }
        if (tell) tell(file.fileName(), saved);
    }

    std::mutex lock;  // guards what follows
    QVariantMap values;
    QVariantMap unsaved;  // an invalid value: the key is removed
    bool retrying = false;
    Observer observer;

    WorkQueue queue{u"tallowmere.settings"_s};
};

Store& store() {
    static Store* const instance =
        new Store;  // never destroyed: threads may still ask while the process ends
    return *instance;
}

// Without `of`, the characters are not copied, and the map may keep them so: they must last as
// long as the store, as literals do. With it, "plan.asked." and "PROJECT/2026-07-01" give
// "plan.asked.PROJECT/2026-07-01".
QString fullKey(QStringView key, const QString& of) {
    const QString own = QString::fromRawData(key.data(), key.size());
    return of.isEmpty() ? own : own + of;
}

}  // namespace

template <class Value>
Value Preference<Value>::value(const QString& of) const {
    return stored(of).value_or(Value(standard));
}

template <class Value>
std::optional<Value> Preference<Value>::stored(const QString& of) const {
    if constexpr (std::is_same_v<Value, bool>) return Preferences::boolean(fullKey(key, of));
    if constexpr (std::is_same_v<Value, qint64>) return Preferences::integer(fullKey(key, of));
    if constexpr (std::is_same_v<Value, QString>) return Preferences::string(fullKey(key, of));
    if constexpr (std::is_same_v<Value, QStringList>) return Preferences::strings(fullKey(key, of));
}

template <class Value>
void Preference<Value>::set(const Value& value, const QString& of) const {
    Preferences::set(fullKey(key, of), value);
}

template <class Value>
void Preference<Value>::remove(const QString& of) const {
    Preferences::remove(fullKey(key, of));
}

// The templates are defined in this file, so a further type needs a line here and one in stored().
template struct Preference<bool>;
template struct Preference<qint64>;
template struct Preference<QString>;
template struct Preference<QStringList>;

std::optional<QString> Preferences::string(const QString& key) {
    const QVariant value = store().value(key);
    // A list of one text was stored as plain text and counts as a string; an empty or longer list
    // does not.
    return value.typeId() == QMetaType::QString ? std::optional(value.toString()) : std::nullopt;
}

std::optional<QStringList> Preferences::strings(const QString& key) {
    const QVariant value = store().value(key);
    return value.isValid() ? std::optional(value.toStringList()) : std::nullopt;
}

std::optional<bool> Preferences::boolean(const QString& key) {
    const auto value = string(key);
    if (value == QLatin1String("true")) return true;
    if (value == QLatin1String("false")) return false;
    return std::nullopt;
}

std::optional<qint64> Preferences::integer(const QString& key) {
    bool isNumber = false;
    // The whole text must be a number that fits: "10" gives 10, while "10s" or a missing value
    // gives nothing, and then the default counts.
    const qint64 value = string(key).value_or(QString()).toLongLong(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

void Preferences::set(const QString& key, const QString& value) {
    store().set(key, value);
}

void Preferences::set(const QString& key, const QStringList& value) {
    // The file gives a list of one back as plain text, so it is kept as such from the start;
    // toStringList() in strings() makes it a list again.
    store().set(key, value.size() == 1 ? QVariant(value.first()) : QVariant(value));
}

void Preferences::set(const QString& key, bool value) {
    store().set(key, value ? u"true"_s : u"false"_s);
}

void Preferences::set(const QString& key, qint64 value) {
    store().set(key, QString::number(value));
}

void Preferences::remove(const QString& key) {
    store().set(key, QVariant());
}

void Preferences::flush() {
    store().flush();
}

void Preferences::setObserver(std::function<void(const QString& path, bool saved)> observer) {
    store().setObserver(std::move(observer));
}
