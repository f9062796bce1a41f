#pragma once

#include <QTextEdit>
#include <QWheelEvent>

#include "Design/DS.h"

// A text that people select and copy, such as the paths of damaged files. Always plain text, as high as it
// needs; long names break anywhere.
class SelectableText : public QTextEdit {
    Q_OBJECT
public:
    explicit SelectableText(DS::Font font, DS::Color color = DS::textPrimary);
    void display(const QString& text);  // an empty one takes no room

    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override;
    QSize sizeHint() const override { return {640, heightForWidth(640)}; }
    QSize minimumSizeHint() const override { return {120, fontMetrics().height()}; }

protected:
    void changeEvent(QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override { event->ignore(); }  // the page scrolls

private:
    void applyColor();

    const DS::Color color;
};
