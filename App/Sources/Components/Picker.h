#pragma once

#include <QComboBox>

// One thing out of a list that changes, such as the connected drives, or none of them.
class Picker : public QComboBox {
    Q_OBJECT
public:
    struct Choice {
        QString id;
        QString title;
        bool operator==(const Choice&) const = default;
    };

    Picker(const QString& name, int width);
    QWidget* withName();  // a row of the name and the picker

    // Whatever is not in the list counts as none.
    void display(const QList<Choice>& choices, const QString& chosen);

signals:
    void chosen(const QString& id);  // by the user; empty for none

private:
    QList<Choice> shown;
};
