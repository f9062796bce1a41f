/*
 * Measures and paints push buttons from one shared reading of the widget. size() and paint() each
 * build a Look, which settles font, padding, symbol and arrow, so the widths that size() adds up
 * are the ones that paint() takes off again. surface() turns kind and state into a background and
 * a text colour. paint() lays down the panel first, then symbol, text and arrow, and the focus
 * ring last, so that nothing covers it.
 */
#include "Design/ButtonStyle.h"

#include <QStyle>
#include <cmath>

#include "Design/Button.h"
#include "Design/Paint.h"
#include "Design/StyleParts.h"

namespace {

constexpr int symbolSide = 14, symbolGap = 6, arrowSide = 10;
using Kind = Button::Kind;

// What size() and paint() must agree on. A measure that only one of them knew would cut titles or
// leave gaps.
struct Look {
    Kind kind = Kind::plain;
    Symbol symbol;
    DS::Color symbolColor = DS::textPrimary;
    bool hasArrow = false;
    QFont font;

    // A widget that is no Button stays plain, without symbol or arrow, unless the option marks it
    // as the default button, which makes it prominent. For a Button its own kind decides and that
    // mark is not looked at.
    Look(const QStyleOptionButton& option, const QWidget* widget) {
        if (widget) font = widget->font();
        if (const auto* button = qobject_cast<const Button*>(widget)) {
            kind = button->kind();
            symbol = button->symbol();
            symbolColor = button->symbolColor();
            hasArrow = button->opensMenu();
        } else if (option.features & QStyleOptionButton::DefaultButton) {
            kind = Kind::prominent;
        }
        // Set here and not while painting, so that size() already measures the heavier letters.
        if (kind == Kind::prominent) font.setWeight(QFont::Medium);
    }
    int padding() const {
        switch (kind) {
            case Kind::link:
                return 2;
            case Kind::tag:
                return 5;
            case Kind::quiet:
            case Kind::entry:
                return 10;
            default:
                return 12;
        }
    }
    int height() const { return kind == Kind::tag ? 19 : kind == Kind::link ? 20 : 28; }
    // The gap belongs to the symbol: 14 + 6 = 20 with one, 0 without, so the text moves to the
    // edge. The arrow does the same with 10 + 6 = 16.
    int symbolWidth() const { return symbol ? symbolSide + symbolGap : 0; }
    int arrowWidth() const { return hasArrow ? arrowSide + symbolGap : 0; }
};

// What lies behind the text, and the colour of the text.
std::pair<Paint::Panel, QColor> surface(Kind kind, QStyle::State state) {
    const bool isEnabled = state & QStyle::State_Enabled, isPressed = state & QStyle::State_Sunken;
    // Hovering counts for enabled buttons alone, so a disabled one does not light up below the
    // pointer.
    const bool isHovered = isEnabled && (state & QStyle::State_MouseOver), isOn = state & QStyle::State_On;
    Paint::Panel panel{.radius = 7};
    QColor ink = isEnabled ? DS::textPrimary : DS::textTertiary;
    switch (kind) {
        case Kind::plain:
            panel.fill = isPressed ? DS::bgInset : DS::bgElevated;
            panel.line = isHovered ? DS::textTertiary : DS::lineStrong;
            break;
        case Kind::prominent:
            panel.fill = isEnabled ? DS::accent : DS::lineStrong;
            // Pressing wins over hovering: a pressed button gets darker and is not made lighter
            // again.
            if (isPressed) panel.fill = panel.fill.darker(115);
            if (isHovered && !isPressed) panel.fill = panel.fill.lighter(106);
            if (isEnabled) ink = DS::onAccent;
            break;
        case Kind::quiet:
        case Kind::entry:
            // The chosen look comes first, so pressing or hovering changes nothing on a button
            // that is on.
            if (isOn) {
                panel.fill = DS::bgChosen;
                panel.line = DS::lineChosen;
            } else if (isPressed || isHovered) {
                panel.fill = isPressed ? DS::lineStrong : DS::lineSubtle;
            }
            break;
        case Kind::tag:
            // The radius is half of the tag's height of 19, which makes its ends half circles.
            // Change both together.
            panel = {.radius = 9.5, .fill = isPressed || isHovered ? DS::accent.faded(0.28) : DS::accentSoft};
            break;
        case Kind::link:
            if (isEnabled) ink = DS::accent;
            if (isPressed) ink.setAlphaF(0.7F);
            break;
    }
    return {panel, ink};
}

}  // namespace

