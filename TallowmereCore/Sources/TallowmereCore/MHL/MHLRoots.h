#pragma once

#include <QSet>
#include <QStringList>

// Collects the roots of "ascmhl" folders that a search comes by. A root may have several of them, and counts
// once.
class MHLRoots {
public:
    void add(const QString& mhlFolder);
    const QStringList& found() const { return roots; }  // in the order in which they came

private:
    QStringList roots;
    QSet<QString> seen;
};
