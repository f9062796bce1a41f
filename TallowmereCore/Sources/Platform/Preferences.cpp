#include "Platform/Preferences.h"

#include <QSettings>

namespace {

// QSettings objects of one file share their contents, so threads need no lock. One that goes away has written
// its changes: each change takes a new one.
QSettings settings() {
    return QSettings(QSettings::IniFormat, QSettings::UserScope, u"Tallowmere"_s, u"Vasterline"_s);
}

// Making one takes long for what every text asks for, the language.
const QSettings& present() {
    thread_local const QSettings instance = settings();
    return instance;
}

}  // namespace

std::optional<QString> Preferences::string(const QString& key) {
    const QVariant value = present().value(key);
    return value.isValid() ? std::optional(value.toString()) : std::nullopt;
}

std::optional<bool> Preferences::boolean(const QString& key) {
    const QVariant value = present().value(key);
    return value.isValid() ? std::optional(value.toBool()) : std::nullopt;
}

std::optional<qint64> Preferences::integer(const QString& key) {
    bool isNumber = false;
    const qint64 value = present().value(key).toLongLong(&isNumber);
    return isNumber ? std::optional(value) : std::nullopt;
}

void Preferences::set(const QString& key, const QString& value) {
    settings().setValue(key, value);
}

void Preferences::set(const QString& key, bool value) {
    settings().setValue(key, value);
}

void Preferences::set(const QString& key, qint64 value) {
    settings().setValue(key, value);
}

void Preferences::remove(const QString& key) {
    settings().remove(key);
}
