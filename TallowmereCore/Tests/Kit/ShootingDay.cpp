/*
 * Plays a backup station for the remote without copying anything. Cards are entries in a list, and
 * advance() moves them on in simulated time, from countdown and preflight through copying and
 * verifying to done or failed. The phone's commands change the phase of an entry, and snapshot()
 * shows the same entries as cards while they are queued and as jobs afterwards. Methods that are
 * called from outside and touch the entries take the lock; helpers such as enter(), find() and
 * isBusy() rely on the caller holding it. Stills and metadata, in contrast, come from real files.
 */
#include "Kit/ShootingDay.h"

#include "Kit/Command.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"
#include "Kit/TestReports.h"
#include "Metadata/MediaInspector.h"
#include "Reports/ReportHTML.h"

namespace {

constexpr double countdown = 10;        // seconds
// A card of 40 GB copies in 100 s and verifies in 50 s; one step of advance() copies 100 MB.
constexpr double bytesPerSecond = 4e8;  // of the copy; reading back takes half as long
constexpr double briefly = 2;           // every other step

const QStringList targets{u"BACKUP 1"_s, u"BACKUP 2"_s};

// "BACKUP 1" becomes "BACKUP-1". The name is copied first because replace() changes the string in
// place.
QString targetID(const QString& name) {
    return QString(name).replace(u' ', u'-');
}

// The window's word for a card, its look, and what happens to it now.
struct Words {
    // `step` stays empty where nothing is being done to the card: in the countdown, when it is
    // done and after a failure.
    QString status, look;
    std::optional<QString> step = std::nullopt;
};
// Several phases share a word and a look, and the step tells them apart: preflight reads as
// copying, testing and reporting as verifying. `seconds` matters to the countdown alone.
Words wordsOf(RemotePhase phase, qint64 seconds) {
    const QString copying = RL(u"Kopiert"_s, u"Copying"_s);
    const QString checking = RL(u"Prüft"_s, u"Verifying"_s);
    switch (phase) {
        case RemotePhase::countdown:
            return {RL(text("Startet in %1 s", "Starts in %1 s", seconds)), u"countdown"_s};
        case RemotePhase::preflight:
            return {copying, u"copying"_s, RL(u"Vorbereiten"_s, u"Preparing"_s)};
        case RemotePhase::copying:
            return {copying, u"copying"_s, RL(u"Kopieren"_s, u"Copying"_s)};
        case RemotePhase::verifying:
            return {checking, u"verifying"_s, RL(u"Prüfen"_s, u"Verifying"_s)};
        case RemotePhase::testing:
            return {checking, u"verifying"_s,
                    RL(u"Gesichert. Clips prüfen 3 / 24"_s, u"Backed up. Checking clips 3 / 24"_s)};
        case RemotePhase::reporting:
            return {checking, u"verifying"_s,
                    RL(u"Abschluss: Prüfliste und Bericht"_s, u"Finishing: checksum list and report"_s)};
        case RemotePhase::done:
            return {RL(u"Darf formatiert werden"_s, u"Safe to format"_s), u"safe"_s};
        // Any phase without a case of its own warns against formatting. Queued cards don't get
        // here, since snapshot() describes them with waiting().
        default:
            return {RL(u"Nicht formatieren"_s, u"Do not format"_s), u"error"_s};
    }
}

}  // namespace

ShootingDay::ShootingDay(const QString& card, const QString& backup) : card(card), backup(backup) {}

// The id that is returned names the entry both as a card and as a job. The parameter hides the
// member `card`, which is the folder that browseRoots() offers.
QString ShootingDay::insert(const Card& card) {
    const std::lock_guard guard(lock);
    Entry entry{card, QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper()};
    // A card whose camera has no name yet must not start by itself, so it gets no countdown even
    // with `automatik` on.
    if (automatik && !card.needsCamera) entry.phase = RemotePhase::countdown;
    entries << entry;
    return entry.id;
}

// Works in any phase, even in the middle of a copy: the entry just disappears, and later commands
// with its id throw "not found". An unknown id changes nothing.
void ShootingDay::eject(const QString& id) {
    const std::lock_guard guard(lock);
    entries.removeIf([&](const Entry& entry) { return entry.id == id; });
}

