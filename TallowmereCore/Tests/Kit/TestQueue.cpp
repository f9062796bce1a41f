/*
 * Runs the real card queue with made-up volumes and copies. The controller calls prepare and run
 * functions that lead to Offloads, where the test has laid down what each card holds. A copy is
 * only a thread that waits there: tell() passes events to its pipeline, and finish() stores the
 * result that lets it return. Offloads is shared between the test and those threads, so its maps
 * are used under its lock.
 */
#include "Kit/TestQueue.h"

#include <QDir>
#include <condition_variable>

#include "Kit/Eventually.h"
#include "Volumes/PhysicalIdentity.h"
#include "Volumes/VolumeHolding.h"

QList<VolumeInfo> FakeVolumes::mountedVolumes() {
    ++listings;
    const std::lock_guard guard(lock);
    return volumes.values();
}

std::optional<VolumeInfo> FakeVolumes::volumeFor(const QString& path) {
    // Takes no lock here, because mountedVolumes() does and a std::mutex can't be locked twice by
    // one thread. The call also counts as a listing.
    return volumeHolding(path, mountedVolumes());
}

std::optional<VolumeInfo> FakeVolumes::info(const QString& mountPath) {
    const std::lock_guard guard(lock);
    return volumes.contains(mountPath) ? std::optional(volumes[mountPath]) : std::nullopt;
}

VolumeInfo FakeVolumes::connect(const Drive& drive) {
    // The table ID is part of the mount path, so drives of one name with different table IDs have
    // separate folders. "FILM" alone ends in "TABLE-FILM/FILM".
    const QString table = drive.tableID.isEmpty() ? "TABLE-" + drive.name : drive.tableID;
    VolumeInfo volume;
    volume.name = drive.name;
    volume.uuid = drive.uuid.isEmpty() ? drive.name : drive.uuid;
    volume.mountPath = folder.path(table + u'/' + drive.name);
    volume.physicalIdentity =
        PhysicalIdentity::ofDisk(table, drive.serial.isEmpty() ? std::nullopt : std::optional(drive.serial));
    volume.isDiskImage = true;
    volume.capacity = volume.available = 1'000'000'000'000;
    QDir().mkpath(volume.mountPath);
    const std::lock_guard guard(lock);
    // Counts connections, not drives: the same drive connected twice is first fake1, then fake2.
    volume.bsdName = u"fake%1"_s.arg(++connections);
    volume.physicalDisks = {*volume.bsdName};
    return volumes[volume.mountPath] = volume;
}

void FakeVolumes::set(const VolumeInfo& volume) {
    const std::lock_guard guard(lock);
    volumes[volume.mountPath] = volume;
}

void FakeVolumes::remove(const QString& mountPath) {
    const std::lock_guard guard(lock);
    volumes.remove(mountPath);
}

// Shared with the queue's threads.
struct TestQueue::Offloads {
    std::mutex lock;
    std::condition_variable ended;
    QMap<QString, Card> cards;  // by root, as everything here
    QMap<QString, PlanOverrides> overrides;
    QMap<QString, int> preparations;
    // The pipelines belong to the callers of run(), so a pointer is valid only while its entry is
    // here.
    QMap<QString, CardPipeline*> running;
    QMap<QString, PipelineResult> results;
    VolumeInfo drive;

    PreparedCard prepare(const QString& root, const QUuid& project, const PlanOverrides& given) {
        const std::lock_guard guard(lock);
        // A root that the test has not set gets a default card with 1000 bytes and no name.
        const Card& card = cards[root];
        overrides[root] = given;
        ++preparations[root];
        PreparedCard prepared;
        prepared.cardRoot = root;
        prepared.projectID = project;
        if (card.bytes > 0) prepared.scan.files = {{.relativePath = u"clip"_s, .size = card.bytes}};
        prepared.plan.card.kind = card.kind;
        prepared.plan.letter = card.letter;
        prepared.plan.roll = card.name;
        prepared.plan.fingerprint = u"f"_s;
        prepared.plan.rollComponents = {project.toString(), card.name};
        prepared.plan.previous = card.previous;
        // A card that was copied before keeps its record's ID, so finish() updates that record
        // instead of adding another.
        if (card.previous) prepared.plan.recordID = card.previous->id;
        prepared.plan.autoStart = true;
        prepared.destinations = {{.volume = drive}};
        if (card.problem) prepared.preflight.issues << *card.problem;
        return prepared;
    }

    PipelineResult run(CardPipeline& pipeline, const QString& root) {
        std::unique_lock guard(lock);
        running[root] = &pipeline;
        // Waiting releases the lock, so the test can still call tell() and finish(). A result that
        // is already there ends the wait at once.
        ended.wait(guard, [&] { return results.contains(root); });
        running.remove(root);
        // Takes the result out, so that a second copy of the same card waits for its own.
        return results.take(root);
    }
};

