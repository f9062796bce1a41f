/*
 * Turns the places of a clip into texts, colours and tooltips, and serves the clips as table rows.
 * clipPlaces() starts from whether a drive is connected and its file present, then lays the state
 * of the copy over it. The plain cell text uses these places here, and the table's delegate uses
 * them to paint, with inShort() for those that don't fit. fileToShow() chooses separately,
 * straight from the hit. As in the card table, table() describes the columns for widths(), data()
 * and headerData().
 */
#include "HistoryPage/FootageTableModel.h"

#include "Design/Fmt.h"
#include "Support/ByteFormat.h"

namespace {

ClipPlace clipPlace(const FootageIndex::Place& place) {
    if (!place.connected)
        return {.text = place.volumeName,
                .dot = DS::textTertiary.faded(0.5),
                .color = DS::textSecondary,
                .help = ui(u"Nicht angeschlossen. Geprüft am %1"_s, u"Not connected. Verified %1"_s,
                           Fmt::dateTime(place.verifiedAt))};
    // Only the dot turns to the error colour here; the name keeps the default text colour, so
    // inShort() doesn't count this as an alarm.
    if (place.present == false)
        return {.text = place.volumeName,
                .dot = DS::error,
                .help = ui(u"Angeschlossen, aber die Datei ist nicht mehr an ihrem Platz: %1"_s,
                           u"Connected, but the file is no longer where it was: %1"_s, place.path)};
    return {.text = place.volumeName,
            .dot = DS::safe,
            .help = ui(u"Angeschlossen: %1"_s, u"Connected: %1"_s, place.path)};
}

}  // namespace

QList<ClipPlace> clipPlaces(const FootageIndex::Hit& clip) {
    // No dot is set, so the delegate paints the text alone.
    if (clip.places.isEmpty())
        return {{.text = ui(u"keine geprüfte Kopie"_s, u"no verified copy"_s), .color = DS::error}};
    QList<ClipPlace> places;
    for (const FootageIndex::Place& place : clip.places) {
        ClipPlace shown = clipPlace(place);
        switch (place.state) {
            case CopyState::proved:
                break;
            // The help of clipPlace() is kept behind the new sentence, so the tooltip still tells
            // whether the drive is connected. The dot changes only on a connected drive: a damaged
            // copy on an absent one has its text in the error colour but keeps the faded dot.
            case CopyState::damaged:
                shown.text = ui(u"%1 beschädigt"_s, u"%1 damaged"_s, place.volumeName);
                shown.color = DS::error;
                if (place.connected) shown.dot = DS::error;
                shown.help = ui(u"In dieser Kopie der Karte wurden beschädigte Dateien gefunden. %1"_s,
                                u"Damaged files were found in this copy of the card. %1"_s, shown.help);
                break;
            case CopyState::gone:  // old footage is deleted: that alone is no alarm
                shown.text = ui(u"%1 (Dateien fehlen)"_s, u"%1 (files missing)"_s, place.volumeName);
                // The secondary colour also keeps inShort() from turning its "+n" to the error
                // colour.
                shown.color = DS::textSecondary;
                if (place.connected) shown.dot = DS::error;
                shown.help = ui(u"Auf dieser Platte fehlen Dateien der Karte. %1"_s,
                                u"Files of the card are missing on this drive. %1"_s, shown.help);
                break;
        }
        places << shown;
    }
    return places;
}

// One place in the error colour is enough to colour the whole: two proved copies and a damaged one
// give "+3" in the error colour, with three lines of help. The delegate also calls this with a
// single place, to get its full name into the tooltip.
ClipPlace inShort(const QList<ClipPlace>& places) {
    ClipPlace all{.text = u"+%1"_s.arg(places.size()), .color = DS::textSecondary};
    QStringList lines;
    for (const ClipPlace& place : places) {
        if (place.color == DS::error) all.color = DS::error;
        lines << u"%1: %2"_s.arg(place.text, place.help);
    }
    all.help = lines.join(u'\n');
    return all;
}

