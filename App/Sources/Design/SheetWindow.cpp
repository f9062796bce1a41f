#include "Design/SheetWindow.h"

#include <QAbstractButton>
#include <QPainter>
#include <QTimer>
#include <QWindow>

#include "Design/Button.h"
#include "Design/TabOrder.h"
#include "Design/WindowFront.h"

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

SheetWindow::SheetWindow(const QString& title, QWidget* window) : QDialog(window) {
    setWindowTitle(title);
    setWindowModality(Qt::WindowModal);
    setAttribute(Qt::WA_DeleteOnClose);
}

bool SheetWindow::focusNextPrevChild(bool next) {
    return TabOrder::move(*this, next);
}

void SheetWindow::keyPressEvent(QKeyEvent* event) {
    if (!TabOrder::press(*this, *event)) QDialog::keyPressEvent(event);
}

void SheetWindow::showEvent(QShowEvent* event) {
    if (parentWidget()) shade = new Shade(parentWidget()->window());
    if (!focusWidget()) chooseFocus();
    if (WindowFront::isOnWayland())
        connect(windowHandle(), &QWindow::windowStateChanged, this, &SheetWindow::comeBack,
                Qt::UniqueConnection);
    QDialog::showEvent(event);
}

// GNOME lets Qt draw the title bar, always with a button that minimises. The window behind would seem dead
// until somebody finds the sheet.
void SheetWindow::comeBack(Qt::WindowState state) {
    if (state == Qt::WindowMinimized) QTimer::singleShot(0, this, [this] { WindowFront::showAnew(*this); });
}

// The first field, else the prominent button: Return must never press another one that only happens to come
// first.
void SheetWindow::chooseFocus() {
    const QList<QWidget*> order = TabOrder::of(*this);
    for (QWidget* widget : order)
        if (!qobject_cast<QAbstractButton*>(widget)) return widget->setFocus();
    for (QWidget* widget : order)
        if (const auto* button = qobject_cast<Button*>(widget); button && button->isDefault())
            return widget->setFocus();
}

void SheetWindow::hideEvent(QHideEvent* event) {
    if (shade) shade->deleteLater();
    QDialog::hideEvent(event);
}
