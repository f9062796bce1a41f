/*
 * Measures and paints its text with QTextLayout instead of leaving that to QLabel. shownText()
 * decides what is left of the text at a width, and breakLines() splits it into lines, for
 * textSize() when layouts ask for sizes and for layOut() when it is painted, so both break alike.
 * isCut() compares the shown text with the whole one, and event() then offers the whole one as a
 * tooltip.
 */
#include "Design/Label.h"

#include <QHelpEvent>
#include <QToolTip>
#include <cmath>

#include "Design/Help.h"

namespace {

// Breaks a text into the lines of one width; long names break anywhere.
QSizeF breakLines(QTextLayout& layout, double width, Qt::Alignment alignment) {
    QTextOption option(alignment);
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    layout.beginLayout();
    QSizeF size(0, 0);
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        // The width decides how much text the line takes, so it must be set before the line is
        // measured and the next one is created.
        line.setLineWidth(width);
        line.setPosition({0, size.height()});
        size = {std::max(size.width(), line.naturalTextWidth()), size.height() + line.height()};
    }
    layout.endLayout();
    return size;
}

bool isShortened(Label::Fit fit) {
    return fit == Label::Fit::shortened || fit == Label::Fit::path;
}

// QTextLayout does not break at a newline character, but it does at a line separator.
QString lines(QString text) {
    return text.replace(u'\n', QChar::LineSeparator);
}

}  // namespace

Label::Label(DS::Font font, DS::Color color, Fit fit) : Label(QString(), font, color, fit) {}

Label::Label(const QString& text, DS::Font font, DS::Color color, Fit fit) : color(color), fit(fit) {
    setTextFormat(Qt::PlainText);
    setFont(font);
    setText(text);
    QSizePolicy policy(fit == Fit::line ? QSizePolicy::Fixed : QSizePolicy::Preferred, QSizePolicy::Fixed);
    if (fit == Fit::wrapped) policy.setVerticalPolicy(QSizePolicy::Minimum);
    policy.setHeightForWidth(fit == Fit::wrapped);
    setSizePolicy(policy);
}

void Label::display(const QString& text) {
    if (text != this->text()) setText(text);
    setVisible(!text.isEmpty());
}

void Label::display(const QString& text, DS::Color color) {
    setColor(color);
    display(text);
}

void Label::setColor(DS::Color next) {
    if (next == color) return;
    color = next;
    update();
}

void Label::setStruckThrough(bool isStruckThrough) {
    QFont changed = font();
    changed.setStrikeOut(isStruckThrough);
    if (changed != font()) setFont(changed);
}

void Label::setMostLines(int count) {
    mostLines = count;
    // Sizes are kept by text and font, which do not change here, so the old ones must be dropped
    // by hand.
    measured = {};
    updateGeometry();
}

QString Label::shownText(double width) const {
    if (isShortened(fit))
        return fontMetrics().elidedText(text(), fit == Fit::path ? Qt::ElideLeft : Qt::ElideMiddle,
                                        int(width));
    const QString all = lines(text());
    if (mostLines == 0) return all;
    QTextLayout layout(all, font());
    breakLines(layout, width, Qt::AlignLeft);
    if (layout.lineCount() <= mostLines) return all;
    // With two lines allowed and four needed, the first stays as it is, and everything from the
    // start of the second is joined into one line and shortened in its middle, so the end of the
    // text stays visible.
    const int last = layout.lineAt(mostLines - 1).textStart();
    const QString rest = all.mid(last).replace(QChar::LineSeparator, u' ');
    return all.left(last) + fontMetrics().elidedText(rest, Qt::ElideMiddle, int(width));
}

bool Label::isCut() const {
    return shownText(width()) != lines(text());
}

QSizeF Label::textSize(double width) const {
    constexpr int enough = 8;
    // A new text or font makes the kept sizes wrong. The limit stops them from piling up while a
    // window is resized through many widths.
    if (measured.text != text() || measured.font != font() || measured.sizes.size() > enough)
        measured = {text(), font(), {}};
    if (const auto known = measured.sizes.constFind(width); known != measured.sizes.constEnd()) return *known;
    QTextLayout layout(fit == Fit::wrapped ? shownText(width) : lines(text()), font());
    const QSizeF size = breakLines(layout, width, Qt::AlignLeft);
    // An empty text still gets the height of one line.
    return measured.sizes[width] = {size.width(), std::max(size.height(), double(fontMetrics().height()))};
}

QSize Label::sizeHint() const {
    constexpr int usualWidth = 640;
    const int wrappedWidth = maximumWidth() < QWIDGETSIZE_MAX ? maximumWidth() : usualWidth;
    // Texts that do not wrap are measured at a width so large that they break only at their own
    // line breaks.
    const QSizeF size = textSize(fit == Fit::wrapped ? wrappedWidth : 1e6);
    return QSize(int(std::ceil(size.width())), int(std::ceil(size.height())));
}

QSize Label::minimumSizeHint() const {
    if (fit == Fit::line) return sizeHint();
    // A label can shrink to about ten characters, or to its whole text when that is shorter.
    const int least = std::min(sizeHint().width(), fontMetrics().averageCharWidth() * 10);
    return {least, fontMetrics().height()};
}

int Label::heightForWidth(int width) const {
    // Layouts ask for their own width, also when the label never gets as wide.
    return fit == Fit::wrapped ? int(std::ceil(textSize(std::min(width, maximumWidth())).height())) : -1;
}

// The text stands in the middle of the height: with height 30, text 16 and ascent 12 the baseline
// is at 7 + 12 = 19.
double Label::baseline() const {
    const QFontMetricsF metrics(font());
    const double text = fit == Fit::wrapped ? textSize(width()).height() : metrics.height();
    return std::round((height() - text) / 2 + metrics.ascent());  // on a whole pixel
}

QPointF Label::layOut(QTextLayout& layout) const {
    layout.setText(shownText(width()));
    layout.setFont(font());
    breakLines(layout, width(), alignment() & Qt::AlignHorizontal_Mask);
    // Moves the layout so that its first line sits on baseline(): 19 less an ascent of 12 starts
    // it at 7.
    return {0, layout.lineCount() > 0 ? baseline() - layout.lineAt(0).ascent() : 0};
}

void Label::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setPen(color);
    QTextLayout layout;
    const QPointF place = layOut(layout);
    // The ranges of marked() count characters of the shown text, which can be shorter than text().
    layout.draw(&painter, place, marked());
}

bool Label::event(QEvent* event) {
    // A tooltip that was set on the label goes before the one with the whole text.
    if (event->type() == QEvent::ToolTip && toolTip().isEmpty() && isCut()) {
        QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), toolTipOf(text()), this);
        return true;
    }
    return QLabel::event(event);
}
