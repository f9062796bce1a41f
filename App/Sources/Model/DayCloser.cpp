/*
 * Leads one shooting day from the check of its copies through the report to the ejected drives.
 * All of it turns on state_, whose step decides which call does anything: a check that was not
 * stopped leads to report, a written report to wrapUp, and eject() or finish() to done. Slow work
 * runs in the background on copied values and comes back to this object, where run tells whether a
 * check or report still belongs to the day shown. While no day is held, day() works one out from
 * clock, history and cards, and startOver() returns to that condition.
 */
#include "Model/DayCloser.h"

#include "Cards/ShootDay.h"
#include "Design/Fmt.h"
#include "History/CardDays.h"
#include "Model/BackgroundWork.h"
#include "Model/CardRecords.h"
#include "Model/Maintenance.h"
#include "Model/ProjectActions.h"
#include "Model/WebAccount.h"
#include "Projects/DayPlanChecker.h"
#include "Proxies/ProxyQueue.h"
#include "Reports/DayClose.h"
#include "Reports/LocalReports.h"
#include "Support/InBackground.h"
#include "Support/IssueCode.h"
#include "Support/Program.h"
#include "Volumes/PhysicalIdentity.h"
#include "Workflow/Archive.h"

using namespace std::chrono_literals;

namespace {

// When nobody has gone on for so long, the day is over for them.
constexpr auto forgottenAfter = 4h;

// A night is still to be closed so long after its last card was copied.
constexpr auto nightEnds = 8h;

// The system names the programs that use a drive; some are our own, the first as it was started.
bool isOurselves(const QString& failure) {
    // A name counts wherever it stands in the failure text, in upper or lower case. ejectNext()
    // then asks people to wait instead of showing the system's words.
    return std::ranges::any_of(
        QStringList{Program::name(), u"Tallowmere"_s, u"MediaHelper"_s, u"PlayerHelper"_s, u"PhotoHelper"_s,
                    u"ProxyHelper"_s, u"PageHelper"_s},
        [&](const QString& program) { return failure.contains(program, Qt::CaseInsensitive); });
}

// Those that no longer lie on two drives. What is not connected has lost nothing.
QSet<QUuid> lostCards(const QList<CardRecord>& cards, const QList<VolumeInfo>& volumes, History& history) {
    using Kind = BackupCheck::State::Kind;
    QSet<QUuid> lost;
    for (const CardRecord& card : cards) {
        if (card.copies.size() < 2) continue;  // it may be copied right now, and has lost nothing
        // Of three copies, one gone, one present and one on an unplugged drive, two identities are
        // listed. The card is lost only if separateDrives() finds fewer than two drives in them.
        QStringList drives;
        const BackupCheck check = BackupCheck::checkAndNote(card, volumes, history);
        for (const BackupCheck::Copy& copy : check.copies)
            if (copy.state.kind == Kind::present || copy.state.kind == Kind::notConnected)
                drives << copy.physicalIdentity;
        if (PhysicalIdentity::separateDrives(drives) < 2) lost << card.id;
    }
    return lost;
}

// What was seen of a card after its copy, or without one, is in no record.
void addUnsafe(DayReport& report, const QUuid& project, const KnownCard& card) {
    const CardStanding& standing = card.standing;
    if (card.isEarlier) return;  // the report of its own day has it
    // A card without a known project counts as one of this project, so that it is not passed over.
    if (card.project().value_or(project) != project) return;
    if (isSafe(standing.situation) || standing.situation == CardSituation::known ||
        standing.situation == CardSituation::replaced)
        return;
    // Two cameras may have the same letter.
    const auto line = std::ranges::find_if(report.cards, [&](const DayReport::CardLine& line) {
        // A card without a record can be matched by its roll alone. With one, names and size must
        // agree too, else the line of another camera would lose its clearance for formatting.
        return line.roll == card.name() && (!card.record || (line.cardName == card.record->cardName &&
                                                             line.cameraName == card.record->cameraName &&
                                                             line.totalBytes == card.record->totalBytes));
    });
    if (line != report.cards.end() && !line->safeToFormat) return;  // its issues say why
    // A card without a line in the report still gets its issue below, such as "A001: not copied".
    if (line != report.cards.end()) line->safeToFormat = false;
    const LText reason = standing.reason.value_or(text("nicht kopiert", "not copied"));
    report.issues << Issue(Severity::error, "dayclose-nocopy", text("%1: %2", "%1: %2", card.name(), reason));
}

}  // namespace

