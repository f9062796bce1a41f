#pragma once

#include <QLayout>
#include <QWidget>

// The widgets of a list, one for each value. A widget stays with the id of its value, so that no change of
// the list takes away typed text, open details or the focus. Values have an `id`, widgets a `display(value)`.
//
//     WidgetList<DriveTile> tiles{row, [this](const DriveTileContent& drive) { return new DriveTile(…); }};
//     tiles.display(content.drives);
template <class Widget, class Value>
class WidgetList {
public:
    using Id = decltype(Value::id);
    using Make = std::function<Widget*(const Value&)>;

    explicit WidgetList(QLayout* layout, Make make = create) : layout(layout), make(std::move(make)) {}

    static Widget* create(const Value&) { return new Widget; }

    void display(const QList<Value>& values) {
        QList<std::pair<Id, Widget*>> next;
        for (const Value& value : values) {
            Widget* widget = find(value.id);
            if (!widget) {
                widget = make(value);
                widget->setParent(layout->parentWidget());  // without one it would show as a window
            }
            widget->display(value);
            next.append({value.id, widget});
        }
        if (next == shown) return;
        for (const auto& [id, widget] : shown) {
            layout->removeWidget(widget);
            if (!next.contains(std::pair(id, widget))) {
                widget->hide();
                widget->deleteLater();
            }
        }
        for (const auto& [id, widget] : next) {
            layout->addWidget(widget);
            widget->raise();  // screen readers go by this order
        }
        shown = next;
    }

    Widget* find(const Id& id) const {
        for (const auto& [known, widget] : shown)
            if (known == id) return widget;
        return nullptr;
    }

private:
    QLayout* layout;
    Make make;
    QList<std::pair<Id, Widget*>> shown;
};
