#pragma once

#include <QLayout>
#include <QTimer>
#include <QWidget>

// The widgets of a list that may be long. They are made a few at a time, so that the window goes on
// answering, and each is used again for whatever stands at its place next.
template <class Widget, class Value>
class LongList {
public:
    LongList(QLayout* layout, std::function<Widget*()> make) : layout(layout), make(std::move(make)) {}

    void display(const QList<Value>& next) {
        const QList<Value> before = std::exchange(values, next);
        for (qsizetype place = 0; place < widgets.size(); ++place)
            if (before.value(place) != next.value(place) || before.size() != next.size()) show(place);
        grow();
    }

    const QList<Widget*>& made() const { return widgets; }

private:
    void grow() {
        constexpr int atOnce = 12;
        for (int made = 0; made < atOnce && widgets.size() < values.size(); ++made) {
            widgets << make();
            widgets.last()->setParent(layout->parentWidget());  // without one it would show as a window
            layout->addWidget(widgets.last());
            show(widgets.size() - 1);
        }
        if (isGrowing || widgets.size() >= values.size()) return;
        isGrowing = true;
        QTimer::singleShot(0, layout, [this] {
            isGrowing = false;
            grow();
        });
    }
    void show(qsizetype place) {
        if (place < values.size()) widgets[place]->display(values[place]);
        widgets[place]->setVisible(place < values.size());
    }

    QLayout* layout;
    std::function<Widget*()> make;
    QList<Value> values;
    QList<Widget*> widgets;
    bool isGrowing = false;
};
