#pragma once

#include <QByteArray>
#include <QList>
#include <QMap>
#include <QString>

#include "Support/Date.h"

// One file of a tree. The same path and seed always give the same bytes.
struct TestFile {
    QString path;  // below the tree's folder
    qint64 size = 0;
    Date modified = dateFromSeconds(1'772'366'400);  // 2026-03-01 12:00 UTC
    quint64 seed = 0;
};

// Files and folder trees for tests. Whatever fails throws std::runtime_error, which ends the test.
namespace TestFiles {

// Pseudo-random bytes. A larger size only adds bytes at the end.
QByteArray content(qint64 size, quint64 seed = 0);

// The 16 bytes around an offset of a file that make() wrote: they occur nowhere else.
QByteArray bytesAt(const TestFile& file, qint64 offset);

// Writes files with all their folders below `root`. A path that ends in "/" makes an empty folder.
void make(const QString& root, const QList<TestFile>& files);

// Writes one file with its folders, replacing an earlier one.
void write(const QString& path, const QByteArray& bytes);
QByteArray read(const QString& path);

void setModified(const QString& path, Date date);

// Every file below a folder by its relative path, with a checksum of its content, and every folder with "/"
// at the end of its path: two equal trees have equal listings. Links are listed with their targets, never
// followed.
QMap<QString, QString> listing(const QString& root);

}  // namespace TestFiles
