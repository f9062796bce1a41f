#pragma once

#include <QProcess>
#include <chrono>

// The real application in a process of its own, used like a person does: by the texts on its screen.
class DrivenApp {
public:
    enum class User { regular, newcomer };  // who is shown around at first

    explicit DrivenApp(const QString& program = DrivenApp::program(), User user = User::regular)
        : started(program), user(user) {
        start();
    }
    ~DrivenApp();

    // Ends it without a warning. What it writes to a drive that hangs keeps it alive until the drive has
    // healed.
    void kill() { process.kill(); }
    void start();                                                // also again, after the last one has ended
    bool hasEnded() { return process.waitForFinished(60'000); }  // by itself

    // Whether this stands on the screen, or comes to stand there in time.
    bool shows(const QString& text, std::chrono::seconds limit = std::chrono::seconds(60));
    // These wait until it can be done.
    bool click(const QString& name) { return does(u"click "_s + name); }
    bool type(const QString& text) { return does(u"type "_s + text); }
    bool press(const QString& keys) { return does(u"key "_s + keys); }
    bool createProject(const QString& name);  // on the page of the projects, while there is none
    bool closeWindow() { return does(u"close"_s); }
    bool logOut() { return does(u"logout"_s); }
    QString texts() { return ask(u"texts"_s); }
    QString scan() { return ask(u"scan"_s); }  // the code on the screen, with a phone
    QString openedFile() { return ask(u"opened"_s); }

    static QString program();

private:
    QString ask(const QString& command);  // its answer as a text
    bool does(const QString& command);

    const QString started;
    const User user;
    QProcess process;
};

// For the app of a test. One that goes on after the wrong screen only tells nonsense.
#define SEES(text) ASSERT_TRUE(app.shows(text)) << app.texts().toStdString()
#define CLICKS(name) ASSERT_TRUE(app.click(name)) << app.texts().toStdString()
