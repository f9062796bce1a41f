/*
 * Shows a backup drive as a tile, in two steps. driveTile() turns the state of the drive into
 * finished texts and colours without touching a widget, and DriveTile::display() puts these into
 * the labels, the bar and the symbols. Because the content can be compared, a caller can skip a
 * tile that has not changed. The tile does not eject anything itself: it passes the click on as a
 * signal.
 */
#include "Components/DriveTile.h"

#include "Components/ProgressTrack.h"
#include "Design/Button.h"
#include "Design/Counts.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/Spinner.h"
#include "Design/SymbolView.h"
#include "Support/ByteFormat.h"

// Starts with the texts of a drive that is not connected and then overwrites them step by step, so
// of two rules for the same field the later one wins.
DriveTileContent driveTile(const DriveTileState& drive) {
    DriveTileContent content{.id = drive.id,
                             .name = drive.name,
                             .isConnected = drive.volume.has_value(),
                             .symbolColor = drive.untrusted ? DS::warn : DS::textSecondary,
                             .space = ui(u"Nicht angeschlossen"_s, u"Not connected"_s),
                             .spaceColor = DS::textTertiary,
                             .location = drive.location,
                             .locationColor = DS::textTertiary};
    if (drive.untrusted)
        content.warning = ui(u"Platte hatte Fehler. Bis zur nächsten Plattenprüfung unzuverlässig."_s,
                             u"Drive had errors. Untrusted until its next MHL check."_s);
    // Comes after the untrusted warning and replaces it, since only one warning is shown.
    if (!drive.health.isEmpty()) {  // no check mends that
        content.warning = drive.health;
        content.symbolColor = DS::warn;
    }
    // Everything below needs the volume. A drive that is away keeps its warning and its own
    // location, but has no fill level and no eject button.
    if (!drive.volume) return content;

    const VolumeInfo& volume = *drive.volume;
    // A volume that reports no capacity keeps 0 instead of dividing by zero. With 1000 GB in all
    // and 250 GB free, 0.75 is used.
    if (volume.capacity > 0) content.used = 1 - double(volume.available) / double(volume.capacity);
    const QString free = ByteFormat::string(volume.available);
    content.space = drive.cardsLeft ? ui(u"%1 frei · reicht für ca. %2"_s, u"%1 free · room for about %2"_s,
                                         free, Counts::cards(*drive.cardsLeft))
                                    : ui(u"%1 frei"_s, u"%1 free"_s, free);
    content.spaceColor = DS::textSecondary;
    // Takes the place of the free space, which does not matter while nothing is copied there. The
    // bar still shows how full the drive is.
    if (drive.isExcluded) {
        content.space = ui(u"In den Einstellungen ausgeschlossen"_s, u"Excluded in Settings"_s);
        content.spaceColor = DS::warn;
    }
    if (!drive.ofCamera.isEmpty())
        content.location = ui(u"Von einer Kamera: %1"_s, u"From a camera: %1"_s, drive.ofCamera);
    // The strongest of the three texts for the location: clips that nobody has copied come before
    // a mere trace of a camera, and that before the location itself. Only this one is coloured as
    // a warning.
    if (drive.holdsClips) {
        content.location = drive.ofCamera.isEmpty()
                               ? ui(u"Clips darauf sind nicht kopiert"_s, u"Its clips are not copied"_s)
                               : ui(u"Nicht kopiert: %1"_s, u"Not copied: %1"_s, drive.ofCamera);
        content.locationColor = DS::warn;
    }
    // Without canEject there is neither button nor spinner, even if ejecting is set.
    if (drive.canEject) {
        content.eject = drive.ejecting ? DriveTileContent::Eject::running : DriveTileContent::Eject::button;
        content.ejectHelp = ui(u"„%1“ auswerfen"_s, u"Eject “%1”"_s, drive.name);
    }
    return content;
}

DriveTile::DriveTile()
    : symbol(new SymbolView(14)),
      name(new Label(DS::bodyStrong, DS::textPrimary, Label::Fit::shortened)),
      warning(new SymbolView(14)),
      eject(new Button(Button::Kind::quiet)),
      spinner(new Spinner),
      fill(new ProgressTrack(4)),
      space(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)),
      location(new Label(DS::caption, DS::textTertiary, Label::Fit::shortened)) {
    setMinimumHeight(leastHeight);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(12, 8, 12, 12);
    column->setSpacing(4);
    auto* title = new QHBoxLayout;
    title->setSpacing(6);
    // Keeps the row 24 pixels high, so the tile does not change its height when the button or the
    // spinner comes and goes.
    title->addStrut(24);  // with or without a button
    title->addWidget(symbol);
    title->addWidget(name, 1);
    title->addWidget(warning);
    title->addWidget(eject);
    title->addWidget(spinner);
    column->addLayout(title);
    column->addWidget(fill);
    column->addWidget(space);
    column->addWidget(location);
    column->addStretch();
    eject->setSymbolColor(DS::textSecondary);
    connect(eject, &QPushButton::clicked, this, &DriveTile::ejectRequested);
}

void DriveTile::display(const DriveTileContent& content) {
    const bool isThere = content.isConnected;
    // A drive that is away is only a dashed outline without a fill. The class has to be named,
    // because this method hides the one of the base class.
    Card::display({.fill = isThere ? DS::bgRaised : DS::bgRaised.faded(0),
                   .line = DS::lineStrong,
                   .radius = 8,
                   .isDashed = !isThere});
    setAccessibleName(content.name);
    symbol->display(Symbol::drive, content.symbolColor);
    name->display(content.name);
    // The place is filled even without a warning, by an empty symbol that has no help text.
    warning->display(content.warning.isEmpty() ? Symbol::none : Symbol::warning, DS::warn);
    setHelp(warning, content.warning);
    eject->display({}, Symbol::eject, content.ejectHelp);
    // Eject has a single value, so the button and the spinner are never visible together.
    eject->setVisible(content.eject == DriveTileContent::Eject::button);
    spinner->setVisible(content.eject == DriveTileContent::Eject::running);
    fill->display(content.used);
    fill->setVisible(isThere);
    space->display(content.space, content.spaceColor);
    location->display(content.location, content.locationColor);
}

// The space text wraps, so the height depends on the width. It is worked out for the usual width
// and does not fall below the least height: a text that needs 70 pixels still gets 84, one that
// needs 100 gets 100.
QSize DriveTile::sizeHint() const {
    return {usualWidth, std::max(minimumHeight(), heightForWidth(usualWidth))};
}
