/*
 * Turns a scanned card into a complete plan: its day, camera, roll name and folders. It first
 * looks for an earlier copy of the same card, then lets four steps fill in the plan, each building
 * on fields that the steps before it have set. At nearly every choice the user's overrides come
 * first, then what the earlier copy had, then what the card itself tells. Planning also changes
 * the project it is given, which learns cameras and day numbers; carryOver brings such changes
 * into another state of that project without undoing what was changed there.
 */
#include "Planning/CardPlanner.h"

#include "Cards/ShootDay.h"
#include "History/CardComparison.h"
#include "Planning/CardInspector.h"
#include "Planning/RollFolder.h"
#include "Planning/SameContent.h"
#include "Planning/TargetCheck.h"
#include "Platform/Mounts.h"
#include "Projects/CardFolders.h"
#include "Projects/Catalog.h"
#include "Projects/FolderTemplate.h"
#include "Scan/Fingerprint.h"
#include "Support/IssueCode.h"
#include "Support/Numbers.h"
#include "Support/Paths.h"
#include "Support/Text.h"

namespace {

// F, S, T and X mean other things.
const QString cameraLetters = u"ABCDEGHIJKLMNOPQRUVWYZ"_s;

// An empty text counts as not given, so a cleared input field does not override anything.
std::optional<QString> given(const std::optional<QString>& text) {
    return text && !text->isEmpty() ? text : std::nullopt;
}

// A name without a single character that a folder can have would send the card's files among other rolls.
std::optional<QString> usableRoll(const std::optional<QString>& roll) {
    return roll && !FolderTemplate::sanitize(*roll).isEmpty() ? roll : std::nullopt;
}

// The most exact name that the card offers; empty if not even the family is known.
QString modelName(const CardInfo& card) {
    if (card.model) return *card.model;
    if (card.device) return *card.device;
    return card.family == CardFamily::unknown ? QString() : displayName(card.family);
}

// Whether a camera that somebody entered in the project can have written the card. Many cards name only the
// maker.
bool fits(const CameraEntry& camera, const CardInfo& card) {
    const QString model = modelName(card), family = displayName(card.family);
    // An entry without a model fits every card. The comparison by maker below applies only if the
    // card names nothing more exact than its family.
    if (camera.model.isEmpty() || camera.model == model) return true;
    const auto maker = Catalog::makerOfCamera(camera.model);
    return model == family && maker && family.startsWith(*maker);
}

// The project's camera that wrote the card. One that was entered by hand has no serial number yet.
std::optional<CameraEntry> knownCamera(const Project& project, const CardInfo& card) {
    // The evidence is tried from strong to weak: the serial, the letter in the clips' names, the
    // exact model, and last being the only camera left.
    if (const auto known = project.camera(card.serial)) return known;
    QList<CameraEntry> entered = project.cameras;
    // Entries with a serial are dropped, because the search by serial has not tied any of them to
    // this card.
    entered.removeIf([&](const CameraEntry& camera) { return camera.serial || !fits(camera, card); });
    const bool isVideo = card.kind == CardKind::video;
    for (const CameraEntry& camera : std::as_const(entered)) {
        const bool hasLetter =
            card.letterFromNames && camera.letter.compare(*card.letterFromNames, Qt::CaseInsensitive) == 0;
        if (isVideo && hasLetter) return camera;
    }
    for (const CameraEntry& camera : std::as_const(entered))
        if (!card.serial && card.model && camera.model == card.model) return camera;
    // Of two cameras of one model, nobody could tell which it is.
    const bool isClear = isVideo && !card.letterFromNames && entered.size() == 1;
    // An entry without a model fits any card, so being the only one left says nothing about it.
    return isClear && !entered.first().model.isEmpty() ? std::optional(entered.first()) : std::nullopt;
}

// Whether the project has the camera already. Many cards name no serial.
bool hasCamera(const Project& project, const CameraEntry& camera) {
    // A serial decides alone. Without one, letter and model must both agree, and only with entries
    // that have no serial either.
    if (camera.serial) return project.camera(camera.serial).has_value();
    return std::ranges::any_of(project.cameras, [&](const CameraEntry& other) {
        return !other.serial && other.letter == camera.letter && other.model == camera.model;
    });
}

// What the card tells about a camera that was entered by hand.
void recognize(CameraEntry& entered, const CameraEntry& learned) {
    // Fills gaps only: an entry that has a serial stays as it is, and a model that was typed in is
    // kept.
    if (entered.serial || !learned.serial) return;
    entered.serial = learned.serial;
    if (entered.model.isEmpty()) entered.model = learned.model;
}

QString freeLetter(const Project& project, const QList<CardRecord>& cards) {
    for (const QString letter : cameraLetters) {
        const auto uses = [&](const auto& camera) { return camera.letter == letter; };
        // Letters of cards already in the history are taken too, even if no camera of the project
        // has them. With A in the project and B on a recorded card, C is free.
        if (std::ranges::none_of(project.cameras, uses) && std::ranges::none_of(cards, uses)) return letter;
    }
    // With every letter in use, the camera shares the X of those that are not recognised.
    return u"X"_s;
}

QString defaultCameraName(CardKind kind, const QString& letter) {
    // The German label is taken whatever the app's language, the same that planFolders uses for
    // the type in folder names.
    return kind == CardKind::video ? CameraEntry::defaultName(letter) : label(kind).de;
}

// Continues the numbers of the letter's rolls.
QString nextRoll(const QString& letter, const QList<CardRecord>& cards, const PlanOverrides& overrides) {
    QList<QString> rolls = overrides.reservedRolls.value_or(QList<QString>());
    for (const CardRecord& card : cards) rolls << card.roll;
    // Only the three characters after the letter count, and what is no number counts as 0. A003
    // and A012_2 give 12, so the next roll is A013; without any roll it is A001.
    qint64 last = 0;
    for (const QString& roll : std::as_const(rolls))
        if (roll.startsWith(letter))
            last = std::max(last, Numbers::whole(QStringView(roll).mid(letter.size(), 3)).value_or(0));
    return letter + u"%1"_s.arg(last + 1, 3, 10, QLatin1Char('0'));
}

// The attempt that this copy goes on with, unless something else is in the reader by now.
std::optional<CardRecord> begunCopy(const CardPlan& plan, const History& history,
                                    const PlanOverrides& overrides) {
    const auto record = overrides.recordID ? history.record(*overrides.recordID) : std::nullopt;
    // The record must belong to this project and to the same volume. Two missing volume IDs count
    // as equal here, which is why the content is compared next.
    if (!record || record->projectID != plan.projectID || record->cardVolumeUUID != plan.cardVolumeUUID)
        return std::nullopt;
    const bool isSame = record->fingerprint == plan.fingerprint ||
                        CardComparison::of(*record, plan.scan).answer == CardComparison::Answer::same;
    return isSame ? record : std::nullopt;
}

// A camera that begins again with the same names on the same card would give two rolls one name.
QString freeRoll(const QString& fromNames, const CardPlan& plan, const History& history) {
    // Rolls of unfinished copies are not taken, and without a volume ID none are, since a name
    // alone does not identify a card. If A001 is taken the result is A001_2, and if that is taken
    // too, A001_3.
    QSet<QString> taken;
    for (const CardRecord& card : history.cardsOf(plan.cardVolumeUUID, plan.cardName))
        if (plan.cardVolumeUUID && card.projectID == plan.projectID && !card.isUnfinishedCopy())
            taken << card.roll;
    QString roll = fromNames;
    for (int number = 2; taken.contains(roll); ++number) roll = fromNames + u'_' + QString::number(number);
    return roll;
}

// Where the card's earlier reports lie on its drives.
std::optional<QList<QString>> earlierReports(const CardRecord& record) {
    for (const VerifiedCopy& copy : record.allCopies())
        for (const QString& file : record.reportFiles) {
            // A copy whose drive has no mount path now is passed over. For a report
            // P/Reports/x.pdf below the drive's root, the result is P and Reports.
            const auto drive = copy.mountPath();
            const auto folder = drive ? Paths::below(Paths::parent(file), *drive) : std::nullopt;
            // A report directly in the drive's root has no folder to reuse.
            if (folder && !folder->isEmpty()) return folder->split(u'/');
        }
    return std::nullopt;
}

// As many levels above the card's folder as planned: a card that keeps its earlier folder has its report
// there, also when the project has another name by now.
QList<QString> reportsBeside(const QList<QString>& roll, const CardFolders& planned) {
    // Counts the leading folders that both planned paths share. With files in New/Day01/A001 and
    // reports in New/Reports that is one, so two levels lie below it. A roll in Old/Day01/A001
    // then keeps 3 - 2 = 1 level, and its reports go to Old/Reports.
    const auto shared = std::ranges::mismatch(planned.files, planned.reports).in1 - planned.files.begin();
    const qsizetype above = roll.size() - (planned.files.size() - shared);
    // An earlier folder with fewer levels than planned would give a negative count; the reports
    // then start at the drive's root.
    return roll.first(std::max<qsizetype>(0, above)) + planned.reports.mid(shared);
}

}  // namespace

