#include <signal.h>
#include <unistd.h>

#include <QDeadlineTimer>
#include <QThread>
#include <QTimer>
#include <cstdio>

#include "Automation/DemoProduction.h"
#include "Automation/TestProfile.h"
#include "Design/Fmt.h"
#include "Design/Look.h"
#include "Design/Sheet.h"
#include "Files/AppPaths.h"
#include "Files/SaveProblems.h"
#include "Files/SupportLock.h"
#include "Model/AppModel.h"
#include "Platform/Host.h"
#include "Platform/Memory.h"
#include "Shell/AppShell.h"
#include "Shell/DemoPicture.h"
#include "Shell/OpeningWindow.h"
#include "Shell/SecondStart.h"
#include "Support/TMError.h"

using namespace std::chrono_literals;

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

class Application : public QApplication {
public:
    using QApplication::QApplication;

protected:
    // The session ends. Qt would close each window first, and go on when one of them stays.
    bool event(QEvent* event) override {
        if (event->type() != QEvent::Quit) return QApplication::event(event);
        exit();
        return true;
    }
};

// By which the browser comes back to the application.
QUrl givenAddress() {
    for (const QString& argument : QCoreApplication::arguments())
        if (const QUrl url(argument, QUrl::StrictMode); AccountClient::linkCode(url)) return url;
    return {};
}

// An address that comes meanwhile is opened afterwards.
ContextPtr openStores(SecondStart& secondStart, QUrl& address) {
    QObject meanwhile;
    QObject::connect(&secondStart, &SecondStart::addressOpened, &meanwhile,
                     [&address](const QUrl& given) { address = given; });
    return OpeningWindow::openStores();
}

// Who starts a program by its icon reads no terminal.
int giveUp(const QString& reason) {
    std::fprintf(stderr, "%s\n", qPrintable(reason));
    Sheet* sheet = Sheet::alert(u"Vasterline"_s, reason, nullptr);
    sheet->addButton(u"OK"_s, Button::Kind::prominent, [sheet] { sheet->accept(); });
    QObject::connect(sheet, &QDialog::finished, qApp, [] { QCoreApplication::exit(1); });
    sheet->open();
    return QApplication::exec();
}

}  // namespace

int main(int argc, char** argv) {
    Memory::keepLittle();
    const QByteArray token = SecondStart::takeToken();  // Qt removes it
    const auto usual = qInstallMessageHandler(explainMissingDisplay);
    Application app(argc, argv);
    qInstallMessageHandler(usual);
    QApplication::setQuitOnLastWindowClosed(false);
    Look::apply();

    TestProfile::prepareStorage();
    ScreenshotDemo::prepareStorage();
    const QString folder = AppPaths::support();
    QUrl address = givenAddress();
    SupportLock lock;
    const QDeadlineTimer patience(10s);
    try {
        while (!lock.take(folder)) {
            if (SecondStart::showFirst(folder, token, address)) return 0;
            if (patience.hasExpired())
                return giveUp(ui(u"Vasterline läuft schon, antwortet aber nicht."_s,
                                 u"Vasterline is running already, but does not answer."_s));
            QThread::msleep(50);
        }
    } catch (const TMError& error) {
        return giveUp(ui(u"Vasterline kann in seinem Ordner nichts speichern: %1"_s,
                         u"Vasterline can't save anything in its folder: %1"_s,
                         SaveProblems::reason(error, folder + u"/.lock"_s).current()));
    }
    auto secondStart = std::make_unique<SecondStart>(folder);

    Host::onTermination([] { QCoreApplication::exit(); });  // asks nothing
    const ContextPtr context = openStores(*secondStart, address);
    if (!context) {
        lock.release();
        Host::leave(0);
    }
    AppModel model(context);
    AppShell shell(model);
    QObject::connect(secondStart.get(), &SecondStart::windowRequested, &shell, &AppShell::showWindow);
    QObject::connect(secondStart.get(), &SecondStart::addressOpened, &shell, &AppShell::openAddress);
    shell.showWindow();
    DemoPicture::scheduleIfAsked();
    QTimer::singleShot(0, &model, &AppModel::start);
    QTimer::singleShot(0, &shell, [&] { shell.openAddress(address); });
    const int result = QApplication::exec();
    secondStart.reset();  // whoever starts now waits for the folder
    model.deviceTest.stop();
    model.flush();
    // The system keeps a process whose thread is stuck in a dead device, with all that it has open. Neither
    // the next start nor the desktop must wait for that.
    model.letGo();
    lock.release();
    Host::leave(result);  // such a thread would crash a normal end
}
