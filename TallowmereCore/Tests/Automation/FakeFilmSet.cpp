/*
 * Plays a film set for tests of the card queue: cards, drives and the ends of copies live in
 * memory, while an AutomationController works on them with a History and a ProjectStore. A card
 * goes through insert() and answer() into the queue, whose prepare and run steps call Readers
 * instead of a disk; run blocks there until endCopy() leaves a result. look() carries what the
 * queue has done back into the cards, the history and the callbacks. Set the callbacks before
 * inserting a card, since calling an empty std::function throws.
 */
#include "FakeFilmSet.h"

#include <QCoreApplication>
#include <condition_variable>

#include "Cards/ShootDay.h"
#include "History/CardComparison.h"
#include "History/CardDays.h"
#include "History/FileDates.h"
#include "Kit/TestClock.h"
#include "Scan/Fingerprint.h"
#include "Support/IssueCode.h"

using namespace std::chrono_literals;

namespace {

// A clip's date tells which one it is.
constexpr qint64 firstDate = 1'000'000'000, betweenClips = 10'007;
// Only clips may have this size, because clipsIn() tells them from other files by it.
constexpr quint64 clipSize = 1'000'000;

// Turns file dates back into clip numbers, the reverse of scanOf(). Clip 3 is dated 1'000'000'000
// + 3 * 10'007 = 1'000'030'021, and the division gives 3 again. The names can't serve for this, as
// each card starts with C0001.mov.
Clips clipsIn(const QMap<QString, quint64>& files, const std::optional<QString>& dates) {
    Clips clips;
    const auto seconds = FileDates::of(files, dates);
    for (auto file = files.begin(); file != files.end(); ++file)
        if (*file == clipSize) clips << int((seconds.value(file.key()) - firstDate) / betweenClips);
    return clips;
}

// Lists a card as a reader would find it, with the clip's number hidden in its date. A card that
// can't be read well lacks one clip and names a folder as unreadable instead.
ScanResult scanOf(const FakeCard& card) {
    ScanResult scan{.root = card.path};
    const auto add = [&](const QString& path, quint64 size, qint64 date) {
        scan.files << ScannedFile{
            .relativePath = path, .size = size, .modificationDate = dateFromSeconds(firstDate + date)};
    };
    for (auto clip = card.clips.begin(); clip != card.clips.end(); ++clip)
        add(clip.key(), clipSize, betweenClips * *clip);
    if (!card.isReadable && !card.clips.isEmpty()) {
        // The map is sorted by path, so this drops the clip with the lowest name.
        // OpenCardsJudge::noteRead() leaves out the same one, and the two must agree.
        scan.files.removeFirst();
        scan.unreadable << u"DCIM"_s;
    }
    // Size and date follow nextName, so this file changes with each clip: 101 bytes on a new card,
    // 102 after its first recording.
    add(u"INDEX.XML"_s, 100 + quint64(card.nextName), card.nextName);  // which cameras write again
    return scan;
}

// Stands in for the prepare step: builds a plan from the scan and the history, and reads no disk.
PreparedCard planned(const ScanResult& scan, const VolumeInfo& volume, const QUuid& project,
                     const History& history) {
    PreparedCard card{.cardVolume = volume, .cardRoot = scan.root, .scan = scan, .projectID = project};
    CardPlan& plan = card.plan;
    plan.scan = scan;
    plan.projectID = project;
    plan.day = ShootDay::day(currentDate());
    plan.roll = plan.cardName = volume.name;
    plan.cardVolumeUUID = volume.uuid;
    plan.fingerprint = Fingerprint::compute(scan, volume.uuid);
    plan.previous = history.previousRecord(project, volume.uuid, scan);
    // A card with an earlier record keeps that record's ID and day, so the new copy continues it.
    // look() and endCopy() later find the record by this ID.
    if (plan.previous) {
        plan.day = plan.previous->day;
        plan.recordID = plan.previous->id;
        plan.holdsNothingNew = CardComparison::of(*plan.previous, scan).holdsNothingNew;
    }
    if (!scan.unreadable.isEmpty())
        card.preflight.issues << Issue(Severity::error, IssueCode("unreadable"), {});
    return card;
}

// Runs the event loop of the calling thread until the condition holds. Events are handled before
// each test of it, so work posted to this thread gets its turn even if the condition is true at
// once. After 20 seconds it throws, so that a stuck queue fails the test instead of blocking it.
void wait(const std::function<bool()>& isOver) {
    const auto deadline = std::chrono::steady_clock::now() + 20s;
    while (QCoreApplication::processEvents(), !isOver()) {
        if (std::chrono::steady_clock::now() > deadline) throw std::runtime_error("The queue hangs");
        std::this_thread::sleep_for(100us);
    }
}

// The queue hears of all that has happened.
void deliver() {
    bool isDone = false;
    MainThread::post([&] { isDone = true; });
    wait([&] { return isDone; });
}

}  // namespace

