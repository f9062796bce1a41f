/*
 * Shows the saved cards as a table that can be searched and sorted. display() takes in cards,
 * project names and search text, sortBy() changes the order, and both end in draw(), which has the
 * matching rows found and passes them to the model. The chosen card is remembered by its id and
 * not by its row, so it can be found again after the rows have moved.
 */
#include "HistoryPage/CardTable.h"

#include <QHeaderView>
#include <QPainter>
#include <QRegularExpression>
#include <QScrollBar>

#include "Components/StatusBadge.h"
#include "Design/Fmt.h"

namespace {

// Paints a card's state like everywhere else.
class BadgeCells : public TableCells {
public:
    using TableCells::TableCells;

protected:
    void paintContent(QPainter& painter, const QStyleOptionViewItem& cell,
                      const QModelIndex& index) const override {
        // Holds only while the view shows the CardTableModel directly; a proxy model between them
        // would make this cast wrong.
        const auto& cards = static_cast<const CardTableModel&>(*index.model());
        StatusBadge::paint(painter, cell.rect, cards.state(index.row()));
    }
};

constexpr int cellMargins = 16;

// As far as the texts go, so that a chosen card's details leave room for all of the columns.
int dateWidth() {
    // With all digits made 0, the width does not depend on which date the sample shows.
    const QString widest = Fmt::dateTime({}).replace(QRegularExpression(u"\\d"_s), u"0"_s);
    return QFontMetrics(QFont(DS::body)).horizontalAdvance(widest) + cellMargins;
}

// What people look for has to be read whole.
int leastStatusWidth() {
    return StatusBadge({CardVisualState::safe}).sizeHint().width() + cellMargins;
}

int statusWidth() {
    int width = 0;
    // Counts through the enum, so a kind placed outside these two ends is not measured.
    for (int kind = CardVisualState::countdown; kind <= CardVisualState::copiesMissing; ++kind)
        width = std::max(width, StatusBadge({CardVisualState::Kind(kind)}).sizeHint().width());
    return width + cellMargins;
}

QList<TableView::Column> cardColumns() {
    QList<TableView::Column> columns = CardTableModel::widths();
    columns[CardTableModel::status] = {leastStatusWidth(), statusWidth()};
    columns[CardTableModel::createdAt].least = dateWidth();
    return columns;
}

}  // namespace

CardTable::CardTable(CardTableModel::StateOf stateOf)
    : TableView(cardColumns()), cardModel(std::move(stateOf)) {
    // Comes before the connection to selectionModel() below, as a new model brings a new selection
    // model with it.
    setModel(&cardModel);
    setSelectionMode(SingleSelection);
    setItemDelegateForColumn(CardTableModel::status, new BadgeCells(this));
    setAccessibleName(ui(u"Karten"_s, u"Cards"_s));
    horizontalHeader()->setSectionsClickable(true);
    horizontalHeader()->setSortIndicatorShown(true);
    showOrder();
    connect(horizontalHeader(), &QHeaderView::sectionClicked, this, &CardTable::sortBy);
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] {
        const QVariantList ids = chosen();
        card = ids.isEmpty() ? std::nullopt : std::optional(ids.first().toUuid());
        emit cardChosen();
    });
}

void CardTable::display(const QList<CardRecord>& next, const ProjectNames& names, const QString& text) {
    viewport()->update();  // states change without the history
    setNote(next.isEmpty() ? ui(u"Noch keine Karte gesichert."_s, u"No card backed up yet."_s)
                           : ui(u"Keine Karte passt zu „%1“."_s, u"No card matches “%1”."_s, text));
    // Compares the shared data and not card by card, which costs the same for any length. Since
    // cards holds on to that data, a changed list is a different one. An equal list built
    // separately is drawn again.
    if (next.isSharedWith(cards) && names == projects && text == search) return;
    cards = next;
    projects = names;
    search = text;
    draw();
}

void CardTable::draw() {
    const QList<qsizetype> rows = CardTableModel::find(cards, projects, search, order);
    const auto change = [&] { cardModel.display(cards, rows, projects); };
    // With the same rows in place, the contents are swapped without touching the selection.
    if (cardModel.hasRows(cards, rows)) return change();
    replaceRows(change, card ? QVariantList{*card} : QVariantList());
}

void CardTable::sortBy(int column) {
    // The header has already moved its arrow on the click, so it is put back.
    if (!CardTableModel::isSortable(column)) return showOrder();
    // The clicked column goes to the front and the earlier ones break ties. From A ascending, a
    // click on B gives B ascending, then A ascending; another click turns B to descending.
    // Removing the old key first keeps a column from appearing twice.
    const bool isAscending = order.first().column != column || !order.first().isAscending;
    order.removeIf([&](const CardTableModel::SortKey& key) { return key.column == column; });
    order.prepend({column, isAscending});
    showOrder();
    draw();
    verticalScrollBar()->setValue(0);
}

void CardTable::showOrder() {
    horizontalHeader()->setSortIndicator(
        order.first().column, order.first().isAscending ? Qt::AscendingOrder : Qt::DescendingOrder);
}

void CardTable::startOver() {
    card.reset();
    clearSelection();
    // One default key and not an empty list, because showOrder() and sortBy() read the first key
    // unasked.
    order = {{}};
    showOrder();
    draw();
    verticalScrollBar()->setValue(0);
}
