/*
 * Shows the backup drives of a project and turns what the user does there into edits.
 * destinationsContent() works out all texts, drives and offers from the editor's state without
 * touching a widget, and DestinationsSection::display() hands the results to the widgets. Changes
 * go the other way: rows, the mode picker and the menu of offers end in edited(), which carries a
 * function that changes a Project. The widgets follow when display() is called with the new state.
 */
#include "Projects/DestinationsSection.h"

#include <QMenu>

#include "Automation/AutoDestinations.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"
#include "Design/TextField.h"
#include "Support/ByteFormat.h"

namespace {

constexpr int symbolSize = 16, gap = 8;

}  // namespace

// Fills the content from top to bottom. The explanation is set first by the mode alone and may be
// replaced further down, once the offers are known.
DestinationsContent destinationsContent(const ProjectEditorState& state) {
    const Project& project = state.project;
    DestinationsContent content{.mode = project.destinationMode()};
    content.explanation =
        content.mode == DestinationMode::fixed
            ? ui(u"Vasterline schreibt immer auf dieselben zwei Platten. Sind sie voll, meldet es das und nimmt die nächsten zwei neu angesteckten Platten."_s,
                 u"Vasterline always writes to the same two drives. When they are full it says so and takes the next two newly connected drives."_s)
            : ui(u"Vasterline nimmt die externen Platten, die gerade angesteckt sind, als die zwei Sicherungen."_s,
                 u"Vasterline takes the external drives connected right now as the two backups."_s);
    if (!state.autoDestinations)
        content.automaticsOff = {.text = ui(u"Automatische Ziele sind in den Einstellungen ausgeschaltet."_s,
                                            u"Automatic destinations are off in Settings."_s),
                                 .symbol = Symbol::warning,
                                 .color = DS::warn};
    const auto free = [](const VolumeInfo& volume) {
        return ui(u"%1 frei"_s, u"%1 free"_s, ByteFormat::string(volume.available));
    };
    for (const ProjectDestination& drive : project.destinations) {
        // Drives are matched by volume UUID and not by name, so two volumes with the same name are
        // kept apart.
        const auto volume = std::ranges::find(state.volumes, drive.volumeUUID, &VolumeInfo::uuid);
        const bool isConnected = volume != state.volumes.end();
        // The exclusion is tested before the connection: an excluded drive that is plugged in
        // shows the exclusion instead of its free space, though isConnected stays true and still
        // colours its symbol. The volume is dereferenced only in the connected case, since
        // otherwise it is the end iterator.
        content.drives.append(
            {.id = drive.volumeUUID,
             .name = drive.name,
             .isConnected = isConnected,
             .space = state.excluded.contains(drive.volumeUUID)
                          ? ui(u"in den Einstellungen ausgeschlossen"_s, u"excluded in Settings"_s)
                      : isConnected ? free(*volume)
                                    : ui(u"nicht angeschlossen"_s, u"not connected"_s),
             .location = drive.location,
             .untrusted = drive.untrusted});
    }
    // A candidate that is already a destination is left out, so the menu can't offer the same
    // volume twice.
    for (const VolumeInfo& volume : state.candidates)
        if (std::ranges::find(project.destinations, volume.uuid, &ProjectDestination::volumeUUID) ==
            project.destinations.end())
            content.offers.append(
                {volume, u"%1 (%2, %3)"_s.arg(volume.name, free(volume), volume.fileSystem)});
    // True while fewer than two drives are set and at least one could be added. With one
    // destination and one offer in connected mode, the explanation below replaces the first one;
    // with no offers the first one stays, as there would be nothing to add.
    const bool lacksDrives = project.destinations.size() < 2 && !content.offers.isEmpty();
    if (lacksDrives && content.mode == DestinationMode::connected)
        content.explanation = ui(
            u"Vasterline nimmt die externen Platten, die du ansteckst, als die zwei Sicherungen. Platten, die vorher schon da waren, fügst du hier hinzu."_s,
            u"Vasterline takes the external drives that you connect as the two backups. Add drives here that were connected before."_s);
    // Set for exactly one drive. With none or with two and more the text stays empty.
    if (project.destinations.size() == 1)
        content.needsTwo = ui(u"Für „darf formatiert werden“ braucht es zwei Platten."_s,
                              u"Two drives are needed for “safe to format”."_s);
    return content;
}

