/*
 * Takes an update from the first question to the swap, as background steps whose results come back
 * to this object. check() asks for a version and take() stores it; download() then moves the stage
 * to ready or failed. install() only sets installsAtEnd and asks to quit; end() goes on to swap()
 * when that flag is set, and the program exits once the swap script is launched. The expected
 * build and version are stored before that, so that tellResult() can say at the next start whether
 * the new build runs.
 */
#include "Model/Updates.h"

#include <QCoreApplication>
#include <QTimer>

#include "Account/Distribution.h"
#include "Account/UpdateInstaller.h"
#include "Account/UpdateSwap.h"
#include "Automation/TestProfile.h"
#include "Design/Fmt.h"
#include "Platform/Desktop.h"
#include "Platform/Preferences.h"
#include "Support/InBackground.h"
#include "Support/Numbers.h"
#include "Support/Paths.h"
#include "Support/Program.h"

using namespace std::chrono_literals;

namespace {

qint64 now() {
    return qint64(secondsSince1970(currentDate()));
}

bool isDue() {
    const qint64 age = now() - Preferences::updateLastCheck.value();
    // A negative age means that the clock was set back after the last check. It counts as due, or
    // checks would stop until the clock had caught up: last check at 1000, now 400, age -600, so
    // ask at once.
    return age < 0 || std::chrono::seconds(age) >= UpdateCheck::interval;
}

// The desktop starts the program at login by its path, which changes with the folder's name.
void noteRename(const QString& installed, const QString& target) {
    // Remembered only when the path changes while the start at login is on. start() switches that
    // on again under the new folder name and removes the note.
    if (installed != target && Desktop::startsAtLogin()) Preferences::renameLoginWasOn.set(true);
}

// Runs in the background. A failed download or staging comes back as a failed stage with its text,
// so download() has a stage to set either way.
Updates::Stage load(const UpdateCheck::Info& update, const std::shared_ptr<CancelToken>& cancel) {
    try {
        const auto image = UpdateInstaller::download(update, HTTPClient(), cancel);
        return {.kind = Updates::Stage::ready,
                .folder = UpdateInstaller::stage(image.path, UpdateInstaller::installedFolder(),
                                                 Program::identifier(), Program::build())};
    } catch (const std::exception& error) {
        return {.kind = Updates::Stage::failed, .failure = errorText(error)};
    }
}

// Gives the reason when the script could not be started.
std::optional<LText> launchSwap(const QString& staged) {
    const QString installed = UpdateInstaller::installedFolder();
    const QString target = UpdateSwap::installTarget(installed);
    try {
        UpdateSwap::launchSwap(pid_t(QCoreApplication::applicationPid()), installed, staged, target);
    } catch (const std::exception& error) {
        return errorText(error);
    }
    // Reached only when the launch did not throw, so a swap that failed to start leaves no rename
    // noted.
    noteRename(installed, target);
    return std::nullopt;
}

}  // namespace

Updates::Updates(AppMessage& message, Notifier& notifier, std::function<bool()> copiesBusy)
    : message(message), notifier(notifier), copiesBusy(std::move(copiesBusy)) {}

// Background work shares ownership of this token, so it can still look at it after this object is
// gone.
Updates::~Updates() {
    stopped->cancel();
}

void Updates::start() {
    tellResult();
    if (!ownUpdater(currentDistribution())) return;
    // While the folder still has the legacy name, the rename has not taken place; the note then
    // stays for a later start.
    if (Preferences::renameLoginWasOn.value() &&
        Paths::name(UpdateInstaller::installedFolder()) != UpdateInstaller::legacyAppFileName) {
        Preferences::renameLoginWasOn.remove();
        std::thread([] { Desktop::setStartsAtLogin(true); }).detach();
    }
    // When a swap is under way, the script was already given the target path and launchSwap() has
    // noted the rename. Only an ordinary end has to schedule one here.
    connect(qApp, &QCoreApplication::aboutToQuit, this, [this] {
        const QString installed = UpdateInstaller::installedFolder();
        const QString target = UpdateSwap::installTarget(installed);
        if (!isSwapping &&
            UpdateSwap::scheduleRenameOnQuit(pid_t(QCoreApplication::applicationPid()), installed))
            noteRename(installed, target);
    });
    check(Occasion::start);
}

