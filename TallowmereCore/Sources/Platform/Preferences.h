#pragma once

#include <QStringList>
#include <functional>
#include <optional>
#include <type_traits>

// One of the user's preferences: its key in the file, and what counts while the user has chosen nothing.
//
// Any thread may read and write. Readers never wait for the disk and see a new value at once; a value of
// another type counts as absent.
template <class Value>
struct Preference {
    // The defaults stand in the program itself, and are there before any code runs.
    using Default = std::conditional_t<
        std::is_same_v<Value, QString>, QLatin1String,
        std::conditional_t<std::is_same_v<Value, QStringList>, std::initializer_list<QString>, Value>>;

    QStringView key;
    Default standard = {};

    // `of` ends the key of a preference that every day, project or service has for itself.
    Value value(const QString& of = {}) const;  // the default when none is stored
    std::optional<Value> stored(const QString& of = {}) const;
    void set(const Value& value, const QString& of = {}) const;
    void remove(const QString& of = {}) const;
};

namespace Preferences {

// --- the table: every key of the file, under the same name without its dots ---

constexpr Preference<bool> automationOn{u"automation.on", true};  // cards start by themselves …
constexpr Preference<qint64> automationCountdown{u"automation.countdown", 10};  // … after so many seconds
constexpr Preference<bool> automationReadOnlyMount{u"automation.readOnlyMount", true};
constexpr Preference<QStringList> drivesFailedMounts{u"drives.failedMounts"};  // see FailedMounts
constexpr Preference<bool> maintenanceIdleCheck{u"maintenance.idleCheck", true};

constexpr Preference<QString> userName{u"user.name"};        // without it, the name of the login
constexpr Preference<QString> appLanguage{u"app.language"};  // "de" or "en"; without it, the desktop's
constexpr Preference<QString> appAppearance{u"app.appearance", QLatin1String("dark")};  // an Appearance
constexpr Preference<bool> notifySound{u"notify.sound", true};
constexpr Preference<bool> notifySpeech{u"notify.speech", false};

constexpr Preference<bool> appFirstLaunchDone{u"app.firstLaunchDone", false};
constexpr Preference<bool> onboardingDone{u"onboarding.done", false};
constexpr Preference<bool> planAsked{u"plan.asked.", false};   // of a project's day: "PROJECT/2026-07-01"
constexpr Preference<bool> reminder{u"reminder.", false};      // of a day: drives to check were named
constexpr Preference<qint64> historyMode{u"history.mode", 0};  // a HistoryPage::Mode
constexpr Preference<QStringList> lockTestedModels{u"lock.testedModels"};

constexpr Preference<bool> remoteEnabled{u"remote.enabled", false};
constexpr Preference<bool> remoteAllowControl{u"remote.allowControl", true};
constexpr Preference<bool> remoteAllowBrowse{u"remote.allowBrowse", true};
constexpr Preference<bool> remoteFromAnywhere{u"remote.fromAnywhere", false};
constexpr Preference<bool> remotePush{u"remote.push", true};
constexpr Preference<QString> remoteToken{u"remote.token"};  // where older versions kept it

constexpr Preference<QString> accountServer{u"account.server"};  // as shipped there is none
constexpr Preference<QString> accountEmail{u"account.email"};
constexpr Preference<QString> accountDeviceID{u"account.deviceID"};
constexpr Preference<bool> accountDistrusted{u"account.distrusted.", false};  // of a service in the keyring
constexpr Preference<bool> accountLegacyKeychainDone{u"account.legacyKeychainDone", false};

constexpr Preference<qint64> updateLastCheck{u"update.lastCheck", 0};  // its begin, in seconds since 1970
constexpr Preference<QString> updateAnnounced{u"update.announced"};    // versions …
constexpr Preference<QString> updateDismissed{u"update.dismissed"};
constexpr Preference<QString> updateExpectedVersion{u"update.expectedVersion"};  // … and what should run …
constexpr Preference<QString> updateExpectedBuild{u"update.expectedBuild"};      // … after the restart
constexpr Preference<QString> updatesLegacyServer{u"updates.legacyServer"};
constexpr Preference<bool> renameLoginWasOn{u"rename.loginWasOn", false};

constexpr Preference<bool> testDiskImagesAsSeparateDrives{u"test.diskImagesAsSeparateDrives", false};

// --- by the spelling of a key, for the table above and for tests that look into the file ---

std::optional<QString> string(const QString& key);
std::optional<QStringList> strings(const QString& key);
std::optional<bool> boolean(const QString& key);
std::optional<qint64> integer(const QString& key);

void set(const QString& key, const QString& value);
void set(const QString& key, const char* value) = delete;  // would become a bool
void set(const QString& key, const QStringList& value);
void set(const QString& key, bool value);
void set(const QString& key, qint64 value);
void remove(const QString& key);

// --- the file ---

// It is written on a thread of its own; what could not be written is tried again. This waits until every
// change is written or has failed.
void flush();

// Called with the file's path after each attempt to write it, on the thread that writes. SaveProblems
// listens.
void setObserver(std::function<void(const QString& path, bool saved)> observer);

}  // namespace Preferences