// Shared with the queue's threads.
struct FakeFilmSet::Readers {
    std::mutex lock;  // guards what follows
    std::condition_variable changed;
    QMap<QString, ScanResult> cards;      // by mount path
    QMap<QUuid, PipelineResult> results;  // of copies that end now, by record
    bool isOver = false;                  // the program was killed, and its copies with it

    // A path that was never stored gives an empty result, as operator[] adds a default one.
    ScanResult scan(const QString& root) {
        const std::lock_guard guard(lock);
        return cards[root];
    }
    // Blocks the thread of a copy until endCopy() has left a result for its record or end() sets
    // isOver. The result is taken out, so a later copy into the same record waits for one of its
    // own. After isOver without a result, a default PipelineResult comes back.
    PipelineResult copy(const QUuid& record) {
        std::unique_lock guard(lock);
        changed.wait(guard, [&] { return isOver || results.contains(record); });
        return results.take(record);
    }
};

// There are two projects because chooseNextProject() switches between the first two in the store.
FakeFilmSet::FakeFilmSet() {
    start();
    for (const char* name : {"Second unit", "Film"}) context->projects->add(Project(QString(name)), true);
}

FakeFilmSet::~FakeFilmSet() {
    end();
    TestClock::reset();
}

// Builds the program anew on the same folder, so history and projects that end() has flushed are
// there again after a restart. Readers is new each time: its isOver stays set once a program has
// ended, and copies of the new one would return at once.
void FakeFilmSet::start() {
    readers = std::make_shared<Readers>();
    context =
        std::make_shared<TallowmereContext>(std::make_shared<ProjectStore>(folder.path(u"projects.json"_s)),
                                            std::make_shared<History>(folder.path(u"history.json"_s)),
                                            std::make_shared<JobStore>(folder.path(u"Jobs"_s)), volumes,
                                            std::make_shared<SystemClock>(), nullptr);
    CardSteps steps;
    // The steps hold the shared pointers themselves and not this object, so a thread that ends
    // late still has its own Readers after start() has replaced the member.
    steps.prepare = [readers = readers, history = context->history](
                        CardPipeline&, const QString& root, const std::optional<VolumeInfo>& volume,
                        const QUuid& project, const PlanOverrides&) {
        return planned(readers->scan(root), *volume, project, *history);
    };
    steps.run = [readers = readers](CardPipeline&, const PreparedCard& card, const PipelineOptions&) {
        return readers->copy(card.plan.recordID);
    };
    queue = std::make_unique<AutomationController>(context, steps);
    queue->setAutomationOn(false);            // the test starts copies, no countdown does
    queue->setGlobal({.ejectCards = false});  // and pulls cards
    queue->start(false);
    deliver();
}

// Ends the program as if it were killed, but with its stores written. The braces release the lock
// before the queue goes, because woken copies need it to return.
void FakeFilmSet::end() {
    {
        const std::lock_guard guard(readers->lock);
        // Without this, a copy that waits in Readers::copy() would never come back, since
        // endCopy() will not be called for it any more.
        readers->isOver = true;
        readers->changed.notify_all();
    }
    context->history->flush();
    context->projects->flush();
    queue.reset();
    context.reset();
    begun.clear();
}

// look() comes first, while there is still a queue to ask, so that the callbacks hear of the last
// reads and copies. The cards are pulled between end() and start(), so neither program sees them
// go.
void FakeFilmSet::restart() {
    look();
    end();
    for (int i = 0; i < int(cards.size()); ++i)
        if (cards[i].isInserted()) pull(i);
    start();
}

// As the screens do it.
void FakeFilmSet::chooseNextProject() {
    ProjectStore& projects = *context->projects;
    projects.setActive(projects.projects()[projects.projects()[0].id == projects.active()->id ? 1 : 0].id);
    // A list of its own keeps the loop valid whatever prepare() does to the queue's items.
    const QList<CardItemPtr> items = queue->items();
    for (const CardItemPtr& item : items) {
        // Cards that are being copied or have a result keep their project. One that failed without
        // a result never got as far as a copy, so it is prepared again.
        const CardState& card = item->state();
        if (card.stage == PipelineStage::waiting || card.stage == PipelineStage::detected ||
            (card.stage == PipelineStage::failed && !card.result))
            queue->prepare(item);
    }
}

// Counts drives and not folders: a clip that lies in two folders of one drive counts once.
int FakeFilmSet::drivesWith(int clip) const {
    return int(std::ranges::count_if(drives, [&](const FakeDrive& drive) {
        return std::ranges::any_of(drive.folders, [&](const Clips& held) { return held.contains(clip); });
    }));
}

