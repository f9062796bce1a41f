// The sections of the project editor below its first picture.
#include "Design/Card.h"
#include "Design/Fmt.h"
#include "Projects/CamerasSection.h"
#include "Projects/FolderStructure.h"
#include "Projects/FoldersSection.h"
#include "Projects/ProxySection.h"
#include "Projects/TargetsSection.h"
#include "SampleCards.h"
#include "Scene.h"

namespace {

const QList<int> widths{460, 772};  // in the narrowest window, and at most

// The project that each scene starts from and then changes: the sample drives to choose from, and
// two extra folders on top of the usual templates. It comes back by value, so scenes do not affect
// each other.
ProjectEditorState editor() {
    ProjectEditorState state{.project = Project(u"Northern Light"_s), .candidates = SampleCards::drives()};
    state.project.templates.extra = {u"{project}/Export"_s, u"{project}/Musik"_s};
    return state;
}

// Puts one section on a plain card in the colour of the window. Section can be any widget that has
// a display() for the editor state.
template <class Section>
QWidget* scene(const ProjectEditorState& state, bool isOpen = false) {
    auto* page = new Card({.fill = DS::bgWindow, .line = DS::bgWindow, .radius = 0});
    auto* section = new Section;
    auto* column = new QVBoxLayout(page);
    column->setContentsMargins(0, 8, 0, 8);
    column->addWidget(section);
    section->display(state);
    // Opens the text templates by pressing their button, which is found by its label in the
    // current language. If the label differs, nothing is pressed and the section stays folded. The
    // word template is needed because the type of section depends on the parameter.
    if (isOpen)
        for (auto* button : section->template findChildren<QPushButton*>())
            if (button->text() == ui(u"Für Profis: Vorlagen als Text"_s, u"For experts: templates as text"_s))
                button->click();
    return page;
}

QWidget* layout(int index) {
    ProjectEditorState state = editor();
    // The index is not checked. The scenes ask for 0 to 6, so there must be at least seven
    // presets.
    FolderStructure{FolderStructure::presets()[index].levels}.applyTo(state.project.templates);
    return scene<FoldersSection>(state);
}

QWidget* byHand() {
    // Writes templates by hand, one with a leading slash and one with a date format, and opens the
    // text view so that they can be seen.
    ProjectEditorState state = editor();
    state.project.templates.video = u"/{project}/{roll}_{camera}"_s;
    state.project.templates.reports = u"{project}/{date:yyyy}/Berichte"_s;
    return scene<FoldersSection>(state, true);
}

QWidget* dozen() {
    ProjectEditorState state = editor();
    // The remainder deals out three models in turn: 0, 3, 6 and 9 are an FX6, and 2, 5, 8 and 11 a
    // V-RAPTOR. The lines below count on addCamera() adding one camera each time, so that index 11
    // exists.
    for (int i = 0; i < 12; ++i)
        addCamera(state.project, QStringList{u"FX6"_s, u"ALEXA Mini LF"_s, u"V-RAPTOR [X] 8K VV"_s}[i % 3]);
    state.project.cameras[0].serial = u"4011234"_s;
    state.project.cameras[2].serial = u"K1.0037-51288"_s;
    // The last camera loses model and name, so the list also has an entry without either.
    state.project.cameras[11].model.clear();
    state.project.cameras[11].name.clear();
    return scene<CamerasSection>(state);
}

QWidget* targets() {
    ProjectEditorState state = editor();
    state.project.targets = {.fps = u"23.98"_s, .resolution = u"4608x3164"_s, .codec = u"ProRes 422 HQ"_s};
    return scene<TargetsSection>(state);
}

QWidget* proxies() {
    ProjectEditorState state = editor();
    // The proxies have to be switched on for this scene, and the look-up table gets a long path.
    state.project.proxyEnabled = true;
    state.project.proxyLUTPath = u"/home/anna/LUTs/Northern Light Day Exterior v3.cube"_s;
    state.project.proxyOnDrive = true;
    return scene<ProxySection>(state);
}

// A scene takes a function without arguments, so each preset needs its own lambda. Names count
// from 1 and presets from 0: folders-layout-3 shows preset 2.
const Scene layouts[] = {{u"folders-layout-1"_s, [] { return layout(0); }, widths},
                         {u"folders-layout-2"_s, [] { return layout(1); }, widths},
                         {u"folders-layout-3"_s, [] { return layout(2); }, widths},
                         {u"folders-layout-4"_s, [] { return layout(3); }, widths},
                         {u"folders-layout-5"_s, [] { return layout(4); }, widths},
                         {u"folders-layout-6"_s, [] { return layout(5); }, widths},
                         {u"folders-layout-7"_s, [] { return layout(6); }, widths}};
const Scene others[] = {{u"folders-by-hand"_s, byHand, widths},
                        {u"cameras-dozen"_s, dozen, widths},
                        {u"targets"_s, targets, widths},
                        {u"proxies"_s, proxies, widths}};

}  // namespace