// Carries both results from the worker in read() to checked(), where they enter the state in a
// single change.
struct DayCloser::Found {
    DayCloseResult check;
    std::optional<SyncCheck::Result> sync;
};

DayCloser::DayCloser(const Parts& parts) : parts(parts) {
    connect(&parts.projects, &Observable::changed, this, &DayCloser::letGoOfOldDay);
    // The passing of time emits no signal, so the clock has to ask once a minute whether the day
    // is over.
    connect(&clock, &QTimer::timeout, this, &DayCloser::letGoOfOldDay);
    clock.start(1min);
}

DayCloser::~DayCloser() {
    // The worker holds its own share of the token, so it can still see the cancellation when this
    // object is gone.
    cancel->cancel();
}

QString DayCloser::dayToClose(Date now, const QTimeZone& timeZone, const std::optional<Date>& closedAt,
                              const std::function<QList<CardRecord>(const QString& day)>& cardsOf) {
    const QString today = ShootDay::day(now, timeZone);
    const QString before = ShootDay::day(now - nightEnds, timeZone);
    if (before == today) return today;
    // A closing within the last eight hours moves the limit forward. Asked at 02:00 after a
    // closing at 23:00, it is 23:00 and not 18:00, so a card created and copied at 22:00 does not
    // open the night again.
    const Date since = std::max(now - nightEnds, closedAt.value_or(Date()));
    const auto isOfTonight = [&](const CardRecord& card) {
        if (card.createdAt > since) return true;
        // An older card still belongs to tonight if all its copies were verified after the limit.
        // One without copies must be ruled out first, as all_of is true for an empty list.
        if (card.copies.isEmpty() || (card.furtherDays && card.furtherDays->last() > before)) return false;
        // An older copy would hold all of it, and the others were made from that.
        return std::ranges::all_of(card.copies, [&](const auto& copy) { return copy.verifiedAt > since; });
    };
    return std::ranges::any_of(cardsOf(before), isOfTonight) ? before : today;
}

QString DayCloser::day() const {
    // The day of a begun check holds, whatever the clock says. Before that, each call works it out
    // anew from the last closing of the active project.
    if (!state_.day.isEmpty()) return state_.day;
    const auto project = parts.projects.active();
    const auto closedAt =
        parts.controller.context()->history->data().daysClosedAt.value_or(QMap<QString, Date>());
    const auto last = closedAt.constFind(project ? project->id.toString() : QString());
    return dayToClose(parts.controller.context()->clock->now(), QTimeZone::systemTimeZone(),
                      last == closedAt.constEnd() ? std::nullopt : std::optional(*last),
                      [this](const QString& day) { return parts.records.records(day); });
}

QString DayCloser::until() const {
    // With a day held, the range ends on the date of the last change(). A day left alone overnight
    // does not take in the next day's cards until something happens to it.
    return state_.day.isEmpty() ? CardRecords::today() : state_.until;
}

QList<CardRecord> DayCloser::cards() const {
    QList<CardRecord> cards = parts.records.records(day(), until());
    // Cards for which the history names a backup are dropped here but stay in rolls(), so their
    // numbers are still known when gaps are sought.
    cards.removeIf([&](const CardRecord& card) {
        return parts.controller.context()->history->backupOf(card).has_value();
    });
    return cards;
}

