/*
 * Lays out items in rows of their own widths or in equal columns. The work is done in arrange(),
 * which setGeometry() calls to place the items and heightForWidth() to measure them, so the height
 * that is asked for fits the rows that are placed. Empty items, such as hidden widgets, are passed
 * over and take no gap.
 */
#include "Design/FlowLayout.h"

#include <QWidget>

namespace {

int heightAt(const QLayoutItem* item, int width) {
    return item->hasHeightForWidth() ? item->heightForWidth(width) : item->sizeHint().height();
}

}  // namespace

FlowLayout::FlowLayout(int gap, int rowGap) : gap(gap), rowGap(rowGap) {
    setContentsMargins(0, 0, 0, 0);
}

FlowLayout::~FlowLayout() {
    qDeleteAll(items);
}

// Null tells the caller that nothing is left. An item taken out belongs to the caller, while the
// destructor deletes those that remain.
QLayoutItem* FlowLayout::takeAt(int index) {
    return index >= 0 && index < items.size() ? items.takeAt(index) : nullptr;
}

int FlowLayout::heightForWidth(int width) const {
    return arrange({0, 0, width, 0}, false);
}

// The width of all items in a single row.
QSize FlowLayout::sizeHint() const {
    int width = 0;
    for (const QLayoutItem* item : items)
        if (!item->isEmpty()) width += (width ? gap : 0) + item->sizeHint().width();
    return {width, heightForWidth(width)};
}

QSize FlowLayout::minimumSize() const {
    QSize size;
    for (const QLayoutItem* item : items)
        if (!item->isEmpty()) size = size.expandedTo(item->minimumSize());
    return size;
}

void FlowLayout::setGeometry(const QRect& area) {
    QLayout::setGeometry(area);
    arrange(area, true);
}

// With width 100, gap 8, rowGap 6 and three items of 40 x 20, two fill the first row (40 + 8 + 40
// = 88), the third starts at y = 26, and the result is 46.
int FlowLayout::arrange(const QRect& area, bool place) const {
    int y = 0, nextRow = 0;
    for (int first = 0; first < items.size(); first = nextRow) {
        int x = 0, rowHeight = 0;
        QList<std::pair<QLayoutItem*, QRect>> row;
        for (nextRow = first; nextRow < items.size(); ++nextRow) {
            QLayoutItem* item = items[nextRow];
            if (item->isEmpty()) continue;
            const int width = std::min(item->sizeHint().width(), area.width());
            if (x > 0 && x + width > area.width()) break;
            const int height = heightAt(item, width);
            row.append({item, {area.x() + x, area.y() + y, width, height}});
            x += width + gap;
            rowHeight = std::max(rowHeight, height);
        }
        // Only empty items were left, and they must not add a row gap.
        if (row.isEmpty()) break;
        if (place)
            for (auto& [item, box] : row) {
                // Boxes are placed after their row is complete, since centring and stretching need
                // its final height.
                if (item->widget() && item->widget()->sizePolicy().verticalPolicy() == QSizePolicy::Fixed)
                    box.translate(0, (rowHeight - box.height()) / 2);
                else
                    box.setHeight(rowHeight);
                item->setGeometry(box);
            }
        y += rowHeight + rowGap;
    }
    // Takes back the gap after the last row; without any row this would be negative.
    return std::max(0, y - rowGap);
}

QSize ColumnLayout::sizeHint() const {
    return {leastWidth, heightForWidth(leastWidth)};
}

QSize ColumnLayout::minimumSize() const {
    return FlowLayout::minimumSize();
}

int ColumnLayout::arrange(const QRect& area, bool place) const {
    // n columns have n - 1 gaps, so one gap is added to the width before dividing. Width 500,
    // leastWidth 150 and gap 10 give 510 / 160 = 3 columns, each (500 - 20) / 3 = 160 wide. A
    // narrower area still gets one column.
    const int columns = std::max(1, (area.width() + gap) / (leastWidth + gap));
    const int width = (area.width() - (columns - 1) * gap) / columns;
    int column = 0, y = 0, rowHeight = 0;
    for (QLayoutItem* item : items) {
        if (item->isEmpty()) continue;
        // A new row starts only when another item needs it, so no gap follows the last one.
        if (column == columns) {
            y += rowHeight + rowGap;
            column = rowHeight = 0;
        }
        const int height = heightAt(item, width);
        if (place) item->setGeometry({area.x() + column * (width + gap), area.y() + y, width, height});
        rowHeight = std::max(rowHeight, height);
        ++column;
    }
    return y + rowHeight;
}