// Whether the version runs that was installed before the restart.
void Updates::tellResult() {
    const auto expected = Preferences::updateExpectedBuild.stored();
    // swap() stores an empty build when the update names none. There is nothing to compare then,
    // so nothing is told.
    if (!expected || expected->isEmpty()) return;
    const QString version = Preferences::updateExpectedVersion.value();
    // Removed before the comparison, so that the result is told once and not again at each start.
    Preferences::updateExpectedBuild.remove();
    Preferences::updateExpectedVersion.remove();
    const auto build = Numbers::whole(*expected);
    // A newer build than expected counts as success too: with 120 expected, 120 and 121 are fine,
    // 119 is not. An expected build that is no whole number counts as not installed.
    if (build && Numbers::whole(Program::build()).value_or(0) >= *build)
        return notifier.post(ui(u"Vasterline ist aktualisiert"_s, u"Vasterline is up to date"_s),
                             ui(u"Version %1 läuft. Was neu ist, steht unter Hilfe › Was ist neu."_s,
                                u"Version %1 is running. See Help › What’s new."_s, Program::version()));
    message.show(ui(
        u"Das Update auf %1 wurde nicht installiert, Vasterline %2 läuft weiter. Bitte die neue Version im Browser laden und von Hand in „Programme“ ziehen."_s,
        u"The update to %1 was not installed; Vasterline %2 is still running. Please download the new version in the browser and drag it to Applications by hand."_s,
        version, Program::version()));
}

// --- looking for a newer version ---

void Updates::check(Occasion occasion) {
    if (!ownUpdater(currentDistribution())) return;
    if (TestProfile::isOn() && occasion != Occasion::user) return;
    if (occasion == Occasion::timer && !isDue()) return;
    // The time stored as the last check is the one at which it began, since begun is set here and
    // not when the answer comes.
    inBackground(
        this, [cancel = stopped] { return ask(cancel); },
        [this, occasion, begun = now()](const std::optional<Answer>& answer) {
            // Without a network the next timer asks again, and what is known stays.
            if (answer) Preferences::updateLastCheck.set(begun);
            // A version that is being loaded, or waits to be installed, stays the one on offer.
            if (answer && !isKept()) take(*answer);
            tell(occasion);
        });
}

// None when no server answers.
std::optional<Updates::Answer> Updates::ask(const std::shared_ptr<CancelToken>& cancel) {
    try {
        // Whether the installed folder can be replaced is found out along with the version, so
        // take() sets both from the same answer.
        return Answer{UpdateCheck::fetch(Program::version(), Program::build(), HTTPClient(), cancel),
                      UpdateInstaller::canReplace(UpdateInstaller::installedFolder())};
    } catch (const TMError&) {
        return std::nullopt;
    }
}

// check() calls this only when nothing is loading or ready, so the stage given up here is idle or
// failed. If the same version is found again, its failure stays visible.
void Updates::take(const Answer& answer) {
    if (update_ != answer.update) stage_ = {};  // what failed was another version
    update_ = answer.update;
    canInstall_ = answer.canInstall;
}

// Runs after a check without an answer as well, with what was known before. The message therefore
// names both possible reasons.
void Updates::tell(Occasion occasion) {
    if (update_)
        announce(occasion);
    else if (occasion == Occasion::user)
        message.show(ui(u"Vasterline %1 ist aktuell (oder die Download-Seite ist gerade nicht erreichbar)."_s,
                        u"Vasterline %1 is up to date (or the download page cannot be reached right now)."_s,
                        Program::version()));
    emit changed();
}

