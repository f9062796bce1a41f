/*
 * Gives a widget one help text, as its tooltip and its accessible description.
 */
#include "Design/Help.h"

QString toolTipOf(const QString& text) {
    // Escaping comes first, or the line breaks put in here would be escaped as well.
    return text.isEmpty() ? text : u"<qt>%1</qt>"_s.arg(text.toHtmlEscaped().replace(u'\n', u"<br>"_s));
}

void setHelp(QWidget* widget, const QString& help) {
    if (widget->accessibleDescription() == help) return;
    widget->setAccessibleDescription(help);
    widget->setToolTip(toolTipOf(help));
}
