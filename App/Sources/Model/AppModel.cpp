/*
 * Opens the stores, builds the parts of the application around them and wires them together.
 * openStores makes the context that the parts share, and the constructor forwards the changed() of
 * the listed parts and sets the callbacks of the controller and the notifier. start then begins
 * the controller, the account and the timers, of which the shortest keeps drives, dock and power
 * up to date. When a card is done, finished passes its result on to the proxies, the uploads, the
 * notifier and the dock. flush and letGo belong to the end of the process.
 */
#include "Model/AppModel.h"

#include <QSysInfo>
#include <QTimer>

#include "Automation/DemoProduction.h"
#include "Automation/TestProfile.h"
#include "Design/Fmt.h"
#include "Files/AppLog.h"
#include "Files/AppPaths.h"
#include "Files/SaveProblems.h"
#include "Planning/DestinationPicker.h"
#include "Platform/Desktop.h"
#include "Platform/Disks.h"
#include "Platform/Preferences.h"
#include "Reports/ReportPDF.h"
#include "Support/InBackground.h"
#include "Support/Program.h"
#include "Workflow/ReaderDiagnosis.h"

using namespace std::chrono_literals;

namespace {

std::shared_ptr<GlobalSettingsStore> openSettings(TallowmereContext& context) {
    auto store =
        std::make_shared<GlobalSettingsStore>(GlobalSettingsStore::defaultPath(), context.projects->active());
    // The context has the settings before the controller is built, because globalStore is declared
    // above it.
    context.setGlobal(store->settings());
    return store;
}

// At its first start, the installed program asks the desktop to start it at every login.
void startAtLoginOnce() {
    if (TestProfile::isOn()) return;
    // The thread captures nothing of the model, so it may outlive it and nobody has to wait for
    // it.
    std::thread([] {
        // A program that is not installed leaves the mark unset, so the question comes up again at
        // the first start after it is installed.
        if (Preferences::appFirstLaunchDone.value() || !Desktop::isInstalled()) return;
        // Marked before the attempt: a failure is logged once and not tried again at the next
        // start.
        Preferences::appFirstLaunchDone.set(true);
        if (const auto failure = Desktop::setStartsAtLogin(true))
            AppLog::write(u"Vasterline login item: "_s + *failure);
    }).detach();
}

}  // namespace

ContextPtr AppModel::openStores() {
    // Both preparations come before the folder is asked for and the stores are made from it.
    TestProfile::prepareStorage();
    ScreenshotDemo::prepareStorage();
    const QString folder = AppPaths::support();
    const auto context = std::make_shared<TallowmereContext>(
        std::make_shared<ProjectStore>(folder + u"/projects.json"_s),
        std::make_shared<History>(folder + u"/history.json"_s, DestinationPicker::noteCards),
        std::make_shared<JobStore>(folder + u"/Jobs"_s), TestProfile::volumeProvider(),
        std::make_shared<SystemClock>(), ReportPDF::renderFromAnyThread);
    context->setTreatDiskImagesAsSeparateDevices(TestProfile::isOn() ||
                                                 Preferences::testDiskImagesAsSeparateDrives.value());
    return context;
}

// The members are built in the order of their declaration in the header, not of this list. A part
// that uses another one while it is being constructed has to be declared below it, as settings is
// below controller.
AppModel::AppModel(ContextPtr opened)
    : context(std::move(opened)),
      globalStore(openSettings(*context)),
      controller(context),
      settings(globalStore, controller),
      notifier(settings),
      drives(controller),
      deviceTest(controller, drives, backgroundWork),
      browser(drives),
      ejector(controller, drives, message, deviceTest),
      maintenance(controller, drives, settings, backgroundWork, notifier),
      power(notifier),
      unfinished(controller),
      projects(controller),
      driveWarnings(drives, projects),
      records(controller, drives, settings),
      recheck(context, drives, backgroundWork, maintenance),
      driveChecks(context, backgroundWork, maintenance),
      thirdCopy(backgroundWork),
      archive(backgroundWork),
      remote(account.client),
      updates(message, notifier, [this] { return copiesBusy(); }),
      dayCloser(
          {controller, drives, ejector, proxies, backgroundWork, maintenance, records, projects, account}),
      dayDelivery(dayCloser, controller, drives, backgroundWork, account),
      dock(controller, records) {
    for (const Observable* part : std::initializer_list<const Observable*>{
             &controller, &settings,  &login,       &message,      &backgroundWork, &proxies,
             &drives,     &ejector,   &maintenance, &power,        &unfinished,     &projects,
             &records,    &recheck,   &driveChecks, &thirdCopy,    &archive,        &account,
             &updates,    &dayCloser, &dayDelivery, &driveWarnings})
        connect(part, &Observable::changed, this, &Observable::changed);
    connect(&deviceTest, &Observable::changed, this, &Observable::changed);
    // This observer is not a connection that ends with the model, so the destructor has to take it
    // back.
    SaveProblems::setObserver([this] { emit changed(); });

    controller.onDetected = [this](const CardItemPtr& card) {
        drives.refreshVolumes();  // the card can be tested at once
        notifier.detected(card->state());
    };
    controller.onBlocked = [this](const CardItemPtr& card, const QList<Issue>& issues) {
        notifier.blocked(card->state(), issues);
    };
    controller.onProjectChanged = [this] {
        drives.refreshVolumes();  // one may have become a destination as it was connected
        projects.noteChange();
    };
    controller.onFinished = [this](const CardItemPtr& card) { finished(card->state()); };
    controller.onCopied = ReaderDiagnosis::noteCopy;
    // account is declared after notifier, so the two are joined here, once both exist.
    notifier.push = [this](Notifier::Push kind, const QString& title, const QString& body,
                           const QString& tag) { account.push(kind, title, body, tag); };
}

