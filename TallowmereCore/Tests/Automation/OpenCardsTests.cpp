#include <gtest/gtest.h>

#include <random>

#include "Automation/AutomationController.h"
#include "Cards/ShootDay.h"
#include "History/CardComparison.h"
#include "History/CardDays.h"
#include "History/FileDates.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestClock.h"
#include "Kit/TestQueue.h"
#include "Scan/Fingerprint.h"

using namespace std::chrono_literals;

// Film sets at random, without disks: cards, cameras' SSDs and drives are lists of clips, so that thousands
// of steps take a second. The judge knows which clip lies on which drive, and has one rule:
//
// A card is open while clips were seen on it that don't lie on two drives, or while nobody could read it.
// Today names it, and the light is not green, until a backup holds all of it or somebody takes it off the
// list.
//
// OPEN_CARDS_SETS takes another number of sets than the one that runs with all tests, OPEN_CARDS_SEED the
// first of them. With TMPDIR=/dev/shm, no step waits for a disk.
namespace {

int number(const char* name, int usual) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

// Each clip has a date of its own, and nothing else: cameras use the same names again.
constexpr qint64 firstDate = 1'000'000'000, betweenClips = 10'007;
constexpr quint64 clipSize = 1'000'000;

struct Medium {
    QString name;
    std::optional<QString> uuid;  // some have the same
    bool isDrive = false;         // an SSD on which cameras record
    QMap<QString, int> clips = {};
    int nextName = 1;
    bool isInserted = false;
    QUuid sight = {};  // while it is inserted
    CardItemPtr item = nullptr;

    QString key() const { return uuid.value_or(u"named "_s + name); }
    QSet<int> content() const { return {clips.begin(), clips.end()}; }
};

struct Drive {
    QString name;
    QString uuid;
    bool isConnected = true;
    QMap<QUuid, QSet<int>> folders = {};  // the clips of each record
};

// What somebody has to know of.
struct Known {
    QString card;
    int medium;
    QSet<int> clips;
    bool isRead = true;
    QUuid sight = {};                  // while nobody has read it
    std::optional<int> hiddenOn = {};  // taken off the list, when so many drives had it
    bool hasRecord = false;            // a copy of all this has begun
};

class Set {
public:
    explicit Set(unsigned seed) : generator(seed) {
        const std::optional<QString> batch = u"BATCH"_s;
        media = {{u"A"_s, u"ID_A"_s}, {u"TWIN_1"_s, batch}, {u"TWIN_2"_s, batch},
                 {u"PLAIN"_s, {}},    {u"PLAIN"_s, {}},     {u"SSD"_s, u"ID_SSD"_s, true}};
        drives = {{u"FILM_A"_s, u"DRIVE_A"_s}, {u"FILM_B"_s, u"DRIVE_B"_s}, {u"FILM_C"_s, u"DRIVE_C"_s}};
        open();
        for (const char* name : {"Film", "Second unit"})
            context->projects->add(Project(QString::fromLatin1(name)), name[0] == 'F');
        context->history->update([](HistoryData& data) { data.keepsOpen = true; });
    }
    ~Set() { TestClock::reset(); }

    QString step();
    QString endsGreen();
    QStringList falseWords();
    QString state() const;

private:
    // --- the application, with the steps of its queue that matter here ---
    void open();
    void restart();
    void come(int medium, bool atLaunch = false);
    void read(int medium, bool atLaunch = false);
    void pull(int medium);
    void leaveOut(const CardItemPtr& item);
    void begin(Medium& medium);
    void end(Medium& medium, const QList<Drive*>& to, CardStatus status, bool wasStopped = false);
    void takeOff(const KnownCard& card);
    void hideLine();
    void tidy();

    // --- the truth ---
    int drivesWith(const QSet<int>& clips) const;
    bool isOpen(const Known& known) const;
    bool isNamedBy(const Known& known, const KnownCard& card) const;
    static QSet<int> clipsOf(const QMap<QString, quint64>& files, const std::optional<QString>& dates);
    static QSet<int> clipsOf(const CardRecord& record);
    void noteRead(int medium);
    void noteTakenOff(const KnownCard& card);

