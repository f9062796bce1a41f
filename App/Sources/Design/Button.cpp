#include "Design/Button.h"

#include <QKeyEvent>
#include <QMenu>
#include <QShortcut>

#include "Design/Help.h"

Button::Button(Kind kind) : look(kind) {
    setSizePolicy(kind == Kind::entry ? QSizePolicy::Expanding : QSizePolicy::Fixed, QSizePolicy::Fixed);
    setAutoDefault(false);
    setAttribute(Qt::WA_Hover);
    setFocusPolicy(Qt::TabFocus);  // a click leaves the focus to what needs the keys
    if (kind == Kind::link) setCursor(Qt::PointingHandCursor);
    if (kind == Kind::tag) setFont(DS::dataSmall);
}

Button::Button(const QString& text, Kind kind, Symbol symbol, const QString& help) : Button(kind) {
    display(text, symbol, help);
}

void Button::display(const QString& text, Symbol symbol, const QString& help) {
    const QString title = QString(text).replace(u'&', u"&&"_s);  // a single one would mark a shortcut
    if (title != this->text()) setText(title);
    setAccessibleName(text.isEmpty() ? help : text);
    setHelp(this, help);
    if (symbol == sign) return;
    sign = symbol;
    updateGeometry();
    update();
}

void Button::setKind(Kind kind) {
    if (std::exchange(look, kind) != kind) update();
}

// Qt's own shortcut of a button is lost when its text changes, and clicks a moment late: the page may have
// been left by then.
void Button::setKeys(const QKeySequence& keys) {
    new QShortcut(keys, this, [this] { click(); });
}

// Whoever leans on the Return key presses one button, not also those that get the focus after it.
void Button::keyPressEvent(QKeyEvent* event) {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!isReturn || !event->isAutoRepeat()) QPushButton::keyPressEvent(event);
}

void Button::setOpensMenu() {
    hasArrow = true;
    updateGeometry();
}

void Button::popUp(QMenu* menu) {
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(mapToGlobal(QPoint(0, height() + 4)));
}

QSize Button::sizeHint() const {
    const QSize size = QPushButton::sizeHint();
    return hasArrow ? size.boundedTo({widestMenu, size.height()}) : size;
}

void Button::setSymbolColor(DS::Color color) {
    if (color == signColor) return;
    signColor = color;
    update();
}
