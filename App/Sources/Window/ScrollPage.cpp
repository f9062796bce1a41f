/*
 * Builds a column that scrolls vertically, and keeps the field with the focus at its height on the
 * screen while the contents change. For that, change() measures the field before and after, and
 * scrolls by the difference.
 */
#include "Window/ScrollPage.h"

#include <QApplication>
#include <QLineEdit>
#include <QScrollBar>

ScrollPage::ScrollPage() {
    setWidgetResizable(true);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    viewport()->setAutoFillBackground(false);
    auto* content = new QWidget;
    content->setMaximumWidth(2400);
    // What is left stays below the sections. An alignment would do the same, but give wrapped texts too
    // little.
    auto* whole = new QVBoxLayout(content);
    whole->setContentsMargins(0, 0, 0, 0);
    column = new QVBoxLayout;
    column->setContentsMargins(24, 24, 24, 24);
    column->setSpacing(24);
    whole->addLayout(column);
    whole->addStretch(1);
    setWidget(content);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    content->setAutoFillBackground(false);
}

void ScrollPage::change(const std::function<void()>& contents) {
    const auto* field = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    if (!field || !isAncestorOf(field)) return contents();
    const auto place = [&] { return field->mapTo(this, QPoint()).y(); };
    const int before = place();
    contents();
    // Layouts move their widgets only when the posted requests are handled; without this, place()
    // would still give the old height. A field pushed from 200 to 260 scrolls the page by 60.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    verticalScrollBar()->setValue(verticalScrollBar()->value() + place() - before);
}
