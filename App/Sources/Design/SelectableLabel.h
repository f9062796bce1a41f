#pragma once

#include "Design/Label.h"

// A text that can be marked and copied, such as a camera's serial number.
class SelectableLabel : public Label {
    Q_OBJECT
public:
    explicit SelectableLabel(DS::Font font = DS::body, DS::Color color = DS::textPrimary);

protected:
    QList<QTextLayout::FormatRange> marked() const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;  // marks all
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    int positionAt(const QPointF& point) const;
    void mark(int from, int to);
    void copy() const;

    int from = 0, to = 0;
};
