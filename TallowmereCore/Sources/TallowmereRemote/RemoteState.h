#pragma once

#include "Support/Date.h"
#include "Support/Record.h"
#include "TallowmereRemote/RL.h"

// Everything that the phone shows at one moment. The names of the fields are the keys of the JSON that phones
// and the account server read, in this order. Numbers are finite.

// The worst state of the whole queue.
enum class RemoteLight {
    grey,    // idle
    blue,    // a countdown or an offload runs
    yellow,  // a warning waits for the user
    red,     // an error
    green,   // every card is backed up twice and verified
};
RAW_VALUES(RemoteLight, grey, blue, yellow, red, green)

struct RemoteProject {
    QString id;
    QString name;
    std::optional<QString> shootDay;  // "03"; absent while no card was recorded that day
    std::optional<QString> date;      // the shooting day: "2024-05-01"

    JSON_FIELDS(RemoteProject, id, name, shootDay, date)
    bool operator==(const RemoteProject&) const = default;
};

enum class RemoteCardKind { video, audio, photo, unknown };
RAW_VALUES(RemoteCardKind, video, audio, photo, unknown)

// A card that waits to be started.
struct RemoteCard {
    QString id;  // the volume's UUID, else that of the queue entry: it has to fit into an address
    QString volumeName;
    RemoteCardKind kind = RemoteCardKind::unknown;
    std::optional<QString> camera;
    std::optional<QString> model;
    std::optional<QString> roll;
    qint64 sizeBytes = 0;  // of the files once they are scanned, before that of the volume
    std::optional<qint64> clipCount;
    bool alreadyBackedUp = false;
    std::optional<qint64> newClips;     // clips that an earlier backup does not hold
    std::optional<QString> targetPath;  // the planned folder on the targets: "A/B"
    bool startable = false;
    std::optional<QString> notStartableReason;
    QStringList warnings;
    std::optional<QString> backupNote;       // on earlier backups; may have several lines
    std::optional<QString> backupNoteLevel;  // "ok", "info" or "warn"
    std::optional<QString> startLabel;
    std::optional<QString> statusText;
    std::optional<QString> look;  // see RemoteJob

    JSON_FIELDS(RemoteCard, id, volumeName, kind, camera, model, roll, sizeBytes, clipCount, alreadyBackedUp,
                newClips, targetPath, startable, notStartableReason, warnings, backupNote, backupNoteLevel,
                startLabel, statusText, look)
    bool operator==(const RemoteCard&) const = default;
};

// A backup drive of the active project.
struct RemoteTarget {
    QString id;
    QString name;
    bool connected = false;
    qint64 freeBytes = 0;  // both 0 when not connected
    qint64 totalBytes = 0;
    std::optional<qint64> cardsRemaining;  // about so many further cards fit
    bool isSlow = false;

    JSON_FIELDS(RemoteTarget, id, name, connected, freeBytes, totalBytes, cardsRemaining, isSlow)
    bool operator==(const RemoteTarget&) const = default;
};

enum class RemotePhase {
    queued,
    countdown,
    preflight,
    copying,
    verifying,  // also the second read of the card and the hash lists
    testing,
    reporting,
    locking,
    paused,
    done,
    failed,
    cancelled,
};
RAW_VALUES(RemotePhase, queued, countdown, preflight, copying, verifying, testing, reporting, locking, paused,
           done, failed, cancelled)

constexpr bool isActive(RemotePhase phase) {
    return phase != RemotePhase::done && phase != RemotePhase::failed && phase != RemotePhase::cancelled;
}

// The copy of one job on one target.
struct RemoteJobTarget {
    enum class State {
        waiting,   // the copy has not begun
        running,   // between the copy and the reports
        verified,  // done, and the history records a verified copy here
        failed,    // ended without one
        missing,
    };

    QString targetID;
    QString name;
    State state = State::waiting;
    double progress = 0;  // 0 to 1
    std::optional<double> bytesPerSecond;

    JSON_FIELDS(RemoteJobTarget, targetID, name, state, progress, bytesPerSecond)
    bool operator==(const RemoteJobTarget&) const = default;
};
RAW_VALUES(RemoteJobTarget::State, waiting, running, verified, failed, missing)

// A card that counts down to its start, or is past it.
struct RemoteJob {
    QString id;      // of the queue entry, else of what is stored of the card
    QString cardID;  // RemoteCard::id
    QString cardName;
    std::optional<QString> camera;
    std::optional<QString> roll;
    RemotePhase phase = RemotePhase::queued;
    double progress = 0;  // of the whole backup, 0 to 1
    qint64 bytesDone = 0;
    qint64 bytesTotal = 0;
    qint64 filesDone = 0;
    qint64 filesTotal = 0;
    std::optional<double> bytesPerSecond;
    std::optional<double> etaSeconds;
    std::optional<qint64> countdownSeconds;
    std::optional<QString> currentFile;
    QList<RemoteJobTarget> targets;
    QStringList warnings;
    QStringList errors;
    bool safeToFormat = false;
    bool locked = false;
    std::optional<Date> startedAt;
    std::optional<Date> finishedAt;
    bool hasReport = false;
    // How the computer's own window shows the card: its word, and which of its ten looks it has ("safe",
    // "locked", "warning" …). Pages from before know only what stands above.
    std::optional<QString> statusText;
    std::optional<QString> look;
    std::optional<QString> step;   // what happens to it now, while it is copied
    std::optional<bool> canRetry;  // it is there, and can be tried again

    JSON_FIELDS(RemoteJob, id, cardID, cardName, camera, roll, phase, progress, bytesDone, bytesTotal,
                filesDone, filesTotal, bytesPerSecond, etaSeconds, countdownSeconds, currentFile, targets,
                warnings, errors, safeToFormat, locked, startedAt, finishedAt, hasReport, statusText, look,
                step, canRetry)
    bool operator==(const RemoteJob&) const = default;
};

// A notice. It keeps the time at which it first appeared: a new one would count as a change.
struct RemoteMessage {
    enum class Level { info, warning, error };

    Level level = Level::info;
    QString text;
    Date time;

    JSON_FIELDS(RemoteMessage, level, text, time)
    bool operator==(const RemoteMessage&) const = default;
};
RAW_VALUES(RemoteMessage::Level, info, warning, error)

struct RemoteState {
    // Counts changes, see RemoteRevision.
    quint64 revision = 0;
    Date serverTime;
    QString hostName;
    QString appVersion;
    bool canControl = true;  // the router takes it back while phones may only look
    bool automatik = false;
    RemoteLight light = RemoteLight::grey;
    QString lightText;
    std::optional<RemoteProject> project;
    QList<RemoteCard> cards;
    QList<RemoteTarget> targets;
    QList<RemoteJob> jobs;
    QList<RemoteMessage> messages;
    std::optional<QString> language = RL(u"de"_s, u"en"_s);  // of the texts in this state

    JSON_FIELDS(RemoteState, revision, serverTime, hostName, appVersion, canControl, automatik, light,
                lightText, project, cards, targets, jobs, messages, language)
    bool operator==(const RemoteState&) const = default;
};
