/*
 * Connects the model to the main window, the tray symbol and the settings window. Changes in the
 * model run draw(), which pushes the state into window and tray and brings up a waiting message;
 * what the user does comes back as signals and goes to the model or to a method here. Requests to
 * quit from menu, tray, updates and session meet in requestQuit(), which ends at once or asks
 * through a sheet. question, asked and message remember what is open, so that a redraw doesn't
 * open it twice.
 */
#include "Shell/AppShell.h"

#include <QApplication>
#include <QSessionManager>
#include <QTimer>

#include "Components/FolderDialog.h"
#include "Design/Fmt.h"
#include "Design/Redraw.h"
#include "Design/WindowFront.h"
#include "Files/SaveProblems.h"
#include "Introduction/LiveOnboarding.h"
#include "Phones/AppRemoteBackend.h"
#include "Shell/MenuActions.h"
#include "Shell/Pages.h"
#include "Shell/SettingsTabs.h"
#include "Updates/LiveUpdates.h"

namespace {

MainWindowContent windowContent(const AppModel& model) {
    MainWindowContent content{.status = QueueStatus::of(model.controller.worstStatus()),
                              .automationOn = model.controller.automationOn()};
    if (const auto project = model.projects.active()) content.project = {project->id, project->name};
    for (const Project& project : model.projects.all()) content.projects.append({project.id, project.name});
    return content;
}

TrayContent trayContent(const AppModel& model) {
    constexpr qsizetype mostRunning = 4, mostToday = 8;
    TrayContent content{.status = QueueStatus::of(model.controller.worstStatus()),
                        .automationOn = model.controller.automationOn()};
    if (const auto project = model.projects.active()) content.project = project->name;
    // An unfinished item counts as running even if its card has a record. A card with neither an
    // unfinished item, a record nor a missed copy is left out.
    for (const KnownCard& card : model.controller.cards().today()) {
        if (card.item && !card.item->state().isFinished())
            content.running << TrayCard::of(card.item->state(), card.standing);
        else if (card.record || card.wasNotCopied())
            content.today << TrayCard::of(card);
    }
    // Keeps the first entries: ten running cards become four, three stay three.
    content.running.resize(std::min(content.running.size(), mostRunning));
    content.today.resize(std::min(content.today.size(), mostToday));
    return content;
}

}  // namespace

AppShell::AppShell(AppModel& model) : model(model) {
    model.remote.setBackend(std::make_shared<AppRemoteBackend>(
        &model,
        PhoneParts{model.controller, model.settings, model.drives, model.maintenance, model.records}));
    makeWindow();
    makeTray();
    connect(&model.updates, &Updates::quitRequested, this, &AppShell::requestQuit);
    // The session manager waits for the answer, so this must not take a turn of the event loop.
    connect(qApp, &QGuiApplication::commitDataRequest, this, &AppShell::sessionEnds, Qt::DirectConnection);
}

// The settings window has no parent that would delete it. If it was closed before, the pointer is
// null and this does nothing.
AppShell::~AppShell() {
    delete settings;
}

void AppShell::makeWindow() {
    window = std::make_unique<MainWindow>(pages(model));
    // Selected before selectionChanged is connected, so this first choice is not reported back to
    // the model.
    window->select(model.selection());
    connect(window.get(), &MainWindow::selectionChanged, &model, &AppModel::select);
    connect(window.get(), &MainWindow::projectChosen, &model.projects, &ProjectActions::setActive);
    connect(window.get(), &MainWindow::automationToggled, this, &AppShell::toggleAutomation);
    connect(window.get(), &MainWindow::commanded, this, &AppShell::obey);
    connect(window.get(), &MainWindow::foldersDropped, this, [this](const QStringList& folders) {
        for (const QString& folder : folders) model.controller.addManually(folder);
    });
    auto* redraw = new Redraw(window.get(), [this] { draw(); });
    redraw->watch(model);
    new LiveUpdateSheet(model, window.get());
    new LiveOnboarding(model, *window);
}

void AppShell::makeTray() {
    tray = std::make_unique<TrayItem>();
    // The tray's full content is built when the tray asks for it; draw() sends it just the state.
    connect(tray.get(), &TrayItem::contentNeeded, this, [this] { tray->display(trayContent(model)); });
    connect(tray.get(), &TrayItem::automationToggled, this, &AppShell::toggleAutomation);
    connect(tray.get(), &TrayItem::windowRequested, this, &AppShell::showWindow);
    connect(tray.get(), &TrayItem::quitRequested, this, &AppShell::requestQuit);
}

void AppShell::draw() {
    window->display(windowContent(model));
    window->select(model.selection());
    tray->displayState(model.controller.worstStatus());
    showMessage();
    // The sheet's text no longer fits, so it is closed and, if a reason is left, a new one is
    // opened. question is emptied before reject(), so that code run by the sheet's signals doesn't
    // find the old one. With no reason left the program stays open, as if the user had chosen to
    // keep it running.
    if (question && quitQuestion() != asked) {  // the copy has ended meanwhile
        std::exchange(question, nullptr)->reject();
        if (const auto left = quitQuestion()) ask(*left);
    }
}

void AppShell::showWindow() {
    WindowFront::bring(*window);
}