// True from preflight until a card is done or has failed. Cards that are queued or counting down
// don't count, so several can count down while one is copied.
bool ShootingDay::isBusy() const {
    return std::any_of(entries.begin(), entries.end(), [](const Entry& entry) {
        return isActive(entry.phase) && entry.phase != RemotePhase::queued &&
               entry.phase != RemotePhase::countdown;
    });
}

// Phase changes after insert() go through here, because `seconds` must start again at 0: advance()
// and job() measure the time within a phase with it. The start is stamped at preflight, so a
// countdown isn't part of the duration. A cancelled card leaves no message, a failed one does.
void ShootingDay::enter(Entry& entry, RemotePhase phase) {
    entry.phase = phase;
    entry.seconds = 0;
    if (phase == RemotePhase::preflight) entry.startedAt = now;
    if (!isActive(phase)) entry.finishedAt = now;
    if (phase == RemotePhase::failed)
        messages << RemoteMessage{
            RemoteMessage::Level::error,
            RL(text("BACKUP 2 wurde während der Kopie von %1 getrennt.",
                    "BACKUP 2 was disconnected while %1 was being copied.", entry.card.name)),
            now};
}

// Goes in steps of a quarter second and rounds a rest up: 1.1 s takes 5 steps and lasts 1.25 s.
// One long call can carry a card through several phases, as each step tests the thresholds again.
// The lock is held throughout, so no snapshot sees the states between.
void ShootingDay::advance(double seconds) {
    const std::lock_guard guard(lock);
    for (constexpr double step = 0.25; seconds > 0; seconds -= step) {
        // All times in the state come from this clock, which moves only here, so tests don't have
        // to wait.
        now += std::chrono::duration<double>(step);
        for (Entry& entry : entries) {
            entry.seconds += step;
            switch (entry.phase) {
                case RemotePhase::countdown:
                    // A countdown that has run out waits here while another card is copied. If two
                    // run out in the same step, the earlier entry starts and makes isBusy() true
                    // for the later one.
                    if (entry.seconds >= countdown && !isBusy()) enter(entry, RemotePhase::preflight);
                    break;
                case RemotePhase::preflight:
                    if (entry.seconds >= briefly) enter(entry, RemotePhase::copying);
                    break;
                case RemotePhase::copying:
                    entry.copied = std::min(entry.copied + bytesPerSecond * step, double(entry.card.bytes));
                    // The failure is tested before the end, so it also strikes a card that is
                    // copied in a single step. A failing card of 40 GB stops at 24.1 GB, the first
                    // step beyond 60 %.
                    if (entry.card.fails && entry.copied > 0.6 * double(entry.card.bytes))
                        enter(entry, RemotePhase::failed);
                    else if (entry.copied >= double(entry.card.bytes))
                        enter(entry, RemotePhase::verifying);
                    break;
                case RemotePhase::verifying:
                    // 40 GB at 400 MB/s would take 100 s; half of that is 50 s.
                    if (entry.seconds >= double(entry.card.bytes) / bytesPerSecond / 2)
                        enter(entry, RemotePhase::testing);
                    break;
                case RemotePhase::testing:
                    if (entry.seconds >= briefly) enter(entry, RemotePhase::reporting);
                    break;
                case RemotePhase::reporting:
                    if (entry.seconds >= briefly) enter(entry, RemotePhase::done);
                    break;
                // Queued, cancelled, failed and finished cards stay as they are until a command or
                // eject() changes them.
                default:
                    break;
            }
        }
    }
}

