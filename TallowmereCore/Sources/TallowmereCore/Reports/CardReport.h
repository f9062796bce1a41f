#pragma once

#include "Cards/ClipMetadata.h"
#include "Engine/JobState.h"
#include "History/CardRecord.h"
#include "Projects/Project.h"

// The proof of one card's offload, as the production takes it home: a snapshot that never changes. Its JSON
// form lies in the local report folder and is read back from there.
struct CardReport {
    // One backup drive of the copy.
    struct Destination {
        QString volumeName;
        QString path;              // the roll folder on the drive
        qint64 verifiedFiles = 0;  // with those that were there before
        qint64 totalFiles = 0;
        qint64 failedFiles = 0;  // a file that was copied and never read back is neither verified nor failed
        quint64 bytesWritten = 0;
        double averageSpeed = 0;  // bytes per second; 0 when nothing was written
        bool offline = false;
        std::optional<QString> mhlFile;
        bool ok = false;  // complete and verified

        JSON_FIELDS(Destination, volumeName, path, verifiedFiles, totalFiles, failedFiles, bytesWritten,
                    averageSpeed, offline, mhlFile, ok)
        bool operator==(const Destination&) const = default;
    };

    struct Clip {
        ClipMetadata meta;
        std::optional<ClipTestResult> test;
        std::optional<QByteArray> stillJPEG;  // never in the JSON file
        quint64 size = 0;                     // 0 when the job does not list the clip
        std::optional<QString> hash;          // as read from the card
        std::optional<ClipNote> note;

        JSON_FIELDS(Clip, meta, test, stillJPEG, size, hash, note)
        bool operator==(const Clip&) const = default;
    };

    qint64 formatVersion = 1;
    Date generatedAt;
    QString generator;
    ReportLanguage language = ReportLanguage::de;
    QString project;
    QString production;
    QString dit;
    std::optional<QByteArray> logoPNG;  // or a JPEG
    QString notes;
    QString day;
    qint64 dayNumber = 0;
    QString cardName;
    QString roll;
    QString cameraName;
    std::optional<QString> model;
    std::optional<QString> serial;
    QList<QString> colorProfiles;  // distinct and sorted
    CardKind kind = CardKind::unknown;
    quint64 totalBytes = 0;
    qint64 fileCount = 0;
    qint64 clipCount = 0;             // on the card, also those that were not looked at
    double totalDurationSeconds = 0;  // of those below
    std::optional<Date> copyStarted;
    std::optional<Date> copyEnded;
    std::optional<Date> verifyStarted;
    std::optional<Date> verifyEnded;
    QList<HashAlgorithm> algorithms;
    bool secondRead = false;
    QList<Destination> destinations;
    CardStatus status = CardStatus::copying;
    bool safeToFormat = false;
    std::optional<QString> lockStatus;  // "locked" or "unlocked"
    QList<Clip> clips;
    QList<StillComparison> stillComparisons;
    QList<Issue> issues;
    std::optional<QUuid> recordID;  // tells two cards with the same roll apart

    std::optional<double> copySeconds() const;  // below 0 when the clock was set back meanwhile
    std::optional<double> copySpeed() const;    // bytes per second
    std::optional<double> verifySeconds() const;

    // Never fails. Tests, stills and notes belong to the clip of the same path. Without a language the report
    // has the project's.
    static CardReport build(const Project& project, const CardRecord& record, const JobState& job,
                            const QList<ClipMetadata>& clips, const QList<ClipTestResult>& tests,
                            const QMap<QString, QByteArray>& stills,
                            const QList<StillComparison>& comparisons, std::optional<ReportLanguage> language,
                            Date now);

    JSON_FIELDS(CardReport, formatVersion, generatedAt, generator, language, project, production, dit,
                logoPNG, notes, day, dayNumber, cardName, roll, cameraName, model, serial, colorProfiles,
                kind, totalBytes, fileCount, clipCount, totalDurationSeconds, copyStarted, copyEnded,
                verifyStarted, verifyEnded, algorithms, secondRead, destinations, status, safeToFormat,
                lockStatus, clips, stillComparisons, issues, recordID)
    bool operator==(const CardReport&) const = default;
};
