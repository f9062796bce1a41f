/*
 * Shows the projects as rows, with the archived ones under a heading at the end. fill() writes
 * what a row needs into the roles of its item; the painter draws from them, and clicks and the
 * menu read the id back from them. display() is the way in and blocks the signals of the list
 * while it works, so that selected comes from the user. The list changes no project itself:
 * choices and commands leave as signals with the id.
 */
#include "Projects/ProjectList.h"

#include <QContextMenuEvent>
#include <QMenu>
#include <QScrollBar>
#include <QStyledItemDelegate>

#include "Design/DS.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Paint.h"
#include "Design/StyleParts.h"
#include "Design/Symbol.h"

namespace {

// Begins at Qt::UserRole to stay clear of Qt's own roles, such as the text. IsHeading is set on
// the archive heading alone; on a project it is absent and reads as false.
enum Role { Id = Qt::UserRole, IsActive, IsArchived, IsHeading };

constexpr int rowHeight = 32, padding = 18, dot = 7, gap = 8;

// A row: a dot in front of the active project, its name, and the word that says so.
class RowPainter : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    // Width 0 asks for nothing, as the list view stretches its rows to the viewport. A heading is
    // 44 high instead of 32, and paint() leaves the additional 12 free above its text.
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex& index) const override {
        return {0, index.data(IsHeading).toBool() ? rowHeight + 12 : rowHeight};
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        QRect box = option.rect.adjusted(padding, 0, -padding, 0);
        const QString text = index.data().toString();
        if (index.data(IsHeading).toBool())
            return draw(*painter, box.adjusted(0, 12, 0, 0), DS::label, DS::textSecondary, text);

        const QRect row = option.rect.adjusted(8, 1, -8, -1);
        const bool isOpen = option.state & QStyle::State_Selected;
        if (isOpen || option.state & QStyle::State_MouseOver)
            Paint::panel(*painter, row, {.fill = isOpen ? DS::accentSoft : DS::lineSubtle});
        if (option.state & QStyle::State_HasFocus && option.state & QStyle::State_KeyboardFocusChange)
            StyleParts::focusRing(*painter, row);
        const bool isActive = index.data(IsActive).toBool();
        if (isActive) {
            // Saved and restored so that the antialiasing, the missing pen and the brush don't
            // reach what is drawn next.
            painter->save();
            painter->setRenderHint(QPainter::Antialiasing);
            painter->setPen(Qt::NoPen);
            painter->setBrush(QColor(DS::accent));
            painter->drawEllipse(QRectF(box.x(), box.center().y() - dot / 2.0, dot, dot));
            painter->restore();
            const QString word = ui(u"aktiv"_s, u"active"_s);
            const int width = QFontMetrics(DS::caption).horizontalAdvance(word);
            // Moves the left edge to align the word at the right: in a box 200 wide, a word of 30
            // moves it by 170. The box for the name then ends one gap before the word.
            draw(*painter, box.adjusted(box.width() - width, 0, 0, 0), DS::caption, DS::textTertiary, word);
            box.setRight(box.right() - width - gap);
        }
        // Inactive rows leave the room for the dot free too, so all project names begin at the
        // same place.
        box.setLeft(box.left() + dot + gap);
        // The name is shortened to the width that is left, so the box must have its final size by
        // now.
        draw(*painter, box, DS::body, index.data(IsArchived).toBool() ? DS::textTertiary : DS::textPrimary,
             QFontMetrics(DS::body).elidedText(text, Qt::ElideMiddle, box.width()));
    }

private:
    // Neither wraps nor clips: a text that may be too long must be shortened by the caller.
    static void draw(QPainter& painter, const QRect& box, const DS::Font& font, const QColor& color,
                     const QString& text) {
        painter.setFont(font);
        painter.setPen(color);
        painter.drawText(QPointF(box.x(), Paint::baseline(box, QFontMetricsF(font))), text);
    }
};

}  // namespace

ProjectList::ProjectList() {
    setItemDelegate(new RowPainter(this));
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollMode(ScrollPerPixel);
    setAccessibleName(ui(u"Projekte"_s, u"Projects"_s));
    viewport()->setAutoFillBackground(false);
    // There is no current item when the list is emptied or nothing is marked, and a heading has no
    // id. Neither is reported.
    const auto choose = [this](const QListWidgetItem* item) {
        if (item && !item->data(IsHeading).toBool()) emit selected(item->data(Id).toUuid());
    };
    // A click on another row can emit selected twice, by the change and by the click, so the
    // receiver must bear the repetition.
    connect(this, &QListWidget::currentItemChanged, this, choose);
    connect(this, &QListWidget::itemClicked, this, choose);  // also the one that is open already
}

