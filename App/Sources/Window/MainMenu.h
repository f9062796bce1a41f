#pragma once

#include <QMenuBar>

#include "Window/MenuCommand.h"
#include "Window/Page.h"

// The menus of the main window, with the shortcuts of the whole application. It changes nothing by itself.
class MainMenu : public QMenuBar {
    Q_OBJECT
public:
    explicit MainMenu(const QList<Page>& pages);

    void displayAutomation(bool isOn);

    // Return and Escape start and stop cards only while nothing has the focus that could use them itself.
    static bool isTakenBy(const QWidget* focus, const QKeyEvent& key);

signals:
    void commanded(MenuCommand command);
    void pageChosen(SidebarItem item);

private:
    QAction* add(QMenu* menu, const QString& title, MenuCommand command,
                 const QList<QKeySequence>& keys = {});

    QAction* automation;
};
