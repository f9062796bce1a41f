/*
 * Shows found clips in a table and offers their files and paths by activation and by a context
 * menu. The last column is painted by a delegate that works out one box per drive from the width
 * of the cell; painting and tooltips use the same boxes, so they agree on where each drive lies.
 * Actions start from the selected rows, which chosenHits() turns into hits. Files to be shown are
 * only passed on by the signal filesRequested().
 */
#include "HistoryPage/FootageTable.h"

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QMenu>

#include "Design/Fmt.h"
#include "Design/Paint.h"

namespace {

constexpr int dotSide = 7, dotGap = 4, placeGap = 10;
constexpr int leastPlace = 96;  // a longer name is shortened to this at most

// Paints the drives of a clip side by side, each with its dot and its own tooltip.
class PlaceCells : public TableCells {
public:
    using TableCells::TableCells;

protected:
    void paintContent(QPainter& painter, const QStyleOptionViewItem& cell,
                      const QModelIndex& index) const override {
        const QFontMetricsF metrics{QFont(DS::body)};
        painter.setFont(DS::body);
        for (const auto& [place, box] : boxes(cell.rect, index)) {
            // A default colour means that there is no dot, and then no room is kept for it.
            // widthOf() must reckon the same way.
            const int dot = place.dot == DS::Color() ? 0 : dotSide + dotGap;
            if (dot)
                Paint::panel(painter, QRectF(box.x(), box.center().y() - 3, dotSide, dotSide),
                             {.radius = dotSide / 2.0, .fill = place.dot});
            painter.setPen(place.color);
            // The extra pixel is leeway, so that rounding doesn't shorten a name that just fits.
            painter.drawText(QPointF(box.x() + dot, Paint::baseline(box, metrics)),
                             metrics.elidedText(place.text, Qt::ElideMiddle, box.width() - dot + 1));
        }
    }

    QString help(const QPoint& point, const QRect& cell, const QModelIndex& index) const override {
        for (const auto& [place, box] : boxes(cell, index))
            if (box.contains(point)) return place.help;
        return {};
    }

private:
    static int widthOf(const ClipPlace& place) {
        const int dot = place.dot == DS::Color() ? 0 : dotSide + dotGap;
        return dot + int(std::ceil(QFontMetricsF(QFont(DS::body)).horizontalAdvance(place.text)));
    }

    // Long names are shortened. "+2" stands for the drives that don't fit; the first one is always there.
    static QList<std::pair<ClipPlace, QRect>> boxes(const QRect& cell, const QModelIndex& index) {
        // The cast holds only while the view shows the model directly, without a proxy in between.
        const auto& clips = static_cast<const FootageTableModel&>(*index.model());
        const QList<ClipPlace> places = clipPlaces(clips.hit(index.row()));
        QList<std::pair<ClipPlace, QRect>> boxes;
        int x = cell.x();
        const auto add = [&](const ClipPlace& place, int width) {
            boxes.append({place, QRect(x, cell.y(), width, cell.height())});
            x += width + placeGap;
        };
        for (qsizetype next = 0; next < places.size(); ++next) {
            const QList<ClipPlace> others = places.mid(next + 1);
            // Room for this drive once a gap and the "+n" for those after it are set aside. Take a
            // cell from 0 to 239, "+n" 16 wide and drives of 90, 120 and 80. The first has 239 -
            // 26 = 213 and fits. The second starts at 100, has 113, which is above 96, and is
            // shortened to 113. The third starts at 223 and has 16, less than its 80, so "+1"
            // takes its place.
            const int room = cell.right() - x - (others.isEmpty() ? 0 : placeGap + widthOf(inShort(others)));
            const int width = widthOf(places[next]);
            if (next > 0 && room < std::min(width, leastPlace)) {
                const ClipPlace rest = inShort(places.mid(next));
                add(rest, widthOf(rest));
                break;
            }
            ClipPlace place = places[next];
            if (width > room) place.help = inShort({place}).help;  // with the whole name
            // In a very narrow cell room can be negative; the inner max keeps the upper bound of
            // clamp from falling below the lower one.
            add(place, std::clamp(width, 0, std::max(room, 0)));
        }
        return boxes;
    }
};

QStringList filesToShow(const QList<FootageIndex::Hit>& hits) {
    QStringList files;
    for (const FootageIndex::Hit& hit : hits)
        if (const auto file = fileToShow(hit)) files << *file;
    return files;
}

// Lists every place of each clip, connected or not, one per line. A clip without places adds no
// line.
void copyPaths(const QList<FootageIndex::Hit>& hits) {
    QStringList lines;
    for (const FootageIndex::Hit& hit : hits)
        for (const FootageIndex::Place& place : hit.places)
            lines << u"%1: %2"_s.arg(place.volumeName, place.path);
    QApplication::clipboard()->setText(lines.join(u'\n'));
}

}  // namespace

// The base class is built before the member clips, so the widths come from a static method.
FootageTable::FootageTable() : TableView(FootageTableModel::widths()) {
    setModel(&clips);
    setSelectionMode(ExtendedSelection);
    setItemDelegateForColumn(FootageTableModel::places, new PlaceCells(this));
    setAccessibleName(u"Clips"_s);
    connect(this, &QAbstractItemView::activated, this, [this] {
        if (const QStringList files = filesToShow(chosenHits()); !files.isEmpty()) emit filesRequested(files);
    });
}

void FootageTable::display(const QList<FootageIndex::Hit>& hits, const ProjectNames& names) {
    if (hits == shown && names == projects) return;
    shown = hits;
    projects = names;
    // chosen() is evaluated before replaceRows() runs, and thus before the model's reset clears
    // the selection.
    replaceRows([&] { clips.display(hits, names); }, chosen());
}

QList<FootageIndex::Hit> FootageTable::chosenHits() const {
    QList<int> rows;
    for (const QModelIndex& index : selectionModel()->selectedRows()) rows << index.row();
    // The selection model promises no order, so the rows are sorted to list the clips as they
    // stand in the table.
    std::ranges::sort(rows);
    QList<FootageIndex::Hit> hits;
    for (const int row : rows) hits << clips.hit(row);
    return hits;
}

// The menu stays with the clips for which it was opened, whatever is found meanwhile.
void FootageTable::contextMenuEvent(QContextMenuEvent* event) {
    const QList<FootageIndex::Hit> hits = chosenHits();
    if (hits.isEmpty()) return;
    const QStringList files = filesToShow(hits);
    // popup() returns at once, so the menu lives on the heap and deletes itself on closing, and
    // its actions hold copies of the files and hits.
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->addAction(ui(u"Im Finder zeigen"_s, u"Show in Finder"_s), this,
                    [this, files] { emit filesRequested(files); })
        ->setEnabled(!files.isEmpty());
    menu->addAction(ui(u"Pfade kopieren"_s, u"Copy paths"_s), this, [hits] { copyPaths(hits); });
    menu->popup(event->globalPos());
}
