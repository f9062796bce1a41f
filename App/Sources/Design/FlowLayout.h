#pragma once

#include <QLayout>

// Widgets side by side at their own widths, in as many rows as they need. Widgets that can grow are as high
// as their row, the others stand in its middle.
class FlowLayout : public QLayout {
public:
    FlowLayout(int gap, int rowGap);
    ~FlowLayout() override;

    void addItem(QLayoutItem* item) override { items.append(item); }
    int count() const override { return int(items.size()); }
    QLayoutItem* itemAt(int index) const override { return items.value(index); }
    QLayoutItem* takeAt(int index) override;
    bool hasHeightForWidth() const override { return true; }
    Qt::Orientations expandingDirections() const override { return Qt::Horizontal; }
    int heightForWidth(int width) const override;
    QSize sizeHint() const override;
    QSize minimumSize() const override;
    void setGeometry(const QRect& area) override;

protected:
    // Places the items, or only measures: the height that they need.
    virtual int arrange(const QRect& area, bool place) const;

    QList<QLayoutItem*> items;
    int gap;
    int rowGap;
};

// As many equal columns as fit, each at least so wide. Widgets of a row stand at its top.
class ColumnLayout : public FlowLayout {
public:
    ColumnLayout(int leastWidth, int gap, int rowGap) : FlowLayout(gap, rowGap), leastWidth(leastWidth) {}
    QSize sizeHint() const override;
    QSize minimumSize() const override;

protected:
    int arrange(const QRect& area, bool place) const override;

private:
    int leastWidth;
};
