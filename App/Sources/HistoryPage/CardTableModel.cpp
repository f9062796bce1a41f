#include "HistoryPage/CardTableModel.h"

#include <QLocale>

#include "Design/Fmt.h"
#include "Support/ByteFormat.h"
#include "Support/Text.h"

namespace {

using Column = CardTableModel::Column;

// Negative when the first card comes first.
int compare(const CardRecord& a, const CardRecord& b, int column) {
    if (column == Column::createdAt) return a.createdAt < b.createdAt ? -1 : b.createdAt < a.createdAt;
    const auto text = column == Column::roll     ? &CardRecord::roll
                      : column == Column::camera ? &CardRecord::cameraName
                                                 : &CardRecord::day;
    return Text::precedes(a.*text, b.*text) ? -1 : Text::precedes(b.*text, a.*text);
}

QString searchable(const QString& text) {
    return QLocale().toLower(Text::composed(text));
}

}  // namespace

bool CardTableModel::isSortable(int column) {
    return column == roll || column == camera || column == day || column == createdAt;
}

QList<qsizetype> CardTableModel::find(const QList<CardRecord>& cards, const ProjectNames& projects,
                                      const QString& text, const QList<SortKey>& order) {
    const QString wanted = searchable(text);
    QList<qsizetype> found;
    for (qsizetype place = 0; place < cards.size(); ++place) {
        const CardRecord& card = cards[place];
        if (wanted.isEmpty() ||
            searchable(QStringList{card.roll, card.cameraName, card.model.value_or(QString()),
                                   projects.value(card.projectID), card.day, card.cardName}
                           .join(u' '))
                .contains(wanted))
            found << place;
    }
    std::stable_sort(found.begin(), found.end(), [&](qsizetype a, qsizetype b) {
        for (const SortKey& key : order)
            if (const int difference = compare(cards[a], cards[b], key.column))
                return key.isAscending ? difference < 0 : difference > 0;
        return false;
    });
    return found;
}

bool CardTableModel::hasRows(const QList<CardRecord>& others, const QList<qsizetype>& otherRows) const {
    return std::ranges::equal(
        rows, otherRows, {}, [&](qsizetype place) { return cards[place].id; },
        [&](qsizetype place) { return others[place].id; });
}

void CardTableModel::display(const QList<CardRecord>& next, const QList<qsizetype>& nextRows,
                             const ProjectNames& names) {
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

QString CardTableModel::text(const CardRecord& card, int column) const {
    switch (column) {
        case status:
            return stateOf(card).word();
        case roll:
            return card.roll;
        case camera:
            return card.model ? u"%1 · %2"_s.arg(card.cameraName, *card.model) : card.cameraName;
        case project:
            return projects.value(card.projectID, u"–"_s);
        case day:
            return Fmt::shootDay(card.dayNumber, card.day);
        case clips:
            return QString::number(card.clipCount);
        case size:
            return ByteFormat::string(card.totalBytes);
        case createdAt:
            return Fmt::dateTime(card.createdAt);
        default:
            return {};
    }
}

QVariant CardTableModel::data(const QModelIndex& index, int role) const {
    const CardRecord& record = card(index.row());
    const bool isLocked = record.isLocked();
    switch (role) {
        case Qt::UserRole:
            return record.id;
        case Qt::DisplayRole:
            return text(record, index.column());
        case Qt::ToolTipRole:
        case Qt::AccessibleTextRole:
            if (index.column() != lock) return text(record, index.column());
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
    const LText titles[columns] = {{u"Status"_s, u"Status"_s},     {u"Rolle"_s, u"Roll"_s},
                                   {u"Kamera"_s, u"Camera"_s},     {u"Projekt"_s, u"Project"_s},
                                   {u"Drehtag"_s, u"Shoot day"_s}, {u"Clips"_s, u"Clips"_s},
                                   {u"Größe"_s, u"Size"_s},        {u"Gesichert am"_s, u"Backed up"_s},
                                   {u"Sperre"_s, u"Lock"_s}};
    return titles[section].current();
}