// The switch can be used from the tray while the window is hidden, so the window is brought up
// when a data loss blocks the automation.
void AppShell::toggleAutomation() {
    MenuActions::toggleAutomation(model);
    if (!model.controller.blockedByDataLoss()) return;
    model.select(SidebarItem::today);  // where somebody has to decide first
    showWindow();
}

void AppShell::showSettings() {
    if (!settings) {
        settings = new SettingsView(settingsTabs(model));
        // Closing deletes the window and thereby empties the QPointer, so the next call builds a
        // new one with fresh pages.
        settings->setAttribute(Qt::WA_DeleteOnClose);
        auto* redraw = new Redraw(settings, [this] { settings->display(SaveProblems::all()); });
        redraw->watch(model);
    }
    WindowFront::bring(*settings);
}

void AppShell::openAddress(const QUrl& address) {
    // Addresses without a link code are ignored, and no window opens for them.
    if (!AccountClient::linkCode(address)) return;
    model.account.openAddress(address);
    showSettings();  // where it says how it went, also when it was closed meanwhile
    settings->select(accountTab);
}

// The application's one message. It is gone when it was read.
void AppShell::showMessage() {
    const auto text = model.message.text();
    // One sheet at a time: a text that arrives while one is open waits until that one is finished.
    if (!text || message) return;
    message = Sheet::alert(u"Vasterline"_s, *text, window.get());
    message->addButton(u"OK"_s, Button::Kind::prominent, [this] { message->accept(); });
    connect(message, &QDialog::finished, this, [this, text = *text] {
        // Cleared first, or the check in showMessage() would hold back the next text. The model's
        // message is dismissed if it is still the text that was read; a newer one is shown
        // instead.
        message.clear();
        if (model.message.text() == text) return model.message.dismiss();
        showMessage();  // another one has come meanwhile
    });
    message->open();
}

// Empty when nothing speaks against quitting. The reason is worked out from the present state on
// each call, which lets draw() notice that it has changed.
std::optional<QuitQuestion> AppShell::quitQuestion() const {
    return QuitQuestion::of(model.controller.items(), model.backgroundWork.isRunning(),
                            model.projects.draft.unsaved(), SaveProblems::all());
}

// The window is brought up even when the question is already open, since it may be hidden behind
// others.
void AppShell::requestQuit() {
    const auto reason = quitQuestion();
    if (!reason) return model.updates.end();
    showWindow();
    if (!question) ask(*reason);
}

void AppShell::ask(const QuitQuestion& quitQuestion) {
    // Kept for the comparison in draw().
    asked = quitQuestion;
    question = Sheet::alert(asked->title, asked->message, window.get());
    // The buttons capture this sheet rather than question, which may be empty or point to a later
    // sheet by then.
    Sheet* sheet = question;
    sheet->addButton(ui(u"Trotzdem beenden"_s, u"Quit anyway"_s), Button::Kind::plain, [this, sheet] {
        sheet->accept();
        model.updates.end();
    });
    sheet->addButton(ui(u"Weiterlaufen lassen"_s, u"Keep running"_s), Button::Kind::prominent,
                     [sheet] { sheet->reject(); });
    // Covers the button, the Escape key and the reject() in draw() alike.
    connect(sheet, &QDialog::rejected, &model.updates, &Updates::stay);
    sheet->open();
}

// Logging out is called off, and the user decides in our window.
void AppShell::sessionEnds(QSessionManager& session) {
    // With nothing to ask, or when the session manager permits no interaction, the logout goes on.
    // Otherwise it must be cancelled before the sheet opens, because the sheet returns without
    // waiting for an answer.
    if (!quitQuestion() || !session.allowsInteraction()) return;
    session.cancel();
    requestQuit();
}

void AppShell::obey(MenuCommand command) {
    // There is no default, so a compiler that checks switches over enums can point out a command
    // that was forgotten.
    switch (command) {
        case MenuCommand::addCard:
            return chooseCard();
        case MenuCommand::openSettings:
            return showSettings();
        case MenuCommand::toggleAutomation:
            return toggleAutomation();
        case MenuCommand::start:
            return MenuActions::startFirstWaiting(model);
        case MenuCommand::stopCountdowns:
            return MenuActions::stopAllCountdowns(model);
        case MenuCommand::openLastReport:
            return MenuActions::openLastReport(model);
        case MenuCommand::showLastCopies:
            return MenuActions::revealLast(model);
        case MenuCommand::ejectCard:
            return MenuActions::ejectLastCard(model);
        case MenuCommand::showIntroduction:
            return showOnboardingStep(model, 0);
        case MenuCommand::showLog:
            return MenuActions::showLog();
        case MenuCommand::checkForUpdates:
            return model.updates.check(Updates::Occasion::user);
        case MenuCommand::quit:
            return requestQuit();
    }
}

// The dialog doesn't block; the chosen folder goes to addManually(), like folders dropped on the
// window.
void AppShell::chooseCard() {
    auto* dialog =
        folderDialog(window.get(), ui(u"Karte oder Ordner wählen, der wie eine Karte kopiert werden soll."_s,
                                      u"Choose a card or folder to copy like a card."_s));
    connect(dialog, &QFileDialog::fileSelected, &model.controller, &AutomationController::addManually);
    dialog->open();
}
