/*
 * A table that finds its rows again by the ID under idRole, so that the content can be replaced
 * without losing place, current row or selection. TableCells paints each cell in two steps,
 * background and content, and uses the same content rectangle for tooltips. The columns share the
 * width on every resize until isShared is cleared by a column that changes width outside
 * shareRoom. Free room below the rows is added to the scroll range each time Qt works out the
 * geometry.
 */
#include "Design/TableView.h"

#include <QHeaderView>
#include <QHelpEvent>
#include <QPainter>
#include <QScrollBar>
#include <QToolTip>

#include "Design/DS.h"
#include "Design/Help.h"

void TableCells::paint(QPainter* painter, const QStyleOptionViewItem& option,
                       const QModelIndex& index) const {
    QStyleOptionViewItem cell = option;
    initStyleOption(&cell, index);
    const QStyle& style = *option.widget->style();
    // The background takes the whole cell, so it comes before the rectangle is narrowed to the
    // content.
    style.drawPrimitive(QStyle::PE_PanelItemViewItem, &cell, painter, option.widget);
    cell.state &= ~(QStyle::State_Selected | QStyle::State_MouseOver);  // painted already
    cell.rect = content(cell.rect);
    paintContent(*painter, cell, index);
}

void TableCells::paintContent(QPainter& painter, const QStyleOptionViewItem& option,
                              const QModelIndex&) const {
    constexpr int margin = 3;  // that Qt leaves around a text
    QStyleOptionViewItem cell = option;
    // Widening the cell by the same margin cancels it: a rectangle that starts at 12 is passed on
    // as 9, and the text begins at 12 again.
    cell.rect.adjust(-margin, 0, margin, 0);
    cell.widget->style()->drawControl(QStyle::CE_ItemViewItem, &cell, &painter, cell.widget);
}

bool TableCells::helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                           const QModelIndex& index) {
    if (event->type() != QEvent::ToolTip) return QStyledItemDelegate::helpEvent(event, view, option, index);
    // Gets the same rectangle as paintContent, so an override can tell which painted part lies
    // under the mouse.
    QToolTip::showText(event->globalPos(), toolTipOf(help(event->pos(), content(option.rect), index)), view);
    return true;
}

QString TableCells::help(const QPoint&, const QRect&, const QModelIndex& index) const {
    return index.data(Qt::ToolTipRole).toString();
}

TableView::TableView(const QList<Column>& columns) : columns(columns) {
    setItemDelegate(new TableCells(this));
    setSelectionBehavior(SelectRows);
    setEditTriggers(NoEditTriggers);
    setShowGrid(false);
    setWordWrap(false);
    setTabKeyNavigation(false);  // Tab leaves it
    setHorizontalScrollMode(ScrollPerPixel);
    setVerticalScrollMode(ScrollPerPixel);
    setCornerButtonEnabled(false);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setDefaultSectionSize(34);
    horizontalHeader()->setMinimumSectionSize(36);
    horizontalHeader()->setFixedHeight(30);
    // Fires for the widths set by shareRoom too, which is why that sets isShared again at its end.
    connect(horizontalHeader(), &QHeaderView::sectionResized, this, [this] { isShared = false; });
}

int TableView::leastWidth() const {
    int width = 2 * frameWidth() + verticalScrollBar()->sizeHint().width();
    for (const Column& column : columns) width += column.least;
    return width;
}

void TableView::setNote(const QString& text) {
    if (std::exchange(note, text) != text) viewport()->update();
}

QVariantList TableView::chosen() const {
    QVariantList ids;
    if (!selectionModel()) return ids;
    // selectedRows() gives the index in the first column, so that is where the model must answer
    // idRole.
    for (const QModelIndex& index : selectionModel()->selectedRows()) ids << index.data(idRole);
    return ids;
}

