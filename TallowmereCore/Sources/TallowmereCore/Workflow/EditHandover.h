#pragma once

#include "Reports/CardReport.h"
#include "Support/TimedCall.h"

// The folder that the editors get at the end of a shooting day: lists that lead them to the camera's files,
// the proxies, and the reports.
namespace EditHandover {

struct Day {
    Project project;
    QString day;
    qint64 dayNumber = 0;
    QList<CardRecord> records;
    QList<CardReport> reports;
    QMap<QUuid, QString> proxyFolders;      // by record: two cards can have the same roll
    std::optional<QString> dayReport = {};  // a PDF
    std::optional<QString> until = {};      // the last day, for a night that is closed in the morning
};

// Why the lists do not lead to the clips of a card.
enum class LeftOut {
    unknownCamera,  // on purpose
    notConnected,   // no drive with a copy is there: with one, the next hand-over has them
    noReport,       // nothing tells which clips it has
    notCopied,
};

struct Result {
    QString folder;
    qint64 clips = 0;
    qint64 proxies = 0;
    qint64 missingProxies = 0;  // clips without a proxy folder, and proxies that could not be copied
    QList<QString> files;       // those at the top of the folder, as they were written
    QMap<LeftOut, QStringList> leftOut = {};  // the rolls of these cards
};

// Makes the folder in `target`, or brings it up to date. Reads the drives and copies the proxies: never on
// the main thread. Throws when the folder, a list or the day report cannot be written.
Result make(const Day& day, const QList<VolumeInfo>& volumes, const QString& target,
            std::chrono::duration<double> patience = devicePatience);

QString folderName(const QString& project, qint64 dayNumber, const QString& day);

}  // namespace EditHandover
