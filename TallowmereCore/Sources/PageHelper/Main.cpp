// Turns one page into an A4 document: HTML on standard input, PDF on standard output. A process for each
// page, which ReportPDF starts and ends.

#include <unistd.h>

#include <QFile>
#include <QGuiApplication>
#include <QWebEngineUrlScheme>
#include <cstdio>
#include <cstdlib>

#include "PagePrinter.h"

namespace {

// Before anything of the browser starts.
void setUp() {
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Paper is laid out by an older engine than the screen, where the page is measured. This way both use it.
    qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--disable-blink-features=LayoutNG --disable-gpu");
    // The browser refuses to run as root with its sandbox. Everybody else keeps it.
    if (geteuid() == 0) qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    QWebEngineUrlScheme scheme(PagePrinter::scheme);
    scheme.setSyntax(QWebEngineUrlScheme::Syntax::Path);
    scheme.setFlags(QWebEngineUrlScheme::LocalScheme);
    QWebEngineUrlScheme::registerScheme(scheme);
}

}  // namespace

int main(int argc, char** argv) {
    setUp();
    QGuiApplication application(argc, argv);
    QFile input, output;
    if (!input.open(stdin, QIODevice::ReadOnly) || !output.open(stdout, QIODevice::WriteOnly)) return 1;
    PagePrinter printer(input.readAll());
    bool isWritten = false;
    QObject::connect(&printer, &PagePrinter::finished, &application, [&](const QByteArray& document) {
        isWritten = !document.isEmpty() && output.write(document) == document.size() && output.flush();
        application.quit();
    });
    printer.start();
    QGuiApplication::exec();
    return isWritten ? 0 : 1;
}