CardPlan CardPlanner::plan(const QString& cardRoot, const std::optional<VolumeInfo>& cardVolume,
                           const ScanResult& scan, Project& project, const History& history,
                           const QList<QString>& destinationRoots, const PlanOverrides& overrides) const {
    CardPlan plan;
    plan.card = CardInspector::inspect(cardRoot, scan, patience);
    plan.scan = scan;
    plan.projectID = project.id;
    plan.cardName = cardVolume ? cardVolume->name : Paths::name(cardRoot);
    plan.cardVolumeUUID = cardVolume ? cardVolume->uuid : std::nullopt;
    plan.fingerprint = Fingerprint::compute(scan, plan.cardVolumeUUID);
    plan.issues = plan.card.issues;

    // A fresh copy is a new one, but the card is still the same.
    const auto begun = begunCopy(plan, history, overrides);
    // The copy named by the caller has precedence. Otherwise the history is searched, and the
    // callback lets it compare a record with the content on the card.
    const auto earlier =
        begun ? begun
              : history.previousRecord(project.id, plan.cardVolumeUUID, scan,
                                       [&](const CardRecord& record, const QList<ScannedFile>& files) {
                                           return SameContent::isRecorded(cardRoot, record, files, patience,
                                                                          cancel);
                                       });
    // For a fresh copy only plan.previous stays empty. The steps below still get the earlier
    // record, so the card keeps its day, letter and roll.
    if (!overrides.freshCopy.value_or(false)) plan.previous = earlier;
    if (plan.previous) {
        // The copy goes on with the earlier record. Otherwise the new ID that the plan was created
        // with stands.
        plan.recordID = plan.previous->id;
        plan.holdsNothingNew = CardComparison::of(*plan.previous, scan).holdsNothingNew;
    }

    // The order matters: the roll needs the letter from planCamera, and the folders need the day
    // number, camera name and roll. planDay reads holdsNothingNew, so that has to be settled
    // before.
    planDay(plan, earlier, project, overrides);
    planCamera(plan, earlier, project, history, overrides);
    planRoll(plan, earlier, history, overrides);
    planFolders(plan, project, destinationRoots, overrides);

    plan.issues << TargetCheck::check(plan.card, project.targets);
    if (plan.unknownCamera)
        plan.issues << Issue(
            Severity::info, "unknown-camera",
            text(
                u"Kamera nicht erkannt. Die Karte wird als %1 gesichert, danach fragt die App nach dem Namen."_s,
                u"Camera not recognized. The card is backed up as %1; the app asks for a name afterwards."_s,
                plan.roll));
    // A folder that already exists has to be decided by the user, unless the overrides hold that
    // answer already.
    plan.autoStart = plan.card.confident && plan.card.family != CardFamily::unknown &&
                     (!plan.existingRoll || overrides.existingFolder || overrides.folderName);
    return plan;
}

