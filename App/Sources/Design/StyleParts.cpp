#include "Design/StyleParts.h"

#include <QStyle>
#include <cmath>

#include "Design/Button.h"
#include "Design/Paint.h"

namespace {

constexpr int symbolSide = 14, symbolGap = 6;

bool is(const QStyleOption& option, QStyle::StateFlag state) {
    return option.state & state;
}

bool isEnabled(const QStyleOption& option) {
    return is(option, QStyle::State_Enabled);
}

// The focus shows while one walks by keyboard. A click needs no sign of where it went.
bool showsFocus(const QStyleOption& option) {
    return is(option, QStyle::State_HasFocus) && is(option, QStyle::State_KeyboardFocusChange);
}

struct ButtonLook {
    Button::Kind kind = Button::Kind::plain;
    Symbol symbol;
    DS::Color symbolColor = DS::textPrimary;

    // The buttons of Qt's own dialogs are ordinary ones.
    ButtonLook(const QStyleOptionButton& option, const QWidget* widget) {
        if (const auto* button = qobject_cast<const Button*>(widget)) {
            kind = button->kind();
            symbol = button->symbol();
            symbolColor = button->symbolColor();
        } else if (option.features & QStyleOptionButton::DefaultButton) {
            kind = Button::Kind::prominent;
        }
    }
    int padding() const { return kind == Button::Kind::link ? 2 : kind == Button::Kind::quiet ? 8 : 12; }
    int height() const { return kind == Button::Kind::link ? 20 : 28; }
};

QString plain(const QString& title) {
    return QString(title).replace(u"&&"_s, u"\1"_s).remove(u'&').replace(u'\1', u'&');
}

}  // namespace

QSize StyleParts::buttonSize(const QStyleOptionButton& option, const QWidget* widget) {
    const ButtonLook look(option, widget);
    if (option.text.isEmpty()) return {24, 24};
    const QFontMetricsF metrics(widget ? widget->font() : QFont());
    const int sign = look.symbol ? symbolSide + symbolGap : 0;
    return {2 * look.padding() + sign + int(std::ceil(metrics.horizontalAdvance(plain(option.text)))),
            look.height()};
}

void StyleParts::button(QPainter& painter, const QStyleOptionButton& option, const QWidget* widget) {
    const ButtonLook look(option, widget);
    const bool isPressed = is(option, QStyle::State_Sunken), isHovered = is(option, QStyle::State_MouseOver);
    const bool isOn = is(option, QStyle::State_On), isProminent = look.kind == Button::Kind::prominent;
    const QRectF box = option.rect;

    Paint::Panel panel{.radius = 7};
    QColor ink = isEnabled(option) ? DS::textPrimary : DS::textTertiary;
    switch (look.kind) {
        case Button::Kind::plain:
            panel.fill = isPressed ? DS::bgInset : DS::bgElevated;
            panel.line = isHovered && isEnabled(option) ? DS::textTertiary : DS::lineStrong;
            break;
        case Button::Kind::prominent:
            panel.fill = isEnabled(option) ? DS::accent : DS::lineStrong;
            if (isPressed) panel.fill = panel.fill.darker(115);
            if (isHovered && !isPressed) panel.fill = panel.fill.lighter(106);
            // White on the dark appearance's lighter accent would be hard to read.
            if (isEnabled(option)) ink = DS::dyn(0x0E0F11, 0xFFFFFF);
            break;
        case Button::Kind::quiet:
            if (isOn) {
                panel.fill = DS::dyn(0x24272C, 0xFFFFFF);
                panel.line = DS::lineStrong;
            } else if (isPressed || isHovered) {
                panel.fill = isPressed ? DS::lineStrong : DS::lineSubtle;
            }
            break;
        case Button::Kind::link:
            ink = isEnabled(option) ? DS::accent : DS::textTertiary;
            if (isPressed) ink.setAlphaF(0.7F);
            break;
    }
    Paint::panel(painter, box, panel);

    const QColor signInk =
        isProminent || look.kind == Button::Kind::link || !isEnabled(option) ? ink : look.symbolColor;
    if (option.text.isEmpty()) {
        look.symbol.paint(painter, QRectF(box.center() - QPointF(7, 7), QSizeF(14, 14)), signInk);
    } else {
        QFont font = widget ? widget->font() : painter.font();
        if (isProminent) font.setWeight(QFont::Medium);
        const QFontMetricsF metrics(font);
        const QString text = plain(option.text);
        const double sign = look.symbol ? symbolSide + symbolGap : 0;
        double x = box.x() + (box.width() - sign - metrics.horizontalAdvance(text)) / 2;
        look.symbol.paint(painter, QRectF(x, box.y(), symbolSide, box.height()), signInk);
        x += sign;
        if (look.kind == Button::Kind::link) font.setUnderline(isHovered);
        painter.setFont(font);
        painter.setPen(ink);
        painter.drawText(QPointF(x, Paint::baseline(box, metrics)), text);
    }
    if (showsFocus(option)) {
        if (isProminent)
            Paint::panel(painter, box.adjusted(2, 2, -2, -2), {.radius = 5, .line = ink, .width = 1.5});
        else
            focusRing(painter, option.rect);
    }
}

