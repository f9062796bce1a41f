#pragma once

#include <QCollator>

// The order in which file managers show names: by the user's alphabet, upper and lower case alike, and
// numbers by their value. One object serves one thread.
class NameOrder {
public:
    NameOrder();

    // Below 0 when `a` comes first; 0 only for equal names.
    int compare(const QString& a, const QString& b) const;

private:
    QCollator collator;
};