// Describes a queued card. A note marks the card as backed up before, and the new clips, the
// note's level and the other label for the start button all hang on it. Without a roll, the card's
// name is shown instead.
RemoteCard ShootingDay::waiting(const Entry& entry) const {
    const Card& card = entry.card;
    const bool isKnown = !card.note.isEmpty();
    return {
        .id = entry.id,
        .volumeName = card.name,
        .kind = card.kind,
        .camera = card.needsCamera ? std::nullopt : std::optional(card.camera),
        .model = card.model.isEmpty() ? std::nullopt : std::optional(card.model),
        .roll = card.roll.isEmpty() ? card.name : card.roll,
        .sizeBytes = card.bytes,
        .clipCount = 24,
        .alreadyBackedUp = isKnown,
        .newClips = isKnown ? std::optional<qint64>(3) : std::nullopt,
        .targetPath = u"DAY 03/%1/%2"_s.arg(card.camera, card.name),
        .startable = !card.needsCamera,
        .notStartableReason = card.needsCamera
                                  ? std::optional(RL(u"Die Kamera muss am Mac noch benannt werden."_s,
                                                     u"The camera still has to be named on the Mac."_s))
                                  : std::nullopt,
        .backupNote = isKnown ? std::optional(card.note) : std::nullopt,
        .backupNoteLevel = isKnown ? std::optional(u"info"_s) : std::nullopt,
        .startLabel =
            isKnown ? std::optional(RL(u"Neue Clips sichern"_s, u"Back up new clips"_s)) : std::nullopt,
        .statusText = RL(u"Wartet"_s, u"Waiting"_s),
        .look = u"ready"_s,
    };
}

// Describes an entry that has left the queue. The size of the card must be above 0, because
// progress and file count divide by it. Copying fills the first 66 % of the progress: 20 of 40 GB
// give 0.33 and 24 of 48 files.
RemoteJob ShootingDay::job(const Entry& entry) const {
    using State = RemoteJobTarget::State;
    const double total = double(entry.card.bytes);
    const bool isCopying = entry.phase == RemotePhase::copying;
    const bool isDone = entry.phase == RemotePhase::done;
    RemoteJob job{
        .id = entry.id,
        .cardID = entry.id,
        .cardName = entry.card.name,
        .camera = entry.card.camera,
        .roll = entry.card.roll.isEmpty() ? entry.card.name : entry.card.roll,
        .phase = entry.phase,
        .progress = isDone ? 1 : 0.66 * entry.copied / total,
        .bytesDone = qint64(entry.copied),
        .bytesTotal = entry.card.bytes,
        .filesDone = qint64(48 * entry.copied / total),
        .filesTotal = 48,
        .safeToFormat = isDone,
        .startedAt = entry.startedAt,
        .finishedAt = entry.finishedAt,
        .hasReport = isDone,
    };
    // Rounded up, so that 0 appears only once the time is over: 9.75 s left read as 10. It stays
    // at 0 while the card waits for another copy.
    if (entry.phase == RemotePhase::countdown)
        job.countdownSeconds = qint64(std::ceil(std::max(0.0, countdown - entry.seconds)));
    const Words words = wordsOf(entry.phase, job.countdownSeconds.value_or(0));
    job.statusText = words.status;
    job.look = words.look;
    job.step = words.step;
    if (!isActive(entry.phase) && !isDone) job.canRetry = true;
    if (isCopying) {
        job.bytesPerSecond = bytesPerSecond;
        // The rest of the copy and the whole verification: with 20 of 40 GB copied, 50 s and 50 s
        // make 100 s.
        job.etaSeconds = std::ceil((total - entry.copied) / bytesPerSecond + total / bytesPerSecond / 2);
        // Two files count as one clip. With 24 files done, card "A001" shows "A001C013.MOV"; the
        // last one is number 024, as the phase changes once all 48 are done.
        job.currentFile =
            u"%1C%2.MOV"_s.arg(entry.card.name).arg(1 + job.filesDone / 2, 3, 10, QLatin1Char('0'));
    }
    // 40 GB after 25 s of verifying give 0.66 + 0.3 × 0.5 = 0.81. The formula ends at 0.96; the
    // cap keeps it below the 0.97 of the next phases.
    if (entry.phase == RemotePhase::verifying)
        job.progress = std::min(0.95, 0.66 + 0.3 * entry.seconds * bytesPerSecond * 2 / total);
    if (entry.phase == RemotePhase::testing || entry.phase == RemotePhase::reporting) job.progress = 0.97;
    if (entry.phase == RemotePhase::failed)
        job.errors << RL(u"BACKUP 2 wurde während der Kopie getrennt."_s,
                         u"BACKUP 2 was disconnected during the copy."_s);
    for (const QString& name : targets) {
        // The order of the tests matters: a finished card isn't active either and would read as
        // failed. The comparison with `copying` relies on the later phases standing after it in
        // RemotePhase.
        const State state = isDone                                            ? State::verified
                            : !isActive(entry.phase)                          ? State::failed
                            : isCopying || entry.phase > RemotePhase::copying ? State::running
                                                                              : State::waiting;
        job.targets << RemoteJobTarget{targetID(name), name, state, isDone ? 1 : entry.copied / total,
                                       isCopying ? std::optional(bytesPerSecond) : std::nullopt};
    }
    return job;
}

