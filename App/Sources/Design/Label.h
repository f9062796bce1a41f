#pragma once

#include <QLabel>
#include <QTextLayout>

#include "Design/DS.h"

// A text of the design system. It is always plain text: names from cards and drives are outside input.
class Label : public QLabel {
    Q_OBJECT
public:
    enum class Fit {
        line,       // one line that is never cut
        wrapped,    // as many lines as it needs; long names break anywhere
        shortened,  // one line, shortened in its middle when there is no room; the tooltip has all of it
        path,       // the same, shortened at its beginning, which says the least
    };

    explicit Label(DS::Font font = DS::body, DS::Color color = DS::textPrimary, Fit fit = Fit::line);
    explicit Label(const QString& text, DS::Font font = DS::body, DS::Color color = DS::textPrimary,
                   Fit fit = Fit::line);

    // Replaces the text, and shows or hides the label with it: an empty one takes no room.
    void display(const QString& text);
    void display(const QString& text, DS::Color color);
    void setColor(DS::Color color);
    void setStruckThrough(bool isStruckThrough);
    void setMostLines(int count);  // of a wrapped text; the last one is shortened when there is more

    double baseline() const;  // of the first line, from the top

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    bool hasHeightForWidth() const override { return fit == Fit::wrapped; }
    int heightForWidth(int width) const override;

protected:
    // The text as it is painted, and where.
    QPointF layOut(QTextLayout& layout) const;
    bool isCut() const;  // there is more of it than one sees
    virtual QList<QTextLayout::FormatRange> marked() const { return {}; }  // parts that look different

    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;

private:
    QString shownText(double width) const;
    QSizeF textSize(double width) const;

    // Layouts ask for the same few sizes again and again, and measuring text is what takes their time.
    struct Measured {
        QString text;
        QFont font;
        QMap<double, QSizeF> sizes;  // by the width that the text had
    };
    mutable Measured measured;

    DS::Color color;
    Fit fit;
    int mostLines = 0;  // 0 is any number
};
