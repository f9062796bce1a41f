#pragma once

#include "Design/WidgetList.h"

// A WidgetList that is a widget itself. It takes no room while it is empty.
template <class Widget, class Value>
class ListBox : public QWidget {
public:
    using List = WidgetList<Widget, Value>;

    explicit ListBox(QLayout* layout, typename List::Make make = List::create)
        : list(layout, std::move(make)) {
        layout->setContentsMargins(0, 0, 0, 0);
        setLayout(layout);
    }

    void display(const QList<Value>& values) {
        list.display(values);
        setVisible(!values.isEmpty());
    }

private:
    List list;
};