Clips FakeFilmSet::clipsOf(const CardRecord& record) {
    return clipsIn(record.files, record.fileDates) +
           clipsIn(record.startedFiles.value_or(QMap<QString, quint64>()), record.startedDates);
}

Clips FakeFilmSet::clipsOf(const CardSight& sight) {
    return clipsIn(sight.files, sight.fileDates);
}

// --- cards ------------------------------------------------------------------------------------------------

int FakeFilmSet::record(int index) {
    // Numbers run on across all cards, names only within one. If A records first and B second,
    // both have a C0001.mov, with clips 1 and 2.
    FakeCard& card = cards[index];
    card.clips[u"C%1.mov"_s.arg(card.nextName++, 4, 10, '0'_L1)] = ++clips;
    return clips;
}

// There is no such folder. So to the program, the disk is silent until answer().
void FakeFilmSet::insert(int index) {
    // Two volumes of the same name need different paths: the second PLAIN is mounted at
    // /media/film-set/PLAIN1. The disk is named by the card's index, by which pull() and copying()
    // find it again, and each visit brings a new medium number.
    FakeCard& card = cards[index];
    QString path = u"/media/film-set/"_s + card.name;
    while (std::ranges::count(cards, path, &FakeCard::path) > 0) path += u'1';
    card.path = path;
    card.isRead = false;
    disks.add({.name = QString::number(index),
               .medium = quint64(++visits),
               .volumeName = card.name,
               .volumeUUID = card.volumeUUID,
               .mountPath = path});
    deliver();
    onInserted(index);
}

// Returns false, and changes nothing, while an unfinished item for this mount path is still in the
// queue. A drive that nobody chose gets no item; only its sights are brought up to date.
bool FakeFilmSet::answer(int index, bool isChosen) {
    FakeCard& card = cards[index];
    const ScanResult scan = scanOf(card);
    quint64 free = 1000 * clipSize - scan.totalBytes();
    for (const int clip : card.clips) free -= quint64(clip);  // no two cards are equally full
    const VolumeInfo volume{.mountPath = card.path,
                            .name = card.name,
                            .uuid = card.volumeUUID,
                            .bsdName = QString::number(index),
                            .isRemovable = true,
                            .capacity = 1000 * clipSize,
                            .available = free};
    if (card.isSSD && !isChosen) {
        // As CardArrival does it, once it has found a camera's clips on a drive.
        for (const CardSight& sight : history().seen.cards())
            if (sight.volumeUUID == card.volumeUUID && sight.isInserted())
                CardBoard(context, {}).see(volume, scan.files, sight.id);
        card.isRead = true;
        onRead(index);
        return true;
    }
    const auto isOpen = [&](const CardItemPtr& item) {
        return item->state().mountPath == card.path && !item->state().isFinished();
    };
    if (std::ranges::any_of(queue->items(), isOpen)) return false;
    volumes->set(volume);
    {
        // The scan must be in place before addManually(), as the prepare step asks for it by mount
        // path, and the lock is needed because other threads read the map.
        const std::lock_guard guard(readers->lock);
        readers->cards[card.path] = scan;
    }
    const qsizetype before = queue->items().size();
    queue->addManually(card.path);
    wait([&] { return queue->items().size() > before; });
    // Relies on the queue putting its newest item first.
    card.item = queue->items().first();
    return true;
}

// Path and item are cleared last, because look() still needs the item to report a card that was
// read just before.
void FakeFilmSet::pull(int index) {
    FakeCard& card = cards[index];
    volumes->remove(card.path);
    disks.remove(QString::number(index));
    deliver();
    if (queue) look();  // it may just have been read
    card.path.clear();
    card.item.reset();
}

// --- copies -----------------------------------------------------------------------------------------------

CardItemPtr FakeFilmSet::copying(int card) const {
    // Goes by the disk's name and not by FakeCard::item, which pull() clears although the copy may
    // still run.
    for (const CardItemPtr& item : queue->items())
        if (item->state().bsdName == QString::number(card) && item->state().isRunning()) return item;
    return nullptr;
}