// Builds the whole state under one lock, so that cards, jobs and light belong to the same moment.
RemoteState ShootingDay::snapshot() {
    const std::lock_guard guard(lock);
    RemoteState state{
        .serverTime = now,
        .hostName = u"DIT-Cart"_s,
        .appVersion = u"1.0"_s,
        .automatik = automatik,
        .project = RemoteProject{u"P"_s, u"Nordlicht"_s, u"03"_s, u"2026-03-01"_s},
        .messages = messages,
    };
    for (const QString& name : targets)
        state.targets << RemoteTarget{targetID(name),    name, true, 1'240'000'000'000,
                                      4'000'000'000'000, 18,   false};
    bool isFailed = false;
    // Stays true without entries, so the light has to ask for an empty list before it asks for
    // this.
    bool isSafe = true;
    for (const Entry& entry : entries) {
        if (entry.phase == RemotePhase::queued)
            state.cards << waiting(entry);
        else
            state.jobs << job(entry);
        isFailed |= entry.phase == RemotePhase::failed;
        isSafe &= entry.phase == RemotePhase::done;
    }
    const bool isRunning = std::any_of(state.jobs.begin(), state.jobs.end(),
                                       [](const RemoteJob& job) { return isActive(job.phase); });
    // The worst news wins: a failed card shows red even while another is being copied. Finished
    // cards beside a queued one give yellow. The text below must test in the same order, or it
    // would contradict the light.
    state.light = isFailed          ? RemoteLight::red
                  : isRunning       ? RemoteLight::blue
                  : entries.empty() ? RemoteLight::grey
                  : isSafe          ? RemoteLight::green
                                    : RemoteLight::yellow;
    state.lightText = isFailed          ? RL(u"Fehler bei einer Karte"_s, u"A card has a problem"_s)
                      : isRunning       ? RL(u"Sicherung läuft"_s, u"Backup running"_s)
                      : entries.empty() ? RL(u"Keine Karte"_s, u"No card"_s)
                      : isSafe          ? RL(u"Alles gesichert"_s, u"Everything is backed up"_s)
                                        : RL(u"Eine Karte wartet"_s, u"A card is waiting"_s);
    return revision.stamp(state);
}

// The reference points into the list, so it may be used only while the caller holds the lock;
// insert() and eject() change the list. Throws for an unknown id, which spares callers a check.
ShootingDay::Entry& ShootingDay::find(const QString& id) {
    for (Entry& entry : entries)
        if (entry.id == id) return entry;
    throw RemoteError::notFound(RL(u"Diese Karte ist nicht mehr da."_s, u"This card is gone."_s));
}

// Takes a queued card straight to preflight, without a countdown. The missing camera is tested
// first, so the phone learns the reason that waiting() gives as well.
void ShootingDay::startCard(const QString& volumeID, const RemoteStartOptions& options) {
    const std::lock_guard guard(lock);
    Entry& entry = find(volumeID);
    if (entry.card.needsCamera)
        throw RemoteError::rejected(RL(u"Die Kamera muss am Mac noch benannt werden."_s,
                                       u"The camera still has to be named on the Mac."_s));
    if (entry.phase != RemotePhase::queued || isBusy())
        throw RemoteError::rejected(RL(u"Es läuft schon eine Kopie."_s, u"A copy is already running."_s));
    entry.options = options;
    enter(entry, RemotePhase::preflight);
}

// The entry stays as a cancelled job, which retryJob() can put back into the queue.
void ShootingDay::cancelJob(const QString& id) {
    const std::lock_guard guard(lock);
    Entry& entry = find(id);
    if (entry.phase != RemotePhase::countdown)
        throw RemoteError::rejected(RL(u"Eine laufende Kopie lässt sich nur am Mac abbrechen."_s,
                                       u"A running copy can only be cancelled on the Mac."_s));
    enter(entry, RemotePhase::cancelled);
}