    ScanResult scan(const Medium& medium) const;
    VolumeInfo volume(const Medium& medium) const;
    void lose(Drive& drive, const QUuid& folder);
    QString today() const { return board->today(); }
    int random(int below) { return int(generator() % unsigned(below)); }
    template <class List>
    auto& any(List& list) {
        return list[random(int(list.size()))];
    }

    std::mt19937 generator;
    const TemporaryFolder folder;
    const std::shared_ptr<FakeVolumes> volumes = std::make_shared<FakeVolumes>();
    ContextPtr context;
    std::unique_ptr<CardBoard> board;
    std::unique_ptr<CardStandings> standings;
    std::unique_ptr<CardList> cards;
    std::unique_ptr<AutomationController> clicks;  // what people do with cards that are not in the queue

    std::vector<Medium> media;
    std::vector<Drive> drives;
    QList<Known> known;
    int clips = 0;
    int rolls = 0;
    bool wasSetBack = false;  // the clock
};

void Set::open() {
    clicks.reset();
    cards.reset();
    standings.reset();
    board.reset();
    if (context) context->history->flush();
    if (context) context->projects->flush();
    context =
        std::make_shared<TallowmereContext>(std::make_shared<ProjectStore>(folder.path(u"projects.json"_s)),
                                            std::make_shared<History>(folder.path(u"history.json"_s)),
                                            std::make_shared<JobStore>(folder.path(u"Jobs"_s)), volumes,
                                            std::make_shared<SystemClock>(), nullptr);
    board = std::make_unique<CardBoard>(context, CardSteps());
    standings = std::make_unique<CardStandings>(*board);
    cards = std::make_unique<CardList>(*board, *standings);
    clicks = std::make_unique<AutomationController>(context);
}

void Set::restart() {
    open();
    context->history->closeInterrupted();
    context->history->seen.pullAll();
    for (int i = 0; i < int(media.size()); ++i) {
        if (!media[i].isInserted) continue;
        media[i].item = nullptr;
        come(i, true);
        read(i, true);
    }
}

ScanResult Set::scan(const Medium& medium) const {
    ScanResult scan{.root = u"/media/"_s + medium.name};
    for (auto clip = medium.clips.begin(); clip != medium.clips.end(); ++clip)
        scan.files << ScannedFile{.relativePath = clip.key(),
                                  .size = clipSize,
                                  .modificationDate = dateFromSeconds(firstDate + betweenClips * *clip)};
    scan.files << ScannedFile{.relativePath = u"INDEX.XML"_s,
                              .size = 100 + quint64(medium.nextName),
                              .modificationDate = dateFromSeconds(firstDate + medium.nextName)};
    return scan;
}

VolumeInfo Set::volume(const Medium& medium) const {
    quint64 used = scan(medium).totalBytes();
    for (const int clip : medium.clips) used += quint64(clip);  // no two cards are equally full
    return {.mountPath = u"/media/"_s + medium.name,
            .name = medium.name,
            .uuid = medium.uuid,
            .capacity = 1000 * clipSize,
            .available = 1000 * clipSize - used};
}

void Set::come(int index, bool atLaunch) {
    Medium& medium = media[index];
    medium.isInserted = true;
    medium.sight = board->see(VolumeInfo{.name = medium.name, .uuid = medium.uuid});
    if (atLaunch) return;
    known << Known{
        .card = medium.key(), .medium = index, .clips = {}, .isRead = false, .sight = medium.sight};
}

void Set::read(int index, bool atLaunch) {
    Medium& medium = media[index];
    const VolumeInfo volume = this->volume(medium);
    SeenCards& seen = context->history->seen;
    if (medium.isDrive && random(2) == 0) {  // else somebody clicks to copy it
        if (medium.clips.isEmpty())
            seen.settle(medium.sight);
        else
            medium.sight = board->see(volume, scan(medium).files, medium.sight);
        return noteRead(index);
    }
    const auto card = std::make_shared<CardItem>(volume.mountPath, std::nullopt);
    if (const auto sight = atLaunch ? seen.leftOut(volume) : std::nullopt; sight && sight->isRead) {
        if (medium.sight != sight->id) seen.settle(std::exchange(medium.sight, sight->id));
        card->change([&](CardState& state) {
            state.volume = volume;
            state.sight = sight->id;
            state.stage = PipelineStage::cancelled;
        });
        medium.item = card;
        // It is what somebody has left out, and whatever was unread and had its id.
        known.removeIf([&](const Known& one) {
            return one.card == medium.key() && !one.isRead &&
                   (one.medium == index || !media[one.medium].isInserted);
        });
        return board->insert(card, std::nullopt);
    }
    medium.sight = board->see(volume, medium.sight);
    const QUuid project = context->projects->active()->id;
    PreparedCard prepared{.cardRoot = volume.mountPath, .scan = scan(medium), .projectID = project};
    CardPlan& plan = prepared.plan;
    plan.scan = prepared.scan;
    plan.projectID = project;
    plan.cardName = medium.name;
    plan.cardVolumeUUID = medium.uuid;
    plan.fingerprint = Fingerprint::compute(plan.scan, medium.uuid);
    plan.previous = context->history->previousRecord(
        project, medium.uuid, plan.scan, [&](const CardRecord& record, const QList<ScannedFile>& files) {
            return std::ranges::all_of(files, [&](const ScannedFile& file) {
                return record.fileHashes.value(file.relativePath) ==
                       QString::number(medium.clips.value(file.relativePath));
            });
        });
    if (plan.previous) {
        plan.recordID = plan.previous->id;
        plan.holdsNothingNew = CardComparison::of(*plan.previous, plan.scan).holdsNothingNew;
    }
    plan.roll = plan.previous ? plan.previous->roll : u"%1_%2"_s.arg(medium.name).arg(++rolls);
    // Now and then, a camera's clock is wrong.
    const auto wrong = random(8) == 0 ? 24h * (random(7) - 3) : 0h;
    plan.day = ShootDay::day(currentDate() + wrong);
    card->change([&](CardState& state) {
        state.volume = volume;
        state.sight = medium.sight;
        state.prepared = prepared;
        state.stage = PipelineStage::waiting;
        state.countdownStopped = true;
    });
    medium.item = card;
    board->insert(card, std::nullopt);
    board->noteContent(card);
    noteRead(index);
}

void Set::leaveOut(const CardItemPtr& item) {
    item->change([](CardState& state) {
        if (!state.isFinished()) state.stage = PipelineStage::cancelled;
        if (state.stage == PipelineStage::cancelled) state.forgetFiles();
    });
    board->leaveOut(item);
}

void Set::pull(int index) {
    Medium& medium = media[index];
    medium.isInserted = false;
    context->history->seen.pull(std::exchange(medium.sight, {}));
    if (const CardItemPtr item = medium.item) {
        board->notes(item).isMounted = false;
        board->notes(item).wasPulled = true;
        if (item->state().isRunning()) return;  // that copy ends later
        if (!item->state().isFinished()) {
            board->pull(item);
            leaveOut(item);
        }
        medium.item = nullptr;
    }
}

void Set::begin(Medium& medium) {
    const PreparedCard& card = *medium.item->state().prepared;
    const CardPlan& plan = card.plan;
    CardRecord record = plan.previous.value_or(CardRecord{.id = plan.recordID,
                                                          .projectID = card.projectID,
                                                          .cardVolumeUUID = plan.cardVolumeUUID,
                                                          .cardName = plan.cardName,
                                                          .day = plan.day});
    record = context->history->record(record.id).value_or(record);
    record.roll = plan.roll;
    record.fingerprint = plan.fingerprint;
    record.status = CardStatus::copying;
    record.startedFiles = card.scan.sizes();
    record.startedDates = FileDates::pack(FileDates::of(card.scan));
    record.begunAs = context->history->nextEvent();
    if (!CardDays(today()).contain(record))
        record.furtherDays = record.furtherDays.value_or(QList<QString>()) << today();
    context->history->upsertKeepingUserEdits(record);
    medium.item->change([](CardState& state) { state.stage = PipelineStage::copying; });
    for (Known& one : known) {
        if (!one.isRead || &media[one.medium] != &medium || one.clips != medium.content()) continue;
        one.hasRecord = true;
        one.hiddenOn.reset();
    }
}

// Nothing lies whole on a drive when the copy was stopped.
void Set::end(Medium& medium, const QList<Drive*>& to, CardStatus status, bool wasStopped) {
    const CardItemPtr item = medium.item;
    const PreparedCard card = *item->state().prepared;
    CardRecord record = *context->history->record(card.plan.recordID);
    record.status = status;
    record.wasStopped = wasStopped ? std::optional(true) : std::nullopt;
    if (!wasStopped) {
        record.copies.clear();
        record.files = card.scan.sizes();
        record.fileDates = FileDates::pack(FileDates::of(card.scan));
        record.fileHashes.clear();
        record.startedFiles.reset();
        record.startedDates.reset();
        record.secondReadDone = true;
        for (const ScannedFile& file : card.scan.files) {
            const int clip = int((secondsSince1970(file.modificationDate) - firstDate) / betweenClips);
            record.fileHashes[file.relativePath] = QString::number(clip);
            for (Drive* drive : to)
                if (file.size == clipSize) drive->folders[record.id] << clip;
        }
        for (Drive* drive : to)
            record.copies << VerifiedCopy{.volumeUUID = drive->uuid,
                                          .volumeName = drive->name,
                                          .physicalIdentity = u"disk:"_s + drive->uuid,
                                          .rollPath = u"/media/"_s + drive->name + u'/' + record.roll,
                                          .pathInVolume = record.roll,
                                          .verifiedAt = currentDate()};
    }
    context->history->upsertKeepingUserEdits(record);
    item->change([&](CardState& state) {
        state.result = PipelineResult{.record = *context->history->record(record.id)};
        state.stage = status == CardStatus::failed ? PipelineStage::failed : PipelineStage::done;
    });
    board->settle(item);
    if (!medium.isInserted) medium.item = nullptr;
}

void Set::takeOff(const KnownCard& card) {
    noteTakenOff(card);
    if (card.canBeHidden)
        clicks->hideCard(card.record->id);
    else if (card.wasNotCopied())
        clicks->takeOff(card.sight->id);
}

void Set::hideLine() {
    QList<QUuid> records;
    for (const SharedRecord& record : cards->inOneLine()) {
        noteTakenOff({.record = *record});
        records << record->id;
    }
    clicks->hide(records);
}

void Set::lose(Drive& drive, const QUuid& folder) {
    drive.folders.remove(folder);
    if (const auto record = context->history->record(folder))
        for (const VerifiedCopy& copy : record->copies)
            if (copy.volumeUUID == drive.uuid) context->history->noteLooks({{folder, copy, false}});
}

QString Set::step() {
    const int index = random(int(media.size()));
    Medium& medium = media[index];
    Drive& drive = any(drives);
    const CardItemPtr item = medium.item;
    const bool isRunning = item && item->state().isRunning();
    const bool isReady = item && item->state().stage == PipelineStage::waiting;
    const QString name = medium.name;
    switch (random(22)) {
        case 0:
        case 1:
        case 2: {
            if (medium.isInserted || isRunning) return {};
            come(index);
            if (random(5) == 0) return name + u" is inserted and not read"_s;
            read(index);
            return name + u" is inserted"_s;
        }
        case 3:
        case 4:
            if (!medium.isInserted) return {};
            pull(index);
            return name + u" is pulled"_s;
        case 5:
        case 6:
        case 7: {
            if (medium.isInserted || isRunning) return {};
            medium.clips[u"C%1.mov"_s.arg(medium.nextName++, 4, 10, QLatin1Char('0'))] = ++clips;
            return name + u" gets a clip"_s;
        }
        case 8:
            if (medium.isInserted || isRunning || medium.clips.isEmpty()) return {};
            medium.clips.erase(medium.clips.begin());
            return name + u" loses its first clip"_s;
        case 9:
            if (medium.isInserted || isRunning) return {};
            medium.clips.clear();
            medium.nextName = 1;
            return name + u" is formatted"_s;
        case 10:
        case 11:
            if (!isReady || !medium.isInserted || medium.clips.isEmpty()) return {};
            begin(medium);
            return name + u": the copy begins"_s;
        case 12:
        case 13: {
            if (!isRunning) return {};
            const int count = random(4);
            QList<Drive*> to;
            for (Drive& one : drives)
                if (one.isConnected && to.size() < count) to << &one;
            const bool wasStopped = to.isEmpty() && random(2) == 0;
            const CardStatus status = wasStopped       ? CardStatus::partial
                                      : to.isEmpty()   ? CardStatus::failed
                                      : random(5) == 0 ? CardStatus::partial
                                                       : CardStatus::verified;
            end(medium, to, status, wasStopped || to.isEmpty());
            return u"%1 is copied to %2 drives: %3"_s.arg(name).arg(to.size()).arg(rawValue(status));
        }
        case 14:
            if (!item || isRunning || item->state().result) return {};
            leaveOut(item);
            return name + u" is left out"_s;
        case 15: {
            const QList<KnownCard> listed = cards->today();
            if (listed.isEmpty()) return {};
            const KnownCard card = listed[random(int(listed.size()))];
            if (!card.canBeHidden && !card.wasNotCopied()) return {};
            takeOff(card);
            return card.name() + u" is taken off the list"_s;
        }
        case 16:
            if (cards->inOneLine().isEmpty()) return {};
            hideLine();
            return u"the line is hidden"_s;
        case 17: {
            if (drive.folders.isEmpty() || !drive.isConnected) return {};
            if (random(3) == 0) {
                for (const QUuid& record : drive.folders.keys()) lose(drive, record);
                drive.uuid += u'\'';
                return drive.name + u" is erased"_s;
            }
            const auto folders = drive.folders.keys();
            const QUuid lost = folders[random(int(folders.size()))];
            lose(drive, lost);
            return u"%1 loses %2"_s.arg(drive.name, context->history->record(lost)->roll);
        }
        case 18:
            drive.isConnected = !drive.isConnected;
            return drive.name + (drive.isConnected ? u" comes"_s : u" goes"_s);
        case 19: {
            const auto by = random(2) == 0 ? 1h * (random(49) - 24) : 24h * (random(10) - 2);
            wasSetBack = wasSetBack || by < 0h;
            TestClock::move(by);
            return u"the clock moves by %1 hours"_s.arg(by / 1h);
        }
        case 20:
            if (random(3) != 0) return {};
            restart();
            return u"the application starts again"_s;
        case 21:
            if (random(2) == 0) {
                context->history->seen.noteNamed(today());
                return u"the day is closed"_s;
            }
            for (const Project& project : context->projects->projects())
                if (project.id != context->projects->active()->id) {
                    context->projects->setActive(project.id);
                    break;
                }
            return u"another project is chosen"_s;
    }
    return {};
}

// --- the truth ---------------------------------------------------------------------------------------------

int Set::drivesWith(const QSet<int>& clips) const {
    int fewest = int(drives.size());
    for (const int clip : clips)
        fewest = std::min(fewest, int(std::ranges::count_if(drives, [&](const Drive& drive) {
                              return std::ranges::any_of(
                                  drive.folders, [&](const QSet<int>& held) { return held.contains(clip); });
                          })));
    return fewest;
}

bool Set::isOpen(const Known& known) const {
    if (!known.isRead) return !known.hiddenOn;
    const int present = drivesWith(known.clips);
    return present < known.hiddenOn.value_or(2) && present < 2;
}

QSet<int> Set::clipsOf(const QMap<QString, quint64>& files, const std::optional<QString>& dates) {
    QSet<int> clips;
    const auto seconds = FileDates::of(files, dates);
    for (auto file = files.begin(); file != files.end(); ++file)
        if (*file == clipSize) clips << int((seconds.value(file.key()) - firstDate) / betweenClips);
    return clips;
}

QSet<int> Set::clipsOf(const CardRecord& record) {
    return clipsOf(record.files, record.fileDates) +
           clipsOf(record.startedFiles.value_or(QMap<QString, quint64>()), record.startedDates);
}

// It is the card of then if a clip of then is still on it, or, by its id, if nobody could read it then.
void Set::noteRead(int index) {
    const Medium& medium = media[index];
    const QSet<int> content = medium.content();
    std::optional<int> hiddenOn;
    bool hasRecord = false;
    known.removeIf([&](const Known& before) {
        if (before.card != medium.key()) return false;
        if (before.medium != index && media[before.medium].isInserted) return false;
        if (!before.isRead) return medium.uuid || before.sight == medium.sight;
        if (!before.clips.intersects(content)) return false;
        // Somebody has hidden its copies or left a drive's clips out, and nothing has come onto it since.
        if (before.clips.contains(content) && (medium.isDrive || before.hasRecord)) {
            hiddenOn = before.hiddenOn;
            hasRecord = before.hasRecord;
        }
        return true;
    });
    if (!content.isEmpty())
        known << Known{.card = medium.key(),
                       .medium = index,
                       .clips = content,
                       .hiddenOn = hiddenOn,
                       .hasRecord = hasRecord};
}

bool Set::isNamedBy(const Known& known, const KnownCard& card) const {
    const auto key = [](const std::optional<QString>& uuid, const QString& name) {
        return uuid.value_or(u"named "_s + name);
    };
    QSet<int> clips;
    bool isOfCard = false;
    if (card.record) {
        isOfCard = key(card.record->cardVolumeUUID, card.record->cardName) == known.card;
        clips += clipsOf(*card.record);
    }
    if (card.sight) {
        isOfCard = isOfCard || key(card.sight->volumeUUID, card.sight->name) == known.card;
        clips += clipsOf(card.sight->files, card.sight->fileDates);
    }
    if (card.item) {
        const VolumeInfo& volume = *card.item->state().volume;
        isOfCard = isOfCard || key(volume.uuid, volume.name) == known.card;
        if (card.item == media[known.medium].item) clips += known.clips;
    }
    // While nobody knows what is on a card, it is taken for another one of that id or name.
    const QList<CardSight> seen = context->history->seen.cards();
    const bool isBeingRead = std::ranges::any_of(seen, [&](const CardSight& sight) {
        return sight.isInserted() && sight.isUnknown() && key(sight.volumeUUID, sight.name) == known.card;
    });
    return isOfCard && (!known.isRead || isBeingRead || clips.intersects(known.clips));
}

void Set::noteTakenOff(const KnownCard& card) {
    for (Known& one : known)
        if (isNamedBy(one, card)) one.hiddenOn = one.isRead ? drivesWith(one.clips) : 0;
}

QStringList Set::falseWords() {
    QStringList found;
    const QList<KnownCard> listed = cards->today();
    const QList<SharedRecord> line = cards->inOneLine();
    const bool isGreen = cards->light() == TrafficLight::safe;
    for (const Known& one : std::as_const(known)) {
        if (!isOpen(one)) continue;
        QStringList clips;
        for (const int clip : one.clips) clips << QString::number(clip);
        const QString name = u"%1 with clips %2"_s.arg(one.card, one.isRead ? clips.join(u',') : u"unread"_s);
        if (isGreen) found << u"the light is green for "_s + name;
        const auto names = [&](const KnownCard& card) { return isNamedBy(one, card); };
        const auto isInLine = [&](const SharedRecord& record) { return isNamedBy(one, {.record = *record}); };
        if (std::ranges::none_of(listed, names) && std::ranges::none_of(line, isInLine))
            found << u"nobody names "_s + name;
    }
    return found;
}

// Copies every card to two drives and takes off the rest.
void Set::tidy() {
    for (Drive& drive : drives) drive.isConnected = true;
    for (int i = 0; i < int(media.size()); ++i) {
        Medium& medium = media[i];
        if (medium.item && medium.item->state().isRunning()) end(medium, {}, CardStatus::partial, true);
        if (medium.isInserted) pull(i);
        if (medium.clips.isEmpty()) continue;
        come(i);
        do read(i);
        while (!medium.item);
        begin(medium);
        end(medium, {&drives[0], &drives[1]}, CardStatus::verified);
    }
    for (const KnownCard& card : cards->today()) takeOff(card);
    hideLine();
}

// On the next day at the latest. Where the clock was set back, that day may have been today before.
QString Set::endsGreen() {
    media[0].clips[u"LAST.mov"_s] = ++clips;  // without any card, the light is off
    tidy();
    for (int day = 0; day < (wasSetBack ? 2 : 1) && cards->light() != TrafficLight::safe; ++day) {
        TestClock::move(24h);
        // A copy with notices in another project is finished there.
        for (const Project& project : context->projects->projects()) {
            context->projects->setActive(project.id);
            tidy();
        }
    }
    return cards->light() == TrafficLight::safe ? QString() : u"The light does not get green"_s;
}

QString Set::state() const {
    QStringList lines{u"today is "_s + today() + u", the light is %1"_s.arg(int(cards->light()))};
    const auto text = [](const QSet<int>& clips) {
        QStringList names;
        for (const int clip : clips) names << QString::number(clip);
        names.sort();
        return names.join(u',');
    };
    for (const CardRecord& record : context->history->cards()) {
        QStringList copies;
        for (const VerifiedCopy& copy : record.copies)
            copies << copy.volumeName + (copy.state() == CopyState::proved ? u""_s : u" (lost)"_s);
        lines << u"record %1 of %2: clips %3, %4, situation %5, on %6, %7%8%9"_s.arg(
            record.roll, record.cardVolumeUUID.value_or(u"-"_s), text(clipsOf(record)),
            rawValue(record.status), QString::number(int(standings->of(record).situation)), copies.join(u'+'),
            record.day, record.isOpen() ? u", open"_s : QString(),
            record.isHidden() ? u", hidden"_s : QString());
    }
    for (const CardSight& sight : context->history->seen.cards())
        lines << u"seen %1 %2: %3, clips %4, %5%6"_s.arg(
            sight.name, sight.volumeUUID.value_or(u"-"_s), rawValue(sight.fate),
            sight.isRead ? text(clipsOf(sight.files, sight.fileDates)) : u"unread"_s, sight.day,
            sight.isTakenOff() ? u", taken off"_s : QString());
    for (const KnownCard& card : cards->today())
        lines << u"row %1: situation %2%3%4"_s.arg(card.name(), QString::number(int(card.standing.situation)),
                                                   card.canBeHidden ? u", can be hidden"_s : QString(),
                                                   card.item ? u", in the queue"_s : QString());
    for (const SharedRecord& record : cards->inOneLine()) lines << u"line "_s + record->roll;
    return lines.join(u'\n');
}

}  // namespace

TEST(OpenCards, StayOpenUntilTheyAreBackedUpOrTakenOff) {
    const int first = number("OPEN_CARDS_SEED", 1), sets = number("OPEN_CARDS_SETS", 40);
    for (int seed = first; seed < first + sets && !testing::Test::HasFailure(); ++seed) {
        Set set{unsigned(seed)};
        QStringList past;
        const auto expect = [&](const QStringList& wrong) {
            EXPECT_EQ(wrong.join(u'\n').toStdString(), "") << "set " << seed << "\n"
                                                           << past.join(u'\n').toStdString() << "\n\n"
                                                           << set.state().toStdString();
        };
        for (int step = 0; step < 40 + seed % 4 * 40 && !testing::Test::HasFailure(); ++step) {
            const QString what = set.step();
            if (what.isEmpty()) continue;
            past << what;
            expect(set.falseWords());
        }
        if (testing::Test::HasFailure()) return;
        const QString end = set.endsGreen();
        expect(end.isEmpty() ? QStringList() : QStringList(end));
    }
}
