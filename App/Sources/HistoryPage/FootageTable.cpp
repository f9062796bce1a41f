#include "HistoryPage/FootageTable.h"

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QHelpEvent>
#include <QMenu>
#include <QToolTip>

#include "Design/Fmt.h"
#include "Design/Paint.h"
#include "Support/ByteFormat.h"

namespace {

constexpr int dotSide = 7, dotGap = 4, placeGap = 10;

ClipPlace clipPlace(const FootageIndex::Place& place) {
    if (!place.connected)
        return {.text = place.volumeName,
                .dot = DS::textTertiary.faded(0.5),
                .color = DS::textSecondary,
                .help = ui(u"Nicht angeschlossen. Geprüft am %1"_s, u"Not connected. Verified %1"_s,
                           Fmt::dateTime(place.verifiedAt))};
    if (place.present == false)
        return {.text = place.volumeName,
                .dot = DS::error,
                .help = ui(u"Angeschlossen, aber die Datei ist nicht mehr an ihrem Platz: %1"_s,
                           u"Connected, but the file is no longer where it was: %1"_s, place.path)};
    return {.text = place.volumeName,
            .dot = DS::safe,
            .help = ui(u"Angeschlossen: %1"_s, u"Connected: %1"_s, place.path)};
}

// Paints the drives of a clip side by side, each with its dot and its own tooltip.
class PlaceCells : public TableCells {
public:
    using TableCells::TableCells;

    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override {
        if (event->type() != QEvent::ToolTip) return TableCells::helpEvent(event, view, option, index);
        for (const auto& [place, box] : boxes(content(option.rect), index))
            if (box.contains(event->pos())) {
                QToolTip::showText(event->globalPos(), u"<qt>%1</qt>"_s.arg(place.help.toHtmlEscaped()),
                                   view);
                return true;
            }
        return false;
    }

protected:
    void paintContent(QPainter& painter, const QStyleOptionViewItem& cell,
                      const QModelIndex& index) const override {
        const QFontMetricsF metrics{QFont(DS::body)};
        painter.setFont(DS::body);
        for (const auto& [place, box] : boxes(cell.rect, index)) {
            const int dot = place.dot == DS::Color() ? 0 : dotSide + dotGap;
            if (dot)
                Paint::panel(painter, QRectF(box.x(), box.center().y() - 3, dotSide, dotSide),
                             {.radius = dotSide / 2.0, .fill = place.dot});
            painter.setPen(place.color);
            painter.drawText(QPointF(box.x() + dot, Paint::baseline(box, metrics)),
                             metrics.elidedText(place.text, Qt::ElideRight, box.width() - dot + 1));
        }
    }

private:
    // What doesn't fit is shortened, down to the dot.
    static QList<std::pair<ClipPlace, QRect>> boxes(const QRect& cell, const QModelIndex& index) {
        const auto& clips = static_cast<const FootageTableModel&>(*index.model());
        const QFontMetricsF metrics{QFont(DS::body)};
        QList<std::pair<ClipPlace, QRect>> boxes;
        int x = cell.x();
        for (const ClipPlace& place : clipPlaces(clips.hit(index.row()))) {
            const int dot = place.dot == DS::Color() ? 0 : dotSide + dotGap;
            const int width = dot + int(std::ceil(metrics.horizontalAdvance(place.text)));
            const QRect box(x, cell.y(), std::min(width, cell.right() - x), cell.height());
            if (box.width() < dot) break;
            boxes.append({place, box});
            x += width + placeGap;
        }
        return boxes;
    }
};

}  // namespace

QList<ClipPlace> clipPlaces(const FootageIndex::Hit& clip) {
    if (clip.places.isEmpty())
        return {{.text = ui(u"keine geprüfte Kopie"_s, u"no verified copy"_s), .color = DS::error}};
    QList<ClipPlace> places;
    for (const FootageIndex::Place& place : clip.places) {
        ClipPlace shown = clipPlace(place);
        if (place.isDamaged) {
            shown.text = ui(u"%1 beschädigt"_s, u"%1 damaged"_s, place.volumeName);
            shown.color = DS::error;
            if (place.connected) shown.dot = DS::error;
            shown.help = ui(u"In dieser Kopie der Karte wurden beschädigte Dateien gefunden. %1"_s,
                            u"Damaged files were found in this copy of the card. %1"_s, shown.help);
        }
        places << shown;
    }
    return places;
}

std::optional<QString> fileToShow(const FootageIndex::Hit& clip) {
    for (const bool damaged : {false, true})
        for (const FootageIndex::Place& place : clip.places)
            if (place.isDamaged == damaged && place.connected && place.present != false) return place.path;
    return std::nullopt;
}

