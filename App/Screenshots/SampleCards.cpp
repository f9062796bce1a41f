/*
 * Builds drives, card states and finished records from fixed values, so that scenes show the same
 * production each time. The card states grow out of each other: waiting() fills in what inserted()
 * returns, copying() starts from waiting(), and checking() starts from copying(), so a change to
 * an early one reaches the later ones. Planned destinations and finished copies both come from
 * drives(), which keeps names and uuids consistent between them. Results are returned by value,
 * and a scene can change single fields of its own copy.
 */
#include "SampleCards.h"

namespace {

constexpr quint64 cardSize = 86'300'000'000;
const Date evening = dateFromSeconds(1798725900);  // 2026-12-31, 14:05 in UTC

// For SHOOT_A and A004 the folder is "Northern Light/DT04/A-Cam/A004" and rollPath is
// "/media/set/SHOOT_A/Northern Light/DT04/A-Cam/A004". pathInVolume is the same folder without the
// mount path.
VerifiedCopy copyOn(const VolumeInfo& drive, const QString& roll) {
    const QString folder = u"Northern Light/DT04/A-Cam/"_s + roll;
    return {.volumeUUID = drive.uuid,
            .volumeName = drive.name,
            .physicalIdentity = drive.physicalIdentity,
            .rollPath = drive.mountPath + u'/' + folder,
            .pathInVolume = folder,
            .verifiedAt = evening};
}

}  // namespace

// The uuid is derived from the name, so two calls with the same name give drives that compare as
// the same one. Scenes rely on this when they look up a drive by uuid, and they dereference uuid
// without a check because it is set here.
VolumeInfo SampleCards::drive(const QString& name, quint64 available) {
    return {.mountPath = u"/media/set/"_s + name,
            .name = name,
            .uuid = u"uuid of "_s + name,
            .physicalIdentity = name,
            .capacity = 4'000'000'000'000,
            .available = available};
}

QList<VolumeInfo> SampleCards::drives() {
    // SHOOT_B has 271.4 GB left of 4 TB and SHOOT_A the default 2.87 TB, so pictures show a nearly
    // full drive beside a roomy one.
    return {drive(u"SHOOT_A"_s), drive(u"SHOOT_B"_s, 271'400'000'000)};
}

CardState SampleCards::inserted() {
    CardState card;
    card.mountPath = u"/media/set/FX3_B"_s;
    card.volume = drive(u"FX3_B"_s);
    return card;
}

CardState SampleCards::waiting(const QString& roll) {
    CardState card = inserted();
    card.stage = PipelineStage::waiting;
    // prepared, and plan further down, are references into card. They must not be used once card
    // has been returned.
    PreparedCard& prepared = card.prepared.emplace();
    prepared.cardRoot = card.mountPath;
    // The division is an integer one: 29 files of 2,975,862,068 bytes add up to 28 bytes less than
    // cardSize.
    prepared.scan.files.fill({.relativePath = u"PRIVATE/M4ROOT/CLIP/C0001.MP4"_s, .size = cardSize / 29}, 29);
    for (const VolumeInfo& volume : drives())
        prepared.destinations << MountedDestination{{.volumeUUID = *volume.uuid, .name = volume.name},
                                                    volume};
    prepared.colorProfiles = {u"S-Log3"_s};
    prepared.mediaFormat = u"XAVC S-I · 10 bit · 4:2:2 · 3840×2160 · 240 Mbit/s"_s;

    CardPlan& plan = prepared.plan;
    plan.card.kind = CardKind::video;
    // The resize has to come before first(), which needs a non-empty list. Just the first clip
    // gets metadata.
    plan.card.clips.resize(29);
    plan.card.clips.first().meta.emplace().formatFps = u"25p"_s;
    plan.day = u"2026-12-31"_s;
    plan.dayNumber = 4;
    // Letter and camera name follow from the roll: "B004" gives "B" and "B-Cam".
    plan.letter = roll.left(1);
    plan.cameraName = plan.letter + u"-Cam"_s;
    plan.model = u"ILME-FX3"_s;
    plan.roll = roll;
    plan.rollComponents = {u"Northern Light"_s, u"DT04_20261231"_s, plan.cameraName, roll};
    plan.autoStart = true;
    return card;
}

CardState SampleCards::copying(double fraction) {
    CardState card = waiting(u"B004"_s);
    card.stage = PipelineStage::copying;
    card.progressAt = currentDate();
    // The fraction moves the bytes alone: 0.62 gives about 53.5 GB of 86.3 GB. The file count
    // stays at 18 of 29, which fits the default fraction, so a very different one would disagree
    // with it.
    card.progress = CopyProgress{.bytesDone = quint64(fraction * cardSize),
                                 .bytesTotal = cardSize,
                                 .filesDone = 18,
                                 .filesTotal = 29,
                                 .currentFile = u"PRIVATE/M4ROOT/CLIP/C0019.MP4"_s,
                                 .bytesPerSecond = 153e6};
    return card;
}

CardState SampleCards::checking(double fraction) {
    CardState card = copying(fraction);
    card.stage = PipelineStage::verifying;
    // copying() has set progress, so the arrow is valid here. With 0.64 the card's own count is
    // 0.576 of its size, about 49.7 GB, and the two destinations stand at 0.64 and 0.512.
    card.progress->cardBytesDone = quint64(fraction * 0.9 * cardSize);
    card.progress->cardBytesTotal = cardSize;
    card.progress->cardBytesPerSecond = 240e6;
    card.progress->perDestination = {fraction, fraction * 0.8};
    return card;
}

// Each call creates a new job ID, so two records of the same roll are still different jobs. The
// letter and the camera name come from the roll, and there is one copy for each sample drive.
CardRecord SampleCards::done(const QString& roll) {
    CardRecord card{.jobIDs = {QUuid::createUuid()},
                    .kind = CardKind::video,
                    .family = CardFamily::sonyXAVCS,
                    .model = u"FX6"_s,
                    .letter = roll.left(1),
                    .cameraName = roll.left(1) + u"-Cam"_s,
                    .roll = roll,
                    .day = u"2026-12-31"_s,
                    .createdAt = evening,
                    .status = CardStatus::verified,
                    .files = {{u"C0001.MP4"_s, cardSize}},
                    .totalBytes = 187'300'000'000,
                    .clipCount = 38,
                    .secondReadDone = true,
                    .reportFiles = {u"report.pdf"_s}};
    for (const VolumeInfo& volume : drives()) card.copies << copyOn(volume, roll);
    return card;
}
