/*
 * Keeps a list of card records and a list of rows, where each row is only a place in the card
 * list. find() turns a search text and an order into such places, and display() takes them
 * together with the list they were found in; with another list they would point at the wrong
 * cards. From then on card() leads from a row to its record for data(). Headings, widths and cell
 * texts all come from table(), so a column is described in one spot.
 */
#include "HistoryPage/CardTableModel.h"

#include <QLocale>

#include "Design/Fmt.h"
#include "Support/ByteFormat.h"
#include "Support/Text.h"

namespace {

using Column = CardTableModel::Column;

// Negative when the first card comes first.
int compare(const CardRecord& a, const CardRecord& b, int column) {
    // The second comparison yields a bool that becomes 1 or 0, so equal times give 0 and the next
    // sort key decides.
    if (column == Column::createdAt) return a.createdAt < b.createdAt ? -1 : b.createdAt < a.createdAt;
    // Whatever is neither roll, camera nor createdAt is compared by day, so a column that
    // isSortable() refuses would silently sort by day.
    const auto text = column == Column::roll     ? &CardRecord::roll
                      : column == Column::camera ? &CardRecord::cameraName
                                                 : &CardRecord::day;
    return Text::precedes(a.*text, b.*text) ? -1 : Text::precedes(b.*text, a.*text);
}

// The wanted text and the cards' texts both pass through here, so neither case nor the way an
// accented letter is composed keeps them from matching.
QString searchable(const QString& text) {
    return QLocale().toLower(Text::composed(text));
}

}  // namespace

// Must agree with the columns that compare() tells apart.
bool CardTableModel::isSortable(int column) {
    return column == roll || column == camera || column == day || column == createdAt;
}

QList<qsizetype> CardTableModel::find(const QList<CardRecord>& cards, const ProjectNames& projects,
                                      const QString& text, const QList<SortKey>& order) {
    const QString wanted = searchable(text);
    QList<qsizetype> found;
    for (qsizetype place = 0; place < cards.size(); ++place) {
        const CardRecord& card = cards[place];
        // The fields are joined by spaces in this order, so a search may run across two
        // neighbours: "a001 fx6" finds roll A001 with camera FX6, but "fx6 a001" doesn't. An empty
        // text matches every card.
        if (wanted.isEmpty() ||
            searchable(QStringList{card.roll, card.cameraName, card.model.value_or(QString()),
                                   projects.value(card.projectID), card.day, card.cardName}
                           .join(u' '))
                .contains(wanted))
            found << place;
    }
    // Places are sorted, not cards. A difference of 0 passes on to the next key, and cards equal
    // in all keys keep their order from the list. With createdAt descending, a newer card a gives
    // compare() = 1, and 1 > 0 puts it first.
    std::stable_sort(found.begin(), found.end(), [&](qsizetype a, qsizetype b) {
        for (const SortKey& key : order)
            if (const int difference = compare(cards[a], cards[b], key.column))
                return key.isAscending ? difference < 0 : difference > 0;
        return false;
    });
    return found;
}

// Compares ids, not places or contents. If a new card at the front of the list is hidden by the
// search, places 0, 1 become 1, 2, yet the rows still count as the same.
bool CardTableModel::hasRows(const QList<CardRecord>& others, const QList<qsizetype>& otherRows) const {
    return std::ranges::equal(
        rows, otherRows, {}, [&](qsizetype place) { return cards[place].id; },
        [&](qsizetype place) { return others[place].id; });
}

void CardTableModel::display(const QList<CardRecord>& next, const QList<qsizetype>& nextRows,
                             const ProjectNames& names) {
    // Has to be decided while the old cards and rows are still in place. A reset makes views drop
    // their selection, so it is left out when the same ids stay in the same rows; the records are
    // replaced either way, as their contents may have changed.
    const bool isReset = !hasRows(next, nextRows);
    if (isReset) beginResetModel();
    cards = next;
    rows = nextRows;
    projects = names;
    if (isReset) endResetModel();
}

int CardTableModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : int(rows.size());
}

int CardTableModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : columns;
}

std::span<const CardTableModel::Info, CardTableModel::columns> CardTableModel::table() {
    using Table = const CardTableModel&;
    using Card = const CardRecord&;
    // The entries must stand in the order of the enum Column, because data() and headerData() use
    // the column number as index. The fixed length of the returned span makes a missing or extra
    // entry a compile error, but a swapped pair goes unnoticed.
    static const Info table[] = {
        {{u"Status"_s, u"Status"_s}, {}, [](Table table, Card card) { return table.stateOf(card).word(); }},
        {{u"Rolle"_s, u"Roll"_s}, {56, 64}, [](Table, Card card) { return card.roll; }},
        {{u"Kamera"_s, u"Camera"_s},
         {62, 150, true},
         [](Table, Card card) {
             return card.model ? u"%1 · %2"_s.arg(card.cameraName, *card.model) : card.cameraName;
         }},
        {{u"Projekt"_s, u"Project"_s},
         {50, 130, true},
         [](Table table, Card card) { return table.projects.value(card.projectID, u"–"_s); }},
        {{u"Drehtag"_s, u"Shoot day"_s},
         {115, 130},
         [](Table, Card card) { return Fmt::shootDay(card.dayNumber, card.day); }},
        {{u"Clips"_s, u"Clips"_s},
         {44, 54},
         [](Table, Card card) { return QString::number(card.clipCount); }},
        {{u"Größe"_s, u"Size"_s},
         {75, 86},
         [](Table, Card card) { return ByteFormat::string(card.totalBytes); }},
        {{u"Gesichert am"_s, u"Backed up"_s},
         {0, 144},
         [](Table, Card card) { return Fmt::dateTime(card.createdAt); }},
        {{u"Sperre"_s, u"Lock"_s}, {50, 62}, [](Table, Card) { return QString(); }},
    };
    return table;
}

QList<TableView::Column> CardTableModel::widths() {
    QList<TableView::Column> widths;
    for (const Info& column : table()) widths << column.width;
    return widths;
}

// The record is fetched before the role is looked at, so the index must be valid.
QVariant CardTableModel::data(const QModelIndex& index, int role) const {
    const CardRecord& record = card(index.row());
    const bool isLocked = record.isLocked();
    // A lambda, so that the text is only built for the roles that need it.
    const auto text = [&] { return table()[size_t(index.column())].text(*this, record); };
    switch (role) {
        case Qt::UserRole:
            return record.id;
        case Qt::DisplayRole:
            return text();
        case Qt::ToolTipRole:
        case Qt::AccessibleTextRole:
            // The text of the lock column is empty because it shows an icon, so its meaning is put
            // into words here.
            if (index.column() != lock) return text();
            return isLocked ? ui(u"Gesperrt"_s, u"Locked"_s) : ui(u"Nicht gesperrt"_s, u"Not locked"_s);
        case Qt::FontRole:
            if (index.column() == roll) return QFont(DS::data);
            return index.column() == day ? QFont(DS::dataSmall) : QFont(DS::body);
        case Qt::DecorationRole:
            if (index.column() != lock) return {};
            return Symbol(isLocked ? Symbol::locked : Symbol::unlocked).icon(DS::textTertiary);
        default:
            return {};
    }
}

QVariant CardTableModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole) return {};
    return table()[size_t(section)].heading.current();
}
