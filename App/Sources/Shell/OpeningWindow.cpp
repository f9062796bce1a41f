/*
 * Bridges the wait at the start with a spinner while AppModel::openStores runs in the background.
 * A local event loop keeps the program responsive until the result has arrived, and openStores()
 * then returns it like an ordinary call.
 */
#include "Shell/OpeningWindow.h"

#include <QEventLoop>
#include <QScreen>
#include <QTimer>

#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Spinner.h"
#include "Model/AppModel.h"
#include "Support/InBackground.h"
#include "Window/MainWindow.h"

using namespace std::chrono_literals;

OpeningWindow::OpeningWindow() {
    setObjectName(u"main"_s);  // until there is the other one
    setWindowTitle(u"Vasterline"_s);
    resize(MainWindow::usualSize(*screen()));
    auto* column = columnIn(this, 16);
    column->addStretch();
    column->addWidget(new Spinner, 0, Qt::AlignHCenter);
    column->addWidget(new Label(ui(u"Der Verlauf wird gelesen …"_s, u"Reading the history …"_s), DS::title2),
                      0, Qt::AlignHCenter);
    column->addStretch();
}

ContextPtr OpeningWindow::openStores() {
    ContextPtr context;
    OpeningWindow window;
    QEventLoop loop;
    inBackground(&window, AppModel::openStores, [&](const ContextPtr& opened) {
        context = opened;
        loop.quit();
    });
    // The timer belongs to the window: if the stores open within 200 ms, the window is gone before
    // it would be shown.
    QTimer::singleShot(200ms, &window, &QWidget::show);  // a short history is there sooner
    // Ends through the callback, or when the application quits, and then `context` is still empty.
    loop.exec();
    return context;
}