QList<VolumeInfo> DayCloser::drives() const {
    // Destinations come first because the first entry for a volume gives it its name; the name
    // noted with a copy is used for the other drives.
    QList<std::pair<QString, QString>> known;  // the UUID and the name
    if (const auto project = parts.projects.active())
        for (const ProjectDestination& drive : project->destinations)
            known.append({drive.volumeUUID, drive.name});
    for (const CardRecord& card : cards())
        for (const VerifiedCopy& copy : card.copies)
            if (copy.volumeUUID) known.append({*copy.volumeUUID, copy.volumeName});
    QList<VolumeInfo> drives;
    for (const auto& [uuid, name] : std::as_const(known)) {
        auto volume = parts.drives.volume(uuid);
        // Duplicates are told by the UUID of the volume found, not by the one asked for.
        if (!volume || std::ranges::find(drives, volume->uuid, &VolumeInfo::uuid) != drives.end()) continue;
        volume->name = name;
        drives << *volume;
    }
    return drives;
}

// Edits of state_ belong in here, since letGoOfOldDay() relies on touchedAt and listeners on the
// signal. The end of the range is set after the edit, so an edit that replaces the whole state
// cannot leave it empty.
void DayCloser::change(const std::function<void(State&)>& edit) {
    edit(state_);
    touchedAt = currentDate();
    state_.until = CardRecords::today();
    emit changed();
}

// --- the check ---------------------------------------------------------------------------------------------

void DayCloser::check(bool quick) {
    const ContextPtr context = parts.controller.context();
    const auto project = context->projects->active();
    const QString day = this->day();
    QList<CardRecord> cards = this->cards();
    // Writing and ejecting end by changing state_, which a new check would replace under them. A
    // running check is no obstacle, as it is cancelled below.
    if (!project || cards.isEmpty() || state_.isWriting || state_.isEjecting) return;
    // This follows the test for emptiness, so a day on which no card has a copy still gets its
    // check and can reach the report.
    cards.removeIf([](const CardRecord& card) { return card.copies.isEmpty(); });

    // The earlier worker holds the old token. Using that one again would stop the new check as
    // well.
    cancel->cancel();
    cancel = std::make_shared<CancelToken>();
    parts.maintenance.stopIdleCheck();
    reading = parts.work.beginReading();
    const int number = ++run;
    change([&](State& state) {
        // This also drops the reports, lost cards and ejected drives of an earlier round and puts
        // step back to check.
        state = {.day = day, .project = project->id, .isQuick = quick, .isChecking = true};
    });
    // Until the drives are listed, another check or startOver() may have raised run; this one must
    // then not begin.
    parts.drives.whenListed(this, [this, cards, number] {
        if (number == run) read(cards);
    });
}

void DayCloser::read(const QList<CardRecord>& cards) {
    // The check calls this on the worker, so the text is posted to the main thread. The number
    // keeps a late post from overwriting what a newer check shows.
    const auto tell = [self = QPointer(this), number = run](const QString& copy) {
        MainThread::post(self, [self, number, copy] {
            if (self->run == number) self->change([&](State& state) { state.reading = copy; });
        });
    };
    const auto work = [context = parts.controller.context(), cards, volumes = parts.drives.volumes(),
                       cancel = cancel, isQuick = state_.isQuick, day = state_.day, until = until(), tell] {
        const Date now = context->clock->now();
        Found found{
            DayClose::check(cards, volumes, cancel, isQuick ? std::optional(now - 24h) : std::nullopt, tell)};
        // Findings are noted here and not in checked(), so the history keeps them even when a
        // newer check has made this one outdated.
        for (const auto& check : found.check.checks)
            if (check.forHistory) context->history->noteCheck(*check.forHistory);
        // A quick check does not count for these times. The clock is read again because the full
        // one may have been reading for long since it began.
        if (!isQuick && !found.check.drivesChecked.isEmpty())
            context->history->update([&, now = context->clock->now()](HistoryData& data) {
                for (const QString& drive : found.check.drivesChecked) data.mhlChecks[drive] = now;
            });
        found.sync = SyncCheck::check(LocalReports::cardReports(cards), 2, cards, day, until);
        return found;
    };
    inBackground(this, work, [this, number = run](const Found& found) { checked(found, number); });
}

