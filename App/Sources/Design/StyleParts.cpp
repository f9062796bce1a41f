/*
 * Paints the parts of widgets and measures menu rows from the style option alone, with no state
 * kept between calls. The painters read the option's state flags, choose colours from DS and leave
 * most shapes to Paint::panel, later panels covering earlier ones. menuItemSize and menuItem use
 * the same spacing constants, so a change to the painted row has to be matched in the measured
 * one. scrollBar paints its thumb where scrollThumb puts it, so the two agree on its place.
 */
#include "Design/StyleParts.h"

#include <QStyle>
#include <cmath>

#include "Design/ButtonStyle.h"
#include "Design/Paint.h"
#include "Design/Symbol.h"

namespace {

bool is(const QStyleOption& option, QStyle::StateFlag state) {
    return option.state & state;
}

bool isEnabled(const QStyleOption& option) {
    return is(option, QStyle::State_Enabled);
}

}  // namespace

void StyleParts::focusRing(QPainter& painter, const QRect& box) {
    Paint::panel(painter, box, {.radius = 7, .line = DS::accent, .width = 2});
}

void StyleParts::field(QPainter& painter, const QStyleOption& option) {
    const bool hasFocus = is(option, QStyle::State_HasFocus);
    Paint::panel(painter, option.rect,
                 {.radius = 7,
                  .fill = DS::bgField,
                  .line = hasFocus ? DS::accent : DS::lineStrong,
                  .width = hasFocus ? 2.0 : 1.0});
}

void StyleParts::checkBox(QPainter& painter, const QStyleOption& option) {
    // Qt sets one of these flags at most for a check box: on, or partly on.
    const bool isOn = is(option, QStyle::State_On), isPartly = is(option, QStyle::State_NoChange);
    Paint::Panel panel{.radius = 4, .fill = DS::bgField, .line = DS::textTertiary};
    // The whole panel is replaced, so the grey line named above goes with it. A disabled box stays
    // filled, in grey, so that one still sees that it is on.
    if (isOn || isPartly) panel = {.radius = 4, .fill = isEnabled(option) ? DS::accent : DS::textTertiary};
    Paint::panel(painter, option.rect, panel);
    const QRectF box = option.rect;
    if (isOn) Symbol(Symbol::check).paint(painter, box.adjusted(2, 2, -2, -2), Qt::white);
    // The bar starts 4 in and is 8 wide, so it is in the middle only if the box is 16 wide: 4 + 8
    // + 4.
    if (isPartly)
        Paint::panel(painter, {box.x() + 4, box.center().y() - 1, 8, 2}, {.radius = 1, .fill = Qt::white});
}

void StyleParts::radioButton(QPainter& painter, const QStyleOption& option) {
    const QRectF box = option.rect;
    const double radius = box.width() / 2;
    Paint::panel(painter, box, {.radius = radius, .fill = DS::bgField, .line = DS::textTertiary});
    if (!is(option, QStyle::State_On)) return;
    // Covers the empty circle painted before. The white dot then goes on top, 5 in from each side:
    // a box 16 wide leaves a dot of 6.
    Paint::panel(painter, box, {.radius = radius, .fill = isEnabled(option) ? DS::accent : DS::textTertiary});
    Paint::panel(painter, box.adjusted(5, 5, -5, -5), {.radius = radius, .fill = Qt::white});
}

void StyleParts::toggle(QPainter& painter, const QStyleOption& option) {
    const QRectF box = option.rect;
    const bool isOn = is(option, QStyle::State_On);
    const double radius = box.height() / 2;
    // A disabled switch loses the accent even when on; the place of its knob still tells the
    // state.
    Paint::panel(painter, box,
                 {.radius = radius, .fill = isOn && isEnabled(option) ? DS::accent : DS::lineStrong});
    // The ring shows only if the keyboard brought the focus, so a click leaves none.
    if (is(option, QStyle::State_HasFocus) && is(option, QStyle::State_KeyboardFocusChange))
        Paint::panel(painter, box, {.radius = radius, .line = DS::textPrimary, .width = 2});
    const double side = box.height() - 4;
    // QRectF::right() is x + width, unlike that of QRect, so the gap is 2 at either end. In a box
    // of 36 by 20 at x = 0 the knob is 16 wide and runs from 2 to 18 when off, from 18 to 34 when
    // on.
    const QRectF knob(isOn ? box.right() - side - 2 : box.x() + 2, box.y() + 2, side, side);
    Paint::panel(painter, knob,
                 {.radius = radius, .fill = isEnabled(option) ? QColor(Qt::white) : DS::textTertiary});
}

