#include <signal.h>
#include <unistd.h>

#include <QTimer>
#include <cstdio>

#include "Automation/TestProfile.h"
#include "Design/Fmt.h"
#include "Design/Look.h"
#include "Files/AppPaths.h"
#include "Files/SupportLock.h"
#include "Model/AppModel.h"
#include "Platform/Host.h"
#include "Window/MainWindow.h"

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

    TestProfile::prepareStorage();
    SupportLock lock;
    if (!lock.take(AppPaths::support())) {
        std::fprintf(stderr, "%s\n",
                     qPrintable(ui(u"Vasterline läuft schon."_s, u"Vasterline is running already."_s)));
        return 1;
    }

    Host::onTermination(&QApplication::quit);
    AppModel model;
    MainWindow window(model);
    window.show();
    QTimer::singleShot(0, &model, &AppModel::start);
    const int result = QApplication::exec();
    model.flush();
    _exit(result);  // a thread that is stuck in a dead device would crash a normal end
}
