/*
 * Builds the page on how cards are copied and keeps its two lists, drives and camera models, up to
 * date. Most controls are bound to the global settings and need no further code. The drive list
 * takes two steps: lookForDrives() examines the mounted volumes in the background and fills
 * `drives`, then drawDrives() combines them with the user's exclusions. A tick goes back into the
 * settings through makeRow(). The model list is worked out from the active project's cameras and
 * the card history, and kept until one of them changes.
 */
#include "Settings/CopySettings.h"

#include "Design/Label.h"
#include "Model/LockModels.h"
#include "Planning/DestinationPicker.h"
#include "Settings/Promise.h"
#include "Support/InBackground.h"

namespace {

// Words the stepper's value from the raw setting, which may be absent or out of range. Absent, 0
// and 1 read as one after another, 3 as up to 3, and 9 as up to 4, the same upper limit as the
// stepper. std::min needs its type spelled out because qint64 and the literal 4 differ.
QString parallelCards(const GlobalSettings& settings) {
    const qint64 stored = settings.parallelCardsRaw.value_or(1);
    return stored < 2 ? ui(u"Karten nacheinander kopieren"_s, u"Copy cards one after another"_s)
                      : ui(u"Bis zu %1 Karten gleichzeitig"_s, u"Up to %1 cards at once"_s,
                           std::min<qint64>(stored, 4));
}

}  // namespace

// The order of these calls is the order of the sections on the page.
CopySettings::CopySettings(AppModel& model, Distribution distribution) : SettingsPage(model), model(model) {
    addSafety();
    addWorkflow(distribution);
    addDestinations();
    addLockModels();
}

// The three promises have no setting behind them, so there is nothing to bind or switch off. The
// BLAKE3 switch gets a section of its own, to keep a choice apart from what always happens.
void CopySettings::addSafety() {
    FormSection* section = addSection(ui(u"Sicherheit (immer an)"_s, u"Safety (always on)"_s));
    section->addWidget(new Promise(
        ui(u"Prüfsumme xxHash64"_s, u"Checksum xxHash64"_s),
        ui(u"Jede Datei bekommt einen digitalen Fingerabdruck. Vasterline liest jede Kopie zurück und vergleicht ihn. xxHash64 ist sehr schnell und der Standard im ASC-MHL-Format, das Postproduktion und Versicherung erwarten. MD5, SHA-1 und die anderen Verfahren sind langsamer und bringen beim Kopieren keine zusätzliche Sicherheit."_s,
           u"Every file gets a digital fingerprint. Vasterline reads every copy back and compares it. xxHash64 is very fast and the default of the ASC-MHL format that post and insurers expect. MD5, SHA-1 and the others are slower and add no safety for copying."_s)));
    section->addWidget(new Promise(
        ui(u"Prüfliste auf jeder Platte"_s, u"Checksum list on every drive"_s),
        ui(u"Neben jede Rolle legt Vasterline eine Liste mit dem Fingerabdruck jeder Datei (Fachbegriff: MHL). Damit kann man jederzeit nachprüfen, ob auf der Platte noch alles unverändert ist, auch in der Postproduktion mit anderen Programmen. „Platten prüfen“ liest dafür alle Dateien nochmal und vergleicht."_s,
           u"Next to every roll Vasterline puts a list with the fingerprint of every file (the term is MHL). With it you can check at any time that everything on the drive is unchanged, also in post with other tools. “Check drives” reads every file again and compares."_s)));
    section->addWidget(new Promise(
        ui(u"Karte ein zweites Mal lesen"_s, u"Read the card a second time"_s),
        ui(u"Nach dem Kopieren liest Vasterline die Karte noch einmal und vergleicht. Erst dann gilt sie als „darf formatiert werden“."_s,
           u"After copying Vasterline reads the card once more and compares. Only then is it “safe to format”."_s)));

    addSection(ui(u"Zusätzliche Prüfsumme"_s, u"Additional checksum"_s));
    addSwitch(ui(u"Zusätzlich BLAKE3 berechnen"_s, u"Also compute BLAKE3"_s),
              copySetting(model.settings, &GlobalSettings::blake3, &GlobalSettings::setBlake3));
    addCaption(ui(
        u"Für Produktionen, die BLAKE3 verlangen. xxHash64 bleibt die Hauptprüfsumme in der MHL-Liste. BLAKE3 wird im selben Lesedurchgang berechnet, auch beim Zurücklesen der Kopien verglichen und als eigene Liste „<Rolle>_BLAKE3.txt“ im Ordner Z_Kopierbericht/Prüfsummen neben der MHL-Liste abgelegt (Format wie b3sum). Das MHL-Format kennt kein BLAKE3, darum steht es dort nicht drin. Kostet etwas Rechenzeit, auf Apple-Chips meist kaum spürbar."_s,
        u"For productions that ask for BLAKE3. xxHash64 stays the main checksum in the MHL list. BLAKE3 is computed in the same read, also compared when the copies are read back, and saved as its own list “<roll>_BLAKE3.txt” in the report folder next to the MHL list (b3sum format). The MHL format has no BLAKE3, so it is not in there. Costs a little CPU time, usually hardly noticeable on Apple chips."_s));
}

