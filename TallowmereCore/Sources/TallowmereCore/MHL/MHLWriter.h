#pragma once

#include <QTimeZone>

#include "Files/HeldFolder.h"
#include "MHL/MHLChain.h"
#include "MHL/MHLCreator.h"
#include "MHL/MHLGeneration.h"
#include "Support/Clock.h"

// Writes hash lists in the format ASC-MHL 2.0. Callers write one list per folder at a time.
struct MHLWriter {
    struct FileInput {
        QString path;  // relative, without "." and ".."
        quint64 size = 0;
        std::optional<Date> modification;
        QMap<HashAlgorithm, QString> hashes;
        MHLAction action = MHLAction::original;
        Date hashDate;
    };

    MHLCreator creator;
    const Clock& clock;
    QTimeZone timeZone;  // of the dates inside the list

    // Adds a list of exactly these files and folders to the root's history, with its entry in the chain file,
    // and brings the other places of the lists up to date. Gives the path of the new list.
    QString writeGeneration(const QString& root, const QList<FileInput>& files,
                            const QStringList& directories, const QString& process,
                            const QStringList& extraIgnore = {},
                            const QMap<QString, Date>& directoryModDates = {}) const;

    // The same, but the list is the first of a new history, and the only one that counts from now on. The
    // earlier ones are set aside.
    QString beginHistory(const QString& root, const QList<FileInput>& files, const QStringList& directories,
                         const QString& process, const QStringList& extraIgnore = {}) const;

    static const QStringList& defaultIgnore();

private:
    struct Content {
        const QList<FileInput>& files;
        const QStringList& directories;
        const QString& process;
        const QStringList& extraIgnore;
        const QMap<QString, Date>& directoryModDates;
    };
    // Writes a list and gives its entry in the chain file.
    MHLChain::Entry save(const HeldFolder& place, const QString& root, qint64 sequence,
                         const Content& content) const;
};