// --- menus: [check or symbol] title [shortcut or arrow] --------------------------------------------------

namespace {
// The column for the sign is kept free in rows without one too, so that all titles begin at the
// same x: 10 + 22 = 32 from the left.
constexpr int symbolSide = 14, menuHeight = 28, menuPadding = 10, menuSign = 22, shortcutGap = 28;
}

QSize StyleParts::menuItemSize(const QStyleOptionMenuItem& option) {
    if (option.menuItemType == QStyleOptionMenuItem::Separator) return {10, 9};
    // Qt puts the shortcut behind a tab in the same text. Splitting an empty text still gives one
    // part, so first() is valid.
    const QStringList texts = option.text.split(u'\t');
    const QFontMetricsF metrics(option.font);
    double width =
        menuPadding + menuSign + metrics.horizontalAdvance(ButtonStyle::plain(texts.first())) + menuPadding;
    if (texts.size() > 1) width += shortcutGap + metrics.horizontalAdvance(texts.last());
    if (option.menuItemType == QStyleOptionMenuItem::SubMenu) width += menuSign;
    // Rounded up, or a fraction of a pixel would be missing. With a title of 60 and a shortcut of
    // 40 the sum is 102 + 68 = 170, and the row 178 wide. menuItem then ends the title at 92 and
    // starts the shortcut at 178 - 14 - 40 = 124.
    return {int(std::ceil(width)) + 8, menuHeight};
}

void StyleParts::menuItem(QPainter& painter, const QStyleOptionMenuItem& option) {
    const QRectF box = option.rect;
    if (option.menuItemType == QStyleOptionMenuItem::Separator) {
        const QRectF line(box.x() + menuPadding, box.center().y(), box.width() - 2 * menuPadding, 1);
        painter.fillRect(Paint::onPixels(painter, line), DS::lineStrong);
        return;
    }
    // A disabled item gets no highlight, though the arrow keys or the mouse may have selected it.
    if (is(option, QStyle::State_Selected) && isEnabled(option))
        Paint::panel(painter, box.adjusted(4, 0, -4, 0), {.radius = 5, .fill = DS::accent.faded(0.25)});
    const QColor ink = isEnabled(option) ? DS::textPrimary : DS::textTertiary;
    const QRectF sign(box.x() + menuPadding, box.y(), symbolSide, box.height());
    // Check and icon share one column, so a checked item shows its check in place of its icon.
    if (option.checked)
        Symbol(Symbol::check).paint(painter, sign, ink);
    else if (!option.icon.isNull())
        option.icon.paint(&painter, sign.toRect(), Qt::AlignCenter,
                          isEnabled(option) ? QIcon::Normal : QIcon::Disabled);

    const QStringList texts = option.text.split(u'\t');
    const QFontMetricsF metrics(option.font);
    painter.setFont(option.font);
    painter.setPen(ink);
    // One baseline for title and shortcut keeps both on the same line.
    const double baseline = Paint::baseline(box, metrics);
    painter.drawText(QPointF(box.x() + menuPadding + menuSign, baseline), ButtonStyle::plain(texts.first()));
    const double right = box.right() - menuPadding - 4;
    if (texts.size() > 1) {
        painter.setPen(DS::textTertiary);
        painter.drawText(QPointF(right - metrics.horizontalAdvance(texts.last()), baseline), texts.last());
    }
    if (option.menuItemType == QStyleOptionMenuItem::SubMenu) {
        // The origin moves to the middle of the arrow, so that it turns about itself: a quarter
        // turn counterclockwise makes what points down point right. The square reaches 6 to each
        // side and so ends at the right edge. Without restore() whatever is painted next would be
        // turned too.
        painter.save();
        painter.translate(right - 6, box.center().y());
        painter.rotate(-90);
        Symbol(Symbol::chevron).paint(painter, {-6, -6, 12, 12}, DS::textTertiary);
        painter.restore();
    }
}

