// The whole Today page, as it looks in the course of a day.
#include "Design/Fmt.h"
#include "SampleCards.h"
#include "Scene.h"
#include "Today/DayPlanForm.h"
#include "Today/TodayPage.h"

namespace {

// The key under which production() stores day number and location, and the day handed to the
// header and the plan. These have to be the same string, or the lookups by day find nothing.
const QString day = u"2026-12-31"_s;

// Day number and location are stored for the one day that the scenes show. The destinations carry
// the uuids of the sample drives.
Project production() {
    Project project(u"Northern Light"_s);
    project.dayNumbers[day] = 4;
    project.setLocation(u"München"_s, day);
    for (const VolumeInfo& drive : SampleCards::drives())
        project.destinations.append({.volumeUUID = *drive.uuid, .name = drive.name});
    return project;
}

// The overloads of row() pick the kind of row by type: a CardState gives a row for a card in work
// or failed, a CardRecord one for a finished card.
CardRowContent row(const CardState& card) {
    return cardRow(CardRowState{.card = card, .volumes = SampleCards::drives()});
}

DoneRowContent row(const CardRecord& record) {
    // The standing is worked out from the record itself, so a scene that alters a record has to do
    // so before it calls row().
    return doneRow({.record = record, .standing = standingOf(record), .volumes = SampleCards::drives()});
}

// The common base of the scenes, which then replace or add single parts. Header and finished cards
// are filled in every case; drives and plan need a project.
TodayContent content(const std::optional<Project>& project, const QList<CardRecord>& done = {}) {
    TodayContent content{.header = todayHeader({day, project, {}, done})};
    for (const CardRecord& record : done) content.done += row(record);
    // Without a project, drives and plan keep their default state.
    if (!project) return content;
    DrivesRowState drives;
    for (const VolumeInfo& volume : SampleCards::drives())
        drives.destinations.append({.id = *volume.uuid,
                                    .name = volume.name,
                                    .volume = volume,
                                    .location = ui(u"Transporter 1"_s, u"Van 1"_s),
                                    .cardsLeft = 29,
                                    .canEject = true});
    content.drives = drivesRow(drives);
    // No plan has been made for the day yet. A scene with a plan overwrites this.
    content.plan = dayPlan(std::nullopt, {});
    return content;
}

// Returns the exact type and not QWidget, because beforeTheFirstCard() goes on to reach a part of
// the page.
TodayPage* page(const TodayContent& content) {
    auto* page = new TodayPage;
    page->display(content);
    return page;
}

QWidget* firstStart() {
    TodayContent first = content(std::nullopt);
    first.empty = emptyToday(std::nullopt);
    return page(first);
}

QWidget* withoutDrives() {
    Project project(u"Northern Light"_s);
    TodayContent empty = content(project);
    // content() has already put in both sample drives, so the row is replaced by one without any.
    empty.drives = drivesRow({});
    empty.empty = emptyToday(project);
    return page(empty);
}

// They were there before the program.
QWidget* withOtherDrives() {
    const Project project(u"Northern Light"_s);
    TodayContent empty = content(project);
    DrivesRowState drives;
    // The drives are listed as others and not as destinations. Their number, 2, also goes into the
    // text for the empty page.
    for (const VolumeInfo& volume : SampleCards::drives())
        drives.others.append({.id = *volume.uuid, .name = volume.name, .volume = volume, .canEject = true});
    empty.drives = drivesRow(drives);
    empty.empty = emptyToday(project, drives.others.size());
    return page(empty);
}

QWidget* beforeTheFirstCard() {
    TodayContent ready = content(production());
    ready.empty = emptyToday(production());
    // The local variable hides the function of the same name, so the function needs the leading
    // colons. The same goes for content() in the scenes below.
    TodayPage* page = ::page(ready);
    // Only SHOOT_A appears as a tested device; SHOOT_B is left out of the list. The result goes
    // straight to that part of the page, after the page has its content.
    const TestedDevice drive{{SampleCards::drives().first(), DeviceTest::Kind::drive, true}};
    page->deviceTest->display(deviceTest({.devices = {drive}, .onToday = true}));
    return page;
}

QWidget* afternoon() {
    // Starts as a finished video card and is turned into a sound card. The letter "T" comes from
    // the roll and stays; the name has to be replaced, since done() made it "T-Cam".
    CardRecord sound = SampleCards::done(u"T004"_s);
    sound.kind = CardKind::audio;
    sound.family = CardFamily::sound;
    sound.cameraName = ui(u"Ton"_s, u"Sound"_s);
    sound.model = u"MixPre-6 II"_s;
    const CardRecord card = SampleCards::done();
    const QList<CardRecord> done{card, sound, SampleCards::done(u"B003"_s)};
    // Plans five cards: two for each camera and one for sound. Three are done, A004, T004 and
    // B003, so the day is shown half way.
    const DayPlanForm plan{.cameras = {{.letter = u"A"_s, .name = u"A-Cam"_s, .cards = 2},
                                       {.letter = u"B"_s, .name = u"B-Cam"_s, .cards = 2}},
                           .soundCards = 1};
    CardState next = SampleCards::waiting();
    next.countdown = 7;
    TodayContent busy = content(production(), done);
    // Uses the same finished cards as the rows above, so that plan and list tell the same story.
    busy.plan = dayPlan(plan.plan(day), done);
    // The banner is for the record that is also first in the list of finished cards.
    busy.result = resultBanner(card, standingOf(card));
    busy.running = {row(next), row(SampleCards::copying())};
    // A failed card keeps the plan it had while waiting; only stage and message change.
    CardState refused = SampleCards::waiting(u"B006"_s);
    refused.stage = PipelineStage::failed;
    refused.message = text(u"„SHOOT_B“ ist schreibgeschützt."_s, u"“SHOOT_B” is read-only."_s);
    busy.failed = {row(refused)};
    return page(busy);
}

QWidget* trouble() {
    CardState waiting = SampleCards::waiting();
    waiting.foundAtLaunch = true;
    TodayContent content = ::content(production());
    content.notices = TodayNotices::work({text(u"„SHOOT_A“ wurde seit 31 Tagen nicht geprüft."_s,
                                               u"“SHOOT_A” was not checked for 31 days."_s)},
                                         u"SHOOT_B"_s, 2);
    content.proxies = proxyStatus(12, 17, u"A004 · A004C012_261231_R1XK.MP4"_s, {u"A003C001.MP4"_s});
    content.battery = TodayNotices::battery(ui(u"Akku bei 18 %"_s, u"Battery at 18 %"_s));
    content.heldBack = heldBackCards({{u"sdc1"_s, u"Error mounting /dev/sdc1: wrong fs type"_s}});
    content.damagedFiles = TodayNotices::damagedFiles({u"history-2026-12-31.json"_s}, {});
    content.dataLoss = TodayNotices::dataLoss(DataLoss());
    // Matches the two waiting cards in the next line. The number is set by hand, so change both
    // together.
    content.ready = 2;
    content.running = {row(waiting), row(SampleCards::waiting(u"B005"_s))};
    return page(content);
}

QWidget* cardsOfYesterday() {
    TodayContent content = ::content(production(), {SampleCards::done()});
    content.openCards = TodayNotices::openCards(text(
        u"Noch nicht doppelt gesichert, nicht formatieren: A001, A002, B001. Beide Platten anschließen und die Karten noch einmal einstecken, oder unter „Platten prüfen“ von Platte zu Platte kopieren. Waren doppelt gesichert, und eine Kopie ist nicht mehr auf ihrer Platte: T001."_s,
        u"Not backed up twice yet, do not format: A001, A002, B001. Connect both drives and insert the cards again, or copy from drive to drive under “Check drives”. Were backed up twice, and a copy is no longer on its drive: T001."_s));
    // Begins as a verified record and is stripped of copies, files and reports, so that nothing is
    // left to speak for a finished backup. This has to happen before row() derives the standing.
    CardRecord stopped = SampleCards::done(u"A003"_s);
    stopped.status = CardStatus::partial;
    stopped.copies.clear();
    stopped.files.clear();
    stopped.reportFiles.clear();
    content.open += row(stopped);
    // last() is the row added just above, so these lines must stay behind it.
    content.open.last().canHide = true;
    // Adds the shoot day to the text of the row, day 3 on 2026-12-30, one day before the day on
    // the page. The record itself is not changed.
    content.open.last().camera += u" · "_s + Fmt::shootDay(3, u"2026-12-30"_s);
    return page(content);
}

const Scene scenes[] = {{u"today-first"_s, firstStart, {770}},
                        {u"today-no-drives"_s, withoutDrives, {770}},
                        {u"today-other-drives"_s, withOtherDrives, {770}},
                        {u"today-ready"_s, beforeTheFirstCard, {770, 1230}},
                        {u"today-afternoon"_s, afternoon, {770, 1230, 1710}},
                        {u"today-yesterday"_s, cardsOfYesterday, {770, 1230}},
                        {u"today-trouble"_s, trouble, {770}}};

}  // namespace
