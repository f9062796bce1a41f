#include <unistd.h>

#include <cstdio>

#include "Design/Fmt.h"
#include "Design/Look.h"
#include "Window/MainWindow.h"

// What the screens show and steer.
class AppModel {};

namespace {

// Without a display, Qt fills the terminal with advice and aborts. One sentence says what is missing.
void explainMissingDisplay(QtMsgType type, const QMessageLogContext&, const QString&) {
    if (type != QtFatalMsg) return;
    const QString sentence =
        ui(u"Vasterline braucht einen Bildschirm: Bitte auf einer grafischen Oberfläche starten."_s,
           u"Vasterline needs a display: start it on a graphical desktop."_s);
    std::fprintf(stderr, "%s\n", qPrintable(sentence));
    _exit(1);
}

}  // namespace

int main(int argc, char** argv) {
    const auto usual = qInstallMessageHandler(explainMissingDisplay);
    QApplication app(argc, argv);
    qInstallMessageHandler(usual);
    Look::apply();

    AppModel model;
    MainWindow window(model);
    window.show();
    return QApplication::exec();
}
