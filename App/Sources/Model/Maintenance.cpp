/*
 * Looks after backups already made: it names cards that lack safe copies, reminds of drives due
 * for a check, and reads a drive again while the computer is idle. maintenance() sends the
 * reminder, then asks in the background how long the computer was untouched, and starts check()
 * for the drive that driveToCheck() picks. The member work is held as long as a check runs. A card
 * that comes in stops the check, and the drive may then be tried again without the wait of a day.
 */
#include "Model/Maintenance.h"

#include "Automation/MHLMaintenance.h"
#include "Design/Fmt.h"
#include "Model/AppSettings.h"
#include "Model/BackgroundWork.h"
#include "Model/CardRecords.h"
#include "Model/DayVerdict.h"
#include "Model/Notifier.h"
#include "Platform/Power.h"
#include "Platform/Preferences.h"
#include "Support/InBackground.h"

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::days checkAgainAfter(7);

// Earlier copies of a card count as well. Damaged copies without a volume UUID are left out, as no
// drive can be matched to them.
QSet<QString> drivesWithDamage(const History& history) {
    QSet<QString> drives;
    const auto add = [&](const VerifiedCopy& copy) {
        if (copy.state() == CopyState::damaged && copy.volumeUUID) drives << *copy.volumeUUID;
    };
    const QList<CardRecord> cards = history.cards();
    for (const CardRecord& card : cards) {
        for (const VerifiedCopy& copy : card.copies) add(copy);
        for (const EarlierCopy& earlier : card.earlierCopies.value_or(QList<EarlierCopy>()))
            add(earlier.copy);
    }
    return drives;
}

LText namesOf(const QList<SharedRecord>& cards, const ProjectStore& projects) {
    constexpr qsizetype mostNamed = 12;
    const auto active = projects.active();
    QStringList rolls;
    // Names at most 12 cards: with 15, the text ends with “and 3 more”. What otherProject() gives
    // for a card follows its roll in brackets, unless it is empty.
    for (const SharedRecord& card : cards.first(std::min(cards.size(), mostNamed))) {
        const QString other =
            otherProject(card->projectID, active ? std::optional(active->id) : std::nullopt, projects);
        rolls << (other.isEmpty() ? card->roll : u"%1 (%2)"_s.arg(card->roll, other));
    }
    const qsizetype more = cards.size() - rolls.size();
    return more > 0 ? text("%1 und %2 weitere", "%1 and %2 more", rolls.join(u", "_s), more)
                    : LText{rolls.join(u", "_s), rolls.join(u", "_s)};
}

}  // namespace

Maintenance::Maintenance(AutomationController& controller, DriveList& drives, const AppSettings& settings,
                         BackgroundWork& backgroundWork, Notifier& notifier)
    : controller(controller),
      drives(drives),
      settings(settings),
      backgroundWork(backgroundWork),
      notifier(notifier) {
    // A card comes first: it shall not wait for a drive that is read again.
    connect(&controller, &Observable::changed, this, [this] {
        // A held work tells that a check is running; without it there is nothing to stop.
        if (work && isCardThere()) stopIdleCheck();
    });
}

std::optional<LText> Maintenance::openCards() const {
    const ProjectStore& projects = *controller.context()->projects;
    QList<SharedRecord> lacking, losing, lost;
    // Each card goes into one group. Those that were not safe to format come first, whatever
    // copies they have; of the others, those still on some drive are losing, those on none are
    // lost.
    for (const SharedRecord& card : controller.cards().inOneLine())
        (!card->wasSafeToFormat() ? lacking : card->driveCount() > 0 ? losing : lost) << card;
    QList<LText> sentences;
    if (!lacking.isEmpty())
        sentences << text(
            u"Noch nicht doppelt gesichert, nicht formatieren: %1. Beide Platten anschließen und die Karten noch einmal einstecken, oder unter „Platten prüfen“ von Platte zu Platte kopieren."_s,
            u"Not backed up twice yet, do not format: %1. Connect both drives and insert the cards again, or copy from drive to drive under “Check drives”."_s,
            namesOf(lacking, projects));
    if (!losing.isEmpty())
        sentences << text(u"Waren doppelt gesichert, und eine Kopie ist nicht mehr auf ihrer Platte: %1."_s,
                          u"Were backed up twice, and a copy is no longer on its drive: %1."_s,
                          namesOf(losing, projects));
    if (!lost.isEmpty())
        sentences << text(u"Waren doppelt gesichert, und keine Kopie ist mehr auf ihrer Platte: %1."_s,
                          u"Were backed up twice, and no copy is on its drive any more: %1."_s,
                          namesOf(lost, projects));
    if (sentences.isEmpty()) return std::nullopt;
    LText line = sentences.takeFirst();
    // Joined one by one, with the line so far as the first part, so that both languages grow
    // together.
    for (const LText& sentence : std::as_const(sentences)) line = text("%1 %2", "%1 %2", line, sentence);
    return line;
}

