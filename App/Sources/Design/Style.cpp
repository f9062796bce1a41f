/*
 * Draws the application's controls on top of Qt's Fusion style, which gets whatever is not handled
 * here. polish() prepares a widget, the metric and size methods decide how much room its parts
 * get, and the draw methods paint into that room, mostly through StyleParts and ButtonStyle.
 * Measuring and painting share the constants below and subControlRect(), so a change there moves
 * both what is seen and what can be clicked. Options are cast before use, because Qt hands them
 * over as their base type.
 */
#include "Design/Style.h"

#include <QAbstractScrollArea>
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QHeaderView>
#include <QMenu>

#include "Design/ButtonStyle.h"
#include "Design/Paint.h"
#include "Design/StyleParts.h"
#include "Design/Switch.h"
#include "Design/Symbol.h"

namespace {

// Both the sizes and the rectangles of the parts use these. A combo box with contents 100 wide
// becomes 100 + 2 * 8 + 22 = 138 wide.
constexpr int fieldHeight = 28, fieldPadding = 8, arrowWidth = 22;
constexpr int ringGap = 4;  // between the text of a check box and the ring that shows the focus

bool isSwitch(const QWidget* widget) {
    return qobject_cast<const Switch*>(widget);
}

void arrow(QPainter& painter, const QRectF& box, bool isUp = false) {
    painter.save();
    // With the origin in the centre, the half turn for an upward arrow leaves it in its place.
    painter.translate(box.center());
    if (isUp) painter.rotate(180);
    Symbol(Symbol::chevron).paint(painter, {-5, -5, 10, 10}, DS::textSecondary);
    painter.restore();
}

}  // namespace

Style::Style() : QProxyStyle(u"Fusion"_s) {}

void Style::polish(QWidget* widget) {
    QProxyStyle::polish(widget);
    if (qobject_cast<QMenu*>(widget)) {  // for its round corners
        widget->setWindowFlag(Qt::FramelessWindowHint);
        // Without this, the corners outside the round panel of PE_PanelMenu would be filled.
        widget->setAttribute(Qt::WA_TranslucentBackground);
    }
    // A QHeaderView is a QAbstractItemView too, so it has to be asked for first.
    if (auto* header = qobject_cast<QHeaderView*>(widget)) {
        header->setHighlightSections(false);
        header->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
        header->setFont(DS::label);
    } else if (auto* view = qobject_cast<QAbstractItemView*>(widget)) {
        view->setFrameShape(QFrame::NoFrame);  // it fills the card or page that it stands on
    }
    if (qobject_cast<QAbstractSpinBox*>(widget) || qobject_cast<QComboBox*>(widget)) {
        widget->installEventFilter(this);
        // StrongFocus still takes the focus by click and Tab, but no longer by the wheel. Widgets
        // with another policy keep theirs.
        if (widget->focusPolicy() == Qt::WheelFocus) widget->setFocusPolicy(Qt::StrongFocus);
    }
    // The frame has round corners, and paints what lies behind the text.
    auto* area = qobject_cast<QAbstractScrollArea*>(widget);
    // inherits() goes by the class name and also holds for derived classes, such as
    // SelectableText.
    if (area && (area->inherits("QPlainTextEdit") || area->inherits("QTextEdit")))
        area->viewport()->setAutoFillBackground(false);
}

// The wheel scrolls the page, whatever happens to lie under the pointer.
bool Style::eventFilter(QObject* widget, QEvent* event) {
    // polish() installs this filter on spin boxes and combo boxes. Returning true keeps the wheel
    // from the widget, and the ignored event then goes on to its parent.
    if (event->type() != QEvent::Wheel) return QProxyStyle::eventFilter(widget, event);
    event->ignore();
    return true;
}

int Style::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    switch (metric) {
        case PM_ScrollBarExtent:
            return 12;
        case PM_ScrollBarSliderMin:
            return 32;
        case PM_IndicatorWidth:
            // A switch is a check box to Qt, so its wider indicator, 32 by 18 instead of 16 by 16,
            // has to be told apart by the widget.
            return isSwitch(widget) ? 32 : 16;
        case PM_IndicatorHeight:
            return isSwitch(widget) ? 18 : 16;
        case PM_ExclusiveIndicatorWidth:
        case PM_ExclusiveIndicatorHeight:
            return 16;
        case PM_CheckBoxLabelSpacing:
        case PM_RadioButtonLabelSpacing:
            return 8;
        case PM_MenuVMargin:
            return 5;
        case PM_MenuHMargin:
        case PM_MenuPanelWidth:
            return 0;
        case PM_ButtonShiftHorizontal:
        case PM_ButtonShiftVertical:
            // The label of a pressed button does not move.
            return 0;
        case PM_DefaultFrameWidth:
            return 2;
        case PM_SmallIconSize:
            return 14;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int Style::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                     QStyleHintReturn* returned) const {
    switch (hint) {
        case SH_ItemView_ActivateItemOnSingleClick:  // some desktops want it, but here a click chooses
        case SH_EtchDisabledText:
        case SH_UnderlineShortcut:
        case SH_DialogButtonBox_ButtonsHaveIcons:
            return 0;
        case SH_ScrollBar_LeftClickAbsolutePosition:
            // A click beside the thumb jumps to that place instead of scrolling by a page.
            return 1;
        default:
            return QProxyStyle::styleHint(hint, option, widget, returned);
    }
}