void DayCloser::checked(const Found& found, int number) {
    emit parts.records.changed();  // damage counts at once, whoever looks
    if (number != run) return;
    // An outdated result returns before this line, because reading may by then hold the handle of
    // the newer check.
    reading.reset();
    change([&](State& state) {
        state.isChecking = false;
        state.check = found.check;
        state.sync = found.sync;
        // A stopped check shows what it found, but step stays, so writeReport() refuses to work on
        // it.
        if (!found.check.isStopped) state.step = Step::report;
    });
}

void DayCloser::stopCheck() {
    // The worker may go on for a while: isChecking stays set until checked() brings what was found
    // so far.
    cancel->cancel();
}

// --- the report --------------------------------------------------------------------------------------------

void DayCloser::writeReport() {
    const ContextPtr context = parts.controller.context();
    const auto project = context->projects->active();
    if (!project || state_.step != Step::report || state_.isWriting) return;
    struct Day {
        DayReport report;
        QList<CardRecord> cards;
    };
    QList<Day> days;
    // What was shot after the night is in the report of its own day, which may never be closed.
    const auto cardsByDay = CardDays::split(state_.day, state_.until, cards());
    for (auto day = cardsByDay.begin(); day != cardsByDay.end(); ++day) {
        // The plan is that of the day being closed; cards of the morning after get a report
        // without one.
        const auto plan =
            day.key() == state_.day ? context->projects->dayPlan(project->id, state_.day) : std::nullopt;
        days << Day{DayReport::build(*project, day.key(), *day, plan, {}, std::nullopt, context->clock->now(),
                                     rolls()),
                    *day};
    }
    // Each report names what is wrong with its own cards. What belongs to none is in the first.
    const auto reportOf = [&](const QUuid& record) -> DayReport& {
        // A null id matches no card, so whatever has no record falls through to the first report.
        for (Day& day : days)
            if (std::ranges::find(day.cards, record, &CardRecord::id) != day.cards.end()) return day.report;
        return days.first().report;
    };
    for (const Issue& issue : std::as_const(state_.check->issues)) {
        const auto isAbout = [&](const DayCloseResult::CopyCheck& check) {
            // A check without a root is recognised by the roll path of its copy. An issue without
            // a path matches none.
            return issue.path && issue.path == check.root.value_or(check.copy.rollPath);
        };
        const auto check = std::ranges::find_if(state_.check->checks, isAbout);
        reportOf(check == state_.check->checks.end() ? QUuid() : check->record).issues << issue;
    }
    for (const KnownCard& card : parts.controller.cards().atEndOf(state_.day, state_.until))
        addUnsafe(reportOf(card.record ? card.record->id : QUuid()), project->id, card);
    change([](State& state) {
        state.isWriting = true;
        state.reportFailure.clear();
    });
    struct Written {
        DayPapers::Result papers;
        QList<Archive::LocalReport> all;  // of the days
    };
    const auto work = [context, days, project = *project, volumes = parts.drives.volumes()] {
        Written written;
        // A failure does not end the loop, so the remaining days still get their papers. Of
        // several failures the last one is shown.
        for (const auto& [report, cards] : days) {
            const DayPapers::Result papers = DayPapers::write(report, cards, volumes, *context);
            written.papers.files << papers.files;
            written.papers.withoutReport << papers.withoutReport;
            if (papers.failure) written.papers.failure = papers.failure;
            for (const QString& file : LocalReports::pdfs(project, report.day, cards))
                written.all << Archive::LocalReport{report.day, file};
        }
        // A drive that got no report for two days would otherwise be named twice.
        written.papers.withoutReport.removeDuplicates();
        return written;
    };
    inBackground(this, work, [this, number = run, name = project->name](const Written& written) {
        // Uploads are queued before run is compared, since the files exist even if the day was
        // started over meanwhile.
        for (const auto& [day, file] : written.all)
            parts.account.uploads.add(file, Archive::cloudPath(name, day, file));
        if (number != run) return;
        const DayPapers::Result& result = written.papers;
        change([&](State& state) {
            state.isWriting = false;
            state.reports = result.files;
            state.withoutReport = result.withoutReport;
            state.reportFailure = result.failure.value_or(QString());
            // After a failure step stays at report, so that writing can be tried again.
            if (!result.failure) state.step = Step::wrapUp;
        });
    });
}

