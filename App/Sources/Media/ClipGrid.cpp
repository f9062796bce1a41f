/*
 * Draws the entries of the media browser as a grid of cells, under group titles if wanted, and
 * turns keys and clicks into signals. A row number means the same entry in content.entries, in the
 * list model and in grid, which holds the positions in content coordinates; subtracting
 * verticalOffset() gives viewport coordinates. display() fills all three, arrange() lays the cells
 * out for the current width, and updateGeometries() sets the scroll range. Scrolling, resizing and
 * a new list emit wantedChanged(), after which wanted() gives the entries in and just below the
 * view.
 */
#include "Media/ClipGrid.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QScrollBar>

#include "Design/Fmt.h"
#include "Design/Paint.h"
#include "Design/Symbol.h"
#include "Media/ClipList.h"

namespace {

constexpr int titleGap = 8;
const DS::Font nameFont{12, QFont::Medium};

int lineHeight(const QFont& font) {
    return QFontMetrics(font).height();
}
// Layout, scrolling and painting share this, so they agree on the height of a title: a line of 14
// pixels gives 14 + 2 * 8 = 30.
int titleHeight() {
    return lineHeight(DS::dataSmall) + 2 * titleGap;
}

}  // namespace

ClipGrid::ClipGrid(Pictures pictures) : pictures(std::move(pictures)), list(new ClipList(this)) {
    setModel(list);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setAccessibleName(ui(u"Clips"_s, u"Clips"_s));
    viewport()->setAutoFillBackground(false);
}

void ClipGrid::display(const ClipGridContent& next) {
    if (next == content) return;
    // Keeps selectionChanged() from reporting the selection made here as the user's choice.
    isDisplaying = true;
    // Compared before content is replaced. If only the selection or the count differs, the cells
    // are not laid out again and the view is not sent back to the top.
    const bool isSameList = next.entries == content.entries && next.hasTitles == content.hasTitles;
    content = next;
    if (!isSameList) {
        list->display(content.entries);
        grid.setEntries(content.entries, content.hasTitles);
        arrange();
        verticalScrollBar()->setValue(0);
    }
    const auto chosen = std::ranges::find_if(
        content.entries, [&](const BrowseEntry& entry) { return entry.path == content.selected; });
    if (chosen == content.entries.end())
        clearSelection();
    else if (const QModelIndex index = list->index(int(chosen - content.entries.begin()));
             !selectionModel()->isSelected(index))
        setCurrentIndex(index);
    isDisplaying = false;
    viewport()->update();
    if (!isSameList) emit wantedChanged();
}

QList<BrowseEntry> ClipGrid::wanted() const {
    const int top = verticalOffset(), height = viewport()->height();
    // Covers the view and one more screen below it: at offset 1200 with a height of 600, that is
    // 1200 to 2400. The end is exclusive, here and in paintEvent().
    const auto [first, end] = grid.between(top, top + 2 * height);
    return content.entries.mid(first, end - first);
}

// --- where things are ------------------------------------------------------------------------------------

void ClipGrid::arrange() {
    // The 8 pixels match paintCell(): 4 between picture and name, 2 between the two lines, and 2
    // left over. Change them together.
    const int texts = lineHeight(nameFont) + lineHeight(DS::caption) + 8;
    grid.arrange(viewport()->width(), titleHeight(), texts);
    updateGeometries();
}

void ClipGrid::setRoomBelow(int height) {
    if (std::exchange(roomBelow, height) != height) updateGeometries();
}

void ClipGrid::updateGeometries() {
    // Content of 1500 pixels in a view of 600 gives a range of 0 to 900; content shorter than the
    // view gives 0 to 0. The extra line under the grid is where paintEvent() writes the count.
    const int height = grid.height() + lineHeight(DS::caption) + GridLayout::margin + roomBelow;
    verticalScrollBar()->setRange(0, std::max(0, height - viewport()->height()));
    verticalScrollBar()->setPageStep(viewport()->height());
    verticalScrollBar()->setSingleStep(40);
}

// What one looks at stays where it is when the window or the column beside it changes.
void ClipGrid::resizeEvent(QResizeEvent* event) {
    // The positions are measured in the old layout, before arrange() moves the cells. The anchor
    // is the chosen cell if it is in view, else the first one there. A cell at 900 with the offset
    // at 700 has place 200; if it moves to 1200, the offset becomes 1000.
    const int top = verticalOffset();
    const QRect chosen = grid.cell(currentIndex().row());
    const bool isChosenSeen = chosen.isValid() && chosen.bottom() > top && chosen.top() < top + height();
    const int anchor = isChosenSeen ? currentIndex().row() : grid.between(top, top + 1).first;
    const int place = grid.cell(anchor).top() - top;
    QAbstractItemView::resizeEvent(event);
    arrange();
    // A view at the very top with no chosen cell in sight stays at the top.
    if (top > 0 || isChosenSeen) verticalScrollBar()->setValue(grid.cell(anchor).top() - place);
    if (isChosenSeen) scrollTo(currentIndex());
    emit wantedChanged();
}