void CardPlanner::planDay(CardPlan& plan, const Earlier& earlier, Project& project,
                          const PlanOverrides& overrides) const {
    const QTimeZone timeZone = QTimeZone::systemTimeZone();
    const auto mount = Mounts::holding(plan.card.root);
    // File dates are read in the zone that belongs to the card's mount, which can differ from the
    // system's; without a mount the system's zone serves for both.
    const auto shot = ShootDay::determine(plan.card, clock.now(), timeZone,
                                          mount ? Mounts::fileDateZone(*mount) : timeZone);
    plan.issues << shot.issues;
    plan.day = overrides.day ? *overrides.day : earlier ? earlier->day : shot.day;
    // The override has to be in the project before dayNumber is asked for that day, or the plan
    // would get the number without it.
    if (overrides.dayNumber) project.dayOverrides.insert(plan.day, *overrides.dayNumber);
    plan.dayNumber = project.dayNumber(plan.day);
    // On a day when only cards come that go on, nobody else hands out its number.
    const QString today = ShootDay::today(clock);
    // Called for its effect on the project; the number itself is not used. It is left out if
    // nothing on the card is new, or if its clips date only from other days.
    if (!plan.holdsNothingNew && (!shot.fromClips || shot.allDays.contains(today))) project.dayNumber(today);
}