void StyleParts::focusRing(QPainter& painter, const QRect& box) {
    Paint::panel(painter, box, {.radius = 7, .line = DS::accent, .width = 2});
}

void StyleParts::field(QPainter& painter, const QStyleOption& option) {
    const bool hasFocus = is(option, QStyle::State_HasFocus);
    Paint::panel(painter, option.rect,
                 {.radius = 7,
                  .fill = DS::dyn(0x0A0B0C, 0xFFFFFF),
                  .line = hasFocus ? DS::accent : DS::lineStrong,
                  .width = hasFocus ? 2.0 : 1.0});
}

void StyleParts::checkBox(QPainter& painter, const QStyleOption& option) {
    const bool isOn = is(option, QStyle::State_On), isPartly = is(option, QStyle::State_NoChange);
    Paint::Panel panel{.radius = 4, .fill = DS::dyn(0x0A0B0C, 0xFFFFFF), .line = DS::lineStrong};
    if (isOn || isPartly) panel = {.radius = 4, .fill = isEnabled(option) ? DS::accent : DS::textTertiary};
    Paint::panel(painter, option.rect, panel);
    const QRectF box = option.rect;
    if (isOn) Symbol(Symbol::check).paint(painter, box.adjusted(2, 2, -2, -2), Qt::white);
    if (isPartly)
        Paint::panel(painter, {box.x() + 4, box.center().y() - 1, 8, 2}, {.radius = 1, .fill = Qt::white});
}

void StyleParts::radioButton(QPainter& painter, const QStyleOption& option) {
    const QRectF box = option.rect;
    const double radius = box.width() / 2;
    Paint::panel(painter, box,
                 {.radius = radius, .fill = DS::dyn(0x0A0B0C, 0xFFFFFF), .line = DS::lineStrong});
    if (!is(option, QStyle::State_On)) return;
    Paint::panel(painter, box, {.radius = radius, .fill = isEnabled(option) ? DS::accent : DS::textTertiary});
    Paint::panel(painter, box.adjusted(5, 5, -5, -5), {.radius = radius, .fill = Qt::white});
}

void StyleParts::toggle(QPainter& painter, const QStyleOption& option) {
    const QRectF box = option.rect;
    const bool isOn = is(option, QStyle::State_On);
    const double radius = box.height() / 2;
    Paint::panel(painter, box,
                 {.radius = radius, .fill = isOn && isEnabled(option) ? DS::accent : DS::lineStrong});
    const double side = box.height() - 4;
    const QRectF knob(isOn ? box.right() - side - 2 : box.x() + 2, box.y() + 2, side, side);
    Paint::panel(painter, knob,
                 {.radius = radius, .fill = isEnabled(option) ? QColor(Qt::white) : DS::textTertiary});
}

// --- menus: [check or symbol] title [shortcut or arrow] --------------------------------------------------

namespace {
constexpr int menuHeight = 28, menuPadding = 10, menuSign = 22, shortcutGap = 28;
}

