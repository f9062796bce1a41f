/*
 * Writes a list of the program's windows and a picture of one of them, when the demo is on and the
 * command line names a path. scheduleIfAsked() checks both and sets a timer; the files are written
 * later from the event loop, so it must run when the QApplication exists.
 */
#include "Shell/DemoPicture.h"

#include <QApplication>
#include <QSaveFile>
#include <QTimer>
#include <QWidget>

#include "Platform/Host.h"
#include "Support/ScreenshotDemo.h"

using namespace std::chrono_literals;

namespace {

QList<QWidget*> windows() {
    QList<QWidget*> windows = QApplication::topLevelWidgets();
    // Menus and the like are no windows for people.
    windows.removeIf([](const QWidget* window) {
        return window->windowType() != Qt::Window && window->windowType() != Qt::Dialog &&
               window->windowType() != Qt::Tool;
    });
    return windows;
}

void writeList(const QString& path) {
    QStringList lines;
    for (const QWidget* window : windows())
        lines << u"%1 visible=%2 %3x%4"_s
                     .arg(window->windowTitle(), window->isVisible() ? u"true"_s : u"false"_s)
                     .arg(window->frameGeometry().width())
                     .arg(window->frameGeometry().height());
    // QSaveFile replaces the target on commit(), so a failed write leaves an older file as it was.
    QSaveFile file(path);
    if (file.open(QIODevice::WriteOnly) && file.write(lines.join(u'\n').toUtf8()) >= 0) file.commit();
}

void writePicture(const QString& path) {
    for (QWidget* window : windows()) {
        // The first window wider than 600 is taken and the rest are skipped; if there is none, no
        // picture is written.
        if (window->frameGeometry().width() <= 600) continue;
        QSaveFile file(path);
        if (file.open(QIODevice::WriteOnly) && window->grab().save(&file, "PNG")) file.commit();
        return;
    }
}

}  // namespace

void DemoPicture::scheduleIfAsked() {
    const QStringList arguments = Host::arguments();
    const qsizetype option = arguments.indexOf(u"-screenshotDemoPNG"_s);
    // The path must follow the option: at index 3 of 4 arguments there is none, and nothing is
    // scheduled.
    if (!ScreenshotDemo::isOn() || option < 0 || option + 1 >= arguments.size()) return;
    QTimer::singleShot(4s, qApp, [path = arguments[option + 1]] {
        writeList(path + u".txt"_s);
        writePicture(path);
    });
}