// --- the end -----------------------------------------------------------------------------------------------

void DayCloser::eject() {
    // A finished day is let through too, so that drives that stayed can be ejected at a later try.
    if (!parts.projects.active() || state_.isEjecting || state_.step < Step::wrapUp) return;
    QList<Ejected> lines = state_.ejected;  // those that have left at an earlier try
    lines.removeIf([](const Ejected& drive) { return drive.failure.has_value(); });
    QList<VolumeInfo> leaving;
    for (const VolumeInfo& volume : drives()) {
        // If SHOOT_A has left and SHOOT_B failed, A keeps its line and B gets a new one. If A is
        // connected again, its old line goes as well, so no volume has two.
        lines.removeIf([&](const Ejected& earlier) { return earlier.volumeUUID == volume.uuid; });
        const auto blocker = parts.ejector.ejectBlocker(volume);
        lines << Ejected{*volume.uuid, volume.name, blocker};
        if (!blocker) leaving << volume;
    }
    // They would keep the drives. While a card is copied, all drives of the project stay, and so do they.
    if (!leaving.isEmpty()) parts.proxies.cancelAll();
    // Set before the last look at the drives: it keeps check() and startOver() from replacing the
    // lines that ejectNext() needs.
    change([&](State& state) {
        state.isEjecting = true;
        state.ejected = lines;
    });
    lookOnceMore(leaving);
}

void DayCloser::finish() {
    if (state_.step != Step::wrapUp || state_.isEjecting) return;
    // This goes the way of eject() with no drives, so the last look at the copies and the note in
    // the history are not left out.
    change([](State& state) { state.isEjecting = true; });
    lookOnceMore({});
}

// Once the drives have left, nobody can see any more that something was deleted after the check.
void DayCloser::lookOnceMore(const QList<VolumeInfo>& leaving) {
    inBackground(
        this,
        [cards = cards(), volumes = parts.drives.volumes(), context = parts.controller.context()] {
            return lostCards(cards, volumes, *context->history);
        },
        [this, leaving](const QSet<QUuid>& lost) {
            // Losses are added up, because after an earlier try the drives may be gone, and copies
            // on drives that are not connected no longer count as lost.
            change([&](State& state) { state.lost += lost; });
            ejectNext(leaving);
        });
}

void DayCloser::ejectNext(QList<VolumeInfo> leaving) {
    // One drive is ejected at a time, and each callback passes on the rest. The empty list ends
    // the round, even if some drives stayed.
    if (leaving.isEmpty()) {
        change([](State& state) {
            state.isEjecting = false;
            state.step = Step::done;
        });
        // This needs the state of the day, which letGoOfOldDay() may clear right after.
        noteClosed();
        return letGoOfOldDay();  // the project may have changed meanwhile
    }
    const VolumeInfo volume = leaving.takeFirst();
    // It has left with another one that lies on the same drive.
    if (!parts.drives.volume(*volume.uuid)) return ejectNext(leaving);
    parts.ejector.eject(volume, 2, [this, leaving, volume](const std::optional<QString>& failure) {
        // This bypasses change(), so listeners hear of it when the round ends. The line exists, as
        // eject() made one for each drive in leaving.
        if (failure)
            std::ranges::find(state_.ejected, *volume.uuid, &Ejected::volumeUUID)->failure =
                isOurselves(*failure)
                    ? ui(u"Vasterline liest noch darauf (Prüfung oder Proxys). In einer Minute noch einmal auswerfen."_s,
                         u"Vasterline is still reading it (check or proxies). Eject again in a minute."_s)
                    : *failure;
        ejectNext(leaving);
    });
}

