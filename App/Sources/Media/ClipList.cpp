/*
 * Offers a list of entries to Qt's views as a flat model with name, tool tip and a description for
 * screen readers, replaced as a whole by display().
 */
#include "Media/ClipList.h"

#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Support/ByteFormat.h"

void ClipList::display(const QList<BrowseEntry>& next) {
    // A reset makes indexes from before invalid, so a view's selection has to be set anew
    // afterwards.
    beginResetModel();
    entries = next;
    endResetModel();
}

// A valid parent is an entry, and entries have no children.
int ClipList::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : int(entries.size());
}

QVariant ClipList::data(const QModelIndex& index, int role) const {
    if (!index.isValid()) return {};
    const BrowseEntry& entry = entries[index.row()];
    switch (role) {
        case Qt::DisplayRole:
            return entry.name;
        case Qt::ToolTipRole:  // names may look like markup
            return toolTipOf(entry.name);
        case Qt::AccessibleDescriptionRole:
            return size(entry);
        default:
            return {};
    }
}

QString ClipList::size(const BrowseEntry& entry) {
    return entry.kind == BrowseEntry::Kind::folder ? ui(u"Ordner"_s, u"Folder"_s)
                                                   : ByteFormat::string(entry.size);
}