void CopySettings::addWorkflow(Distribution distribution) {
    AppSettings& settings = model.settings;
    addSection(ui(u"Ablauf"_s, u"Workflow"_s));
    addChoice<CopyMode>(
        ui(u"Kopiermodus"_s, u"Copy mode"_s),
        {{CopyMode::simultaneous, ui(u"Gleichzeitig auf beide Platten"_s, u"Simultaneous to both drives"_s)},
         {CopyMode::sequential, ui(u"Nacheinander"_s, u"One after the other"_s)}},
        copySetting(settings, &GlobalSettings::copyMode));
    addCaption(ui(
        u"Gleichzeitig ist schneller: Die Karte wird einmal gelesen und auf beide Platten geschrieben. Nacheinander nur bei sehr langsamen oder wackeligen Platten."_s,
        u"Simultaneous is faster: the card is read once and written to both drives. Sequential only for very slow or flaky drives."_s));
    // The text comes from parallelCards(), which reads the raw value, while the stepper works
    // through the getter and setter.
    addStepper(1, 4, copySetting(settings, &GlobalSettings::parallelCards, &GlobalSettings::setParallelCards),
               [&settings] { return parallelCards(settings.global()); });
    addCaption(ui(
        u"Mehrere Karten gleichzeitig lohnen sich bei schnellen SSDs und langsamen Karten (z. B. Ton- und Kamerakarte). Bei Festplatten mit Drehscheibe ist nacheinander meist schneller. Vasterline startet eine weitere Karte nur, wenn auf beiden Platten Platz für alle ist."_s,
        u"Several cards at once pay off with fast SSDs and slow cards (e.g. a sound and a camera card). With spinning hard drives one after another is usually faster. A further card only starts when both drives have room for all."_s));
    addSwitch(ui(u"Karte nach dem Kopieren auswerfen"_s, u"Eject the card after copying"_s),
              copySetting(settings, &GlobalSettings::ejectCards));
    addCaption(ui(
        u"Ausgeworfen wird erst, wenn die Karte „darf formatiert werden“ ist: zwei geprüfte Kopien und das zweite Lesen ohne Abweichung."_s,
        u"The card is only ejected once it is “safe to format”: two verified copies and a clean second read."_s));
    // Locking is offered in the direct distribution alone. The return skips the rest of the
    // function, so a control meant for every distribution has to be added above it.
    if (distribution != Distribution::direct) return;
    addSwitch(ui(u"Karte nach dem Kopieren sperren"_s, u"Lock the card after copying"_s),
              copySetting(settings, &GlobalSettings::lockCards));
    addCaption(ui(
        u"Die Kamera zeigt eine gesperrte Karte als leer oder unlesbar, bis sie in Vasterline entsperrt wird. So wird sie nicht versehentlich überdreht. Gesperrt wird nur, wenn alles geprüft ist."_s,
        u"The camera shows a locked card as empty or unreadable until it is unlocked in Vasterline, so it is not shot over by mistake. Only locked when everything is verified."_s));
}

void CopySettings::addDestinations() {
    FormSection* section = addSection(ui(u"Zielplatten"_s, u"Destinations"_s));
    addSwitch(ui(u"Angesteckte externe Platten automatisch als die zwei Sicherungen nehmen"_s,
                 u"Take connected external drives as the two backups automatically"_s),
              copySetting(model.settings, &GlobalSettings::autoDestinations));
    addCaption(ui(
        u"Ausgenommen sind Karten, die interne Platte, Time Machine und Platten mit Kameraordnern. Bei mehr als zwei Platten zählen erst die des Projekts, dann die zuletzt angesteckten."_s,
        u"Cards, the internal disk, Time Machine and drives with camera folders are left out. With more than two drives, the project's own come first, then the most recently connected."_s));
    aboutDrives = new Label(
        ui(u"Angesteckte Platten. Mit Haken darf Vasterline die Platte als Ziel nehmen, ohne Haken nie. Platten, die nie Ziel sein können, stehen grau mit dem Grund daneben."_s,
           u"Connected drives. Ticked means Vasterline may use the drive as a destination, unticked never. Drives that can never be a destination are grey, with the reason."_s),
        DS::caption, DS::textSecondary, Label::Fit::wrapped);
    section->addWidget(aboutDrives);
    // A row is made from the id alone, which is the mount path. Title, caption and tick reach it
    // later through display().
    rows = new ListBox<DriveChoiceRow, DriveChoice>(
        new QVBoxLayout, [this](const DriveChoice& drive) { return makeRow(drive.id); });
    section->addWidget(rows);
    // Drawing does not wait for the lookup. It uses the last drives found, so a changed exclusion
    // shows at once, and a lookup that finds other drives draws again when it is done.
    follow([this] {
        lookForDrives();
        drawDrives();
    });
}