void StyleParts::menuBarItem(QPainter& painter, const QStyleOptionMenuItem& option) {
    painter.fillRect(option.rect, DS::bgWindow);
    if (is(option, QStyle::State_Selected) && isEnabled(option))
        Paint::panel(painter, option.rect.adjusted(1, 2, -1, -2), {.radius = 5, .fill = DS::lineStrong});
    painter.setFont(option.font);
    painter.setPen(isEnabled(option) ? DS::textPrimary : DS::textTertiary);
    painter.drawText(option.rect, Qt::AlignCenter, ButtonStyle::plain(option.text));
}

// --- lists and tables ------------------------------------------------------------------------------------

void StyleParts::listItem(QPainter& painter, const QStyleOption& option) {
    // Selection wins over hover, and is paler in a window that is not active.
    if (is(option, QStyle::State_Selected))
        painter.fillRect(option.rect, DS::accent.faded(is(option, QStyle::State_Active) ? 0.25 : 0.14));
    else if (is(option, QStyle::State_MouseOver))
        painter.fillRect(option.rect, DS::lineSubtle);
}

void StyleParts::headerSection(QPainter& painter, const QStyleOption& option) {
    painter.fillRect(option.rect, DS::bgRaised);
    // QRect::bottom() is y + height - 1, so the line lies within the section: from 29 to 30 in one
    // that is 30 high.
    const QRectF line(option.rect.x(), option.rect.bottom(), option.rect.width(), 1);
    painter.fillRect(Paint::onPixels(painter, line), DS::lineStrong);
}

// --- scroll bars: a thumb without arrows -----------------------------------------------------------------

QRect StyleParts::scrollThumb(const QStyleOptionSlider& option) {
    const bool isFlat = option.orientation == Qt::Horizontal;
    const int length = isFlat ? option.rect.width() : option.rect.height();
    // In 64 bits, because the distance between two ints may not fit into an int.
    const qint64 range = qint64(option.maximum) - option.minimum;
    if (range <= 0) return option.rect;
    // The thumb is to the track as a page is to the whole content: a track of 400 with a range of
    // 600 and a page of 200 gives 400 * 200 / 800 = 100. It is at least 32 long, to be easy to
    // grab, but std::clamp needs a lower limit no greater than the upper one, hence std::min for
    // very short tracks.
    const int thumb = std::clamp(int(length * qint64(option.pageStep) / (range + option.pageStep)),
                                 std::min(32, length), length);
    // The position is spread over what the thumb leaves free, so that at the maximum the thumb
    // ends where the track does. In the example, position 300 of 600 puts it at 150 of 300.
    const int from = QStyle::sliderPositionFromValue(option.minimum, option.maximum, option.sliderPosition,
                                                     length - thumb, option.upsideDown);
    return isFlat ? QRect(option.rect.x() + from, option.rect.y(), thumb, option.rect.height())
                  : QRect(option.rect.x(), option.rect.y() + from, option.rect.width(), thumb);
}

void StyleParts::scrollBar(QPainter& painter, const QStyleOptionSlider& option) {
    // With nothing to scroll no thumb is painted, while scrollThumb would return the whole track.
    if (option.maximum <= option.minimum) return;
    const bool isHeld = option.activeSubControls & QStyle::SC_ScrollBarSlider;
    // A smaller inset makes the thumb 2 pixels thicker while it is the active part.
    const int inset = isHeld ? 2 : 3;
    Paint::panel(painter, scrollThumb(option).adjusted(inset, inset, -inset, -inset),
                 {.radius = 6, .fill = isHeld ? DS::textTertiary : DS::lineStrong});
}
