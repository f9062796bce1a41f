/*
 * Builds a made-up shooting day to be shown on screen: a project with two drives, two finished
 * cards and one that seems to be copying. prepareStorage() turns the app's storage to a fresh
 * temporary folder, so it has to run before populate() fills the stores. populate() creates
 * project, day plan and history, then hands the controller a card whose progress a timer moves on.
 * No pipeline is started and no clip is written. The records, the plan and the running card fit
 * together because they share drives(), the day and the constants below.
 */
#include "Automation/DemoProduction.h"

#include <QDir>
#include <QTimer>

#include "Cards/ShootDay.h"
#include "Files/AppPaths.h"

using namespace std::chrono_literals;

namespace {

// The folder names below have this number written out as DT04, so both have to change together.
constexpr qint64 dayNumber = 4;
// Each clip brings two files, which makes 58. The progress in runningCard() is chosen to match: 36
// files are 18 whole clips, so the current one is C0019.
constexpr int clipCount = 29;

VolumeInfo drive(const QString& name, const QString& uuid, quint64 available) {
    return {.mountPath = u"/Volumes/"_s + name,
            .name = name,
            .uuid = uuid,
            .fileSystem = u"apfs"_s,
            .physicalIdentity = u"demo-"_s + name,
            .isEjectable = true,
            .busProtocol = u"Thunderbolt"_s,
            .mediaName = u"Demo SSD"_s,
            .capacity = 4'000'787'030'016,
            .available = available,
            .blockSize = 4096};
}

// UUID and identity are those of the volume itself, so that project, finished copies and running
// card name the same drives.
ProjectDestination destinationOn(const VolumeInfo& drive) {
    return {.volumeUUID = *drive.uuid, .name = drive.name, .physicalIdentity = drive.physicalIdentity};
}

// `project` is a copy, so the changes reach the store through update(). Destinations that a new
// project may bring along are dropped in favour of the demo drives.
Project makeProject(ProjectStore& projects, const QString& day) {
    Project project = projects.newProject(u"Northern Light"_s);
    project.production = u"Northern Light Pictures"_s;
    project.dit = u"DIT"_s;
    project.location = u"Hamburg"_s;
    project.dayNumbers[day] = dayNumber;
    project.destinations.clear();
    for (const VolumeInfo& drive : ScreenshotDemo::drives()) project.destinations << destinationOn(drive);
    projects.update(project);
    projects.setActive(project.id);
    return project;
}

// The letters are those of the cards below. Of two cards expected for A one is finished, the one
// for T is finished, and the one for B is running.
DayPlan dayPlan(const QString& day, Date now) {
    return {.day = day,
            .entries = {{.kind = DeviceKind::camera,
                         .label = u"A-Cam FX6"_s,
                         .letter = u"A"_s,
                         .model = u"FX6"_s,
                         .expectedCards = 2},
                        {.kind = DeviceKind::camera,
                         .label = u"B-Cam FX3"_s,
                         .letter = u"B"_s,
                         .model = u"FX3"_s,
                         .expectedCards = 1},
                        {.kind = DeviceKind::sound, .label = u"Ton"_s, .letter = u"T"_s, .expectedCards = 1}},
            .createdAt = now};
}

// Completes a card that is safe on both drives.
CardRecord finished(CardRecord card, const QString& folder) {
    // The place within the drive, the same on both. With the mount path before it, it gives the
    // roll folder, so rollPath and pathInVolume agree as they would for a real copy.
    const QString place = u"Northern_Light/DT04/%1/%2"_s.arg(folder, card.roll);
    card.cardName = card.roll;
    card.fingerprint = u"demo-"_s + card.roll;
    card.dayNumber = dayNumber;
    card.status = CardStatus::verified;
    card.secondReadDone = true;
    // One proved copy per drive. The card's creation time serves as the time of verification, so
    // the callers have to set it beforehand.
    for (const VolumeInfo& drive : ScreenshotDemo::drives()) {
        const QString path = drive.mountPath + u'/' + place;
        card.copies << VerifiedCopy{.volumeUUID = drive.uuid,
                                    .volumeName = drive.name,
                                    .physicalIdentity = drive.physicalIdentity,
                                    .rollPath = path,
                                    .pathInVolume = place,
                                    .verifiedAt = card.createdAt,
                                    .mhlFile = u"%1/ascmhl/0001_%2_demo.mhl"_s.arg(path, card.roll)};
    }
    // The report is named on the first drive alone.
    card.reportFiles = {ScreenshotDemo::drives().first().mountPath +
                        u"/Northern_Light/DT04/Z_Kopierbericht/%1_Bericht.pdf"_s.arg(card.roll)};
    return card;
}

QList<CardRecord> finishedCards(const QUuid& project, const QString& day, Date now) {
    // The times lie 34 and 21 minutes back and move with `now`, so the day looks fresh whenever it
    // is shown.
    return {finished({.projectID = project,
                      .kind = CardKind::video,
                      .family = CardFamily::sonyXDCAM,
                      .model = u"FX6"_s,
                      .letter = u"A"_s,
                      .cameraName = u"A-Cam"_s,
                      .roll = u"A004"_s,
                      .day = day,
                      .createdAt = now - 2040s,
                      .totalBytes = 187'300'000'000,
                      .clipCount = 38},
                     u"Kamera_A"_s),
            finished({.projectID = project,
                      .kind = CardKind::audio,
                      .family = CardFamily::sound,
                      .model = u"MixPre-6 II"_s,
                      .letter = u"T"_s,
                      .cameraName = u"Ton"_s,
                      .roll = u"T004"_s,
                      .day = day,
                      .createdAt = now - 1260s,
                      .totalBytes = 6'200'000'000,
                      .clipCount = 41},
                     u"Ton"_s)};
}

PreparedCard preparedCard(const VolumeInfo& volume, const Project& project, const QString& day, Date now) {
    PreparedCard card{.cardVolume = volume,
                      .cardRoot = volume.mountPath,
                      .projectID = project.id,
                      .mediaFormat = u"XAVC S-I · 10 bit · 4:2:2 · 3840×2160"_s};
    card.scan.root = volume.mountPath;
    CardPlan& plan = card.plan;
    // Names run from C0001 to C0029 and sizes from 2.437 GB to 3.473 GB, each clip 37 MB larger
    // than the one before. Together with the small sidecars this comes to about 85.7 GB.
    for (int number = 1; number <= clipCount; ++number) {
        const QString name = u"C%1"_s.arg(number, 4, 10, QChar(u'0'));
        const QString path = u"PRIVATE/M4ROOT/CLIP/"_s + name;
        const quint64 size = 2'437'000'000 + 37'000'000 * quint64(number - 1);
        card.scan.files
            << ScannedFile{.relativePath = path + u".MP4"_s, .size = size, .modificationDate = now}
            << ScannedFile{.relativePath = path + u"M01.XML"_s, .size = 2900, .modificationDate = now};
        // The clip's size covers both of its files, so the clips add up to the same total as the
        // scan.
        plan.card.clips << ClipRef{.name = name,
                                   .mediaPath = path + u".MP4"_s,
                                   .sidecarPath = path + u"M01.XML"_s,
                                   .size = size + 2900,
                                   .modificationDate = now,
                                   .meta = SonyClipMeta{.formatFps = u"25p"_s}};
    }
    plan.card.root = volume.mountPath;
    plan.card.family = CardFamily::sonyXAVCS;
    plan.card.kind = CardKind::video;
    plan.card.model = u"ILME-FX3"_s;
    plan.card.manufacturer = u"Sony"_s;
    plan.card.confident = true;
    // Copied after the loop has filled the scan; before it, the plan would have no files.
    plan.scan = card.scan;
    plan.projectID = project.id;
    plan.day = day;
    plan.dayNumber = dayNumber;
    plan.letter = u"B"_s;
    plan.cameraName = u"B-Cam"_s;
    plan.model = u"FX3"_s;
    plan.roll = plan.cardName = u"B004"_s;
    plan.cardVolumeUUID = volume.uuid;
    plan.fingerprint = u"demo-B004"_s;
    // Follows the same pattern as the folders in finished(), so the running card seems to go next
    // to them.
    plan.rollComponents = {u"Northern_Light"_s, u"DT04"_s, u"Kamera_B"_s, plan.roll};
    plan.autoStart = true;
    // Destination and volume are made from the same entry, so each pair belongs together.
    for (const VolumeInfo& drive : ScreenshotDemo::drives())
        card.destinations << MountedDestination{destinationOn(drive), drive};
    return card;
}

CardItemPtr runningCard(const Project& project, const QString& day, Date now) {
    const VolumeInfo volume{.mountPath = u"/Volumes/FX3_B"_s,
                            .name = u"FX3_B"_s,
                            .uuid = u"5D1C0A11-0000-4000-8000-0000000CA4D0"_s,
                            .fileSystem = u"exfat"_s,
                            .physicalIdentity = u"demo-card"_s,
                            .isRemovable = true,
                            .isEjectable = true,
                            .busProtocol = u"USB"_s,
                            .mediaName = u"CFexpress Type A"_s,
                            .capacity = 160'000'000'000,
                            .available = 61'000'000'000};
    // The state is filled in by hand, as a running copy would have it. Nothing works behind it, so
    // it moves only through goOn().
    const auto item = std::make_shared<CardItem>(volume.mountPath, std::nullopt);
    item->change([&](CardState& card) {
        card.volume = volume;
        card.prepared = preparedCard(volume, project, day, now);
        card.stage = PipelineStage::copying;
        // Taken from the plan set just above, so the order matters. 62 % of it are about 53.1 GB.
        const quint64 total = card.prepared->scan.totalBytes();
        card.progressAt = now;
        card.progress = CopyProgress{.phase = JobPhase::copying,
                                     .bytesDone = quint64(double(total) * 0.62),
                                     .bytesTotal = total,
                                     .filesDone = 36,
                                     .filesTotal = card.prepared->scan.files.size(),
                                     .currentFile = u"PRIVATE/M4ROOT/CLIP/C0019.MP4"_s,
                                     .bytesPerSecond = 1.48e9};
    });
    return item;
}

void goOn(CardState& card) {
    // Renewed even when the numbers stand still, so the progress never looks old.
    card.progressAt = currentDate();
    CopyProgress& progress = *card.progress;
    // Stops short of the end, so that the card goes on being shown as copying. Twelve steps of 2
    // GB lead from 53.1 GB to 77.1 GB, which is 90 % of 85.7 GB.
    if (progress.fraction() >= 0.9) return;
    progress.bytesDone += 2'000'000'000;
    // One file per step, held at the total so that the count cannot pass it.
    progress.filesDone = std::min(progress.filesDone + 1, progress.filesTotal);
}

}  // namespace

void ScreenshotDemo::prepareStorage() {
    // A storage folder that was already set is left as it is, and outside the demo nothing
    // happens.
    if (!isOn() || AppPaths::overridden()) return;
    // The new UUID gives each start a folder of its own, so nothing from an earlier demo shows up.
    const QString folder = QDir::tempPath() + u"/Vasterline-Screenshot-Demo-"_s +
                           QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper();
    QDir().mkpath(folder);
    AppPaths::setOverride(folder);
}

const QList<VolumeInfo>& ScreenshotDemo::drives() {
    // Made once at the first call and shared from then on, which is why a reference can be
    // returned.
    static const QList<VolumeInfo> drives{
        drive(u"SHOOT_A"_s, u"5D1C0A11-0000-4000-8000-00000000A001"_s, 2'871'400'000'000),
        drive(u"SHOOT_B"_s, u"5D1C0A11-0000-4000-8000-00000000B002"_s, 2'869'100'000'000)};
    return drives;
}

QList<VolumeInfo> ScreenshotDemo::populate(TallowmereContext& context, AutomationController& controller,
                                           Date now) {
    const QString day = ShootDay::day(now);
    const Project project = makeProject(*context.projects, day);
    context.projects->setDayPlan(dayPlan(day, now), project.id);
    for (const CardRecord& card : finishedCards(project.id, day, now)) context.history->upsert(card);

    const CardItemPtr card = runningCard(project, day, now);
    controller.showScreenshotDemo({card});
    // The card is the timer's parent, so the timer ends with it. The lambda holds a plain pointer
    // on purpose: a CardItemPtr in there would let the card keep itself alive.
    auto* timer = new QTimer(card.get());
    QObject::connect(timer, &QTimer::timeout, card.get(), [item = card.get()] { item->change(goOn); });
    timer->start(2s);
    return drives();
}