// Lookups are skipped while the page is hidden, so it has to catch up here. Qt already counts the
// widget as visible when this event arrives, which lets lookForDrives() pass its check.
void CopySettings::showEvent(QShowEvent* event) {
    SettingsPage::showEvent(event);
    lookForDrives();
}

// Combines the last lookup with the current exclusions without asking the drives again, so it is
// cheap enough to run on every change. With no drives the explanation is hidden too.
void CopySettings::drawDrives() {
    const QList<QString> never = model.settings.global().neverDestination;
    QList<DriveChoice> choices;
    for (const ConnectedDrive& drive : std::as_const(drives)) choices << DriveChoice::of(drive, never);
    aboutDrives->setVisible(!choices.isEmpty());
    rows->display(choices);
}

// Starts a lookup if the page is visible and the mounted volumes differ from the last ones looked
// at. Paths and UUIDs are both compared: another drive mounted at the same path changes the UUID,
// so it is not taken for the old one. A change while hidden leaves lookedAt alone, and showEvent()
// finds the difference later.
void CopySettings::lookForDrives() {
    QStringList mounted;
    for (const VolumeInfo& volume : model.drives.volumes())
        mounted << volume.mountPath << volume.uuid.value_or(QString());
    if (!isVisible() || mounted == lookedAt) return;
    // Noted before the work starts, so that further calls with the same volumes do not start it a
    // second time.
    lookedAt = mounted;
    // Finding the reasons may have to ask the drives, which can be slow. The work gets its own
    // copy of the volumes and does not touch the page; the second function takes over the result.
    inBackground(
        this,
        [volumes = model.drives.volumes()] {
            return DriveChoice::connected(volumes, [](const VolumeInfo& volume) {
                return DestinationPicker::exclusionReason(volume, false);
            });
        },
        [this, mounted](const QList<ConnectedDrive>& found) {
            // Of two overlapping lookups, the one whose volumes match lookedAt is kept. A late
            // answer for older volumes would otherwise bring back a drive that is gone.
            if (mounted != lookedAt) return;  // others are mounted by now
            drives = found;
            drawDrives();
        });
}

// The row remembers just the mount path and searches `drives` at the time of the click, so it
// works with the volume and UUID of the latest lookup. If the path is no longer there, the
// exclusions stay as they were.
DriveChoiceRow* CopySettings::makeRow(const QString& mountPath) {
    auto* row = new DriveChoiceRow;
    connect(row, &DriveChoiceRow::ticked, this, [this, mountPath](bool isTicked) {
        // This is a copy. The tick takes effect when setGlobal() stores it.
        GlobalSettings settings = model.settings.global();
        for (const ConnectedDrive& drive : std::as_const(drives))
            if (drive.volume.mountPath == mountPath)
                settings.neverDestination =
                    DriveChoice::excluded(settings.neverDestination, drive.volume, isTicked);
        model.settings.setGlobal(settings);
    });
    return row;
}

void CopySettings::addLockModels() {
    sections()->addWidget(lockModels = new LockModelsList);
    connect(lockModels, &LockModelsList::tested, this, [this](const QString& camera, bool isTested) {
        LockModels::setTested(camera, isTested);
        emit model.changed();  // the cards warn of models that nobody has tried
    });
    follow([this] { drawModels(); });
}

// Works out the known models again if the cameras or the history changed. The ticks are read on
// every call, outside this check, so a newly tested model shows without a new search through the
// history.
void CopySettings::drawModels() {
    const auto project = model.projects.active();
    const QList<CameraEntry> now = project ? project->cameras : QList<CameraEntry>();
    const QList<CardRecord> cards = model.context->history->cards();
    // isSharedWith() compares the data blocks and not the cards, so it costs the same for any
    // length. It is reliable because `history` holds on to the block: whoever changes the other
    // list has to detach first and then has a different one.
    if (!cards.isSharedWith(history) || now != cameras) {  // a long history takes its time
        history = cards;
        cameras = now;
        models = LockModels::known(cameras, history);
    }
    lockModels->display(models, LockModels::tested());
}
