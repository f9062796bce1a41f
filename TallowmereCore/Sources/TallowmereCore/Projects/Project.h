#pragma once

#include <QMap>
#include <QSet>
#include <QUuid>

#include "Cards/CardKind.h"
#include "Engine/CopyMode.h"
#include "Hashing/HashAlgorithm.h"
#include "Support/Date.h"
#include "Support/DriveFormat.h"
#include "Support/ReportLanguage.h"

enum class DestinationMode {
    connected,  // the suitable drives that are connected at the time
    fixed,      // the project's registered drives; a missing one is reported
};
RAW_VALUES(DestinationMode, connected, fixed)

// A backup drive registered with a project, identified by its volume's UUID.
struct ProjectDestination {
    QString volumeUUID;
    QString name;
    QString physicalIdentity;
    QString location;  // where the drive is stored, as the user typed it
    std::optional<Date> lastMHLCheck;
    bool untrusted = false;  // had input/output errors; not trusted until its next hash-list check
    qint64 ioErrorCount = 0;
    // It came by itself while these were away, by the UUIDs of their volumes. They get their places back as
    // long as it holds no card.
    std::optional<QList<QString>> standsInFor;
    // What cameras had made there when it was chosen, as CameraClips::atTop tells it. More of it means that a
    // camera has recorded there since, and may format it.
    std::optional<QList<QString>> cameraFiles;

    JSON_FIELDS(ProjectDestination, volumeUUID, name, physicalIdentity, location, lastMHLCheck, untrusted,
                ioErrorCount, standsInFor, cameraFiles)
    bool operator==(const ProjectDestination&) const = default;
};

struct CameraEntry {
    QUuid id = QUuid::createUuid();
    QString letter;
    QString name;
    QString model;
    std::optional<QString> serial;

    static QString defaultName(const QString& letter) { return letter + u"-Cam"_s; }

    JSON_FIELDS(CameraEntry, id, letter, name, model, serial)
    bool operator==(const CameraEntry&) const = default;
};

// What the production shoots in; an empty text sets no target.
struct TargetValues {
    QString fps;
    QString resolution;
    QString codec;
    QString colorProfile;

    JSON_FIELDS(TargetValues, fps, resolution, codec, colorProfile)
    bool operator==(const TargetValues&) const = default;
};

struct ProjectSettings {
    QList<HashAlgorithm> algorithms{mainChecksum};
    CopyMode copyMode = CopyMode::simultaneous;
    bool lockCards = false;
    bool ejectCards = true;
    bool secondRead = true;
    ReportLanguage language = ReportLanguage::de;

    JSON_FIELDS(ProjectSettings, algorithms, copyMode, lockCards, ejectCards, secondRead, language)
    bool operator==(const ProjectSettings&) const = default;
};

// Where cards and reports land on the drives, in the language of FolderTemplate.
struct FolderTemplates {
    QString video = u"{project}/DT{day}_{date}/{camname}_{model}/{roll}"_s;
    QString audio = u"{project}/DT{day}_{date}/Ton/{roll}"_s;
    QString photo = u"{project}/DT{day}_{date}/Foto/{roll}"_s;
    QList<QString> extra;  // further folders, created with each card's folders
    QString reports = u"{project}/DT{day}_{date}/Z_Kopierbericht"_s;

    QString templateFor(CardKind kind) const;

    static QString reportFolderName(ReportLanguage language);
    static const QSet<QString>& reportFolderNames();  // the names that mark a report folder
    static const QList<QString>& oldDefaultExtra();   // what `extra` held by default in earlier versions

    JSON_FIELDS(FolderTemplates, video, audio, photo, extra, reports)
    bool operator==(const FolderTemplates&) const = default;
};

// One production. Maps by day are keyed by the shooting day, "yyyy-MM-dd".
struct Project {
    qint64 version = 1;
    QUuid id = QUuid::createUuid();
    QString name;
    QString production;
    QString dit;
    std::optional<QString> reportRecipients;
    std::optional<bool> proxyEnabled;
    std::optional<QString> proxyLUTPath;
    std::optional<bool> proxyOnDrive;
    std::optional<QString> proxySizeRaw;  // "1920x1080" or "1280x720"
    std::optional<QString> logoPath;
    std::optional<Date> firstShootDay;
    bool archived = false;
    Date createdAt = currentDate();
    FolderTemplates templates;
    QList<ProjectDestination> destinations;
    // Those that others have replaced, with all that is known of them: they may come back.
    std::optional<QList<ProjectDestination>> formerDestinations;
    QList<CameraEntry> cameras;
    TargetValues targets;
    ProjectSettings settings;
    QMap<QString, qint64> dayNumbers;    // handed out
    QMap<QString, qint64> dayOverrides;  // set by hand
    QList<QString> lockTestedModels;
    std::optional<QString> location;
    std::optional<QMap<QString, QString>> dayLocations;
    std::optional<DestinationMode> destinationModeRaw;
    std::optional<DriveFormat> driveFormat;

    Project() = default;
    explicit Project(QString name) : name(std::move(name)) {}

    DestinationMode destinationMode() const {
        return destinationModeRaw.value_or(DestinationMode::connected);
    }
    void setDestinationMode(DestinationMode mode) { destinationModeRaw = mode; }
    DriveFormat format() const { return driveFormat.value_or(DriveFormat()); }

    QList<ProjectDestination> allDrives() const;  // also the former ones
    // Whoever leaves the list is remembered.
    void replaceDrives(const QList<ProjectDestination>& drives);

    // The number of a shooting day: the one set by hand, else the one handed out. A new day gets the next
    // number.
    qint64 dayNumber(const QString& day);
    qint64 peekDayNumber(const QString& day) const;  // the same without handing out a number

    // Where a day is shot: the day's own location, else the production's.
    QString locationFor(const QString& day) const;
    void setLocation(const QString& text, const QString& day);

    std::optional<CameraEntry> camera(const std::optional<QString>& serial) const;

    // The same set-up as a new production, whose first shooting day is day 1 again.
    Project duplicate(const QString& newName) const;

    JSON_FIELDS(Project, version, id, name, production, dit, reportRecipients, proxyEnabled, proxyLUTPath,
                proxyOnDrive, proxySizeRaw, logoPath, firstShootDay, archived, createdAt, templates,
                destinations, cameras, targets, settings, dayNumbers, dayOverrides, lockTestedModels,
                location, dayLocations, destinationModeRaw, driveFormat, formerDestinations)
    bool operator==(const Project&) const = default;
};
