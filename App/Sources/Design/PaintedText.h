#pragma once

#include <QWidget>

// A widget that paints a text by itself. Screen readers and tests read it as one.
class PaintedText : public QWidget {
    Q_OBJECT
public:
    QString text() const { return accessibleName(); }

protected:
    PaintedText();
    void setText(const QString& text);
};
