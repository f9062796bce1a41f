/*
 * Builds card and day reports from invented but plausible shooting data. Both entry points make a
 * project first and derive the card records from it, so that project id, drive names and language
 * agree throughout. The card report also needs a job, and its files, hashes, test results and
 * pictures are joined by the clip's relative path. Times come from one fixed evening, not from the
 * clock.
 */
#include "Kit/TestReports.h"

#include <QDir>

#include "Kit/Command.h"
#include "Kit/TestFiles.h"
#include "Kit/TestFolder.h"

namespace {

const Date evening = dateFromSeconds(1'798'743'600);  // 2026-12-31 19:00 UTC

Project production(ReportLanguage language) {
    Project project(u"Das Haus am See"_s);
    project.production = u"Uferfilm GmbH"_s;
    // The Ő lies outside Latin-1, so the reports get text that reaches beyond the German letters.
    project.dit = u"Jana Őry"_s;
    project.settings.language = language;
    // Only the first drive has a location, so a report meets a drive with one and a drive without.
    // The names must match those that cardRecord gives its copies.
    project.destinations = {
        {.volumeUUID = u"1"_s, .name = u"SEE_A"_s, .location = u"Produktionsbüro, Tresor"_s},
        {.volumeUUID = u"2"_s, .name = u"SEE_B"_s}};
    return project;
}

// The number tells the cards apart: 7 gives card SXS_07 and roll A007. Size, clip count and camera
// are the same for each number.
CardRecord cardRecord(const Project& project, int number) {
    const QString roll = u"A%1"_s.arg(number, 3, 10, QLatin1Char('0'));
    CardRecord record{.projectID = project.id,
                      .cardName = u"SXS_%1"_s.arg(number, 2, 10, QLatin1Char('0')),
                      .kind = CardKind::video,
                      .family = CardFamily::sonyXDCAM,
                      .model = u"PXW-FX9"_s,
                      .serial = u"0010234"_s,
                      .letter = u"A"_s,
                      .cameraName = u"A-Cam"_s,
                      .roll = roll,
                      .day = u"2026-12-31"_s,
                      .dayNumber = 7,
                      .status = CardStatus::verified,
                      .totalBytes = 118'700'000'000,
                      .clipCount = 42,
                      .secondReadDone = true};
    for (const QString& drive : {u"SEE_A"_s, u"SEE_B"_s})
        record.copies << VerifiedCopy{
            .volumeName = drive,
            .physicalIdentity = drive,
            .rollPath = u"/media/%1/Das Haus am See/DT07_2026-12-31/%2"_s.arg(drive, roll),
            .verifiedAt = evening,
            .mhlFile = u"ascmhl/0001_%1_2026-12-31_191502Z.mhl"_s.arg(roll)};
    return record;
}

// Renders a test pattern with ffmpeg and reads the frames back in order. The pattern moves from
// frame to frame, which is what makes the pictures differ.
QList<QByteArray> pictures(int count) {
    const QString folder = TestFolder::unused(u"stills"_s);
    // ffmpeg does not create missing folders.
    QDir().mkpath(folder);
    runTool(u"ffmpeg"_s,
            {u"-v"_s, u"error"_s, u"-f"_s, u"lavfi"_s, u"-i"_s, u"testsrc2=size=640x360:rate=25"_s,
             u"-frames:v"_s, QString::number(count), u"-q:v"_s, u"3"_s, folder + u"/%d.jpg"_s});
    QList<QByteArray> stills;
    // ffmpeg numbers the files from 1, so 1.jpg becomes stills[0].
    for (int i = 1; i <= count; ++i) stills << TestFiles::read(folder + u"/%1.jpg"_s.arg(i));
    return stills;
}

}  // namespace

// The parameter clips sets the files of the job and the metadata, while the record keeps its 42
// clips and 118.7 GB whatever is passed. With 42 the two agree almost exactly: 42 times
// 2,826,190,000 bytes is 118,699,980,000.
CardReport TestReports::card(int clips, bool stills, ReportLanguage language) {
    const Project project = production(language);
    CardRecord record = cardRecord(project, 1);
    record.notes = u"Karte kam um 18:40 vom Set.\nLetzter Clip wurde abgebrochen."_s;

    JobState job;
    job.algorithms = {HashAlgorithm::xxh64};
    job.copyStarted = evening;
    job.copyEnded = evening + std::chrono::seconds(611);
    // Verification starts the moment copying ends and takes 1105 - 611 = 494 seconds.
    job.verifyStarted = job.copyEnded;
    job.verifyEnded = evening + std::chrono::seconds(1105);
    job.secondReadDone = true;

    QList<ClipMetadata> metadata;
    QList<ClipTestResult> tests;
    QMap<QString, QByteArray> pictureOf;
    const QList<QByteArray> images = stills ? pictures(clips) : QList<QByteArray>();
    for (int i = 0; i < clips; ++i) {
        ClipMetadata clip{.name = u"A001C%1_261231AB"_s.arg(i + 1, 3, 10, QLatin1Char('0')),
                          .codec = u"XAVC Intra 4:2:2 10 Bit"_s,
                          .width = 3840,
                          .height = 2160,
                          .fps = 23.976,
                          .durationSeconds = 61.5 + i,
                          .colorProfile = u"S-Log3 / S-Gamut3.Cine"_s,
                          .lens = u"FE 24-70mm F2.8 GM II"_s,
                          .iso = u"800"_s,
                          .whiteBalance = u"5600"_s,
                          .shutter = u"1/50"_s,
                          .fileTimecode = Timecode{19, i / 60 % 60, i % 60, 12}};
        clip.path = u"XDROOT/Clip/%1.MXF"_s.arg(clip.name);
        // Indexes 1, 5, 9 and so on have audio timecode, so a report needs at least two clips to
        // show it.
        if (i % 4 == 1) {
            clip.audioTimecode = clip.fileTimecode;
            clip.audioTimecodeChannel = 3;
        }
        job.files << ScannedFile{.relativePath = clip.path, .size = 2'826'190'000};
        // Twelve fixed digits and four counted ones make the 16 hex digits of an xxh64 value:
        // index 26 ends in 001a.
        job.sourceHashes[clip.path][u"xxh64"_s] = u"9f2c41d07be3%1"_s.arg(i, 4, 16, QLatin1Char('0'));
        tests << ClipTestResult{.path = clip.path};
        // Without stills, images is empty and must not be indexed.
        if (stills) pictureOf[clip.path] = images[i];
        metadata << clip;
    }
    // Runs after the clips, because the drives take their file list and byte count from the job.
    for (const VerifiedCopy& copy : record.copies) {
        // The write time is the byte count divided by 412 million, so the speed stays the same
        // however many clips there are.
        DestinationState drive{.rootPath = copy.rollPath,
                               .volumeName = copy.volumeName,
                               .physicalIdentity = copy.physicalIdentity,
                               .bytesWritten = job.totalBytes(),
                               .writeSeconds = double(job.totalBytes()) / 412e6};
        for (const ScannedFile& file : job.files)
            drive.files[file.relativePath].status = DestFileStatus::verified;
        job.destinations << drive;
    }
    return CardReport::build(project, record, job, metadata, tests, pictureOf, {}, std::nullopt, evening);
}

DayReport TestReports::day(int cards, ReportLanguage language) {
    const Project project = production(language);
    QList<CardRecord> records;
    // Counts from 1, so three cards are the rolls A001 to A003.
    for (int i = 1; i <= cards; ++i) records << cardRecord(project, i);
    return DayReport::build(project, u"2026-12-31"_s, records, std::nullopt, {}, std::nullopt, evening);
}
