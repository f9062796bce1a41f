#pragma once

#include <QWidget>

#include "History/ClipNote.h"

class Button;
class Label;
class QBoxLayout;
class QLineEdit;

struct ClipNoteLine {
    QString clip;  // its path on the card
    ClipNote note;
    bool operator==(const ClipNoteLine&) const = default;
};

// The note on one clip: whether the take is good, scene, take and comment.
class ClipNoteRow : public QWidget {
    Q_OBJECT
public:
    ClipNoteRow();
    void display(const ClipNoteLine& line);

    static constexpr int leastWidthOfOneLine = 490;
    void arrange(bool inOneLine);  // else the fields stand below the name
    QSize minimumSizeHint() const override { return {200, QWidget::minimumSizeHint().height()}; }

signals:
    void edited(const QString& clip, const ClipNote& note);

private:
    QLineEdit* makeField(const QString& name, QString ClipNote::*text);
    void change(const std::function<void(ClipNote&)>& change);

    ClipNoteLine shown;
    QBoxLayout* lines;
    Button* star;
    Label* name;
    QLineEdit* scene;
    QLineEdit* take;
    QLineEdit* comment;
};
