#pragma once

#include <QPixmap>
#include <QWidget>

#include "Browse/BrowseEntry.h"

// What is shown of a file: its picture, or a sign until there is one.
struct Picture {
    QPixmap pixmap;
    bool isAwaited = false;

    void paint(QPainter& painter, const QRectF& box, BrowseEntry::Kind kind, double radius = 4) const;
};
// The pictures of the entries, at one size.
using Pictures = std::function<Picture(const BrowseEntry&)>;
