#pragma once

#include <QListView>

#include "Design/FocusRing.h"
#include "Design/RoomBelow.h"
#include "Media/GridLayout.h"
#include "Media/Picture.h"

class ClipList;

struct ClipGridContent {
    QList<BrowseEntry> entries;
    bool hasTitles = false;           // of the folders in which the entries lie
    std::optional<QString> selected;  // the path
    QString count;                    // stands below them
    bool operator==(const ClipGridContent&) const = default;
};

// The clips, pictures and folders of a listing. Only those in view are painted, and nothing moves when their
// pictures arrive. For screen readers it is a list.
class ClipGrid : public QListView, public RoomBelow {
    Q_OBJECT
public:
    explicit ClipGrid(Pictures pictures);
    void display(const ClipGridContent& content);

    // Those in view, then those on the next screen.
    QList<BrowseEntry> wanted() const;

    void setRoomBelow(int height) override;

    QRect visualRect(const QModelIndex& index) const override;
    QModelIndex indexAt(const QPoint& point) const override;
    void scrollTo(const QModelIndex& index, ScrollHint hint = EnsureVisible) override;
    void doItemsLayout() override { QAbstractItemView::doItemsLayout(); }

signals:
    void selected(const BrowseEntry& entry);
    void opened(const BrowseEntry& entry);
    void playRequested(const BrowseEntry& entry);
    void shown(const BrowseEntry& entry);  // in the file manager
    void wantedChanged();

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    int horizontalOffset() const override { return 0; }
    int verticalOffset() const override;
    void setSelection(const QRect& box, QItemSelectionModel::SelectionFlags command) override;
    QRegion visualRegionForSelection(const QItemSelection& selection) const override;
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;

    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    void arrange();
    void paintCell(QPainter& painter, const QRect& box, int index) const;
    void paintTitle(QPainter& painter, const GridLayout::Group& group, int y) const;

    const Pictures pictures;
    ClipList* list;
    ClipGridContent content;
    GridLayout grid;
    FocusRing ring;
    int roomBelow = 0;
    bool isDisplaying = false;
};
