/*
 * Talks to the application over its standard input and output: one line per command, one line of
 * JSON per answer. ask() waits for the answer before it returns, which keeps answers and commands
 * in step. does() and shows() ask again and again until the answer fits or the time is up.
 */
#include "DrivenApp.h"

#include <nlohmann/json.hpp>
#include <stdexcept>

#include "Kit/Eventually.h"
#include "Kit/TestFolder.h"

QString DrivenApp::program() {
    return TEST_BIN_DIR "/DrivenApp";
}

DrivenApp::~DrivenApp() {
    kill();
    process.waitForFinished();
}

void DrivenApp::start() {
    // A QProcess runs one program at a time, so the last one has to be gone first.
    process.waitForFinished();
    qputenv("TEST_FOLDER", TestFolder::path().toUtf8());
    // The child inherits this environment, so a value left by an earlier newcomer has to be taken
    // out.
    user == User::newcomer ? qputenv("TEST_NEWCOMER", "1") : qunsetenv("TEST_NEWCOMER");
    process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    process.start(started, {u"-testRemotePort"_s, u"0"_s});  // any free one
}

QString DrivenApp::ask(const QString& command) {
    process.write(command.toUtf8() + '\n');
    while (!process.canReadLine())
        if (!process.waitForReadyRead(60'000)) throw std::runtime_error("The application does not answer");
    const auto answer = nlohmann::json::parse(process.readLine().toStdString());
    // Other values become their JSON text, so a boolean arrives as the word that does() compares
    // with.
    return answer.is_string() ? QString::fromStdString(answer) : QString::fromStdString(answer.dump());
}

bool DrivenApp::shows(const QString& text, std::chrono::seconds limit) {
    return eventually([&] { return texts().contains(text); }, limit);
}

bool DrivenApp::createProject(const QString& name) {
    return click(u"Create a project"_s) && shows(u"Project name"_s) && type(name) && press(u"Return"_s) &&
           shows(u"Save as template"_s);
}

bool DrivenApp::does(const QString& command) {
    return eventually([&] { return ask(command) == u"true"_s; });
}
