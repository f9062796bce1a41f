#pragma once

#include <QList>
#include <QStringList>
#include <optional>

// The chain file of an "ascmhl" folder: its lists in order, each with the C4 id of its bytes, so that none
// can be changed or lost unnoticed.
struct MHLChain {
    struct Entry {
        qint64 sequence = 0;
        QString path;  // the name of the list
        QString c4;

        bool operator==(const Entry&) const = default;
    };

    QList<Entry> entries;

    // By number; entries with the same one keep their order.
    QList<Entry> inOrder() const;

    // Empty when there is no chain file. Throws for one that cannot be read: taken for empty, it would hide
    // all earlier lists.
    static MHLChain load(const QString& folder);
    void save(const QString& folder) const;

    // The problems found, each "missing " or "c4 mismatch " and the name of a list.
    QList<QString> verify(const QString& folder) const;

    // Where a list lies; none when the entry is more than a single name, or names no regular file of a
    // sensible size. Chains come from outside.
    static std::optional<QString> file(const QString& folder, const QString& name);

    // The names of all lists in a folder, sorted: what there is to read without a chain file.
    static QStringList looseLists(const QString& folder);

    static const QString fileName;  // "ascmhl_chain.xml"
};
