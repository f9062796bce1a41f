#pragma once

#include <QWidget>

class QButtonGroup;

// One choice out of a few, side by side.
class Segments : public QWidget {
    Q_OBJECT
public:
    explicit Segments(const QStringList& choices, int chosen = 0);

    int chosen() const;
    void choose(int index);  // without the signal

signals:
    void changed(int index);

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QButtonGroup* buttons;
};