// Each version once, unless the user has asked.
void Updates::announce(Occasion occasion) {
    const bool isAskedFor = occasion == Occasion::user;
    // If 2.1 was announced at the start, a timer that finds 2.1 again stops here, while 2.2 is
    // told.
    if (!isAskedFor && Preferences::updateAnnounced.stored() == update_->version) return;
    Preferences::updateAnnounced.set(update_->version);
    if (isAskedFor) {
        // Asking takes back an earlier dismiss(), so that the version is on offer again.
        Preferences::updateDismissed.remove();
    } else {
        const QStringList body{
            ui(u"Vasterline %1 ist da."_s, u"Vasterline %1 is available."_s, update_->version),
            update_->noteLines().value(0)};
        notifier.post(ui(u"Software-Update verfügbar"_s, u"Software update available"_s),
                      body.join(u' ').trimmed());
    }
    showSheet(isAskedFor);
}

bool Updates::isDismissed() const {
    return update_ && Preferences::updateDismissed.stored() == update_->version;
}

void Updates::dismiss() {
    if (update_) Preferences::updateDismissed.set(update_->version);
    closeSheet();
}

void Updates::openSheet() {
    showSheet(true);
}

void Updates::showSheet(bool isAskedFor) {
    wantsSheet_ = true;
    isSheetAskedFor_ = isAskedFor;
    emit changed();
}

// Emits only if the sheet was wanted, so callers need not look first.
void Updates::closeSheet() {
    if (std::exchange(wantsSheet_, false)) emit changed();
}

// --- installing it ---

void Updates::setStage(const Stage& stage) {
    stage_ = stage;
    emit changed();
}

// One download at a time, and none once a version is ready. After a failure it may be called
// again.
void Updates::download() {
    if (!update_ || isKept()) return;
    setStage({.kind = Stage::downloading});
    inBackground(
        this, [update = *update_, cancel = stopped] { return load(update, cancel); },
        [this](const Stage& stage) { setStage(stage); });
}

// The answer to quitRequested comes back through end() or stay(). Until then the stage stays
// ready, so the update can be tried again after a refusal.
void Updates::install() {
    if (stage_.kind != Stage::ready || isSwapping) return;
    if (copiesBusy()) return refuseWhileCopying();
    installsAtEnd = true;
    closeSheet();
    QTimer::singleShot(400ms, this, &Updates::quitRequested);
}

void Updates::refuseWhileCopying() {
    message.show(
        ui(u"Es läuft noch eine Kopie. Das Update wird erst installiert, wenn nichts mehr kopiert."_s,
           u"A copy is still running. The update is installed only when nothing is copying."_s));
}

void Updates::end() {
    // swap() ends the program itself when its script has started, so a further request to end has
    // nothing to do.
    if (isSwapping) return;
    // The flag is taken down before copies are looked at. After a refusal the next end is an
    // ordinary one, unless install() is called again.
    if (!std::exchange(installsAtEnd, false)) return QCoreApplication::exit();
    if (copiesBusy()) return refuseWhileCopying();  // one has begun while the user was asked
    swap();
}

void Updates::stay() {
    installsAtEnd = false;
}

// Not before the program really ends: the script waits for a minute at most.
void Updates::swap() {
    isSwapping = true;
    // Must be stored before the launch, since the program exits right after it. On failure both
    // are removed again, or the next start would report an update that was never begun.
    Preferences::updateExpectedBuild.set(update_->build.value_or(QString()));
    Preferences::updateExpectedVersion.set(update_->version);
    inBackground(
        this, [staged = stage_.folder] { return launchSwap(staged); },
        [this](const std::optional<LText>& failure) {
            // isSwapping stays set on this path, which keeps the handler for aboutToQuit from
            // scheduling a rename as well.
            if (!failure) return QCoreApplication::exit();
            isSwapping = false;
            Preferences::updateExpectedBuild.remove();
            Preferences::updateExpectedVersion.remove();
            setStage({.kind = Stage::failed, .failure = *failure});
            openSheet();
        });
}