void ProjectList::display(const QList<ProjectListEntry>& projects, const std::optional<QUuid>& open) {
    // Without it, clear() and setCurrentRow() would report a new current item, and choose() would
    // pass that on as the user's choice.
    const QSignalBlocker quiet(this);
    // Stores the new entries and compares them with the old ones in one step. Equal entries keep
    // their rows, and only the heading's text and the mark are brought up to date.
    const bool isNew = std::exchange(shown, projects) != projects;
    // Read before fill(), because clear() takes the scroll position away.
    const int scrolled = verticalScrollBar()->value();
    if (isNew) fill();
    int current = -1;
    for (int row = 0; row < count(); ++row) {
        if (item(row)->data(IsHeading).toBool())
            item(row)->setText(ui(u"Archiv"_s, u"Archive"_s));  // also when the language has changed
        else if (open && item(row)->data(Id).toUuid() == *open)
            current = row;
    }
    // Stays -1 when no project is open or its id is not in the list, which removes the mark.
    if (current != currentRow()) setCurrentRow(current);
    if (!isNew) return;
    // The view lays out new rows later on its own. The scroll bar needs their range now, or it
    // would cut the old value down to a range that is out of date.
    doItemsLayout();
    verticalScrollBar()->setValue(scrolled);
}

void ProjectList::fill() {
    clear();
    // Two passes over the same entries, each keeping their order: A, B (archived), C becomes A, C,
    // heading, B.
    for (const bool archived : {false, true}) {
        // True only in the second pass and until its first project, so the heading comes once, and
        // not at all when the archive is empty.
        bool isFirst = archived;
        for (const ProjectListEntry& project : std::as_const(shown)) {
            if (project.isArchived != archived) continue;
            if (std::exchange(isFirst, false)) {
                auto* heading = new QListWidgetItem(this);
                heading->setData(IsHeading, true);
                // Without flags the heading can be neither selected nor reached by key. Its text
                // is set in display(), after fill().
                heading->setFlags(Qt::NoItemFlags);
            }
            auto* item = new QListWidgetItem(project.name, this);
            item->setData(Id, project.id);
            item->setData(IsActive, project.isActive);
            item->setData(IsArchived, archived);
            item->setToolTip(toolTipOf(project.name));
        }
    }
}

// A right click opens no other project: that would drop what was not saved in this one.
void ProjectList::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::RightButton) QListWidget::mousePressEvent(event);
}

void ProjectList::contextMenuEvent(QContextMenuEvent* event) {
    const bool isByKey = event->reason() == QContextMenuEvent::Keyboard;
    // By key the menu is for the current row, by mouse for the one under the pointer, which need
    // not be the current one.
    const QListWidgetItem* item = isByKey ? currentItem() : itemAt(event->pos());
    if (!item || item->data(IsHeading).toBool()) return;
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The id is copied while the menu is built. display() may delete the item before the user
    // picks a command.
    const auto add = [&](const QString& text, ProjectCommand command) {
        return menu->addAction(
            text, this, [this, command, id = item->data(Id).toUuid()] { emit commanded(command, id); });
    };
    add(ui(u"Aktiv setzen"_s, u"Set active"_s), ProjectCommand::activate);
    add(ui(u"Duplizieren"_s, u"Duplicate"_s), ProjectCommand::duplicate);
    if (item->data(IsArchived).toBool())
        add(ui(u"Aus dem Archiv holen"_s, u"Unarchive"_s), ProjectCommand::unarchive);
    else
        add(ui(u"Archivieren"_s, u"Archive"_s), ProjectCommand::archive);
    add(ui(u"Exportieren …"_s, u"Export …"_s), ProjectCommand::exportFile);
    menu->addSeparator();
    add(ui(u"Löschen …"_s, u"Delete …"_s), ProjectCommand::remove)
        ->setIcon(Symbol(Symbol::minus).icon(DS::error));
    // Returns at once, and the menu deletes itself when it closes. By key there is no pointer to
    // go by, so it opens at the middle of the row.
    menu->popup(isByKey ? viewport()->mapToGlobal(visualItemRect(item).center()) : event->globalPos());
}
