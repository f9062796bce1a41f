#pragma once

#include <QStyledItemDelegate>
#include <QTableView>

#include "Design/FocusRing.h"
#include "Design/RoomBelow.h"

// Paints the cells of a TableView. Whoever shows more than a text overrides
// paintContent(), and help() for tooltips.
class TableCells : public QStyledItemDelegate {
    Q_OBJECT
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const final;
    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                   const QModelIndex& index) final;

    static QRect content(const QRect& cell) { return cell.adjusted(10, 0, -4, 0); }

protected:
    virtual void paintContent(QPainter& painter, const QStyleOptionViewItem& cell,
                              const QModelIndex& index) const;
    virtual QString help(const QPoint& place, const QRect& cell, const QModelIndex& index) const;
};

// A table to read from: rows are chosen as a whole. Columns share the room that there is, down to their least
// widths; then the table scrolls sideways.
class TableView : public QTableView, public RoomBelow {
    Q_OBJECT
public:
    struct Column {
        int least;
        int usual;
        bool grows = false;  // where there is more room
    };
    explicit TableView(const QList<Column>& columns);

    int leastWidth() const;             // in which no column is out of view
    void setNote(const QString& note);  // stands in the middle while there are no rows

    // The model tells in this role which row is which.
    static constexpr int idRole = Qt::UserRole;
    // Replaces the rows: `change` resets the model. The chosen rows stay chosen, without a signal, and the
    // place to which somebody has scrolled stays in view.
    void replaceRows(const std::function<void()>& change, const QVariantList& chosen);
    QVariantList chosen() const;
    void setRoomBelow(int height) override;

    void keyboardSearch(const QString& text) override;

signals:
    void typed(const QString& text);  // letters, while the table has the focus

protected:
    void updateGeometries() override;
    void focusInEvent(QFocusEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void shareRoom();

    const QList<Column> columns;
    QString note;
    FocusRing ring;
    int roomBelow = 0;
    bool isShared = true;  // until somebody draws a column to another width
};
