/*
 * Brings the drives page to life: it fills the sections from the application's model and starts
 * the work they ask for. What the user picks is kept in choices and changed through choose(),
 * which draws at once; changes of the model arrive through Redraw. Contents are worked out anew
 * each time. Before work starts, the chosen drive is looked up again, as it may have gone since
 * the last drawing.
 */
#include "Drives/LiveDrivesPage.h"

#include "Components/DriveWithClips.h"
#include "Components/FolderDialog.h"
#include "Design/Fmt.h"
#include "Design/Redraw.h"
#include "DeviceTest/LiveDeviceTest.h"
#include "Drives/ArchiveWork.h"
#include "Drives/DriveChoices.h"
#include "Drives/ThirdCopy.h"

using namespace std::chrono_literals;

LiveDrivesPage::LiveDrivesPage(AppModel& model) : model(model) {
    auto* redraw = new Redraw(this, [this] {
        // A hidden page is not drawn; showEvent() makes up for it.
        if (isVisible()) draw();
    });
    redraw->watch(model);
    connect(&clock, &QTimer::timeout, this, &LiveDrivesPage::drawCheck);
    // Whoever comes back to the page begins anew. What ended while it was closed is still to be seen.
    connect(&model, &Observable::changed, this, [this, &model] {
        // exchange() returns the former value while storing the new one. Only the step from open
        // to closed gets past the next line; changes of the model while another page is open do
        // not, so results that arrive then are kept.
        const bool wasOpen = std::exchange(isOpen, model.selection() == SidebarItem::drives);
        if (!wasOpen || isOpen) return;
        choices = {};
        model.driveChecks.forget();
        model.thirdCopy.forget();
        model.archive.forget();
    });

    // This is not the Today page, where the panel hides when it is of no use.
    join(*deviceTest, model, false);
    connect(check, &CheckSection::ticked, this, [this](const QString& drive, bool isTicked) {
        // Both branches of ?: need a common type, but << returns the set and remove() a bool,
        // hence void.
        choose([&](Choices& now) { isTicked ? void(now.ticked << drive) : void(now.ticked.remove(drive)); });
    });
    connect(check, &CheckSection::checkRequested, this, &LiveDrivesPage::checkTicked);
    connect(check, &CheckSection::folderRequested, this, &LiveDrivesPage::chooseFolder);
    connect(check, &CheckSection::cancelled, &model.driveChecks, &DriveChecks::cancel);

    connect(third, &ThirdCopySection::wholeDayChosen, this,
            [this](bool isWhole) { choose([&](Choices& now) { now.isWholeDay = isWhole; }); });
    connect(third, &ThirdCopySection::cardChosen, this, [this](const QString& card) {
        // An empty id stands for no card. Others are the text that thirdCopy() made from the
        // card's QUuid.
        choose([&](Choices& now) { now.card = card.isEmpty() ? std::nullopt : std::optional(QUuid(card)); });
    });
    connect(third, &ThirdCopySection::driveChosen, this,
            [this](const QString& drive) { choose([&](Choices& now) { now.third = drive; }); });
    connect(third, &ThirdCopySection::copyRequested, this, &LiveDrivesPage::fillThird);

    connect(archive, &ArchiveSection::onlyTodayChosen, this,
            [this](bool isOnlyToday) { choose([&](Choices& now) { now.isOnlyToday = isOnlyToday; }); });
    connect(archive, &ArchiveSection::driveChosen, this,
            [this](const QString& drive) { choose([&](Choices& now) { now.archive = drive; }); });
    connect(archive, &ArchiveSection::startRequested, this, &LiveDrivesPage::startArchive);
    connect(archive, &ArchiveSection::stopRequested, &model.archive, &LongWork::stop);
}

template <class Change>
void LiveDrivesPage::choose(Change change) {
    // The change must come first, since draw() reads the choices.
    change(choices);
    draw();
}