void CardPlanner::planCamera(CardPlan& plan, const Earlier& earlier, Project& project, const History& history,
                             const PlanOverrides& overrides) const {
    const CardInfo& card = plan.card;
    const bool isVideo = card.kind == CardKind::video;
    const auto camera = knownCamera(project, card);
    plan.model = modelName(card);

    // Cards that hold no video get the fixed prefix of their kind, and no camera letter is looked
    // up or used up for them.
    if (!isVideo) {
        plan.letter = rollPrefix(card.kind);
        plan.unknownCamera = card.kind == CardKind::unknown;
    } else if (earlier) {
        plan.letter = earlier->letter;
    } else if (card.letterFromNames) {
        plan.letter = *card.letterFromNames;
    } else if (camera) {
        plan.letter = camera->letter;
    } else if (card.model) {
        // A model is enough to treat the card as a new camera with a letter of its own; without
        // one it goes under X.
        plan.letter = freeLetter(project, history.cards(project.id));
    } else {
        plan.letter = u"X"_s;
        plan.unknownCamera = true;
    }
    if (const auto letter = given(overrides.letter)) {
        plan.letter = letter->toUpper();
        // A letter from the user settles the question, so the notice about an unknown camera is
        // dropped as well.
        plan.unknownCamera = false;
    }

    const HistoryData known = history.data();
    const auto named = [](const QMap<QString, QString>& names, const std::optional<QString>& key) {
        return key && names.contains(*key) ? std::optional(names[*key]) : std::nullopt;
    };
    // The first entry with a value wins, so the order is the precedence.
    const std::optional<QString> names[] = {
        given(overrides.cameraName),
        // As the project's editor shows it. The history knows what it was called in other projects.
        camera && card.serial && !earlier ? given(camera->name) : std::nullopt,
        named(known.cameraNamesBySerial, card.serial),
        named(known.cameraNamesByCard, plan.cardVolumeUUID),
        earlier ? std::optional(earlier->cameraName) : std::nullopt,
        camera ? given(camera->name) : std::nullopt,
        defaultCameraName(card.kind, plan.letter),
    };
    // The default name at the end always has a value, so the search cannot fail. The two stars go
    // through the iterator and then the optional.
    plan.cameraName = **std::ranges::find_if(names, [](const auto& name) { return name.has_value(); });
    if (!isVideo) return;

    // Only two known serials that differ prove two cameras under one letter; without a serial on
    // either side no conflict is reported.
    const auto rival = std::ranges::find_if(project.cameras, [&](const CameraEntry& other) {
        return card.serial && other.serial && other.letter == plan.letter &&
               !Text::equal(*other.serial, *card.serial);
    });
    if (rival != project.cameras.end()) {
        plan.issues << Issue(
            Severity::warning, "duplicate-letter",
            text(
                u"Zwei Kameras haben den Buchstaben %1 (Seriennummern %2 und %3). Beide werden gesichert, diese Kamera bekommt vorläufig den Zusatz %3."_s,
                u"Two cameras use letter %1 (serials %2 and %3). Both are backed up; this camera gets the suffix %3 for now."_s,
                plan.letter, *rival->serial, *card.serial),
            std::nullopt, true);
        // The name that was learned last time ends in it already.
        const QString suffix = u'_' + *card.serial;
        if (!plan.cameraName.endsWith(suffix)) plan.cameraName += suffix;
    }

    const CameraEntry learned{
        .letter = plan.letter, .name = plan.cameraName, .model = plan.model, .serial = card.serial};
    // A card that was copied before teaches the project nothing new, and an unknown camera must
    // not be entered under the stopgap X.
    if (plan.unknownCamera || earlier) return;
    if (!camera && !hasCamera(project, learned)) project.cameras << learned;
    // knownCamera returned a copy, so the project's own entry has to be found again by its ID to
    // be changed.
    for (CameraEntry& entry : project.cameras)
        if (camera && entry.id == camera->id) recognize(entry, learned);
}

