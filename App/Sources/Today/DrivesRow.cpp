/*
 * Shows a project's backup drives and the other drives as tiles, with links to use them, copy from
 * them or format them. drivesRow() turns the state into plain content: texts, notices and which
 * actions each drive offers. DrivesRow::display() keeps that content and passes the drives to a
 * list of DriveColumns. A click travels from the column to DrivesRow, which looks up the drive's
 * volume by id in the content it kept and emits it with its own signal.
 */
#include "Today/DrivesRow.h"

#include <QGraphicsOpacityEffect>
#include <QMenu>

#include "Account/Distribution.h"
#include "Components/SectionLabel.h"
#include "Design/BaselineRow.h"
#include "Design/Button.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Planning/DestinationPicker.h"

namespace {

QString hintOf(const DrivesRowState& state) {
    // drivesRow() asks for a hint when there are fewer than two destinations, so "not empty" means
    // exactly one and the text asks for a second drive.
    const bool hasOne = !state.destinations.isEmpty();
    if (!state.takesDrives)
        return hasOne ? ui(u"Eine zweite externe Platte anschließen und „Als Ziel nehmen“ anklicken."_s,
                           u"Connect a second external drive and click “Use as destination”."_s)
                      : ui(u"Zwei externe Platten anschließen und jeweils „Als Ziel nehmen“ anklicken."_s,
                           u"Connect two external drives and click “Use as destination” for each."_s);
    return hasOne
               ? ui(u"Eine zweite externe Platte anschließen. Vasterline nimmt sie automatisch als zweite Sicherung."_s,
                    u"Connect a second external drive. Vasterline takes it as the second backup automatically."_s)
               : ui(u"Zwei externe Platten anschließen. Vasterline nimmt sie automatisch als die zwei Sicherungen."_s,
                    u"Connect two external drives. Vasterline takes them as the two backups automatically."_s);
}

DrivesRowContent::Drive otherDrive(const DriveTileState& drive, bool canUse) {
    DrivesRowContent::Drive other{.id = drive.id,
                                  .tile = driveTile(drive),
                                  .volume = drive.volume,
                                  .canUse = canUse,
                                  .canCopy = drive.holdsClips};
    // The order of these checks decides the text when several apply: a twin that also holds clips
    // is described as a twin. Its canCopy is set above regardless, so its clips can still be
    // copied.
    if (!drive.twin.isEmpty()) {
        other.kind = ui(u"gleiche Kennung wie „%1“"_s, u"same identifier as “%1”"_s, drive.twin);
        other.help = ui(
            u"Zwei Platten mit derselben Kennung gelten als eine, etwa nach dem Klonen. Neu formatiert bekommt sie eine eigene."_s,
            u"Two drives with the same identifier count as one, as after cloning. Formatting gives it one of its own."_s);
    } else if (drive.holdsClips) {
        other.kind = canUse ? ui(u"mit Clips, nur per Klick"_s, u"has clips, only by click"_s)
                            : ui(u"mit Clips, kann kein Ziel sein"_s, u"has clips, cannot take backups"_s);
        other.help = ui(
            u"Auch Kameras nehmen auf solche Platten auf. Vasterline schreibt erst nach einem Klick darauf."_s,
            u"Cameras record to such drives too. Vasterline writes to it only after a click."_s);
    } else if (drive.isBlank) {
        other.kind = ui(u"leer, nur per Klick"_s, u"empty, only by click"_s);
        other.help = ui(
            u"Leere exFAT-Platten bis 2 TB könnten eine frisch formatierte Karte sein. Vasterline nimmt sie erst nach einem Klick, danach automatisch."_s,
            u"Empty exFAT drives up to 2 TB could be a freshly formatted card. Vasterline takes them only after a click, then automatically."_s);
    } else {
        other.kind = ui(u"weitere Platte"_s, u"other drive"_s);
    }
    return other;
}

QString formatTitle() {
    return ui(u"Formatieren …"_s, u"Format …"_s);
}

}  // namespace