DestinationRow::DestinationRow()
    : symbol(new SymbolView(symbolSize)),
      name(new Label(DS::body, DS::textPrimary, Label::Fit::shortened)),
      space(new Label(DS::caption, DS::textTertiary)),
      location(new TextField),
      untrusted(new Label(DS::caption, DS::warn)) {
    auto* row = rowIn(this, gap);
    row->addWidget(symbol);
    // The texts get at most 168 + 12 - 16 - 2 * 8 = 148 pixels. Symbol, gap, texts and gap then
    // come to 16 + 8 + 148 + 8 = 180, which is labelWidth + gap, where the controls of the other
    // rows begin.
    auto* texts = new QWidget;
    // The field stands in the column of the others, where there is room.
    texts->setMaximumWidth(EditorSection::labelWidth + EditorSection::gap - symbolSize - 2 * gap);
    auto* column = columnIn(texts, 1);
    column->addWidget(name);
    column->addWidget(space);
    name->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);  // all rows are divided alike
    row->addWidget(texts, 1000);

    const QString placeholder =
        ui(u"Lagerort (z. B. Rucksack, Hotel)"_s, u"Storage location (e.g. backpack, hotel)"_s);
    location->setPlaceholderText(placeholder);
    // Wide enough for the whole placeholder in the current font and language, with 18 pixels to
    // spare.
    location->setMinimumWidth(location->fontMetrics().horizontalAdvance(placeholder) + 18);
    location->setMaximumWidth(EditorSection::widestControl);
    location->setAccessibleName(ui(u"Lagerort"_s, u"Storage location"_s));
    auto* notes = new QVBoxLayout;
    notes->setSpacing(2);
    notes->addWidget(location);
    notes->addWidget(untrusted);
    row->addLayout(notes, 1000);
    // With a factor of 1 against 1000 this takes next to nothing until the texts and the field
    // have reached their maximum widths; then it pushes the button to the right edge.
    row->addStretch(1);
    auto* remove = new Button({}, Button::Kind::quiet, Symbol::minus, ui(u"Entfernen"_s, u"Remove"_s));
    remove->setSymbolColor(DS::textSecondary);
    row->addWidget(remove);
    // textEdited comes only from typing, not from setText(), so filling the field in display()
    // causes no edit.
    connect(location, &QLineEdit::textEdited, this, &DestinationRow::locationEdited);
    connect(remove, &QPushButton::clicked, this, &DestinationRow::removeRequested);
}

void DestinationRow::display(const DestinationContent& drive) {
    symbol->display(Symbol::drive, drive.isConnected ? DS::safe : DS::textTertiary);
    name->display(drive.name);
    space->display(drive.space);
    location->display(drive.location);
    untrusted->display(drive.untrusted ? ui(u"unzuverlässig"_s, u"untrusted"_s) : QString());
}

// The rows are made by the list through makeRow(), which gets the drive's UUID. The other widgets
// are created here once and get their contents in display().
DestinationsSection::DestinationsSection()
    : EditorSection(ui(u"Zielplatten"_s, u"Destinations"_s)),
      mode(new ValuePicker<DestinationMode>),
      explanation(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)),
      automaticsOff(new NoticeLine),
      drives(new ListBox<DestinationRow, DestinationContent>(
          new QVBoxLayout, [this](const auto& drive) { return makeRow(drive.id); })),
      add(new Button(
          ui(u"Angeschlossene Platte als Ziel hinzufügen"_s, u"Add connected drive as destination"_s))),
      needsTwo(new Label(DS::caption, DS::warn, Label::Fit::wrapped)) {
    mode->offer({{DestinationMode::connected,
                  ui(u"Immer die angesteckten Platten"_s, u"Always the connected drives"_s)},
                 {DestinationMode::fixed, ui(u"Zwei feste Platten, bis sie voll sind"_s,
                                             u"Two fixed drives until they are full"_s)}});
    // The new mode goes out as an edit and is not stored here.
    mode->onChosen = [this](DestinationMode chosen) {
        emit edited([chosen](Project& project) { project.setDestinationMode(chosen); });
    };
    addField(ui(u"Welche Platten"_s, u"Which drives"_s), mode);
    addNote(explanation);
    addNote(automaticsOff);
    addWidget(drives);
    add->setOpensMenu();
    connect(add, &QPushButton::clicked, this, &DestinationsSection::openOffers);
    addWidget(add);
    addWidget(needsTwo);
    addWidget(new Label(
        ui(u"Platten getrennt lagern und transportieren."_s, u"Store and transport drives separately."_s),
        DS::caption, DS::textTertiary, Label::Fit::wrapped));
}

// Binds a row to a drive by UUID and not by its place in the list. An edit therefore reaches the
// right drive even if others were added or removed meanwhile, and changes nothing if the drive is
// gone.
DestinationRow* DestinationsSection::makeRow(const QString& id) {
    auto* row = new DestinationRow;
    connect(row, &DestinationRow::locationEdited, this, [this, id](const QString& location) {
        // The edit holds its own copies of the id and the text, so it depends on neither the row
        // nor the field when it is applied.
        emit edited([id, location](Project& project) {
            for (ProjectDestination& drive : project.destinations)
                if (drive.volumeUUID == id) drive.location = location;
        });
    });
    connect(row, &DestinationRow::removeRequested, this, [this, id] {
        emit edited([id](Project& project) {
            project.destinations.removeIf(
                [&](const ProjectDestination& drive) { return drive.volumeUUID == id; });
        });
    });
    return row;
}

void DestinationsSection::display(const ProjectEditorState& state) {
    const DestinationsContent content = destinationsContent(state);
    // Kept for openOffers(), which builds its menu later, when no state is at hand.
    offers = content.offers;
    mode->display(content.mode);
    explanation->display(content.explanation);
    automaticsOff->display(content.automaticsOff);
    drives->display(content.drives);
    // Without offers the menu would be empty, so the button that opens it is hidden.
    add->setVisible(!offers.isEmpty());
    needsTwo->display(content.needsTwo);
}

// Shows the offers of the last display(). Each action keeps a copy of its volume, so a later
// display() that replaces the list doesn't change what an open menu adds.
void DestinationsSection::openOffers() {
    auto* menu = new QMenu(this);
    // In a menu text a single & marks the shortcut letter and is not drawn, so “A & B” has to be
    // passed as “A && B”. The text is copied first because replace() works in place and the offer
    // is const.
    for (const auto& offer : std::as_const(offers))
        menu->addAction(QString(offer.text).replace(u'&', u"&&"_s), this, [this, volume = offer.volume] {
            emit edited([volume](Project& project) { AutoDestinations::add(volume, project); });
        });
    add->popUp(menu);
}