int ClipGrid::verticalOffset() const {
    return verticalScrollBar()->value();
}

void ClipGrid::scrollContentsBy(int, int) {
    // Repaints everything instead of shifting pixels, because the pinned title does not move with
    // the cells.
    viewport()->update();
    emit wantedChanged();
}

QRect ClipGrid::visualRect(const QModelIndex& index) const {
    return index.isValid() ? grid.cell(index.row()).translated(0, -verticalOffset()) : QRect();
}

QModelIndex ClipGrid::indexAt(const QPoint& point) const {
    return list->index(grid.indexAt(point + QPoint(0, verticalOffset())));
}

void ClipGrid::scrollTo(const QModelIndex& index, ScrollHint) {
    const QRect cell = visualRect(index);
    if (cell.isNull()) return;
    // With titles, the pinned one covers the top of the view, so a cell counts as visible only
    // below it.
    const int top = (content.hasTitles ? titleHeight() : 0) + GridLayout::padding;
    // Scrolls down no further than the cell's top edge allows: with 120 pixels missing below but
    // only 80 to spare above, it moves by 80, and the start of a tall cell stays in view.
    const int below = cell.bottom() + GridLayout::gap - viewport()->height();
    if (cell.top() < top)
        verticalScrollBar()->setValue(verticalOffset() + cell.top() - top);
    else if (below > 0)
        verticalScrollBar()->setValue(verticalOffset() + std::min(below, cell.top() - top));
}

// --- keys and clicks -------------------------------------------------------------------------------------

QModelIndex ClipGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers) {
    const int count = int(content.entries.size()), index = currentIndex().row();
    // Without a selection the first key lands on the first clip, or with End on the last, instead
    // of moving on from a current index that is not highlighted.
    if (index < 0 || !selectionModel()->hasSelection()) return list->index(action == MoveEnd ? count - 1 : 0);
    // A page is as many rows as fit, but at least one: 600 pixels with 200 per row give 3. The
    // inner max() keeps the divisor above zero.
    const int page = std::max(1, viewport()->height() / std::max(1, grid.cell(0).height() + GridLayout::gap));
    switch (action) {
        case MoveLeft:
        case MovePrevious:
            return list->index(std::max(0, index - 1));
        case MoveRight:
        case MoveNext:
            return list->index(std::min(count - 1, index + 1));
        case MoveUp:
            return list->index(grid.rowsFrom(index, -1));
        case MoveDown:
            return list->index(grid.rowsFrom(index, 1));
        case MovePageUp:
            return list->index(grid.rowsFrom(index, -page));
        case MovePageDown:
            return list->index(grid.rowsFrom(index, page));
        case MoveHome:
            return list->index(0);
        case MoveEnd:
            return list->index(count - 1);
    }
    return currentIndex();
}

void ClipGrid::setSelection(const QRect& box, QItemSelectionModel::SelectionFlags command) {
    // Only one entry can be selected at a time, so the corner of the box is enough.
    selectionModel()->select(indexAt(box.topLeft()), command);
}

QRegion ClipGrid::visualRegionForSelection(const QItemSelection& selection) const {
    QRegion region;
    for (const QModelIndex& index : selection.indexes()) region += visualRect(index);
    return region;
}

void ClipGrid::selectionChanged(const QItemSelection& chosen, const QItemSelection& before) {
    QListView::selectionChanged(chosen, before);
    viewport()->update();
    const QModelIndexList indexes = chosen.indexes();
    // chosen holds only what was newly selected, so clearing the selection emits nothing.
    if (!isDisplaying && !indexes.isEmpty()) emit selected(content.entries[indexes.first().row()]);
}

// Otherwise the first clip would become the current one, and the first arrow key would pass it.
void ClipGrid::focusInEvent(QFocusEvent* event) {
    QWidget::focusInEvent(event);
    ring.note(*event);
    viewport()->update();
}

void ClipGrid::keyPressEvent(QKeyEvent* event) {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isReturn && event->key() != Qt::Key_Space) return QListView::keyPressEvent(event);
    const QModelIndexList chosen = selectedIndexes();
    // A held key acts once; its repeats end here and do not reach QListView.
    if (chosen.isEmpty() || event->isAutoRepeat()) return;
    const BrowseEntry entry = content.entries[chosen.first().row()];
    if (isReturn)
        emit opened(entry);
    else if (entry.isClip())
        emit playRequested(entry);
}

void ClipGrid::mouseDoubleClickEvent(QMouseEvent* event) {
    const QModelIndex index = indexAt(event->pos());
    if (index.isValid() && event->button() == Qt::LeftButton) emit opened(content.entries[index.row()]);
}