void Maintenance::maintenance() {
    const ContextPtr& context = controller.context();
    const auto project = context->projects->active();
    if (!project) return;
    remind(MHLMaintenance::due(*project, *context->history, context->clock->now()));

    // Asked here to spare the question, and once more below: by the time the answer comes, a card
    // may have come in or the project may have changed.
    if (!isIdle() || !driveToCheck(*project)) return;
    inBackground(this, Power::untouchedFor, [this](std::chrono::duration<double> untouched) {
        const auto project = controller.context()->projects->active();
        if (untouched <= 10min || !isIdle() || !project) return;
        if (const auto drive = driveToCheck(*project)) check(*drive);
    });
}

void Maintenance::remind(const QList<ProjectDestination>& due) {
    QList<LText> texts;
    QStringList names;
    for (const ProjectDestination& drive : due) {
        names << drive.name;
        texts << text(
            u"„%1“ wurde seit über 30 Tagen nicht nachgeprüft. Unter „Platten prüfen“ liest Vasterline alle Dateien nochmal und zeigt, ob noch alles unverändert ist."_s,
            u"“%1” has not been re-checked for over 30 days. “Check drives” reads every file again and shows whether everything is still unchanged."_s,
            drive.name);
    }
    // Compared with the last texts, so that screens are redrawn only on a change.
    if (std::exchange(drivesDue, texts) != texts) emit changed();
    const QString today = CardRecords::today();
    // The mark is kept under today's date, so the notification comes at most once a day, however
    // often this runs.
    if (due.isEmpty() || Preferences::reminder.value(today)) return;
    Preferences::reminder.set(true, today);
    notifier.post(ui(u"Plattenprüfung fällig"_s, u"Drive check due"_s), names.join(u", "_s));
}

bool Maintenance::isIdle() const {
    return settings.idleCheckEnabled() && !backgroundWork.isReading() && !backgroundWork.isRunning() &&
           !isCardThere();
}

bool Maintenance::isCardThere() const {
    return std::ranges::any_of(controller.items(),
                               [](const CardItemPtr& card) { return !card->state().isFinished(); });
}

// A connected drive with a damaged copy is taken at once, wherever it stands in the list;
// otherwise it is the first that is untrusted or was last checked more than 7 days ago. Drives
// tried within the last 24 hours are passed over, damaged or not.
std::optional<ProjectDestination> Maintenance::driveToCheck(const Project& project) const {
    const TallowmereContext& context = *controller.context();
    const QSet<QString> damaged = drivesWithDamage(*context.history);
    const QMap<QString, Date> checks = context.history->data().mhlChecks;
    std::optional<ProjectDestination> chosen;
    for (const ProjectDestination& drive : project.destinations) {
        const auto last = tried.find(drive.volumeUUID);
        if (!drives.volume(drive.volumeUUID) ||
            (last != tried.end() && std::chrono::steady_clock::now() - *last < 24h))
            continue;
        if (damaged.contains(drive.volumeUUID)) return drive;
        // The date in the project goes before the one in the history.
        const Date checked = drive.lastMHLCheck.value_or(checks.value(drive.volumeUUID));
        if (!chosen && (drive.untrusted || context.clock->now() - checked > checkAgainAfter)) chosen = drive;
    }
    return chosen;
}

// The drive must be connected, which driveToCheck() has just made sure of.
void Maintenance::check(const ProjectDestination& drive) {
    const VolumeInfo volume = *drives.volume(drive.volumeUUID);
    // Noted before the reading, so that a drive whose check ends badly is not chosen again right
    // away; a cancelled check takes the note back.
    tried[drive.volumeUUID] = std::chrono::steady_clock::now();
    idleCheckRunning_ = drive.name;
    work = backgroundWork.beginReading();
    emit changed();
    // Ends when the drive is ejected.
    cancel = std::make_shared<CancelToken>();
    const auto read = [context = controller.context(), volume, cancel = cancel] {
        return MHLMaintenance::check(volume, context, true, cancel);
    };
    // The token is captured, since the member is replaced by each new check.
    inBackground(this, read, [this, drive, cancel = cancel](const MHLCheckResult& result) {
        if (cancel->isCancelled()) tried.remove(drive.volumeUUID);  // it made room for somebody
        idleCheckRunning_.reset();
        work.reset();
        emit changed();
        if (!result.lost.isEmpty())
            notifier.post(ui(u"Plattenprüfung „%1“"_s, u"Drive check “%1”"_s, drive.name),
                          ui(u"Nicht mehr auf der Platte: %1"_s, u"No longer on the drive: %1"_s,
                             result.lost.join(u", "_s)),
                          true);
        // Lost files have had their own message above, so one check can send two; this one is for
        // files that were repaired or could not be.
        if (result.repaired.isEmpty() && result.unrepaired.isEmpty()) return;
        notifier.post(ui(u"Plattenprüfung „%1“"_s, u"Drive check “%1”"_s, drive.name),
                      ui(u"%1 Datei(en) aus der zweiten Kopie repariert, %2 nicht reparierbar."_s,
                         u"%1 file(s) repaired from the second copy, %2 not repairable."_s,
                         result.repaired.size(), result.unrepaired.size()),
                      !result.unrepaired.isEmpty());
    });
}
