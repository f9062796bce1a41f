#pragma once

#include "Design/PaintedText.h"

// The folders in which nothing was wrong, one a line. Painted by itself: a drive can hold hundreds, and as
// many widgets would hold up the window.
class PassedFolders : public PaintedText {
    Q_OBJECT
public:
    PassedFolders();
    void display(const QStringList& paths);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return {120, sizeHint().height()}; }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QStringList paths;
};