void ClipGrid::contextMenuEvent(QContextMenuEvent* event) {
    const bool isKey = event->reason() == QContextMenuEvent::Keyboard;
    // From the keyboard the menu belongs to the current clip and opens on its centre, wherever the
    // pointer is.
    const QModelIndex index = isKey ? currentIndex() : indexAt(event->pos());
    if (!index.isValid()) return;
    // A copy, because popup() returns at once and the list may be replaced before an action is
    // chosen.
    const BrowseEntry entry = content.entries[index.row()];
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    if (!entry.isClip())
        menu->addAction(ui(u"Öffnen"_s, u"Open"_s), this, [this, entry] { emit opened(entry); });
    else
        menu->addAction(ui(u"Abspielen"_s, u"Play"_s), this, [this, entry] { emit playRequested(entry); });
    menu->addAction(ui(u"Im Finder zeigen"_s, u"Show in Finder"_s), this,
                    [this, entry] { emit shown(entry); });
    menu->popup(isKey ? viewport()->mapToGlobal(visualRect(index).center()) : event->globalPos());
}

// --- painting --------------------------------------------------------------------------------------------

void ClipGrid::paintEvent(QPaintEvent* event) {
    if (content.entries.isEmpty()) return;
    QPainter painter(viewport());
    const int offset = verticalOffset();
    const auto [first, end] = grid.between(offset + event->rect().top(), offset + event->rect().bottom() + 1);
    for (int index = first; index < end; ++index)
        paintCell(painter, grid.cell(index).translated(0, -offset), index);

    // The title of the group in view stays at the top until the next one pushes it away.
    const auto& groups = grid.groups();
    // Without titles this is past the last group, so the loop below does not run.
    const qsizetype top = content.hasTitles ? grid.groupAt(offset) - groups.constData() : groups.size();
    for (qsizetype number = groups.size() - 1; number >= top; --number) {
        int y = groups[number].top - offset;
        if (y > viewport()->height()) continue;
        if (number == top) {
            const bool isLast = number == groups.size() - 1;
            // The next title pushes this one out: with a title height of 30 and the next group 20
            // pixels below the top edge, y is -10; with that group at 200, y is 0.
            y = isLast ? 0 : std::min(0, groups[number + 1].top - offset - titleHeight());
        }
        paintTitle(painter, groups[number], y);
    }
    painter.setFont(DS::caption);
    painter.setPen(DS::textTertiary);
    painter.drawText(QRect(0, grid.height() - offset, viewport()->width(), lineHeight(DS::caption)),
                     Qt::AlignCenter, content.count);
    ring.paint(painter, viewport()->rect().adjusted(2, 2, -2, -2), *this);
}

void ClipGrid::paintTitle(QPainter& painter, const GridLayout::Group& group, int y) const {
    const QRect band(0, y, viewport()->width(), titleHeight());
    // Covers the cells that scroll beneath the pinned title.
    painter.fillRect(band, DS::bgWindow);
    painter.setFont(DS::dataSmall);
    painter.setPen(DS::textSecondary);
    const QRect text = band.adjusted(grid.leftEdge(), 0, -grid.leftEdge(), 0);
    painter.drawText(text, Qt::AlignLeft | Qt::AlignVCenter,
                     painter.fontMetrics().elidedText(group.title, Qt::ElideMiddle, text.width()));
}

void ClipGrid::paintCell(QPainter& painter, const QRect& box, int index) const {
    const BrowseEntry& entry = content.entries[index];
    const bool isChosen = selectionModel()->isSelected(list->index(index));
    Paint::panel(painter, box,
                 {.radius = 8,
                  .fill = isChosen ? DS::accentSoft : DS::bgRaised,
                  .line = isChosen ? QColor(DS::accent) : QColor(Qt::transparent),
                  .width = 1.5});
    const int padding = GridLayout::padding, width = box.width() - 2 * padding;
    // A 16:9 frame: a width of 160 pixels gives a height of 90.
    const QRect frame(box.x() + padding, box.y() + padding, width, width * 9 / 16);
    pictures(entry).paint(painter, frame, entry.kind);
    if (entry.kind == BrowseEntry::Kind::video || entry.kind == BrowseEntry::Kind::raw) {
        const QRectF badge(frame.right() - 22, frame.bottom() - 22, 18, 18);
        Paint::panel(painter, badge, {.radius = 9, .fill = QColor(0, 0, 0, 110)});
        Symbol(Symbol::start).paint(painter, badge.adjusted(4, 4, -4, -4), QColor(255, 255, 255, 217));
    }
    // drawText() wants the baseline here, hence the ascent; the returned lower edge is where the
    // next line can begin.
    const auto line = [&](const QString& text, const QFont& font, const QColor& color, int y) {
        painter.setFont(font);
        painter.setPen(color);
        const QFontMetrics metrics(font);
        painter.drawText(frame.x(), y + metrics.ascent(),
                         metrics.elidedText(text, Qt::ElideMiddle, frame.width()));
        return y + metrics.height();
    };
    const int next = line(entry.name, nameFont, DS::textPrimary, frame.bottom() + 5);
    line(ClipList::size(entry), DS::caption, DS::textTertiary, next + 2);
}