// The controller is declared last: it is built from the context and the offloads and is destroyed
// before them. Its functions hold their own pointer to the offloads, which therefore live as long
// as they do.
TestQueue::TestQueue()
    : context(
          std::make_shared<TallowmereContext>(std::make_shared<ProjectStore>(folder.path(u"projects.json"_s)),
                                              std::make_shared<History>(folder.path(u"history.json"_s)),
                                              std::make_shared<JobStore>(folder.path(u"Jobs"_s)), volumes,
                                              std::make_shared<SystemClock>(), nullptr)),
      offloads(std::make_shared<Offloads>()),
      controller(
          context,
          {.prepare =
               [offloads = offloads](CardPipeline&, const QString& root, const std::optional<VolumeInfo>&,
                                     const QUuid& project, const PlanOverrides& overrides) {
                   return offloads->prepare(root, project, overrides);
               },
           .run = [offloads = offloads](
                      CardPipeline& pipeline, const PreparedCard& card,
                      const PipelineOptions&) { return offloads->run(pipeline, card.cardRoot); },
           .pause = std::chrono::milliseconds(100)}) {
    drive.mountPath = folder.path(u"drive"_s);
    drive.name = u"FILM_A"_s;
    drive.uuid = u"DRIVE"_s;
    drive.physicalIdentity = u"disk:1"_s;
    // A card with the default 1000 bytes takes 10 percent of it.
    drive.capacity = 10'000;
    drive.available = 10'000;
    drive.isReadOnly = true;  // the queue itself does not choose it
    QDir().mkpath(drive.mountPath);
    offloads->drive = drive;
    volumes->set(drive);
    context->projects->add(project, true);
    controller.setAutomationOn(false);
}

void TestQueue::set(const Card& card) {
    const std::lock_guard guard(offloads->lock);
    offloads->cards[folder.path(card.name)] = card;
}

// The card's content is set first, since the queue may prepare it as soon as it is added. The new
// item is expected at the front of the list; if the list does not grow, this throws.
CardItemPtr TestQueue::add(const Card& card) {
    set(card);
    const qsizetype before = controller.items().size();
    controller.addManually(folder.path(card.name));
    if (!happens([&] { return controller.items().size() > before; }))
        throw std::runtime_error("The card does not come");
    return settled(controller.items().first());
}

CardItemPtr TestQueue::settled(const CardItemPtr& card) {
    const bool isSettled = happens([&] {
        const CardState& state = card->state();
        return state.stage != PipelineStage::detected && !state.checkingExisting;
    });
    if (!isSettled) throw std::runtime_error("The card is not prepared");
    return card;
}

PlanOverrides TestQueue::overrides(const CardItemPtr& card) {
    const std::lock_guard guard(offloads->lock);
    return offloads->overrides[card->state().mountPath];
}

// Stays 0 for a card that was never prepared. A test can compare two values to see whether a
// change led to a new preparation.
int TestQueue::preparations(const CardItemPtr& card) {
    const std::lock_guard guard(offloads->lock);
    return offloads->preparations[card->state().mountPath];
}

bool TestQueue::isCopying(const CardItemPtr& card) {
    // Events are handled before the lock is taken, so a handler may itself need the lock.
    QCoreApplication::processEvents();
    const std::lock_guard guard(offloads->lock);
    return offloads->running.contains(card->state().mountPath);
}

// The test must have started the copy, for this waits until it runs.
void TestQueue::tell(const CardItemPtr& card, const PipelineEvent& event) {
    happens([&] { return isCopying(card); });
    std::function<void(const PipelineEvent&)> tell;
    {
        const std::lock_guard guard(offloads->lock);
        // Copied under the lock but called without it, so that whatever the event sets off can use
        // the offloads.
        tell = offloads->running[card->state().mountPath]->onEvent;
    }
    tell(event);
    QCoreApplication::processEvents();
}

void TestQueue::finish(const CardItemPtr& card, CardStatus status, const QList<Issue>& issues,
                       const JobState& job) {
    happens([&] { return isCopying(card); });
    PipelineResult result;
    result.record.id = card->state().prepared->plan.recordID;
    result.record.projectID = project.id;
    result.record.roll = card->state().roll();
    result.record.status = status;
    result.record.secondReadDone = true;
    // The record is the same for all cards: one clip of 1000 bytes and two copies, whatever the
    // card's size or the queue's drive.
    result.record.files = {{u"clip"_s, 1000}};
    for (const char* drive : {"A", "B"})
        result.record.copies << VerifiedCopy{
            .volumeName = drive, .physicalIdentity = drive, .rollPath = drive};
    result.issues = result.record.issues = issues;
    result.job = job;
    // The history has the record before the copy returns, so it is there when the queue handles
    // the result.
    context->history->upsert(result.record);
    {
        const std::lock_guard guard(offloads->lock);
        offloads->results[card->state().mountPath] = result;
        // Wakes all waiting copies, because they share one condition; each looks for its own root
        // and the others go on waiting.
        offloads->ended.notify_all();
    }
    // Returns once the queue has taken over the result, so the test can check the card's state
    // right after.
    happens([&] { return card->state().result.has_value(); });
}
