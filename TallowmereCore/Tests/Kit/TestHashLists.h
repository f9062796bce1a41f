#pragma once

#include "Kit/TestFiles.h"
#include "MHL/MHLWriter.h"

// Hash lists for folders that no copy has made.
namespace TestHashLists {

// Lists files of a folder as they are now, as a copy does. Gives the path of the new list.
QString write(const QString& folder, const QList<TestFile>& files);

// One file as it is now.
MHLWriter::FileInput entry(const QString& folder, const QString& path,
                           HashAlgorithm algorithm = HashAlgorithm::xxh64,
                           MHLAction action = MHLAction::original);
QString writeEntries(const QString& folder, const QList<MHLWriter::FileInput>& entries,
                     const QString& process = u"transfer"_s, const QStringList& ignore = {});

}  // namespace TestHashLists
