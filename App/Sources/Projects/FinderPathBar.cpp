/*
 * Draws one row of the folder preview as a path: a title, then the drive and its folders inside a
 * card. The drive part and the folder widgets share one flow layout, which breaks the line between
 * parts when the width runs out. display() turns the names of a PreviewRow into folder contents,
 * and the widget list shows them.
 */
#include "Projects/FinderPathBar.h"

#include "Design/Boxes.h"
#include "Design/Card.h"
#include "Design/FlowLayout.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

namespace {

constexpr DS::Font plain{12}, strong{12, QFont::DemiBold};
constexpr int partGap = 4;

// A part of the path, which stays together.
QWidget* makePart(const QList<QWidget*>& widgets, QWidget* part) {
    auto* row = rowIn(part, partGap);
    for (QWidget* widget : widgets) row->addWidget(widget);
    return part;
}

}  // namespace

// A folder with the chevron before it, joined in one widget so that a line break can't separate
// them.
class PathFolder : public QWidget {
public:
    PathFolder() : name(new Label(plain, DS::textPrimary, Label::Fit::shortened)) {
        makePart({new SymbolView(9, Symbol::chevronRight, DS::textTertiary),
                  new SymbolView(12, Symbol::folder, DS::textSecondary), name},
                 this);
    }
    void display(const PathFolderContent& folder) {
        // The font is set only when it differs, which spares a new layout on each display().
        if (const QFont font = folder.isLast ? strong : plain; font != name->font()) name->setFont(font);
        name->display(folder.name);
    }

private:
    Label* name;
};

// The folders are added to the layout that path points to, so path has to be declared before
// folders in the class: members are initialised in that order.
FinderPathBar::FinderPathBar()
    : title(new Label(DS::caption, DS::textTertiary)),
      drive(new Label(plain, DS::textPrimary, Label::Fit::shortened)),
      path(new FlowLayout(partGap, partGap)),
      folders(path) {
    auto* card = new Card({.fill = DS::bgInset, .line = DS::bgInset, .radius = 4});
    auto* inside = new QVBoxLayout(card);
    inside->setContentsMargins(8, 5, 8, 5);
    inside->addLayout(path);
    path->addWidget(makePart({new SymbolView(12, Symbol::drive, DS::textSecondary), drive}, new QWidget));

    auto* column = columnIn(this, 3);
    column->addWidget(title);
    column->addWidget(card);
}

void FinderPathBar::display(const PreviewRow& row) {
    title->display(row.title);
    drive->display(row.drive);
    QList<PathFolderContent> next;
    // The size before the append is the folder's index. In a path of three the last folder sees
    // size 2, and 2 + 1 == 3 marks it as the last.
    for (const QString& name : row.path)
        next.append({int(next.size()), name, next.size() + 1 == row.path.size()});
    folders.display(next);
}