std::optional<QString> fileToShow(const FootageIndex::Hit& clip) {
    // The state is the outer loop, so it outweighs the order of the places: if the first place is
    // gone and the second proved, the second is taken. Places that are not connected or known to
    // lack the file are passed over in each round; if none is left, there is no file to show.
    for (const CopyState state : {CopyState::proved, CopyState::damaged, CopyState::gone})
        for (const FootageIndex::Place& place : clip.places)
            if (place.state == state && place.connected && place.present != false) return place.path;
    return std::nullopt;
}

void FootageTableModel::display(const QList<FootageIndex::Hit>& next, const ProjectNames& names) {
    // Resets every time, even for equal hits, and so clears the selection in views;
    // FootageTable::display() therefore returns early when nothing has changed.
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

std::span<const FootageTableModel::Info, FootageTableModel::columns> FootageTableModel::table() {
    using Table = const FootageTableModel&;
    using Hit = const FootageIndex::Hit&;
    // Must follow the order of the enum Column, as the column number is the index. The fixed
    // length of the span lets the compiler catch a missing entry, but not two that are swapped.
    static const Info table[] = {
        {{u"Clip"_s, u"Clip"_s}, {186, 230, true}, [](Table, Hit hit) { return hit.name; }},
        {{u"Rolle"_s, u"Roll"_s}, {58, 64}, [](Table, Hit hit) { return hit.roll; }},
        {{u"Kamera"_s, u"Camera"_s}, {66, 90}, [](Table, Hit hit) { return hit.camera; }},
        {{u"Drehtag"_s, u"Shoot day"_s},
         {126, 130},
         [](Table, Hit hit) { return Fmt::shootDay(hit.dayNumber, hit.day); }},
        {{u"Projekt"_s, u"Project"_s},
         {76, 120, true},
         [](Table table, Hit hit) { return table.projects.value(hit.projectID, u"–"_s); }},
        {{u"Größe"_s, u"Size"_s}, {78, 86}, [](Table, Hit hit) { return ByteFormat::string(hit.size); }},
        {{u"Liegt auf"_s, u"Stored on"_s},
         {164, 240, true},
         [](Table, Hit hit) {
             // The same texts that the delegate paints, but all of them and unshortened: a proved
             // copy on A and a damaged one on B give "A, B damaged".
             QStringList texts;
             for (const ClipPlace& place : clipPlaces(hit)) texts << place.text;
             return texts.join(u", "_s);
         }},
    };
    return table;
}

QList<TableView::Column> FootageTableModel::widths() {
    QList<TableView::Column> widths;
    for (const Info& column : table()) widths << column.width;
    return widths;
}

QVariant FootageTableModel::data(const QModelIndex& index, int role) const {
    // Read for every role, so the index must belong to an existing row.
    const FootageIndex::Hit& hit = hits.at(index.row());
    const auto text = [&] { return table()[size_t(index.column())].text(*this, hit); };
    switch (role) {
        case Qt::UserRole:
            return hit.id();
        case Qt::DisplayRole:
            return text();
        case Qt::ToolTipRole:
            // The clip column shows only the name, so its tooltip gives the path; elsewhere the
            // tooltip repeats the text, which may be cut off in the cell.
            return index.column() == clip ? hit.path : text();
        case Qt::FontRole:
            if (index.column() == clip || index.column() == roll) return QFont(DS::data);
            return index.column() == day ? QFont(DS::dataSmall) : QFont(DS::body);
        case Qt::DecorationRole:
            // The star needs a note that is marked good; a clip without a note, or with another
            // one, gets no icon.
            if (index.column() != clip || !hit.note || !hit.note->good) return {};
            return Symbol(Symbol::starFilled).icon(DS::warn);
        default:
            return {};
    }
}

QVariant FootageTableModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole) return {};
    // The heading is picked by current() at each request, not stored as a finished text.
    return table()[size_t(section)].heading.current();
}
