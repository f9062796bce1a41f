#pragma once

#include <QWidget>

// A value between 0 and 1 that somebody sets by clicking or dragging. Light on dark in both appearances: it
// lies over pictures.
class ValueBar : public QWidget {
    Q_OBJECT
public:
    explicit ValueBar(const QString& name);
    void display(double value);  // no effect while it is dragged
    double value() const { return shown; }

    QSize sizeHint() const override { return {80, 24}; }
    QSize minimumSizeHint() const override { return {40, 24}; }

signals:
    void chosen(double value);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    void drag(double x);

    double shown = 0;
    bool isDragged = false;
};
