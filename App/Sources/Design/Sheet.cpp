/*
 * Builds a dialog as a column of head, body and footer, and keeps it high enough for its wrapped
 * texts. showEvent() notes the height that the sheet opens with; later layout requests and resizes
 * go through event() to fitHeight(), which uses that note to tell its own height from one that a
 * person chose.
 */
#include "Design/Sheet.h"

#include "Design/Label.h"

Sheet::Sheet(const QString& title, QWidget* window)
    : SheetWindow(title, window),
      head(new QHBoxLayout),
      titles(new QVBoxLayout),
      body(new QVBoxLayout),
      footer(new QHBoxLayout) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(24, 24, 24, 20);
    column->setSpacing(20);
    column->setSizeConstraint(QLayout::SetMinimumSize);
    titles->setSpacing(4);
    titles->addWidget(new Label(title, DS::title2, DS::textPrimary, Label::Fit::wrapped));
    head->setSpacing(12);
    head->addLayout(titles, 1);
    column->addLayout(head);
    body->setSpacing(12);
    column->addLayout(body, 1);
    footer->setSpacing(8);
    // The stretch pushes the buttons to the right. A footnote is inserted before it and so stays
    // at the left.
    footer->addStretch();
    column->addLayout(footer);
}

void Sheet::setPicture(QWidget* picture) {
    head->insertWidget(0, picture, 0, Qt::AlignTop);
}

Button* Sheet::addButton(const QString& text, Button::Kind kind, std::function<void()> action) {
    auto* button = new Button(text, kind);
    button->setDefault(kind == Button::Kind::prominent);
    connect(button, &QPushButton::clicked, this, std::move(action));
    footer->addWidget(button);
    return button;
}

void Sheet::setFootnote(QWidget* note) {
    footer->insertWidget(0, note);
}

void Sheet::setLeastWidth(int width) {
    const QMargins margins = layout()->contentsMargins();
    // The strut lies inside the margins: a sheet of 500 with 24 at each side needs a body of 452.
    body->addStrut(width - margins.left() - margins.right());
}

void Sheet::showEvent(QShowEvent* event) {
    SheetWindow::showEvent(event);
    fitted = height();
}

bool Sheet::event(QEvent* event) {
    const bool isDone = SheetWindow::event(event);
    const bool isOther = event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize;
    if (isOther && isVisible()) fitHeight();
    return isDone;
}

// What comes later may need more room, and the layout itself asks for one line of each text only. A sheet
// that was narrower for a moment, with more lines, gives the room back. The height that a person chose stays.
void Sheet::fitHeight() {
    const int least = layout()->totalMinimumHeightForWidth(width());
    const int usual = std::max(least, layout()->totalHeightForWidth(width()));
    // A sheet that took 400 by itself and now needs 340 shrinks. One that was dragged to 450 no
    // longer matches fitted and keeps its height.
    const bool isTooHigh = height() == fitted && usual < fitted;
    if (least <= height() && !isTooHigh) return;
    fitted = isTooHigh ? usual : least;
    // This comes back here through the resize event. Once the new height is taken, it is neither
    // too low nor too high, and the function returns above.
    resize(width(), fitted);
}

Sheet* Sheet::alert(const QString& title, const QString& message, QWidget* window) {
    auto* sheet = new Sheet(title, window);
    auto* text = new Label(message, DS::body, DS::textSecondary, Label::Fit::wrapped);
    text->setMinimumWidth(380);
    sheet->content()->addWidget(text);
    return sheet;
}
