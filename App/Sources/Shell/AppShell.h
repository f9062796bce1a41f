#pragma once

#include "Design/Sheet.h"
#include "Model/AppModel.h"
#include "Settings/SettingsView.h"
#include "Shell/QuitQuestion.h"
#include "Shell/TrayItem.h"
#include "Window/MainWindow.h"

class QSessionManager;

// What the user sees of the running program: its window, its symbol in the tray, and the questions that
// belong to the program as a whole. Closing the window leaves everything running.
class AppShell : public QObject {
    Q_OBJECT
public:
    explicit AppShell(AppModel& model);
    ~AppShell() override;

    void showWindow();  // also from behind other programs
    void showSettings();
    void openAddress(const QUrl& address);  // by which the browser comes back
    void requestQuit();                     // asks first while something is copied

private:
    void makeWindow();
    void makeTray();
    void draw();
    void showMessage();
    void toggleAutomation();
    std::optional<QuitQuestion> quitQuestion() const;
    void ask(const QuitQuestion& quitQuestion);
    void sessionEnds(QSessionManager& session);  // or the computer is shut down
    void obey(MenuCommand command);
    void chooseCard();

    AppModel& model;
    std::unique_ptr<MainWindow> window;
    std::unique_ptr<TrayItem> tray;
    QPointer<SettingsView> settings;
    QPointer<Sheet> question;
    std::optional<QuitQuestion> asked;  // by it
    QPointer<Sheet> message;
};