void CardPlanner::planRoll(CardPlan& plan, const Earlier& earlier, const History& history,
                           const PlanOverrides& overrides) const {
    // The roll in the clips' names is used only if it starts with the chosen letter. If the user
    // changes A to B, a roll A001 no longer fits and the next free number of B is taken.
    const auto& fromNames = plan.card.rollFromNames;
    if (const auto typed = usableRoll(overrides.roll))
        plan.roll = *typed;
    else if (const auto before = earlier ? usableRoll(earlier->roll) : std::nullopt)
        plan.roll = *before;
    else if (plan.card.kind == CardKind::video && fromNames && fromNames->startsWith(plan.letter))
        plan.roll = freeRoll(*fromNames, plan, history);
    else
        plan.roll = nextRoll(plan.letter, history.cards(plan.projectID), overrides);
}

void CardPlanner::planFolders(CardPlan& plan, const Project& project, const QList<QString>& destinationRoots,
                              const PlanOverrides& overrides) const {
    const CardKind kind = plan.card.kind;
    // Asked again, since planCamera may just have added this camera to the project or given it its
    // serial.
    const auto camera = kind == CardKind::video ? knownCamera(project, plan.card) : std::nullopt;
    TemplateValues values{.day = u"%1"_s.arg(plan.dayNumber, 2, 10, QLatin1Char('0')),
                          .cam = kind == CardKind::video ? plan.letter : QString(),
                          .camname = plan.cameraName,
                          .model = camera && !camera->model.isEmpty() ? camera->model : plan.model,
                          .roll = plan.roll,
                          .cardname = plan.cardName,
                          .type = label(kind).de};
    values.takeFrom(project, plan.day);
    const CardFolders folders(project, kind, values);
    plan.extraFolders = folders.extra;

    // A typed name replaces only the last folder, and only while no finished copy exists: such a
    // card stays where its files are. A name of which sanitize leaves nothing is ignored.
    QList<QString> folder = folders.files;
    if (!plan.previous || plan.previous->isUnfinishedCopy()) {
        const QString typed = FolderTemplate::sanitize(overrides.folderName.value_or(QString()));
        if (!typed.isEmpty()) folder.last() = typed;
    }
    // Earlier states of the files matter only for a copy that was stopped; in other cases the
    // drives are compared with the card as it is now.
    const bool isStopped = plan.previous && plan.previous->isUnfinishedCopy() && filesOfJobs;
    CardOnDrives::Written written;
    if (plan.previous && writtenCopies)
        written = [copies = writtenCopies, record = *plan.previous] { return copies(record); };
    CardOnDrives drives(plan.scan, destinationRoots, patience,
                        isStopped ? filesOfJobs(*plan.previous) : QList<ScannedFile>(), written);
    const RollFolder decided = RollFolder::decide(folder, plan, overrides, drives);
    plan.rollComponents = decided.components;
    const auto reports = plan.previous ? earlierReports(*plan.previous) : std::nullopt;
    // Reports stay where earlier ones can be found. Otherwise their place follows from the folder
    // decided on, which need not be the planned one.
    plan.reportComponents = reports ? *reports : reportsBeside(decided.components, folders);
    plan.existingRoll = decided.existing;
    plan.resumed = decided.resumed;
    plan.issues << decided.issues;
}

// Takes three states of one project: before planning, after it, and the one to update. Only what
// differs between the first two is carried over, so a day override that planning left alone cannot
// overwrite a newer one in the stored project.
void CardPlanner::carryOver(const Project& before, const Project& planned, Project& stored) {
    for (auto day = planned.dayOverrides.begin(); day != planned.dayOverrides.end(); ++day)
        if (!before.dayOverrides.contains(day.key()) || before.dayOverrides[day.key()] != *day)
            stored.dayOverrides.insert(day.key(), *day);
    // Unlike an override, a number that the stored project already has for a day is kept.
    for (auto day = planned.dayNumbers.begin(); day != planned.dayNumbers.end(); ++day)
        if (!before.dayNumbers.contains(day.key()) && !stored.dayNumbers.contains(day.key()))
            stored.dayNumbers.insert(day.key(), *day);
    for (const CameraEntry& camera : planned.cameras)
        for (CameraEntry& entry : stored.cameras)
            if (entry.id == camera.id) recognize(entry, camera);
    // A camera that existed before planning but is gone from the stored project is not brought
    // back.
    for (const CameraEntry& camera : planned.cameras)
        if (!hasCamera(before, camera) && !hasCamera(stored, camera)) stored.cameras << camera;
}
