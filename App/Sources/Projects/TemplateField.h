#pragma once

#include <QWidget>

#include "Components/NoticeLine.h"
#include "Design/ListBox.h"

class TextField;

// A folder template as text, with a button for each placeholder. What is wrong with it stands below.
class TemplateField : public QWidget {
    Q_OBJECT
public:
    TemplateField(const QString& title, bool requireRoll);
    void display(const QString& text);

signals:
    void edited(const QString& text);

private:
    void append(const QString& placeholder);

    bool requireRoll;
    TextField* field;
    ListBox<NoticeLine, Notice>* problems;
};
