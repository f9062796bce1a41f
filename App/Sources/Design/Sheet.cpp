#include "Design/Sheet.h"

#include "Design/Label.h"

namespace {

// Dims the window, and follows its size.
class Shade : public QWidget {
public:
    explicit Shade(QWidget* window) : QWidget(window) {
        setAttribute(Qt::WA_TransparentForMouseEvents);
        window->installEventFilter(this);
        setGeometry(window->rect());
        show();
        raise();
    }

protected:
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), QColor(0, 0, 0, 110)); }
    bool eventFilter(QObject* window, QEvent* event) override {
        if (event->type() == QEvent::Resize) setGeometry(static_cast<QWidget*>(window)->rect());
        return false;
    }
};

}  // namespace

Sheet::Sheet(const QString& title, QWidget* window)
    : QDialog(window),
      head(new QHBoxLayout),
      titles(new QVBoxLayout),
      body(new QVBoxLayout),
      footer(new QHBoxLayout) {
    setWindowTitle(title);
    setWindowModality(Qt::WindowModal);
    setAttribute(Qt::WA_DeleteOnClose);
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

Sheet* Sheet::alert(const QString& title, const QString& message, QWidget* window) {
    auto* sheet = new Sheet(title, window);
    auto* text = new Label(message, DS::body, DS::textSecondary, Label::Fit::wrapped);
    text->setMinimumWidth(380);
    sheet->content()->addWidget(text);
    return sheet;
}

void Sheet::showEvent(QShowEvent* event) {
    if (parentWidget()) shade = new Shade(parentWidget()->window());
    if (!focusWidget()) chooseFocus();
    QDialog::showEvent(event);
}

// The first field, else the prominent button: Return must never press another one that only happens to come
// first.
void Sheet::chooseFocus() {
    const QList<QWidget*> order = TabOrder::of(*this);
    for (QWidget* widget : order)
        if (!qobject_cast<QAbstractButton*>(widget)) return widget->setFocus();
    for (QWidget* widget : order)
        if (const auto* button = qobject_cast<Button*>(widget); button && button->isDefault())
            return widget->setFocus();
}

void Sheet::hideEvent(QHideEvent* event) {
    if (shade) shade->deleteLater();
    QDialog::hideEvent(event);
}