QSize Style::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& contents,
                              const QWidget* widget) const {
    if (type == CT_PushButton)
        if (const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option))
            return ButtonStyle::size(*button, widget);
    if (type == CT_MenuItem)
        if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option))
            return StyleParts::menuItemSize(*item);
    // The height does not depend on the contents, so line edits, combo boxes and spin boxes line
    // up in a row.
    if (type == CT_LineEdit) return {contents.width() + 2 * fieldPadding, fieldHeight};
    if (type == CT_ComboBox || type == CT_SpinBox)
        return {contents.width() + 2 * fieldPadding + arrowWidth, fieldHeight};
    // The added width is room for the focus ring, which subElementRect() moves out by the same
    // gap. A switch needs none, as drawPrimitive() gives it no ring.
    if (type == CT_CheckBox || type == CT_RadioButton)
        return QProxyStyle::sizeFromContents(type, option, contents, widget) +
               QSize(isSwitch(widget) ? 0 : ringGap, 4);
    if (type == CT_MenuBarItem) return contents + QSize(16, 8);
    return QProxyStyle::sizeFromContents(type, option, contents, widget);
}

QRect Style::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const {
    // Fields at least 24 high get 8 - 2 = 6 at each side. Lower ones keep the contents rectangle
    // of Fusion.
    if (element == SE_LineEditContents && option->rect.height() >= fieldHeight - 4)
        return option->rect.adjusted(fieldPadding - 2, 1, 2 - fieldPadding, -1);
    const QRect box = QProxyStyle::subElementRect(element, option, widget);
    // Wider than the text by ringGap at both sides, so that the ring does not touch the letters.
    if (element == SE_CheckBoxFocusRect || element == SE_RadioButtonFocusRect)
        return box.adjusted(-ringGap, -1, ringGap, 1);
    return box;
}

QRect Style::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                            const QWidget* widget) const {
    const QRect box = option->rect;
    if (control == CC_ScrollBar) {
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (!bar) return {};
        const QRect thumb = StyleParts::scrollThumb(*bar);
        const bool isFlat = bar->orientation == Qt::Horizontal;
        switch (part) {
            case SC_ScrollBarGroove:
                return box;
            case SC_ScrollBarSlider:
                return thumb;
            case SC_ScrollBarSubPage:
                // A QRect made of two points includes both. A thumb from 40 to 71 therefore leaves
                // the page above it up to 39 and the one below it from 72 on, without overlap.
                return isFlat ? QRect(box.topLeft(), QPoint(thumb.left() - 1, box.bottom()))
                              : QRect(box.topLeft(), QPoint(box.right(), thumb.top() - 1));
            case SC_ScrollBarAddPage:
                return isFlat ? QRect(QPoint(thumb.right() + 1, box.top()), box.bottomRight())
                              : QRect(QPoint(box.left(), thumb.bottom() + 1), box.bottomRight());
            // The remaining parts, among them the buttons for single lines, get no room, so the
            // bar has no arrows.
            default:
                return {};
        }
    }
    if (control == CC_ComboBox) {
        // right() is the last pixel inside the box. In a box from 0 to 99 the arrow takes 77 to
        // 98, which leaves the last column to the border.
        if (part == SC_ComboBoxArrow) return {box.right() - arrowWidth, box.y(), arrowWidth, box.height()};
        if (part == SC_ComboBoxEditField) return box.adjusted(fieldPadding, 1, -arrowWidth, -1);
    }
    if (control == CC_SpinBox) {
        const int half = box.height() / 2;
        if (part == SC_SpinBoxUp) return {box.right() - arrowWidth, box.y(), arrowWidth, half};
        if (part == SC_SpinBoxDown) return {box.right() - arrowWidth, box.y() + half, arrowWidth, half};
        // The line edit inside adds its own 6 through subElementRect(), which makes 8, as in other
        // fields. Less height here could take it below the limit of 24 there.
        if (part == SC_SpinBoxEditField) return box.adjusted(2, 1, -arrowWidth, -1);
    }
    return QProxyStyle::subControlRect(control, option, part, widget);
}