QSize StyleParts::menuItemSize(const QStyleOptionMenuItem& option) {
    if (option.menuItemType == QStyleOptionMenuItem::Separator) return {10, 9};
    const QStringList texts = option.text.split(u'\t');
    const QFontMetricsF metrics(option.font);
    double width = menuPadding + menuSign + metrics.horizontalAdvance(plain(texts.first())) + menuPadding;
    if (texts.size() > 1) width += shortcutGap + metrics.horizontalAdvance(texts.last());
    if (option.menuItemType == QStyleOptionMenuItem::SubMenu) width += menuSign;
    return {int(std::ceil(width)) + 8, menuHeight};
}

void StyleParts::menuItem(QPainter& painter, const QStyleOptionMenuItem& option) {
    const QRectF box = option.rect;
    if (option.menuItemType == QStyleOptionMenuItem::Separator) {
        const QRectF line(box.x() + menuPadding, box.center().y(), box.width() - 2 * menuPadding, 1);
        painter.fillRect(Paint::onPixels(painter, line), DS::lineStrong);
        return;
    }
    if (is(option, QStyle::State_Selected) && isEnabled(option))
        Paint::panel(painter, box.adjusted(4, 0, -4, 0), {.radius = 5, .fill = DS::accent.faded(0.25)});
    const QColor ink = isEnabled(option) ? DS::textPrimary : DS::textTertiary;
    const QRectF sign(box.x() + menuPadding, box.y(), symbolSide, box.height());
    if (option.checked)
        Symbol(Symbol::check).paint(painter, sign, ink);
    else if (!option.icon.isNull())
        option.icon.paint(&painter, sign.toRect(), Qt::AlignCenter,
                          isEnabled(option) ? QIcon::Normal : QIcon::Disabled);

    const QStringList texts = option.text.split(u'\t');
    const QFontMetricsF metrics(option.font);
    painter.setFont(option.font);
    painter.setPen(ink);
    const double baseline = Paint::baseline(box, metrics);
    painter.drawText(QPointF(box.x() + menuPadding + menuSign, baseline), plain(texts.first()));
    const double right = box.right() - menuPadding - 4;
    if (texts.size() > 1) {
        painter.setPen(DS::textTertiary);
        painter.drawText(QPointF(right - metrics.horizontalAdvance(texts.last()), baseline), texts.last());
    }
    if (option.menuItemType == QStyleOptionMenuItem::SubMenu) {
        painter.save();
        painter.translate(right - 6, box.center().y());
        painter.rotate(-90);
        Symbol(Symbol::chevron).paint(painter, {-6, -6, 12, 12}, DS::textTertiary);
        painter.restore();
    }
}

// --- scroll bars: a thumb without arrows -----------------------------------------------------------------

QRect StyleParts::scrollThumb(const QStyleOptionSlider& option) {
    const bool isFlat = option.orientation == Qt::Horizontal;
    const int length = isFlat ? option.rect.width() : option.rect.height();
    const qint64 range = qint64(option.maximum) - option.minimum;
    if (range <= 0) return option.rect;
    const int thumb = std::clamp(int(length * qint64(option.pageStep) / (range + option.pageStep)),
                                 std::min(32, length), length);
    const int from = QStyle::sliderPositionFromValue(option.minimum, option.maximum, option.sliderPosition,
                                                     length - thumb, option.upsideDown);
    return isFlat ? QRect(option.rect.x() + from, option.rect.y(), thumb, option.rect.height())
                  : QRect(option.rect.x(), option.rect.y() + from, option.rect.width(), thumb);
}

void StyleParts::scrollBar(QPainter& painter, const QStyleOptionSlider& option) {
    if (option.maximum <= option.minimum) return;
    const bool isHeld = option.activeSubControls & QStyle::SC_ScrollBarSlider;
    const int inset = isHeld ? 2 : 3;
    Paint::panel(painter, scrollThumb(option).adjusted(inset, inset, -inset, -inset),
                 {.radius = 6, .fill = isHeld ? DS::textTertiary : DS::lineStrong});
}
