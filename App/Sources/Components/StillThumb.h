#pragma once

#include <QPixmap>
#include <QWidget>

// A still frame of a clip, 16:9. It is read when it comes into view, in the size that is needed: a long list
// holds hundreds. A placeholder stands there until then, or when there is none.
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
    void readPicture();

    std::optional<QString> path;
    bool isRead = false;  // or on its way
    QPixmap picture;
    bool defective = false;
};