void Style::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                          const QWidget* widget) const {
    switch (element) {
        case PE_FrameFocusRect:
            // The ring shows only after the focus was moved by keyboard, not after a click.
            if (option->state & State_KeyboardFocusChange && !isSwitch(widget))
                StyleParts::focusRing(*painter, option->rect);
            return;
        case PE_PanelLineEdit: {
            const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
            // A line edit without a frame, such as the one in a spin box, has a line width of 0.
            // The field around it is already painted by drawComplexControl().
            if (frame && frame->lineWidth > 0) StyleParts::field(*painter, *option);
            return;
        }
        case PE_Frame:
            return StyleParts::field(*painter, *option);
        // Nothing is left to draw: PE_PanelLineEdit has painted the whole field.
        case PE_FrameLineEdit:
            return;
        case PE_IndicatorCheckBox:
            return isSwitch(widget) ? StyleParts::toggle(*painter, *option)
                                    : StyleParts::checkBox(*painter, *option);
        case PE_IndicatorRadioButton:
            return StyleParts::radioButton(*painter, *option);
        case PE_PanelMenu:
            return Paint::panel(*painter, option->rect,
                                {.radius = 9, .fill = DS::bgElevated, .line = DS::lineStrong});
        case PE_FrameMenu:
            return;
        // The items paint their own ground in listItem(). One for the whole row would lie beneath
        // it as well.
        case PE_PanelItemViewRow:
            return;
        case PE_PanelItemViewItem:
            return StyleParts::listItem(*painter, *option);
        case PE_PanelTipLabel:
            // Square corners, because polish() makes only menus translucent and round ones would
            // show the ground of the window.
            return Paint::panel(*painter, option->rect,
                                {.radius = 0, .fill = DS::bgElevated, .line = DS::lineStrong});
        default:
            return QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

void Style::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                        const QWidget* widget) const {
    if (element == CE_PushButton)
        if (const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option))
            return ButtonStyle::paint(*painter, *button, widget);
    if (element == CE_MenuItem)
        if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option))
            return StyleParts::menuItem(*painter, *item);
    // PE_PanelMenu has already filled this area.
    if (element == CE_MenuEmptyArea) return;
    if (element == CE_MenuBarEmptyArea) return painter->fillRect(option->rect, DS::bgWindow);
    if (element == CE_MenuBarItem)
        if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option))
            return StyleParts::menuBarItem(*painter, *item);
    if (element == CE_ItemViewItem)
        if (const auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(option)) {
            QStyleOptionViewItem readable = *item;  // rows are chosen in a pale colour
            readable.palette.setColor(QPalette::HighlightedText, item->palette.color(QPalette::Text));
            // Without this state, Fusion asks for no focus rectangle around the item.
            readable.state &= ~State_HasFocus;
            return QProxyStyle::drawControl(element, &readable, painter, widget);
        }
    if (element == CE_HeaderLabel)
        if (const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option)) {
            QStyleOptionHeader label = *header;
            label.rect.adjust(8, 0, 0, 0);  // above the texts of the cells
            return QProxyStyle::drawControl(element, &label, painter, widget);
        }
    if (element == CE_Splitter) return painter->fillRect(option->rect, DS::lineSubtle);
    if (element == CE_HeaderSection || element == CE_HeaderEmptyArea)
        return StyleParts::headerSection(*painter, *option);
    QProxyStyle::drawControl(element, option, painter, widget);
}

void Style::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                               const QWidget* widget) const {
    if (control == CC_ScrollBar) {
        // The thumb is painted from the same option that subControlRect() measures. With an option
        // of another type nothing is drawn, and Fusion is not asked either.
        if (const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option))
            StyleParts::scrollBar(*painter, *bar);
        return;
    }
    if (control == CC_ComboBox) {
        StyleParts::field(*painter, *option);
        // Painted in the rectangle that subControlRect() reports for the arrow. The chosen text is
        // not drawn here, but as a control of its own.
        return arrow(*painter, subControlRect(control, option, SC_ComboBoxArrow, widget));
    }
    if (control == CC_SpinBox) {
        StyleParts::field(*painter, *option);
        // Cutting 3 off the outer edge of each half brings the arrows closer together: at a height
        // of 28 their centres move from 7 and 21 to 8.5 and 19.5. The areas that take clicks stay
        // whole.
        arrow(*painter, subControlRect(control, option, SC_SpinBoxUp, widget).adjusted(0, 3, 0, 0), true);
        return arrow(*painter, subControlRect(control, option, SC_SpinBoxDown, widget).adjusted(0, 0, 0, -3));
    }
    QProxyStyle::drawComplexControl(control, option, painter, widget);
}
