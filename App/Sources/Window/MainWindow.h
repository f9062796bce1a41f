/*
 * Declares the window and the value that fills it. Whoever uses it passes a whole
 * MainWindowContent to display() when something changes, and acts on the signals; the window shows
 * the result only with the next display().
 */
#pragma once

#include <QMainWindow>

#include "Components/QueueStatus.h"
#include "Design/Button.h"
#include "Design/TabOrder.h"
#include "Window/MenuCommand.h"
#include "Window/Page.h"

class Label;
class MainMenu;
class QStackedWidget;
class StatusDot;

// What the window shows around its page.
struct MainWindowContent {
    struct Project {
        QUuid id;
        QString name;
        bool operator==(const Project&) const = default;
    };

    // The constructor displays these defaults, so they are what the window shows until the first
    // real content.
    QueueStatus status = QueueStatus::of(TrafficLight::idle);
    std::optional<Project> project;  // the active one
    QList<Project> projects;         // to choose from
    bool automationOn = true;
    bool operator==(const MainWindowContent&) const = default;
};

// The one main window: the sidebar chooses a page, the toolbar steers the queue. It changes nothing by
// itself; what the user wants leaves it as a signal.
class MainWindow : public QMainWindow {
    Q_OBJECT
public:
    explicit MainWindow(const QList<Page>& pages);
    static QSize usualSize(const QScreen& screen);

    void display(const MainWindowContent& content);
    void select(SidebarItem item);
    SidebarItem selected() const { return selection; }
    QStackedWidget* pages() const { return stack; }

signals:
    // Not sent when the page that is open already is chosen again.
    void selectionChanged(SidebarItem item);
    void projectChosen(const QUuid& project);
    // Carries the state that is wished for, not the one that holds.
    void automationToggled(bool isOn);
    void commanded(MenuCommand command);
    // Local paths only, those of single files among them.
    void foldersDropped(const QStringList& folders);

protected:
    bool focusNextPrevChild(bool next) override { return TabOrder::move(*this, next); }
    void keyPressEvent(QKeyEvent* event) override;
    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    QWidget* makeSidebar();
    QWidget* makeToolbar();
    QWidget* makeSettingsButton(Button::Kind kind, const QString& help);
    void openProjectMenu();

    const QList<Page> table;
    SidebarItem selection = SidebarItem::today;
    MainWindowContent shown;
    // One for each item in the table; without a key here, there is no such page.
    QMap<SidebarItem, Button*> entries;
    // Only the pages chosen so far. The stack owns them.
    QMap<SidebarItem, QWidget*> opened;
    MainMenu* menu;
    QStackedWidget* stack;
    StatusDot* statusDot;
    Label* status;
    Label* projectName;
    Button* projectMenu;
    Button* automation;
};