AppModel::~AppModel() {
    // Left in place, the observer would call into a destroyed model at the next problem with
    // saving.
    SaveProblems::setObserver(nullptr);
}

void AppModel::start() {
    // The demo skips everything below: no login item, no account, no search for updates and no
    // timers.
    if (ScreenshotDemo::isOn()) return startScreenshotDemo();
    startAtLoginOnce();
    drives.refreshVolumes();
    AppLog::write(
        u"%1 %2 started, %3"_s.arg(Program::name(), Program::version(), QSysInfo::prettyProductName()));
    controller.start(true);
    unfinished.refreshUnfinishedJobs();
    // Connected before the account starts, so that no early signal from it is missed.
    connect(&account, &WebAccount::linkChanged, &remote, &RemoteController::accountChanged);
    connect(&account, &WebAccount::answered, &remote, &RemoteController::apply);
    account.start();
    // Applied once right away, without waiting for the account to answer.
    remote.apply();
    updates.start();

    // The timers are children of the model and end with it. Each action runs for the first time
    // after one full interval, not at once.
    const auto every = [this](std::chrono::milliseconds interval, auto action) {
        auto* timer = new QTimer(this);
        connect(timer, &QTimer::timeout, this, action);
        timer->start(interval);
    };
    every(3s, [this] { tick(); });
    every(10min, [this] { maintenance.maintenance(); });
    every(1h, [this] {
        updates.check(Updates::Occasion::timer);
        // The network may be back, and the server may know this computer again.
        account.uploads.process();
        if (!account.profile() || remote.isShutOut()) account.refresh();
    });
    // The first round comes after 20 seconds instead of 10 minutes.
    QTimer::singleShot(20s, this, [this] { maintenance.maintenance(); });
}

void AppModel::startScreenshotDemo() {
    // Goes to the controller directly: AppSettings::setAutomationOn would also overwrite what the
    // user has stored.
    controller.setAutomationOn(false);
    drives.showScreenshotDemo(ScreenshotDemo::populate(*context, controller, context->clock->now()));
    projects.noteChange();
    dock.updateDock();
}

void AppModel::tick() {
    drives.refreshVolumes();
    controller.recheckBackups(15);
    dock.updateDock();
    const bool copyRuns = std::ranges::any_of(
        controller.items(), [](const CardItemPtr& card) { return card->state().isRunning(); });
    // The two calls differ in what counts. Proxies or a mere reading of drives count for
    // updatePower but not for holdSession, which needs a running copy or background work that
    // writes.
    power.updatePower(copyRuns || otherWorkRuns());
    power.holdSession(copyRuns || backgroundWork.isRunning());
}

void AppModel::finished(const CardState& card) {
    shownResults.remove(card.id);  // also when it was copied again, after a drive was away
    unfinished.noteRun(card);
    unfinished.refreshUnfinishedJobs();
    // Without a result there is no project either. The steps below rely on this when they read
    // card.result after testing only project.
    const auto project =
        card.result ? context->projects->project(card.result->record.projectID) : std::nullopt;
    const bool wantsProxies = project && project->proxyEnabled.value_or(false);
    // Proxies are made from verified copies only, while the reports below are uploaded whatever
    // the status.
    if (wantsProxies && card.result->record.status == CardStatus::verified)
        inBackground(
            this, [this, record = card.result->record, project] { return proxies.add(record, *project); },
            [this](const std::optional<QString>& problem) {
                if (problem)
                    notifier.post(ui(u"Proxys nicht gestartet"_s, u"Proxies not started"_s), *problem);
            });
    if (project) account.uploadReports(card.result->record, *project);
    if (card.result) {
        const CardRecord& record = card.result->record;
        // The record in the history is preferred, as it may be newer than the one in the result.
        // The latter serves where the history has none.
        notifier.finished(*card.result,
                          records.standing(context->history->record(record.id).value_or(record)));
    }
    dock.updateDock();
    // Goes out as changed() of the model too, since records is among the forwarded parts.
    emit records.changed();
}

void AppModel::flush() {
    context->projects->flush();
    context->history->flush();
    globalStore->flush();
    account.flush();
    Preferences::flush();
    // The log comes last, so that lines written by the steps above are included.
    AppLog::flush();
}

void AppModel::letGo() {
    remote.stop();
    Disks::current()->holdCards(false);
}

bool AppModel::copiesBusy() const {
    const auto& cards = controller.items();
    // Wider than the test in tick: a card that waits in the queue or counts down counts as well,
    // although its copy does not run yet.
    return otherWorkRuns() || std::ranges::any_of(cards, [](const CardItemPtr& item) {
               const CardState& card = item->state();
               return card.isRunning() || card.queued || card.countdown;
           });
}

bool AppModel::otherWorkRuns() const {
    return backgroundWork.isRunning() || backgroundWork.isReading() || proxies.isBusy();
}

void AppModel::select(SidebarItem item) {
    // Choosing the current item again emits nothing.
    if (std::exchange(selection_, item) != item) emit changed();
}