// --- the model -------------------------------------------------------------------------------------------

void FootageTableModel::display(const QList<FootageIndex::Hit>& next, const ProjectNames& names) {
    beginResetModel();
    hits = next;
    projects = names;
    endResetModel();
}

int FootageTableModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : int(hits.size());
}

int FootageTableModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : columns;
}

QString FootageTableModel::text(const FootageIndex::Hit& hit, int column) const {
    switch (column) {
        case clip:
            return hit.name;
        case roll:
            return hit.roll;
        case camera:
            return hit.camera;
        case day:
            return Fmt::shootDay(hit.dayNumber, hit.day);
        case project:
            return projects.value(hit.projectID, u"–"_s);
        case size:
            return ByteFormat::string(hit.size);
        default: {
            QStringList texts;
            for (const ClipPlace& place : clipPlaces(hit)) texts << place.text;
            return texts.join(u", "_s);
        }
    }
}

QVariant FootageTableModel::data(const QModelIndex& index, int role) const {
    const FootageIndex::Hit& hit = hits.at(index.row());
    switch (role) {
        case Qt::UserRole:
            return hit.id();
        case Qt::DisplayRole:
            return text(hit, index.column());
        case Qt::ToolTipRole:
            return index.column() == clip ? hit.path : text(hit, index.column());
        case Qt::FontRole:
            if (index.column() == clip || index.column() == roll) return QFont(DS::data);
            return index.column() == day ? QFont(DS::dataSmall) : QFont(DS::body);
        case Qt::DecorationRole:
            if (index.column() != clip || !hit.note || !hit.note->good) return {};
            return Symbol(Symbol::starFilled).icon(DS::warn);
        default:
            return {};
    }
}

QVariant FootageTableModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole) return {};
    const LText titles[columns] = {{u"Clip"_s, u"Clip"_s},          {u"Rolle"_s, u"Roll"_s},
                                   {u"Kamera"_s, u"Camera"_s},      {u"Drehtag"_s, u"Shoot day"_s},
                                   {u"Projekt"_s, u"Project"_s},    {u"Größe"_s, u"Size"_s},
                                   {u"Liegt auf"_s, u"Stored on"_s}};
    return titles[section].current();
}

// --- the table -------------------------------------------------------------------------------------------

FootageTable::FootageTable()
    : TableView(
          {{186, 230, true}, {58, 64}, {66, 90}, {126, 130}, {76, 120, true}, {78, 86}, {164, 240, true}}) {
    setModel(&clips);
    setSelectionMode(ExtendedSelection);
    setItemDelegateForColumn(FootageTableModel::places, new PlaceCells(this));
    setAccessibleName(u"Clips"_s);
    connect(this, &QAbstractItemView::activated, this, [this] {
        if (const QStringList files = chosenFiles(); !files.isEmpty()) emit filesRequested(files);
    });
}

void FootageTable::display(const QList<FootageIndex::Hit>& hits, const ProjectNames& names) {
    if (hits == shown && names == projects) return;
    shown = hits;
    projects = names;
    replaceRows([&] { clips.display(hits, names); }, chosen());
}

QList<FootageIndex::Hit> FootageTable::chosenHits() const {
    QList<int> rows;
    for (const QModelIndex& index : selectionModel()->selectedRows()) rows << index.row();
    std::ranges::sort(rows);
    QList<FootageIndex::Hit> hits;
    for (const int row : rows) hits << clips.hit(row);
    return hits;
}

QStringList FootageTable::chosenFiles() const {
    QStringList files;
    for (const FootageIndex::Hit& hit : chosenHits())
        if (const auto file = fileToShow(hit)) files << *file;
    return files;
}

void FootageTable::copyPaths() const {
    QStringList lines;
    for (const FootageIndex::Hit& hit : chosenHits())
        for (const FootageIndex::Place& place : hit.places)
            lines << u"%1: %2"_s.arg(place.volumeName, place.path);
    QApplication::clipboard()->setText(lines.join(u'\n'));
}

void FootageTable::contextMenuEvent(QContextMenuEvent* event) {
    if (chosenHits().isEmpty()) return;
    const QStringList files = chosenFiles();
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(ui(u"Im Finder zeigen"_s, u"Show in Finder"_s), this,
                    [this, files] { emit filesRequested(files); })
        ->setEnabled(!files.isEmpty());
    menu->addAction(ui(u"Pfade kopieren"_s, u"Copy paths"_s), this, &FootageTable::copyPaths);
    menu->popup(event->globalPos());
}
