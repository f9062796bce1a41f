#pragma once

#include <QMainWindow>

#include "Window/Page.h"

class QStackedWidget;

// The one main window: the sidebar chooses a page, the toolbar steers the queue.
class MainWindow : public QMainWindow {
    Q_OBJECT
public:
    explicit MainWindow(AppModel& model);
};
