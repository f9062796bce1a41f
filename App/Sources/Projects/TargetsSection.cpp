/*
 * Lets the user set the frame rate, resolution, codec and colour profile a project expects. Each
 * control is tied to one field of TargetValues by a member pointer, and setter() turns that into a
 * function which emits the edit. Frame rate and resolution are pickers whose choices are put
 * together at each display(); codec and colour profile are menus that take their items from the
 * makers in the catalogue.
 */
#include "Projects/TargetsSection.h"

#include "Design/Fmt.h"
#include "Projects/CatalogMenu.h"

namespace {

constexpr int widest = 260;

// A stored value that the catalogue doesn't know stays on offer.
void displayValue(ValuePicker<QString>& picker, const QList<Catalog::Choice>& known, const QString& value) {
    // The empty value comes first and means that nothing is expected. It is therefore always found
    // below and never added twice.
    QList<ValuePicker<QString>::Choice> choices{{{}, ui(u"egal"_s, u"any"_s)}};
    for (const Catalog::Choice& choice : known) choices.append({choice.value, choice.label});
    // With 24 and 25 known and 23.5 stored, 23.5 is added at the end as its own label. Otherwise
    // the picker would show no choice.
    if (std::ranges::find(choices, value, &ValuePicker<QString>::Choice::value) == choices.end())
        choices.append({value, value});
    // The choices must come before the value, as display() looks it up among them. Equal choices
    // are left alone by offer().
    picker.offer(choices);
    picker.display(value);
}

QList<Catalog::Choice> frameRates() {
    QList<Catalog::Choice> choices;
    // The unit is only in the label: 25 reads "25 fps" and is stored as 25.
    for (const QString& rate : Catalog::frameRates()) choices += Catalog::Choice(u"%1 fps"_s.arg(rate), rate);
    return choices;
}

}  // namespace

TargetsSection::TargetsSection()
    : EditorSection(ui(u"Soll-Werte (Vasterline warnt bei Abweichungen)"_s,
                       u"Target values (Vasterline warns on differences)"_s)),
      fps(new ValuePicker<QString>),
      resolution(new ValuePicker<QString>) {
    fps->onChosen = setter(&TargetValues::fps);
    resolution->onChosen = setter(&TargetValues::resolution);
    addField(ui(u"Bildrate"_s, u"Frame rate"_s), fps);
    addField(ui(u"Auflösung"_s, u"Resolution"_s), resolution);
    for (QWidget* picker : QList<QWidget*>{fps, resolution}) picker->setMaximumWidth(widest);
    codec = addMenu(u"Codec"_s, &Catalog::Maker::codecs, &TargetValues::codec);
    colorProfile = addMenu(ui(u"Farbprofil"_s, u"Colour profile"_s), &Catalog::Maker::colors,
                           &TargetValues::colorProfile);
}

std::function<void(const QString&)> TargetsSection::setter(Field field) {
    // Field and value are copied into the edit, so it can still be applied after this call has
    // returned.
    return [this, field](const QString& value) {
        emit edited([field, value](Project& project) { project.targets.*field = value; });
    };
}

CatalogMenu* TargetsSection::addMenu(const QString& title, QList<Catalog::Choice> Catalog::Maker::*items,
                                     Field field) {
    // The member pointer says which list of a maker the menu shows, so one method serves codecs
    // and colours.
    auto* menu = new CatalogMenu([items](const Catalog::Maker& maker) { return maker.*items; });
    connect(menu, &CatalogMenu::chosen, this, setter(field));
    addField(title, menu);
    menu->setMaximumWidth(widest);
    return menu;
}

void TargetsSection::display(const ProjectEditorState& state) {
    const TargetValues& targets = state.project.targets;
    displayValue(*fps, frameRates(), targets.fps);
    displayValue(*resolution, Catalog::resolutions(), targets.resolution);
    codec->display(targets.codec);
    colorProfile->display(targets.colorProfile);
}
