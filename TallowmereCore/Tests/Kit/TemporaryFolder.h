#pragma once

#include <QString>

// An empty folder on the system's disk, gone with the object.
class TemporaryFolder {
public:
    TemporaryFolder();
    ~TemporaryFolder();
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    QString path() const { return root; }
    // "DCIM/A001.MOV" below the folder.
    QString path(const QString& relative) const { return root + u'/' + relative; }

private:
    const QString root;
};