// Catches up on what changed while the page was hidden. If a check is running, drawCheck() also
// starts the clock again.
void LiveDrivesPage::showEvent(QShowEvent* event) {
    draw();  // before the first picture
    DrivesPage::showEvent(event);
}

void LiveDrivesPage::draw() {
    drawCheck();
    third->display(thirdCopy());
    archive->display(archiveContent());
}

// --- what it shows -----------------------------------------------------------------------------------------

void LiveDrivesPage::drawCheck() {
    // Reading in the background counts as someone else's only if the page's own checks are not
    // running. Otherwise the page would report its own check as another one.
    const DriveChecks& checks = model.driveChecks;
    // An idle re-check makes room.
    const bool isOtherReading =
        model.deviceTest.isRunning() ||
        (model.backgroundWork.isReading() && !checks.isRunning() && !model.maintenance.idleCheckRunning());
    check->display(checkSection({.drives = offered(DriveChoices::canBeChecked),
                                 .ticked = choices.ticked,
                                 .checks = checks.drives(),
                                 .folder = checks.folder(),
                                 .isChecking = checks.isRunning(),
                                 .isCopying = model.thirdCopy.isRunning(),
                                 .isOtherReading = isOtherReading}));
    // Speed and time left depend on the time, not only on changes of the model, so the row is
    // drawn four times a second. On a hidden page the next tick ends up here and stops the clock.
    if (checks.isRunning() && isVisible())
        clock.start(250ms);
    else
        clock.stop();
}

// Takes the rule as a function, so that checks and copies share the same way to the volumes and to
// the setting for disk images.
QList<VolumeInfo> LiveDrivesPage::offered(bool (*isOffered)(const VolumeInfo&, bool)) const {
    QList<VolumeInfo> volumes = model.drives.volumes();
    volumes.removeIf([&, imagesAreDrives = model.context->treatDiskImagesAsSeparateDevices()](
                         const VolumeInfo& volume) { return !isOffered(volume, imagesAreDrives); });
    return volumes;
}

// A card in a reader that nobody knows looks like a drive. The queue has looked at what lies on it.
QList<VolumeInfo> LiveDrivesPage::targets() const {
    QList<VolumeInfo> volumes = offered(DriveChoices::canTakeCopies);
    // Volumes that the queue treats as cards are taken out by their mount path. A cancelled card
    // does not count, and a finished one only as long as it is still there: once it is pulled out,
    // a drive mounted at the same path can be offered again.
    for (const CardItemPtr& item : model.controller.items()) {
        const CardState& card = item->state();
        const bool isLeftOut = card.stage == PipelineStage::cancelled;
        if (!isLeftOut && (!card.isFinished() || model.controller.isThere(item)))
            volumes.removeIf([&](const VolumeInfo& drive) { return drive.mountPath == card.mountPath; });
    }
    return volumes;
}

ThirdCopyContent LiveDrivesPage::thirdCopy() const {
    const QList<VolumeInfo> drives = targets();
    ThirdCopyContent content{.isWholeDay = choices.isWholeDay,
                             .drives = DriveChoices::of(drives, true),
                             .drive = choices.third,
                             .log = model.thirdCopy.text()};
    // A whole day is accepted without looking whether it has cards; fillThird() says so if there
    // are none.
    bool hasCard = choices.isWholeDay;
    if (!choices.isWholeDay) {
        const QList<CardRecord> cards = model.records.records();
        for (const CardRecord& card : cards) {
            // Without a copy there is nothing to copy from.
            if (card.copies.isEmpty()) continue;
            content.cards.append({card.id.toString(), u"%1 · %2"_s.arg(card.roll, Fmt::day(card.day))});
            // True only if the chosen card is still on record and has a copy, so an outdated
            // choice does not enable the button.
            hasCard |= card.id == choices.card;
        }
        if (choices.card) content.card = choices.card->toString();
    }
    // The id alone is not enough: the drive must still be among the targets, or pulling it out
    // would leave the button enabled.
    content.canCopy = hasCard && DriveChoices::chosen(drives, choices.third) &&
                      !model.thirdCopy.isRunning() && !model.driveChecks.isRunning() &&
                      !model.deviceTest.isRunning();
    return content;
}