// Polls the queue and reports each change once: onRead when a card is prepared, onCopying when a
// copy has begun. Calling it again without a change does nothing.
void FakeFilmSet::look() {
    for (int i = 0; i < int(cards.size()); ++i) {
        FakeCard& card = cards[i];
        if (!card.item) continue;
        if (card.item->state().stage == PipelineStage::detected)
            card.isRead = false;  // also when it is read again
        else if (card.item->state().prepared && !std::exchange(card.isRead, true))
            onRead(i);
    }
    for (const CardItemPtr& item : queue->items()) {
        // Forgetting a copy that no longer runs lets the same item count as new when it runs
        // again.
        if (!item->state().isRunning()) begun.remove(item->id());
        if (!item->state().isRunning() || begun.contains(item->id())) continue;
        begun << item->id();
        // As CardRun stores it at the beginning.
        const PreparedCard& card = *item->state().prepared;
        const CardPlan& plan = card.plan;
        // A record that exists already is extended, and its files stay beside the new
        // startedFiles. Thus clipsOf(record) holds both the earlier clips and those on their way.
        CardRecord record = history().record(plan.recordID).value_or(CardRecord{.id = plan.recordID});
        record.projectID = card.projectID;
        record.cardVolumeUUID = plan.cardVolumeUUID;
        record.cardName = plan.cardName;
        record.fingerprint = plan.fingerprint;
        record.roll = plan.roll;
        record.day = plan.day;
        record.status = CardStatus::copying;
        record.startedFiles = card.scan.sizes();
        record.startedDates = FileDates::pack(FileDates::of(card.scan));
        record.begunAs = history().nextEvent();
        const QString today = ShootDay::day(currentDate());
        if (!CardDays(today).contain(record))
            record.furtherDays = record.furtherDays.value_or(QList<QString>()) << today;
        history().upsertKeepingUserEdits(record);
        onCopying(clipsOf(record));
    }
}

// A queued card counts as busy only while nothing runs. Behind a running copy it would wait for
// endCopy(), which only the test calls, so waiting for it here would run into the deadline.
void FakeFilmSet::settle() {
    const auto isRunning = [](const CardItemPtr& item) { return item->state().isRunning(); };
    const auto isBusy = [&](const CardItemPtr& item) {
        const CardState& card = item->state();
        return card.stage == PipelineStage::detected || card.checkingExisting ||
               (card.queued && std::ranges::none_of(queue->items(), isRunning));
    };
    look();
    wait([&] {
        look();
        return std::ranges::none_of(queue->items(), isBusy);
    });
}

bool FakeFilmSet::endCopy(int index, int count, CardStatus status) {
    // This makes sure that a copy which has just begun has its record, which is dereferenced
    // below.
    look();
    const CardItemPtr item = copying(index);
    if (!item) return false;
    const PreparedCard card = *item->state().prepared;
    CardRecord record = *history().record(card.plan.recordID);
    record.status = count > 0 ? status : CardStatus::partial;
    record.wasStopped = count > 0 ? std::nullopt : std::optional(true);
    // A finished copy moves its clips from startedFiles to files and lists its drives anew. A
    // stopped one keeps startedFiles, so its clips still count as begun.
    if (count > 0) {
        record.startedFiles.reset();
        record.startedDates.reset();
        record.secondReadDone = true;
        record.files = card.scan.sizes();
        record.fileDates = FileDates::pack(FileDates::of(card.scan));
        record.copies.clear();
    } else {
        queue->cancel(item, true);
    }
    for (FakeDrive& drive : drives) {
        // Serves the first drives in order: with a count of 2, FILM_A and FILM_B get the clips and
        // FILM_C ends the loop. With 0 it ends at once.
        if (--count < 0) break;
        drive.folders[record.id] += clipsOf(record);
        record.copies << VerifiedCopy{.volumeUUID = drive.name,
                                      .volumeName = drive.name,
                                      .physicalIdentity = u"disk:"_s + drive.name,
                                      .rollPath = u"/drives/%1/%2"_s.arg(drive.name, record.id.toString()),
                                      .pathInVolume = record.id.toString(),
                                      .verifiedAt = currentDate()};
    }
    // The history must have the record before the result wakes the copy's thread. The result is
    // read back from there, so it includes what the history kept of a user's edits.
    history().upsertKeepingUserEdits(record);
    {
        const std::lock_guard guard(readers->lock);
        readers->results[record.id] = {.record = *history().record(record.id)};
        readers->changed.notify_all();
    }
    wait([&] { return !item->state().isRunning(); });
    return true;
}

// Returns false if the card can't enter the queue now, or if its copy does not run, say because
// another one does. A card that is already inserted keeps its reader, good or bad.
bool FakeFilmSet::copy(int index, int drives) {
    FakeCard& card = cards[index];
    if (!card.isInserted()) {
        card.isReadable = true;
        insert(index);
    }
    if (!card.item && !answer(index, true)) return false;
    settle();
    if (card.item->state().stage == PipelineStage::waiting) queue->copyAnyway(card.item);
    // Needed again because copyAnyway() only asks for the copy; endCopy() finds it once it runs.
    settle();
    const bool isCopied = endCopy(index, drives);
    settle();
    return isCopied;
}

// Removes the folder and tells the history that the copy was looked for and not found. The record
// must exist.
void FakeFilmSet::lose(FakeDrive& drive, const QUuid& id) {
    drive.folders.remove(id);
    const CardRecord record = *history().record(id);
    for (const VerifiedCopy& copy : record.copies)
        if (copy.volumeUUID == drive.name) history().noteLooks({{id, copy, false}});
}
