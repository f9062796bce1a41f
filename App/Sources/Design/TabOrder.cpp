/*
 * Lists the widgets that Tab reaches by walking the layouts from the window down, and moves the
 * focus along that list. The list is made anew for each move, so it follows every change in the
 * layouts and nothing has to be kept up to date. Return is handled apart from this, on the button
 * that has the focus.
 */
#include "Design/TabOrder.h"

#include <QAbstractButton>
#include <QButtonGroup>
#include <QCheckBox>
#include <QLayout>
#include <QScrollArea>
#include <QSplitter>
#include <QStackedWidget>

namespace {

// Declared first because the two overloads call each other.
void collect(QWidget& widget, QList<QWidget*>& found);

// Of buttons that exclude each other the chosen one is reached, and from there the others by the arrow keys.
bool isReached(const QWidget& widget) {
    const auto* button = qobject_cast<const QAbstractButton*>(&widget);
    const QButtonGroup* group = button ? button->group() : nullptr;
    // While no button of the group is checked, each goes by its own focus policy, or the group
    // could not be reached at all.
    if (group && group->exclusive() && group->checkedButton()) return button->isChecked();
    return (widget.focusPolicy() & Qt::TabFocus) == Qt::TabFocus;
}

void collect(const QLayout& layout, QList<QWidget*>& found) {
    for (int index = 0; index < layout.count(); ++index) {
        QLayoutItem* item = layout.itemAt(index);
        if (item->widget()) collect(*item->widget(), found);
        if (item->layout()) collect(*item->layout(), found);
    }
}

void collect(QWidget& widget, QList<QWidget*>& found) {
    // Whatever is hidden or disabled takes all its content with it, such as the pages of a stack
    // that are not shown.
    if (!widget.isVisible() || !widget.isEnabled()) return;
    const auto* area = qobject_cast<QScrollArea*>(&widget);
    // The content stands in for the area, which is never a stop itself.
    if (area && area->widget()) return collect(*area->widget(), found);
    if (isReached(widget)) found << &widget;
    if (widget.layout()) collect(*widget.layout(), found);
    // A splitter has no layout, so its parts are visited by index.
    if (const auto* split = qobject_cast<QSplitter*>(&widget))
        for (int index = 0; index < split->count(); ++index) collect(*split->widget(index), found);
    // What floats over the pages comes after them.
    if (const auto* pages = qobject_cast<QStackedWidget*>(&widget))
        for (QWidget* child : pages->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
            if (pages->indexOf(child) < 0) collect(*child, found);
}

// The focus was on something that is gone, such as the button that started a card: it goes on with the same
// card.
QWidget* besides(const QWidget& gone, const QList<QWidget*>& order) {
    // Climbs from the nearest parent outwards, so the first hit is in the smallest group that
    // still has a stop.
    for (const QWidget* group = gone.parentWidget(); group; group = group->parentWidget())
        for (QWidget* widget : order)
            if (group->isAncestorOf(widget)) return widget;
    return nullptr;
}

}  // namespace

QList<QWidget*> TabOrder::of(const QWidget& window) {
    QList<QWidget*> found;
    if (window.layout()) collect(*window.layout(), found);
    return found;
}

bool TabOrder::move(QWidget& window, bool next) {
    const QList<QWidget*> order = of(window);
    if (order.isEmpty()) return false;
    const qsizetype step = next ? 1 : -1;
    // Without a focus the first one gets it, or the last.
    const QWidget* const focus = window.focusWidget();
    const qsizetype from = focus ? order.indexOf(focus) : -1;
    const qsizetype to = from < 0 ? (next ? 0 : order.size() - 1) : from + step;
    // Adding the size keeps the remainder from being negative. Of five, a step back from 0 gives
    // (-1 + 5) % 5 = 4, and a step on from 4 gives 10 % 5 = 0.
    QWidget* target = order[(to + order.size()) % order.size()];
    if (from < 0 && focus && !focus->isVisible())
        if (QWidget* neighbour = besides(*focus, order)) target = neighbour;
    target->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    // Goes on to the outermost parent, as scroll areas may be nested.
    for (QWidget* parent = target->parentWidget(); parent; parent = parent->parentWidget())
        if (auto* area = qobject_cast<QScrollArea*>(parent)) area->ensureWidgetVisible(target);
    return true;
}

bool TabOrder::press(const QWidget& window, const QKeyEvent& key) {
    auto* button = qobject_cast<QAbstractButton*>(window.focusWidget());
    const bool isReturn = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    // A held key presses only once. Check boxes, and with them Switch, are left out, so Return
    // does not toggle them.
    if (!isReturn || key.isAutoRepeat() || !button || qobject_cast<QCheckBox*>(button)) return false;
    button->click();
    return true;
}
