#pragma once

#include <sys/stat.h>

#include <QHash>
#include <QString>
#include <optional>

// The places of the files that hash lists name, for whoever opens or writes them. Lists come from outside: a
// path that leaves the root or passes through a link has no place. Names are found in any Unicode form.
class ListedFiles {
public:
    struct Place {
        QString path;
        std::optional<quint64> size;  // none when the file is not there
    };

    explicit ListedFiles(const QString& root);

    // None, too, where something other than a file lies.
    std::optional<Place> find(const QString& path);

    // The path of an entry whose name the file system may hold in another Unicode form.
    static QString entry(const QString& folder, const QString& name);

private:
    struct Found {
        QString path;
        std::optional<struct stat> status;
    };
    std::optional<Found> look(const QString& path);
    std::optional<QString> folder(const QString& path);

    QHash<QString, std::optional<QString>> folders;  // the root is the empty path
};