void DayCloser::startOver() {
    if (state_.isEjecting) return;
    cancel->cancel();
    reading.reset();
    // Results of a check or report still on their way would otherwise be put into the emptied
    // state.
    ++run;
    change([](State& state) { state = {}; });
}

void DayCloser::noteClosed() {
    const DayVerdict end = verdict();
    // Without a note the limit in dayToClose() does not move, so the night can still be offered
    // for closing.
    if (end.state == CardVisualState::error || end.needsCheck) return;
    History& history = *parts.controller.context()->history;
    history.seen.noteNamed(state_.day);
    history.update(
        [project = state_.project, now = parts.controller.context()->clock->now()](HistoryData& data) {
            // The whole map is taken over and one entry set, which keeps the times of the other
            // projects.
            QMap<QString, Date> closedAt = data.daysClosedAt.value_or(QMap<QString, Date>());
            closedAt[project.toString()] = now;
            data.daysClosedAt = closedAt;
        });
}

DayAtItsEnd DayCloser::atItsEnd(const QUuid& project) const {
    DayAtItsEnd day{.cards = parts.controller.cards().atEndOf(this->day(), until()),
                    .doubt = parts.controller.standings().doubt()};
    day.others = otherProjects(day.cards, project, *parts.controller.context()->projects);
    return day;
}

DayVerdict DayCloser::verdict() const {
    // Until the report is written there is only the default verdict, even if the check has already
    // found damage.
    if (!state_.check || state_.step < Step::wrapUp) return {};
    DayAtItsEnd day = atItsEnd(state_.project);
    day.check = *state_.check;
    day.lost = state_.lost;
    day.missing = missingCards();
    day.areDrivesOut = drives().isEmpty();
    for (const CardRecord& card : cards()) day.toCheck << card.id;
    return dayVerdict(day);
}

QStringList DayCloser::openCards() const {
    const auto project = parts.projects.active();
    // Neither check results nor lost or missing cards are filled in here, so the reasons rest on
    // how the cards stand now.
    return dayVerdict(atItsEnd(project ? project->id : QUuid())).reasons;
}

// Yesterday's green sentence must not stand there tomorrow, nor another project's.
void DayCloser::letGoOfOldDay() {
    if (state_.day.isEmpty()) return;
    const auto project = parts.projects.active();
    const bool isAtWork = state_.isChecking || state_.isWriting;
    // A day last touched at 23:30 goes at the first tick after 03:30, if today is another day by
    // then. Checking or writing holds this off, but a change of project does not wait for them.
    const bool isOver =
        !isAtWork && state_.day != CardRecords::today() && currentDate() - touchedAt > forgottenAfter;
    if (!project || project->id != state_.project || isOver) startOver();
}

// Also of cards that were stopped and copied again under another one.
QStringList DayCloser::rolls() const {
    QStringList rolls;
    for (const CardRecord& card : parts.records.records(day(), until())) rolls << card.roll;
    return rolls;
}

QStringList DayCloser::missingCards() const {
    const auto project = parts.projects.active();
    if (!project) return {};
    const ContextPtr context = parts.controller.context();
    const QList<CardRecord> cards = this->cards();
    QStringList missing;
    if (const auto plan = context->projects->dayPlan(project->id, day())) {
        const QList<Issue> issues = DayPlanChecker::check(*plan, cards).issues();
        for (const Issue& issue : issues)
            if (issue.severity == Severity::warning) missing << issue.message.current();
    }
    // This report is built for its missing rolls alone and then dropped. It gets no plan, as the
    // plan has been compared above.
    const QList<QString> gaps = DayReport::build(*project, day(), cards, std::nullopt, {}, std::nullopt,
                                                 context->clock->now(), rolls())
                                    .missingRolls;
    if (!gaps.isEmpty()) missing << ui(u"Fehlende Rollen: %1"_s, u"Missing rolls: %1"_s, gaps.join(u", "_s));
    return missing;
}
