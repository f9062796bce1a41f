/*
 * Connects the tray symbol, its menu and the panel, and passes their requests on as signals. The
 * panel's content is pulled: contentNeeded() goes out when it opens and then every half second,
 * and the receiver answers through display(). The symbol is pushed through displayState().
 */
#include "Shell/TrayItem.h"

#include <QPainter>
#include <QScreen>

#include "Design/Fmt.h"

namespace {

// Trays take ready pixels.
QIcon pixels(Symbol symbol, const QColor& color) {
    QIcon icon;
    // Drawn anew for every size, so the tray need not scale one picture.
    for (const int side : {16, 22, 24, 32, 44, 48, 64}) {
        QPixmap picture(side, side);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        symbol.paint(painter, picture.rect(), color);
        painter.end();
        icon.addPixmap(picture);
    }
    return icon;
}

}  // namespace

TrayItem::TrayItem() {
    menu.addAction(ui(u"Fenster öffnen"_s, u"Open window"_s), this, &TrayItem::windowRequested);
    menu.addAction(ui(u"Beenden"_s, u"Quit"_s), this, &TrayItem::quitRequested);
    icon.setContextMenu(&menu);
    connect(&icon, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason == QSystemTrayIcon::Trigger) open();
    });
    connect(&panel, &TrayPanel::automationToggled, this, &TrayItem::automationToggled);
    connect(&panel, &TrayPanel::windowRequested, this, &TrayItem::windowRequested);
    connect(&panel, &TrayPanel::quitRequested, this, &TrayItem::quitRequested);
    // Copies go on all the time, and each tells only its own row in the window.
    whileOpen.setInterval(std::chrono::milliseconds(500));
    connect(&whileOpen, &QTimer::timeout, this, [this] {
        // The panel can hide itself, so the timer notices that here and stops.
        if (!panel.isVisible()) return whileOpen.stop();
        emit contentNeeded();
    });
    displayState(TrafficLight::idle);
    icon.show();
}

void TrayItem::displayState(TrafficLight worst) {
    const auto status = QueueStatus::of(worst);
    const QString help = u"Vasterline: "_s + status.text;
    // The tooltip serves as memory of the last state, which saves drawing seven pictures again.
    // States with the same text count as one.
    if (help == icon.toolTip()) return;
    icon.setIcon(pixels(traySymbol(worst), status.color));
    icon.setToolTip(help);
}

// Beside the symbol where the desktop tells where that is, else at the pointer.
void TrayItem::open() {
    if (panel.isVisible()) return panel.hide();
    // Has to precede the placement, because display() adapts the panel's height to its content.
    emit contentNeeded();
    whileOpen.start();
    const QRect symbol = icon.geometry().isValid() ? icon.geometry() : QRect(QCursor::pos(), QSize(1, 1));
    const QScreen* screen = QGuiApplication::screenAt(symbol.center());
    const QRect free = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
    const QSize size = panel.size();
    QPoint corner(symbol.center().x() - size.width() / 2, symbol.bottom() + 6);
    // With the symbol's top at 1050 and a panel 300 high, the panel moves up to 1050 - 300 - 6 =
    // 744.
    if (corner.y() + size.height() > free.bottom()) corner.setY(symbol.top() - size.height() - 6);
    // The inner max() keeps the upper limit from falling below the lower one when the panel is
    // larger than the free area, which std::clamp does not allow.
    panel.move(std::clamp(corner.x(), free.left(), std::max(free.left(), free.right() - size.width())),
               std::clamp(corner.y(), free.top(), std::max(free.top(), free.bottom() - size.height())));
    panel.show();
    panel.raise();
    panel.activateWindow();
}
