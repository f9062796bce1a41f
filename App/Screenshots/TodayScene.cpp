// The parts of the Today page, each in its states.
#include "Design/Fmt.h"
#include "Projects/NewProjectSheet.h"
#include "Scene.h"
#include "Support/IssueCode.h"
#include "Today/DayPlanBox.h"
#include "Today/DayPlanEditor.h"
#include "Today/DrivesRow.h"
#include "Today/TodayHeader.h"

namespace {

// Also the key of the day number in production(), so headers and plans for this day find number 4.
const QString day = u"2026-12-31"_s;

// Always has the two cameras A and B. plans() relies on that when it sets the cards of the first
// and second camera by index.
Project production(const QString& name) {
    Project project(name);
    project.dayNumbers[day] = 4;
    project.cameras = {{.letter = u"A"_s, .name = u"A-Cam"_s, .model = u"FX6"_s},
                       {.letter = u"B"_s, .name = u"B-Cam"_s, .model = u"ILME-FX3"_s}};
    return project;
}

// Stacks the parts in the order given. The layout makes the page their parent, so they are deleted
// with it.
QWidget* sections(const QList<QWidget*>& widgets) {
    auto* page = new QWidget;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(24, 24, 24, 24);
    column->setSpacing(24);
    for (QWidget* widget : widgets) column->addWidget(widget);
    return page;
}

// The widget type has to be named, while the content type is deduced, as in
// shown<DayPlanBox>(dayPlan(…)). It works for every widget that has no required constructor
// arguments and a display() for that content.
template <class Widget, class Content>
QWidget* shown(const Content& content) {
    auto* widget = new Widget;
    widget->display(content);
    return widget;
}

QWidget* headers() {
    Project project = production(u"Northern Light"_s);
    project.setLocation(u"München"_s, day);
    const Project longNamed = production(u"Northern Light, Staffel 2, Folge 7 bis 12, zweite Einheit"_s);
    // The same record is passed twice to the first header: two cards, together 193.5 GB, each with
    // a warning.
    const CardRecord record{.totalBytes = 96'750'000'000,
                            .issues = {Issue(Severity::warning, "clip-gap", {})}};
    // Three cases: a project with finished cards, a name too long for a narrow line, and no open
    // project although one exists.
    return sections({shown<TodayHeader>(todayHeader({day, project, {project}, {record, record}})),
                     shown<TodayHeader>(todayHeader({day, longNamed, {}, {}})),
                     shown<TodayHeader>(todayHeader({day, {}, {project}, {}}))});
}

// The name doubles as the ID, so names must differ within one row. free goes into the available
// space of a 4 TB volume; flags and cards left are for the caller to set.
DriveTileState drive(const QString& name, quint64 free, const QString& location = {}) {
    VolumeInfo volume{.mountPath = u"/media/"_s + name, .name = name, .fileSystem = u"exfat"_s};
    volume.capacity = 4'000'000'000'000;
    volume.available = free;
    return {.id = name, .name = name, .volume = volume, .location = location, .canEject = true};
}

QWidget* drives() {
    DriveTileState a = drive(u"SHOOT_A"_s, 2'870'000'000'000, ui(u"Transporter 1"_s, u"Van 1"_s));
    a.cardsLeft = 29;
    DriveTileState b = drive(u"SHOOT_B"_s, 71'400'000'000);
    b.cardsLeft = 1;
    b.untrusted = true;
    // Has no volume, unlike the tiles from drive(): a destination known by name and location that
    // is not connected.
    const DriveTileState away{.id = u"c"_s, .name = u"SHUTTLE"_s, .location = u"Büro München"_s};
    DriveTileState blank = drive(u"Untitled"_s, 0);
    // drive() has set a volume, so it can be changed through the arrow. The free space passed
    // above is replaced: 10 MB below the capacity of 1 TB, so the drive is almost but not exactly
    // empty.
    blank.volume->capacity = 1'000'000'000'000;
    blank.volume->available = 999'990'000'000;
    // Set by hand, as are the flags of the other tiles. Nothing here derives them from the volume.
    blank.isBlank = true;
    DriveTileState excluded = drive(u"SHOOT_C"_s, 2'870'000'000'000);
    excluded.isExcluded = true;
    DriveTileState camera = drive(u"URSA_SSD"_s, 1'200'000'000'000);
    camera.holdsClips = true;
    // Three rows: destinations and other drives mixed with a note, two plain destinations, and
    // fixed mode without any drive.
    return sections(
        {shown<DrivesRow>(drivesRow(
             {.destinations = {a, b, away, excluded},
              .others = {blank, camera, drive(u"ARCHIV"_s, 3'100'000'000'000)},
              .note = text(u"„CARD_7“ kann kein Ziel sein."_s, u"“CARD_7” cannot be a destination."_s)})),
         shown<DrivesRow>(drivesRow({.destinations = {a, drive(u"SHOOT_B"_s, 2'870'000'000'000)}})),
         shown<DrivesRow>(drivesRow({.mode = DestinationMode::fixed}))});
}

// Fills in only a few fields, without camera name or model. The one file of one byte keeps the
// file list from being empty.
CardRecord record(const QString& letter, const QString& roll) {
    return {.kind = CardKind::video,
            .family = CardFamily::sonyXAVCS,
            .letter = letter,
            .roll = roll,
            .day = day,
            .status = CardStatus::verified,
            .files = {{u"a"_s, 1}}};
}

QWidget* plans() {
    DayPlanForm form = DayPlanForm::of(production(u"N"_s), std::nullopt);
    // The form takes its cameras from the project, so index 0 is A and index 1 is B.
    form.cameras[0].cards = 2;
    form.cameras[1].cards = 3;
    form.soundCards = 1;
    // Covers the cases of a plan: camera A has both of its 2 cards, B has 1 of 3, the sound card
    // is still to come, and K001 belongs to no planned camera.
    const QList<CardRecord> done{record(u"A"_s, u"A004"_s), record(u"A"_s, u"A005"_s),
                                 record(u"B"_s, u"B004"_s), record(u"K"_s, u"K001"_s)};
    SpaceForecast::Result forecast{.cardsExpected = 3, .bytesNeeded = 270'000'000'000, .drives = {}};
    // Has to be made before the drives are filled in, since the same forecast is used again. The
    // second notice then has drives with 210 and 71.4 GB, both less than the 270 GB needed.
    const Notice enough = spaceForecast(forecast);
    forecast.drives = {{u"SHOOT_A"_s, 210'000'000'000, false}, {u"SHOOT_B"_s, 71'400'000'000, false}};
    return sections({shown<DayPlanBox>(dayPlan(std::nullopt, {})),
                     shown<DayPlanBox>(dayPlan(form.plan(day), done)), shown<NoticeLine>(enough),
                     shown<NoticeLine>(spaceForecast(forecast))});
}

// Keeps a sheet alive when it is closed, so that the returned pointer stays valid. Sheet is the
// template parameter here, so the exact type of the argument is returned.
template <class Sheet>
Sheet* kept(Sheet* sheet) {
    sheet->setAttribute(Qt::WA_DeleteOnClose, false);
    return sheet;
}

QWidget* dayPlanEditor(bool isFull) {
    const Project project = production(u"Northern Light"_s);
    DayPlanForm form = DayPlanForm::of(project, std::nullopt);
    if (isFull) {
        // The full form starts from the two cameras of the project and adds a third entry, a drone
        // and two action cams, which makes the sheet longer.
        form.addCamera(project.cameras);
        form.drone = true;
        form.actionCams = 2;
    }
    return kept(new DayPlanEditor(day, form, project.cameras, nullptr));
}

QWidget* newProject() {
    // The one project serves both as an existing project and as the source of the template
    // "Serie".
    const Project project = production(u"Northern Light"_s);
    return kept(new NewProjectSheet(
        {.dit = u"Ada"_s, .projects = {project}, .templates = {ProjectTemplate(u"Serie"_s, project)}},
        nullptr));
}

// The day plan needs a lambda, because a scene's function takes no arguments.
const Scene scenes[] = {{u"today-header"_s, headers, {770, 1230}},
                        {u"today-drives"_s, drives, {770, 1230}},
                        {u"today-plan"_s, plans, {770}},
                        {u"sheet-day-plan"_s, [] { return dayPlanEditor(false); }, {640}},
                        {u"sheet-day-plan-full"_s, [] { return dayPlanEditor(true); }, {640}},
                        {u"sheet-new-project"_s, newProject, {440}}};

}  // namespace