void TableView::replaceRows(const std::function<void()>& change, const QVariantList& chosen) {
    const QModelIndex top = indexAt({0, 0});
    const bool isAtTop = verticalScrollBar()->value() == 0;
    const QVariant topID = top.data(idRole), currentID = currentIndex().data(idRole);
    // Zero or less: -10 if the first visible row is cut off by 10 pixels at the top.
    const int above = isAtTop ? 0 : visualRect(top).top();
    const int sideways = horizontalScrollBar()->value();
    QSet<QString> chosenIDs;  // there may be thousands
    for (const QVariant& id : chosen) chosenIDs << id.toString();
    // Nobody hears of the changes to selection or current row made here, not even the view; hence
    // the update of the viewport at the end.
    const QSignalBlocker quiet(selectionModel());
    change();
    QItemSelection rows;
    QModelIndex current;
    for (int row = 0; row < model()->rowCount(); ++row) {
        const QModelIndex index = model()->index(row, 0);
        const QVariant id = index.data(idRole);
        const bool isChosen = chosenIDs.contains(id.toString());
        // Neighbouring rows are joined into one range: rows 3, 4 and 5 become a single 3 to 5,
        // which keeps large selections cheap.
        if (isChosen && !rows.isEmpty() && rows.last().bottom() == row - 1)
            rows.last() = QItemSelectionRange(rows.last().topLeft(), index);
        else if (isChosen)
            rows.select(index, index);
        // The former current row wins wherever it stands; until it is found, the first chosen row
        // takes its place.
        if (id == currentID || (!current.isValid() && isChosen)) current = index;
        if (!isAtTop && id == topID) {
            scrollTo(index, PositionAtTop);
            // scrollTo puts the row exactly at the top, and this restores the cut: 340 - (-10) =
            // 350.
            verticalScrollBar()->setValue(verticalScrollBar()->value() - above);
        }
    }
    // NoUpdate moves only the current row; the selection is set as a whole in the next step.
    selectionModel()->setCurrentIndex(current, QItemSelectionModel::NoUpdate);
    selectionModel()->select(rows, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    // scrollTo may have moved the view sideways to show the first column.
    horizontalScrollBar()->setValue(sideways);
    viewport()->update();
}

// Called for every key that has a text, and the escape key has one too.
void TableView::keyboardSearch(const QString& text) {
    // A space alone is trimmed away, and escape is not printable, so neither is sent on as typed.
    const QString letters = text.trimmed();
    if (!letters.isEmpty() && letters.front().isPrint()) emit typed(letters);
}

void TableView::setRoomBelow(int height) {
    if (std::exchange(roomBelow, height) != height) updateGeometries();
}

void TableView::updateGeometries() {
    // How far one can scroll: 20 rows of 34 with a room of 80 in a viewport of 500 give 680 + 80 -
    // 500 = 260.
    const auto outOfView = [this] { return verticalHeader()->length() + roomBelow - viewport()->height(); };
    // Qt knows nothing of the room, and would hide the bar again and again.
    const bool isForced = roomBelow > 0 && outOfView() > 0;
    const auto policy = isForced ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAsNeeded;
    // Only on a real change, since a new policy lays the view out again and can lead back here.
    if (verticalScrollBarPolicy() != policy) setVerticalScrollBarPolicy(policy);
    // Qt sets its own, smaller maximum, 180 in the example, and would pull a bar at 260 back to
    // it. So the place is noted before and set again once the maximum is raised.
    const int place = verticalScrollBar()->value();
    QTableView::updateGeometries();
    if (!isForced) return;
    verticalScrollBar()->setMaximum(std::max(0, outOfView()));
    verticalScrollBar()->setValue(place);
}

// Otherwise the first row would become the current one, and the first arrow key would pass it.
void TableView::focusInEvent(QFocusEvent* event) {
    QWidget::focusInEvent(event);
    ring.note(*event);
    viewport()->update();
}

void TableView::paintEvent(QPaintEvent* event) {
    QTableView::paintEvent(event);
    QPainter painter(viewport());
    ring.paint(painter, viewport()->rect().adjusted(1, 1, -1, -1), *this);
    // The note stands only in a table that has a model without rows.
    if (note.isEmpty() || !model() || model()->rowCount() > 0) return;
    painter.setPen(DS::textTertiary);
    painter.drawText(viewport()->rect().adjusted(24, 24, -24, -24), Qt::AlignCenter | Qt::TextWordWrap, note);
}

void TableView::resizeEvent(QResizeEvent* event) {
    QTableView::resizeEvent(event);
    if (isShared) shareRoom();
}

void TableView::shareRoom() {
    int usual = 0, least = 0, growing = 0;
    for (const Column& column : columns) {
        usual += column.usual;
        least += column.least;
        growing += column.grows;
    }
    const int spare = viewport()->width() - usual;
    // 0 keeps the usual widths, 1 gives the least. With usual widths of 200 and 100, least ones of
    // 100 and 80 and a viewport of 240, 60 of 120 are missing: 0.5, so the columns get 150 and 90.
    // Below the least widths it stays at 1, and the table scrolls sideways.
    const double shrunk = usual > least ? std::clamp(double(-spare) / (usual - least), 0.0, 1.0) : 0;
    for (int index = 0; index < columns.size(); ++index) {
        const Column& column = columns[index];
        // Divides only for a column that grows, so growing is at least 1 here.
        const int more = column.grows && spare > 0 ? spare / growing : 0;
        // The cut is rounded up, so that rounding never makes the columns wider than the viewport.
        setColumnWidth(index, column.usual + more - int(std::ceil(shrunk * (column.usual - column.least))));
    }
    // Must come last, because each setColumnWidth that changes a width has cleared it.
    isShared = true;
}
