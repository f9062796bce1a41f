/*
 * Reckons the place of every cell from a few numbers per group instead of storing rectangles.
 * setEntries() forms the groups, then arrange() sets columns, cell size and the groups' tops; the
 * lookups rely on both having run in this order. Groups are sorted by first index and by top
 * alike, which lets them be found by binary search.
 */
#include "Media/GridLayout.h"

void GridLayout::setEntries(const QList<BrowseEntry>& entries, bool hasTitles) {
    all.clear();
    for (int index = 0; index < entries.size(); ++index) {
        const QString title = hasTitles ? entries[index].group.value_or(QString()) : QString();
        // Only neighbours are compared, so a title that returns after another one starts a second
        // group.
        if (all.isEmpty() || all.last().title != title) all.append({.title = title, .first = index});
        ++all.last().count;
    }
}

void GridLayout::arrange(int width, int titleHeight, int textHeight) {
    const int room = std::max(leastWidth, width - 2 * margin);
    // One gap is added on both sides because n columns have n - 1 gaps. A width of 800 leaves room
    // for 768: 780 / 188 gives 4 columns of 183. At 380 a single column is capped at 240 and
    // centred, with left at 70.
    columnCount = (room + gap) / (leastWidth + gap);
    const int cellWidth = std::min(mostWidth, (room - (columnCount - 1) * gap) / columnCount);
    left = margin + (room - columnCount * cellWidth - (columnCount - 1) * gap) / 2;
    size = {cellWidth, (cellWidth - 2 * padding) * 9 / 16 + 2 * padding + textHeight};
    bottom = all.isEmpty() || !all.first().title.isEmpty() ? 0 : margin;
    for (Group& group : all) {
        group.top = bottom;
        group.cells = bottom + (group.title.isEmpty() ? 0 : titleHeight);
        bottom = group.cells + rows(group) * (size.height() + gap);
    }
}

const GridLayout::Group& GridLayout::groupOf(int index) const {
    // The search starts at the second group, so its predecessor exists even for an index in the
    // first.
    return *std::prev(std::upper_bound(all.begin() + 1, all.end(), index,
                                       [](int one, const Group& group) { return one < group.first; }));
}

const GridLayout::Group* GridLayout::groupAt(int y) const {
    if (all.isEmpty()) return nullptr;
    return &*std::prev(std::upper_bound(all.begin() + 1, all.end(), y,
                                        [](int one, const Group& group) { return one < group.top; }));
}

QRect GridLayout::cell(int index) const {
    if (all.isEmpty() || index < 0) return {};
    const Group& group = groupOf(index);
    const int row = (index - group.first) / columnCount, column = (index - group.first) % columnCount;
    return {QPoint(left + column * (size.width() + gap), group.cells + row * (size.height() + gap)), size};
}

int GridLayout::indexAt(const QPoint& point) const {
    const auto [first, end] = between(point.y(), point.y() + 1);
    for (int index = first; index < end; ++index)
        if (cell(index).contains(point)) return index;
    return -1;
}

std::pair<int, int> GridLayout::between(int top, int end) const {
    if (all.isEmpty()) return {0, 0};
    const int rowHeight = size.height() + gap;
    const auto rowsAbove = [&](const Group& group, int y) {
        // Rounds up, so a row that is merely touched counts. With cells at 28 and rows of 200, an
        // end of 228 gives one row, 229 two.
        return std::clamp((y - group.cells + rowHeight - 1) / rowHeight, 0, rows(group));
    };
    const Group &from = *groupAt(top), &to = *groupAt(end);
    const int first = std::max(0, (top - from.cells) / rowHeight) * columnCount;
    return {from.first + std::min(first, from.count),
            to.first + std::min(to.count, rowsAbove(to, end) * columnCount)};
}

// With 4 columns and groups of 5 and 3, two rows down from index 1 leads to 6. One row up from 7
// meets a short row and ends at its last cell, 4.
int GridLayout::rowsFrom(int index, int rowsDown) const {
    const Group* group = &groupOf(index);
    const int column = (index - group->first) % columnCount;
    int row = (index - group->first) / columnCount + rowsDown;
    while (row < 0 && group != &all.first()) row += rows(*--group);
    while (row >= rows(*group) && group != &all.last()) row -= rows(*group++);
    row = std::clamp(row, 0, rows(*group) - 1);
    return group->first + std::min(row * columnCount + column, group->count - 1);
}
