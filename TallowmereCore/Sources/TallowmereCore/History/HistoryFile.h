#pragma once

#include "History/HistoryData.h"

// history.json, which grows to hundreds of megabytes. Encoding all of it takes seconds, so the text of every
// record is kept, from the load on, and a save encodes only the records that changed. One thread at a time.
class HistoryFile {
public:
    explicit HistoryFile(const QString& path) : path(path) {}

    HistoryData load();  // throws like JSONStore::load
    void save(const HistoryData& data);

private:
    struct EncodedCard {
        CardRecord record;
        QByteArray text;
    };

    HistoryData read(const QByteArray& text);

    const QString path;
    QList<EncodedCard> encoded;  // by place in the list
};