ArchiveContent LiveDrivesPage::archiveContent() const {
    // The same targets serve for the list and for canStart, so the button can't be enabled for a
    // drive that the list lacks.
    const QList<VolumeInfo> drives = targets();
    const bool isRunning = model.archive.isRunning();
    return {.isOnlyToday = choices.isOnlyToday,
            .drives = DriveChoices::of(drives, false),
            .drive = choices.archive,
            .canStart = !isRunning && !model.deviceTest.isRunning() &&
                        DriveChoices::chosen(drives, choices.archive) && model.projects.active(),
            .isRunning = isRunning,
            .log = model.archive.text()};
}

// --- what it does ------------------------------------------------------------------------------------------

void LiveDrivesPage::checkTicked() {
    // Starts from the drives that are there now. Ids of drives that have gone may remain in
    // choices.ticked, but have no effect.
    QList<VolumeInfo> drives = offered(DriveChoices::canBeChecked);
    drives.removeIf(
        [this](const VolumeInfo& drive) { return !choices.ticked.contains(DriveChecks::idOf(drive)); });
    model.driveChecks.checkDrives(drives);
}

void LiveDrivesPage::chooseFolder() {
    // open() returns at once, and the check starts when a folder is selected. Closing the dialog
    // without one emits no fileSelected, so nothing happens.
    auto* dialog = folderDialog(window(), ui(u"Ordner prüfen"_s, u"Check a folder"_s));
    connect(dialog, &QFileDialog::fileSelected, &model.driveChecks, &DriveChecks::checkFolder);
    dialog->open();
}

// Runs `use` at once if no clips are known on the drive, and otherwise leaves it to the question.
// It may thus run after the caller has returned, and must hold its values by copy.
void LiveDrivesPage::ifWanted(const VolumeInfo& drive, const std::function<void()>& use) {
    model.controller.standings().clipsOn(drive) ? askForDriveWithClips(drive.name, window(), use) : use();
}

void LiveDrivesPage::fillThird() {
    const auto drive = DriveChoices::chosen(targets(), choices.third);
    if (!drive) return;
    QList<CardRecord> cards;
    // A single card is read from the history by its id, and may be missing there. The list then
    // stays empty, as without a choice.
    if (choices.isWholeDay)
        cards = model.records.records(CardRecords::today());
    else if (const auto card = choices.card ? model.context->history->record(*choices.card) : std::nullopt)
        cards << *card;
    // The whole day can include cards that have no copy yet. They are dropped before the test for
    // an empty list, so that a day with only such cards gets the message.
    cards.removeIf([](const CardRecord& card) { return card.copies.isEmpty(); });
    if (cards.isEmpty())
        return model.thirdCopy.say(
            ui(u"Heute ist noch keine Karte gesichert."_s, u"No card backed up today yet."_s));
    ifWanted(*drive,
             [this, cards, drive] { model.thirdCopy.run(ThirdCopy::task(model.context, cards, *drive)); });
}

void LiveDrivesPage::startArchive() {
    // Tested again although the button was enabled, because project and drive may have changed
    // since it was drawn.
    const auto project = model.projects.active();
    const auto drive = DriveChoices::chosen(targets(), choices.archive);
    if (!project || !drive) return;
    // The same day selects the cards and goes to the task, which expects the cards to be those of
    // that day. Without it, the project is archived with no limit to a day.
    const auto day = choices.isOnlyToday ? std::optional(CardRecords::today()) : std::nullopt;
    ifWanted(*drive, [this, project, cards = model.records.records(day), drive, day] {
        // The callback for reports refers to the model directly and not to the page. It is called
        // on the thread of the work, so it must not touch widgets.
        model.archive.run(ArchiveWork::task(
            model.context, *project, cards, *drive,
            [&model = model](const QString& file, const QString& path) {
                model.account.uploads.add(file, path);
            },
            day));
    });
}
