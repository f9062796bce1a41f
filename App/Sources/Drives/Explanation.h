#pragma once

#include <QWidget>

// What a section is good for, in paragraphs that are narrow enough to read.
class Explanation : public QWidget {
    Q_OBJECT
public:
    explicit Explanation(const QStringList& paragraphs);
};
