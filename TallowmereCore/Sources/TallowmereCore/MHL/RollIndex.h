#pragma once

#include <QByteArray>
#include <memory>
#include <optional>
#include <vector>

#include "MHL/MHLReader.h"

// What the hash lists of one roll folder say, in a form that is small enough to keep for a whole drive.
class RollIndex {
public:
    struct File {
        quint64 size = 0;
        std::optional<quint64> xxh64;  // none when the copy was not proved
    };

    explicit RollIndex(const MHLReader::Entries& entries);

    // By MHLReader::key(path) in UTF-8.
    std::optional<File> find(const QByteArray& path) const;
    size_t size() const { return files.size(); }

    // The index of a root. Lists that are still the same are not read again. None when there are none.
    static std::shared_ptr<const RollIndex> of(const QString& root);

private:
    struct Place {
        quint64 start = 0;
        quint32 length = 0;
        File file;
    };
    QByteArrayView pathOf(const Place& place) const;

    QByteArray paths;  // one after the other
    std::vector<Place> files;
};