// Unlike cancelJob(), this makes the job a waiting card again. If the countdown has already ended,
// nothing happens and no error reaches the phone.
void ShootingDay::stopCountdown(const QString& jobID) {
    const std::lock_guard guard(lock);
    Entry& entry = find(jobID);
    if (entry.phase == RemotePhase::countdown) enter(entry, RemotePhase::queued);
}

// Also rejects a countdown that has just run out by itself, since its phase has moved on by then.
void ShootingDay::startNow(const QString& jobID) {
    const std::lock_guard guard(lock);
    Entry& entry = find(jobID);
    if (entry.phase != RemotePhase::countdown || isBusy())
        throw RemoteError::rejected(RL(u"Es läuft schon eine Kopie."_s, u"A copy is already running."_s));
    enter(entry, RemotePhase::preflight);
}

// The card goes back to the queue, not into a countdown, and waits for startCard() even with
// `automatik` on.
void ShootingDay::retryJob(const QString& id) {
    const std::lock_guard guard(lock);
    Entry& entry = find(id);
    if (entry.phase != RemotePhase::failed && entry.phase != RemotePhase::cancelled) return;
    // The failure strikes once, so the second try succeeds. It copies from the beginning, and the
    // old times must go because job() would still show them.
    entry.card.fails = false;
    entry.copied = 0;
    entry.startedAt = entry.finishedAt = std::nullopt;
    enter(entry, RemotePhase::queued);
}

// Matters to cards inserted from now on. Countdowns that are running go on, and queued cards stay
// queued.
void ShootingDay::setAutomatik(bool on) {
    const std::lock_guard guard(lock);
    automatik = on;
}

// One card and one target with fixed ids, whatever has been inserted; what lies below them are
// real folders.
QList<RemoteBrowseRoot> ShootingDay::browseRoots() {
    return {{u"card-1"_s, u"A001"_s, RemoteBrowseRoot::Kind::card, card},
            {u"target-1"_s, targets[0], RemoteBrowseRoot::Kind::target, backup}};
}

std::optional<QByteArray> ShootingDay::still(const QString& path, int maxPixel) {
    try {
        // Fits the picture into a square and keeps its shape: 1920 × 1080 with 480 becomes 480 ×
        // 270. The one argument replaces both "%1".
        const QString scale = u"scale=%1:%1:force_original_aspect_ratio=decrease"_s.arg(maxPixel);
        return runTool("ffmpeg",
                       {"-v", "error", "-i", path, "-frames:v", "1", "-vf", scale, "-f", "mjpeg", "-"});
    } catch (const std::exception&) {
        // An exception means that there is no still, and doesn't reach the caller.
        return std::nullopt;
    }
}

QList<RemoteMetadataField> ShootingDay::clipMetadata(const QString& path) {
    const ClipMetadata clip = MediaInspector::read(path);
    QList<RemoteMetadataField> rows;
    // Leaves out rows without a value, so the phone lists just what the clip really tells.
    const auto add = [&](const QString& de, const QString& en, const QString& value) {
        if (!value.isEmpty()) rows << RemoteMetadataField{RL(de, en), value};
    };
    add(u"Codec"_s, u"Codec"_s, clip.codecName.value_or(QString()));
    if (clip.width && clip.height)
        add(u"Auflösung"_s, u"Resolution"_s, u"%1 × %2"_s.arg(*clip.width).arg(*clip.height));
    if (clip.fps) add(u"Bildrate"_s, u"Frame rate"_s, u"%1 fps"_s.arg(*clip.fps));
    if (clip.durationSeconds) add(u"Dauer"_s, u"Duration"_s, u"%1 s"_s.arg(*clip.durationSeconds));
    return rows;
}

// Returns the path of the page, not its text. Only a finished card has one, as `hasReport` in
// job() says. The page is written again at each call, with contents from TestReports in the
// remote's language and not from the entry.
std::optional<QString> ShootingDay::reportHTML(const QString& jobID) {
    const std::lock_guard guard(lock);
    const auto entry =
        std::find_if(entries.begin(), entries.end(), [&](const auto& e) { return e.id == jobID; });
    if (entry == entries.end() || entry->phase != RemotePhase::done) return std::nullopt;
    const QString path = TestFolder::path() + u"/report-"_s + jobID + u".html"_s;
    TestFiles::write(path, ReportHTML::card(TestReports::card(6, true, remoteLanguage())).toUtf8());
    return path;
}