DrivesRowContent drivesRow(const DrivesRowState& state) {
    DrivesRowContent content{.mode = state.mode == DestinationMode::fixed
                                         ? ui(u"feste Platten"_s, u"fixed drives"_s)
                                         : ui(u"angeschlossene Platten"_s, u"connected drives"_s)};
    QStringList full;
    for (const DriveTileState& drive : state.destinations) {
        // The empty kind marks a destination. DriveColumn::display() goes by it to hide the links
        // and to leave the tile unfaded.
        content.drives.append({drive.id, driveTile(drive), drive.volume, {}});
        // A drive without a volume can't be measured and isn't reported as full.
        if (drive.volume && DestinationPicker::isFull(*drive.volume, 0)) full += drive.volume->name;
    }
    for (const DriveTileState& drive : state.others) content.drives.append(otherDrive(drive, true));
    for (const DriveTileState& drive : state.withClips) content.drives.append(otherDrive(drive, false));
    for (const DriveTileState& drive : state.twins) content.drives.append(otherDrive(drive, false));
    // Runs after the lists are joined, so destinations are covered as well. Their links are
    // hidden, but the tile's context menu goes by the same flag. A drive whose clips can be copied
    // isn't offered for formatting.
    for (DrivesRowContent::Drive& drive : content.drives)
        drive.canFormat = drive.volume && !drive.canCopy && currentDistribution() == Distribution::direct;
    // One that may be a camera's is not what anybody is asked for.
    const bool isAnyFree = !std::ranges::all_of(state.others, &DriveTileState::holdsClips);
    if (state.destinations.size() < 2 && !isAnyFree) content.hint = hintOf(state);
    // The text puts quotes around the whole list, so the separator closes and reopens them: A and
    // B become “A”, “B”.
    if (!full.isEmpty())
        content.full = {
            .text = ui(
                u"„%1“ ist voll. Zwei neue Platten anschließen; Vasterline nimmt sie für dieses Projekt."_s,
                u"“%1” is full. Connect two new drives; Vasterline takes them for this project."_s,
                full.join(ui(u"“, „"_s, u"”, “"_s))),
            .symbol = {Symbol::drive, Symbol::Badge::alert},
            .color = DS::warn,
            .font = DS::body};
    if (state.note)
        content.note = {.text = state.note->current(),
                        .symbol = {Symbol::drive, Symbol::Badge::cross},
                        .color = DS::warn};
    return content;
}

DriveColumn::DriveColumn()
    : tile(new DriveTile),
      offer(new QWidget),
      use(new Button(ui(u"Als Ziel nehmen"_s, u"Use as destination"_s), Button::Kind::link)),
      copy(new Button(ui(u"Clips kopieren"_s, u"Copy clips"_s), Button::Kind::link)),
      format(new Button(formatTitle(), Button::Kind::link)),
      kind(new Label(DS::caption, DS::textTertiary)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(4);
    column->addWidget(tile);
    // Holds the kind and the links, so that one call hides them together under a destination.
    column->addWidget(offer);
    column->addStretch();
    auto* lines = new QVBoxLayout(offer);
    lines->setContentsMargins(0, 0, 0, 0);
    lines->setSpacing(0);
    lines->addWidget(kind);
    auto* row = new QHBoxLayout;
    row->setContentsMargins(-2, 0, 0, 0);  // the first link's own
    row->setSpacing(8);
    lines->addLayout(row);
    use->setFont(DS::caption);
    row->addWidget(use);
    copy->setFont(DS::caption);
    row->addWidget(copy);
    format->setFont(DS::caption);
    row->addWidget(format);
    row->addStretch();
    connect(use, &QPushButton::clicked, this, &DriveColumn::useRequested);
    connect(copy, &QPushButton::clicked, this, &DriveColumn::copyRequested);
    connect(format, &QPushButton::clicked, this, &DriveColumn::formatRequested);
    // With this policy the tile emits a signal with the position instead of handling the menu
    // itself.
    tile->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(tile, &QWidget::customContextMenuRequested, this, &DriveColumn::openMenu);
}

void DriveColumn::openMenu(const QPoint& place) {
    // Reads the flag of the last display(), so the menu follows the drive's current state though
    // the connection is made once.
    if (!canFormat) return;
    auto* menu = new QMenu(this);
    // popup() returns at once, so the menu has to outlive this function. Without the attribute,
    // each one opened would stay as a child of the column until the column goes.
    menu->setAttribute(Qt::WA_DeleteOnClose);
    connect(menu->addAction(formatTitle()), &QAction::triggered, this, &DriveColumn::formatRequested);
    // The position is in the tile's coordinates, but popup() wants those of the screen.
    menu->popup(tile->mapToGlobal(place));
}

