#pragma once

#include <QRect>

#include "Browse/BrowseEntry.h"

// Where the clips stand: in groups one below the other, each with as many columns as fit. All of it is
// reckoned, so that thousands of clips cost no more than a few.
class GridLayout {
public:
    struct Group {
        QString title;
        int first = 0;
        int count = 0;
        int top = 0;    // of its title, or of its cells when it has none
        int cells = 0;  // where its cells begin
    };

    static constexpr int margin = 16, gap = 12, padding = 6;
    static constexpr int leastWidth = 176, mostWidth = 240;

    // Entries of one group stand together. Without titles all are one group.
    void setEntries(const QList<BrowseEntry>& entries, bool hasTitles);
    void arrange(int width, int titleHeight, int textHeight);  // the texts below each picture

    int height() const { return bottom; }
    int leftEdge() const { return left; }
    QRect cell(int index) const;
    int indexAt(const QPoint& point) const;  // -1 between the cells
    // The cells that lie in a part of the whole: the first, and the one behind the last.
    std::pair<int, int> between(int top, int end) const;
    // So many rows further down or up in the same column, also in the next groups; at most the last row.
    int rowsFrom(int index, int rows) const;

    const QList<Group>& groups() const { return all; }
    const Group* groupAt(int y) const;  // the one that covers it, or the last one above

private:
    const Group& groupOf(int index) const;
    int rows(const Group& group) const { return (group.count + columnCount - 1) / columnCount; }

    QList<Group> all;
    int columnCount = 1, left = margin, bottom = 0;
    QSize size;  // of a cell
};
