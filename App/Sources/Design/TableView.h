#pragma once

#include <QTableView>

// A table to read from: rows are chosen as a whole. Where there is room, its wide columns share it; where
// there is none, it scrolls sideways.
class TableView : public QTableView {
    Q_OBJECT
public:
    struct Column {
        int width;
        bool growsWide = false;
    };
    explicit TableView(const QList<Column>& columns);

    void setNote(const QString& note);  // stands in the middle while there are no rows

    // The model tells in this role which row is which.
    static constexpr int idRole = Qt::UserRole;
    // Replaces the rows: `change` resets the model. The chosen rows stay chosen, without a signal, and the
    // place to which somebody has scrolled stays in view.
    void replaceRows(const std::function<void()>& change, const QVariantList& chosen);
    QVariantList chosen() const;

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void shareRoom();

    const QList<Column> columns;
    QString note;
    bool isShared = true;  // until somebody draws a column to another width
};