QString ButtonStyle::plain(const QString& title) {
    // The order matters: a double sign stands for a real one and is set aside before the single
    // ones go. "Save && &Quit" becomes "Save & Quit".
    return QString(title).replace(u"&&"_s, u"\1"_s).remove(u'&').replace(u'\1', u'&');
}

QSize ButtonStyle::size(const QStyleOptionButton& option, const QWidget* widget) {
    const Look look(option, widget);
    // Without a title the button is a square for its symbol, whatever its kind.
    if (option.text.isEmpty()) return {24, 24};
    const double text = QFontMetricsF(look.font).horizontalAdvance(plain(option.text));
    // A plain button with symbol, arrow and a text 50.2 wide gets 24 + 20 + 51 + 16 = 111.
    // Rounding up keeps the last letter from being cut.
    return {2 * look.padding() + look.symbolWidth() + int(std::ceil(text)) + look.arrowWidth(),
            look.height()};
}

void ButtonStyle::paint(QPainter& painter, const QStyleOptionButton& option, const QWidget* widget) {
    const Look look(option, widget);
    const QRectF box = option.rect;
    const auto [panel, ink] = surface(look.kind, option.state);
    Paint::panel(painter, box, panel);

    // In these cases the symbol takes the colour of the text, and its own colour is ignored.
    const bool isPlainInk =
        look.kind == Kind::prominent || look.kind == Kind::link || !(option.state & QStyle::State_Enabled);
    const QColor symbolInk = isPlainInk ? ink : QColor(look.symbolColor);
    if (option.text.isEmpty()) {
        // 7 is half of symbolSide, which puts the symbol in the middle of the box.
        look.symbol.paint(painter, QRectF(box.center() - QPointF(7, 7), QSizeF(symbolSide, symbolSide)),
                          symbolInk);
    } else {
        const QFontMetricsF metrics(look.font);
        const double room = box.width() - 2 * look.padding() - look.symbolWidth() - look.arrowWidth();
        // The extra pixel allows for small differences in measuring, so that a title that just
        // fits is not shortened.
        const QString text = metrics.elidedText(plain(option.text), Qt::ElideMiddle, room + 1);
        // Entries and buttons with an arrow start at the left; the others share the spare room
        // between both sides. In a box 120 wide with padding 12 and a text of 60, room is 96 and
        // spare 36, so the text starts at 30 and ends at 90.
        const double spare = look.kind == Kind::entry || look.hasArrow
                                 ? 0
                                 : std::max(0.0, room - metrics.horizontalAdvance(text));
        double x = box.x() + look.padding() + spare / 2;
        look.symbol.paint(painter, QRectF(x, box.y(), symbolSide, box.height()), symbolInk);
        x += look.symbolWidth();
        QFont font = look.font;
        font.setUnderline(look.kind == Kind::link && (option.state & QStyle::State_MouseOver));
        painter.setFont(font);
        painter.setPen(ink);
        painter.drawText(QPointF(x, Paint::baseline(box, metrics)), text);
        if (look.hasArrow)
            Symbol(Symbol::chevron)
                .paint(painter,
                       QRectF(box.right() - look.padding() - arrowSide, box.y(), arrowSide, box.height()),
                       DS::textSecondary);
    }

    // The focus shows while one walks by keyboard. A click needs no sign of where it went.
    if (!(option.state & QStyle::State_HasFocus) || !(option.state & QStyle::State_KeyboardFocusChange))
        return;
    // The ring lies inside, in the text colour, to stand out from the filled panel. Its radius is
    // the panel's 7 less the inset of 2.
    if (look.kind == Kind::prominent)
        Paint::panel(painter, box.adjusted(2, 2, -2, -2), {.radius = 5, .line = ink, .width = 1.5});
    else
        StyleParts::focusRing(painter, option.rect);
}
