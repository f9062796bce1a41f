/*
 * Makes hash lists from files that already lie in a folder. write() turns each file into an entry,
 * and writeEntries() hands the entries to MHLWriter as one generation; tests that need odd entries
 * can change them in between.
 */
#include "Kit/TestHashLists.h"

#include <QDateTime>
#include <QFileInfo>

#include "Hashing/Hashing.h"

QString TestHashLists::write(const QString& folder, const QList<TestFile>& files) {
    QList<MHLWriter::FileInput> entries;
    for (const TestFile& file : files) entries << entry(folder, file.path);
    return writeEntries(folder, entries);
}

MHLWriter::FileInput TestHashLists::entry(const QString& folder, const QString& path, HashAlgorithm algorithm,
                                          MHLAction action) {
    const QString file = folder + u'/' + path;
    // Size and hash come from the same bytes in memory, so they agree with each other.
    const QByteArray content = TestFiles::read(file);
    return {.path = path,
            .size = quint64(content.size()),
            .modification = dateFromSeconds(double(QFileInfo(file).lastModified().toSecsSinceEpoch())),
            .hashes = {{algorithm, Hashing::hash(content, algorithm)}},
            .action = action};
}

QString TestHashLists::writeEntries(const QString& folder, const QList<MHLWriter::FileInput>& entries,
                                    const QString& process, const QStringList& ignore) {
    const SystemClock clock;
    // UTC keeps the list independent of the machine's time zone.
    return MHLWriter{{}, clock, QTimeZone::utc()}.writeGeneration(folder, entries, {}, process, ignore);
}