void DriveColumn::display(const DrivesRowContent::Drive& drive) {
    tile->display(drive.tile);
    kind->display(drive.kind);
    setHelp(kind, drive.help);
    canFormat = drive.canFormat;
    format->setVisible(canFormat);
    use->setVisible(drive.canUse);
    copy->setVisible(drive.canCopy);
    const bool isOther = !drive.kind.isEmpty();
    // Overrules the visibility of the links, which are children of offer: a destination with
    // canFormat shows no link and is formatted through the menu.
    offer->setVisible(isOther);
    // setGraphicsEffect() takes ownership. The check for an existing effect keeps later calls from
    // building a new one each time.
    if (isOther && !graphicsEffect()) {
        auto* paler = new QGraphicsOpacityEffect(this);
        paler->setOpacity(0.85);
        setGraphicsEffect(paler);
    }
}

DrivesRow::DrivesRow()
    : mode(new Label(DS::caption, DS::textTertiary)),
      hint(new QWidget),
      hintText(new Label(DS::body, DS::textSecondary, Label::Fit::wrapped)),
      full(new NoticeLine),
      note(new NoticeLine),
      drives(new ListBox<DriveColumn, DrivesRowContent::Drive>(
          new FlowLayout(12, 12), [this](const auto& drive) { return makeDrive(drive.id); })) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(8);
    auto* title = new BaselineRow(8);
    title->addWidget(new SectionLabel(ui(u"Ziele"_s, u"Destinations"_s)));
    title->addWidget(mode);
    title->addStretch();
    column->addLayout(title);
    // The text and the link share this widget, so an empty hint hides both.
    column->addWidget(hint);
    auto* line = new QHBoxLayout(hint);
    line->setContentsMargins(0, 0, 0, 0);
    line->setSpacing(12);
    line->addWidget(hintText);
    auto* open = new Button(ui(u"Zum Projekt"_s, u"Open project"_s), Button::Kind::link);
    line->addWidget(open);
    line->addStretch();
    connect(open, &QPushButton::clicked, this, &DrivesRow::projectsRequested);
    column->addWidget(full);
    column->addWidget(note);
    column->addWidget(drives);
}

// The column's signals carry no drive. The connections made here add the volume and pass them on
// as signals of the row.
DriveColumn* DrivesRow::makeDrive(const QString& id) {
    auto* drive = new DriveColumn;
    // Keeps the id rather than the volume and searches `shown` at the moment of the click, so the
    // volume is the one last displayed. A drive that is gone, or has no volume, gives nothing, and
    // the click has no effect. The id is copied because the reference may end with the call.
    const auto volume = [this, id] {
        const auto same = std::ranges::find(shown.drives, id, &DrivesRowContent::Drive::id);
        return same == shown.drives.end() ? std::nullopt : same->volume;
    };
    // Ejecting is asked for by the tile itself, the other three by links of the column. Each
    // lambda copies `volume`, a local that is gone when they run.
    connect(drive->tile, &DriveTile::ejectRequested, this, [this, volume] {
        if (const auto known = volume()) emit ejectRequested(*known);
    });
    connect(drive, &DriveColumn::useRequested, this, [this, volume] {
        if (const auto known = volume()) emit useRequested(*known);
    });
    connect(drive, &DriveColumn::copyRequested, this, [this, volume] {
        if (const auto known = volume()) emit copyRequested(*known);
    });
    connect(drive, &DriveColumn::formatRequested, this, [this, volume] {
        if (const auto known = volume()) emit formatRequested(*known);
    });
    return drive;
}

void DrivesRow::display(const DrivesRowContent& content) {
    // Kept for the lookups of makeDrive(), which run on later clicks.
    shown = content;
    mode->display(content.mode);
    hintText->display(content.hint);
    hint->setVisible(!content.hint.isEmpty());
    full->display(content.full);
    note->display(content.note);
    drives->display(content.drives);

    // Collected after drives->display(), so that tiles it has just made are measured too.
    const auto tiles = drives->findChildren<DriveTile*>();
    int height = DriveTile::leastHeight;
    for (const DriveTile* tile : tiles)
        height = std::max(height, tile->heightForWidth(DriveTile::usualWidth));
    // Gives the tiles one common height, that of the tallest at the usual width but no less than
    // leastHeight. Tiles that need 90 and 110 both get 110, if leastHeight isn't above that.
    for (DriveTile* tile : tiles) tile->setMinimumHeight(height);
}
