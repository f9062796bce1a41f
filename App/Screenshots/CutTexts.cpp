/*
 * Finds texts in a window that do not fit and returns one sentence for each finding, so an empty
 * list means that none was found. It looks for pages wider than their scroll area, for widgets
 * smaller than they need, and for widgets that reach beyond a parent. Sizes are read as they
 * stand, so the window has to be laid out before.
 */
#include "CutTexts.h"

#include <QAbstractScrollArea>
#include <QComboBox>
#include <QLineEdit>
#include <QScrollArea>

#include "Design/Label.h"

namespace {

QString textOf(const QWidget& widget) {
    if (const auto* label = qobject_cast<const QLabel*>(&widget)) return label->text();
    if (const auto* button = qobject_cast<const QAbstractButton*>(&widget)) return button->text();
    if (const auto* field = qobject_cast<const QLineEdit*>(&widget)) return field->placeholderText();
    if (const auto* choice = qobject_cast<const QComboBox*>(&widget)) return choice->currentText();
    return widget.accessibleName();
}

QSize needed(const QWidget& widget) {
    QSize size = widget.minimumSizeHint();
    if (const auto* field = qobject_cast<const QLineEdit*>(&widget)) {
        const int text = field->fontMetrics().horizontalAdvance(field->placeholderText());
        size.setWidth(std::max(size.width(), text + 16));
    }
    // Wrapped text gets higher the narrower it is, so the height is asked for the width the widget
    // has now.
    if (widget.hasHeightForWidth()) size.setHeight(widget.heightForWidth(widget.width()));
    return size;
}

// True for the page of a scroll area: its parent is the viewport, and the parent of that is the
// area.
bool scrolls(const QWidget& widget) {
    const QWidget* parent = widget.parentWidget();
    return parent && qobject_cast<const QAbstractScrollArea*>(parent->parentWidget());
}

}  // namespace

QStringList cutTexts(const QWidget& window) {
    QStringList found;
    for (const auto* page : window.findChildren<QScrollArea*>())
        if (page->isVisibleTo(&window) && page->horizontalScrollBarPolicy() == Qt::ScrollBarAlwaysOff &&
            page->widget()->width() > page->viewport()->width())
            found += u"A page needs a width of %1 and has %2"_s.arg(page->widget()->width())
                         .arg(page->viewport()->width());
    for (const auto* widget : window.findChildren<QWidget*>()) {
        const QString text = textOf(*widget);
        if (text.isEmpty() || !widget->isVisibleTo(&window) || scrolls(*widget)) continue;
        const QSize size = needed(*widget);
        if (widget->width() < size.width() || widget->height() < size.height())
            found += u"“%1” needs %2 × %3 and has %4 × %5"_s.arg(text)
                         .arg(size.width())
                         .arg(size.height())
                         .arg(widget->width())
                         .arg(widget->height());
        // Climbs up to the window or to a page that scrolls, as such a page may be larger than its
        // viewport. The first parent that is too small ends the search, so a text is named once.
        for (const auto* inner = widget; inner != &window && !scrolls(*inner); inner = inner->parentWidget())
            if (!inner->parentWidget()->rect().contains(inner->geometry())) {
                found += u"“%1” stands over its surroundings"_s.arg(text);
                break;
            }
    }
    return found;
}
