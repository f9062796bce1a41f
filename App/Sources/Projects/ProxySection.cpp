/*
 * Edits the proxy settings of a project: a switch, and below it the rows that are visible only
 * while it is on. Each control emits a small function that changes one field of the project, and
 * leaves its own look to the next display(). The fields may be unset, and display() picks what to
 * show for them without storing it.
 */
#include "Projects/ProxySection.h"

#include <QFileDialog>

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Switch.h"
#include "Support/Paths.h"

ProxySection::ProxySection()
    : EditorSection(ui(u"Proxys"_s, u"Proxies"_s)),
      isOn(new Switch(
          ui(u"Nach jeder geprüften Karte Proxys erstellen"_s, u"Make proxies after every verified card"_s))),
      lut(new Label(DS::body, DS::textSecondary, Label::Fit::shortened)),
      removeLUT(new Button(ui(u"Entfernen"_s, u"Remove"_s))),
      size(new ValuePicker<ProxyMaker::Size>),
      place(new ValuePicker<bool>) {
    // Uses clicked and not toggled: setChecked() in display() emits toggled as well, and merely
    // showing a project would then count as an edit.
    connect(isOn, &QCheckBox::clicked, this,
            [this](bool on) { emit edited([on](Project& project) { project.proxyEnabled = on; }); });
    addWidget(isOn);

    auto* choose = new Button(ui(u"Wählen …"_s, u"Choose …"_s));
    connect(choose, &QPushButton::clicked, this, &ProxySection::chooseLUT);
    // Leaves no path at all instead of an empty one, as display() tells by has_value() whether
    // there is a LUT.
    connect(removeLUT, &QPushButton::clicked, this,
            [this] { emit edited([](Project& project) { project.proxyLUTPath.reset(); }); });
    // What is added to details is hidden while proxies are off. A new row that is left out of it
    // would stay visible.
    details += addFile(u"LUT"_s, lut, {choose, removeLUT});

    size->offer({{ProxyMaker::Size::hd, u"1920 × 1080 (HEVC)"_s},
                 {ProxyMaker::Size::hd720, u"1280 × 720 (H.264)"_s}});
    // The size is stored as its raw value, which display() turns back with fromRawValue().
    size->onChosen = [this](ProxyMaker::Size chosen) {
        emit edited([chosen](Project& project) { project.proxySizeRaw = rawValue(chosen); });
    };
    details += addField(ui(u"Größe"_s, u"Size"_s), size);

    place->offer({{false, ui(u"Auf dem Mac (Filme › Vasterline Proxys)"_s,
                             u"On the Mac (Movies › Vasterline Proxys)"_s)},
                  {true, ui(u"Auf der ersten Backup-Platte (Ordner „Proxy“ neben der Rolle)"_s,
                            u"On the first backup drive (folder “Proxy” next to the roll)"_s)}});
    place->onChosen = [this](bool chosen) {
        emit edited([chosen](Project& project) { project.proxyOnDrive = chosen; });
    };
    details += addWideField(ui(u"Speicherort"_s, u"Location"_s), place);

    auto* note = new Label(
        ui(u"Proxys entstehen im Hintergrund aus der geprüften Kopie, nicht von der Karte. Kopieren hat immer Vorrang."_s,
           u"Proxies are made in the background from the verified copy, not from the card. Copying always comes first."_s),
        DS::caption, DS::textTertiary, Label::Fit::wrapped);
    addWidget(note);
    details += note;
}

void ProxySection::display(const ProjectEditorState& state) {
    const Project& project = state.project;
    // A project in which this was never set counts as off.
    const bool on = project.proxyEnabled.value_or(false);
    isOn->setChecked(on);
    for (QWidget* detail : std::as_const(details)) detail->setVisible(on);
    lut->display(project.proxyLUTPath ? Paths::name(*project.proxyLUTPath) : ui(u"keine"_s, u"none"_s));
    removeLUT->setVisible(project.proxyLUTPath.has_value());
    // A missing or unknown size is shown as hd. The stored value stays until the user chooses
    // another.
    size->display(fromRawValue<ProxyMaker::Size>(project.proxySizeRaw.value_or(QString()))
                      .value_or(ProxyMaker::Size::hd));
    place->display(project.proxyOnDrive.value_or(false));
}

// open() doesn't wait for the user. The answer comes through fileSelected, the dialog deletes
// itself when closed, and the connection ends with this section.
void ProxySection::chooseLUT() {
    auto* dialog =
        new QFileDialog(window(), ui(u"3D-LUT im .cube-Format wählen"_s, u"Choose a 3D LUT (.cube)"_s));
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::ExistingFile);
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        // Goes by the ending alone, in upper or lower case: LOOK.CUBE is taken, look.txt changes
        // nothing. The file is not read here.
        if (!path.endsWith(u".cube"_s, Qt::CaseInsensitive)) return;
        emit edited([path](Project& project) { project.proxyLUTPath = path; });
    });
    dialog->open();
}
