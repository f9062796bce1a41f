/*
 * Keeps the text in the widget's accessible name, so that painting code and screen readers share
 * one value.
 */
#include "Design/PaintedText.h"

#include <QAccessibleWidget>

namespace {

QAccessibleInterface* asText(const QString&, QObject* object) {
    auto* widget = qobject_cast<PaintedText*>(object);
    return widget ? new QAccessibleWidget(widget, QAccessible::StaticText) : nullptr;
}

}  // namespace

PaintedText::PaintedText() {
    // The static runs the registration once, with the first widget; later ones skip it.
    static const bool isKnown = (QAccessible::installFactory(asText), true);
    Q_UNUSED(isKnown)
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void PaintedText::setText(const QString& text) {
    if (text == accessibleName()) return;
    setAccessibleName(text);
    updateGeometry();
    update();
}
