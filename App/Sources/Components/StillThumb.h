#pragma once

#include <QPixmap>
#include <QWidget>

// A still frame of a clip, or a placeholder, 16:9.
class StillThumb : public QWidget {
    Q_OBJECT
public:
    StillThumb();
    void display(const std::optional<QString>& path, bool defective);

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override { return width * 9 / 16; }
    QSize sizeHint() const override { return {160, 90}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    std::optional<QString> path;
    QPixmap picture;
    bool defective = false;
};
