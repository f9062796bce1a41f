#include "Design/Help.h"

void setHelp(QWidget* widget, const QString& help) {
    if (widget->accessibleDescription() == help) return;
    widget->setAccessibleDescription(help);
    // As rich text, Qt breaks long lines.
    widget->setToolTip(help.isEmpty() ? help
                                      : u"<qt>%1</qt>"_s.arg(help.toHtmlEscaped().replace(u'\n', u"<br>"_s)));
}
