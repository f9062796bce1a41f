// The projects page: a list of projects, and the editor of one.
#include "Design/Fmt.h"
#include "Projects/ProjectsPage.h"
#include "SampleCards.h"
#include "Scene.h"

namespace {

// Appends one destination per sample drive, in the order of drives(), with the drive's uuid as the
// key. The editor state carries the same drives as its volumes, so the two can be matched by uuid.
Project production() {
    Project project(u"Northern Light"_s);
    project.production = u"Nordfilm GmbH"_s;
    project.dit = u"Anna Weber"_s;
    project.location = u"München"_s;
    for (const VolumeInfo& drive : SampleCards::drives())
        project.destinations.append({.volumeUUID = *drive.uuid, .name = drive.name});
    // Index 0 exists because drives() returns two entries. SHOOT_B keeps an empty location, so one
    // picture shows both cases.
    project.destinations[0].location = ui(u"Transporter 1"_s, u"Van 1"_s);
    return project;
}

ProjectEditorState editor() {
    return {.project = production(), .isActive = true, .volumes = SampleCards::drives()};
}

// The open project becomes the first list entry, with the id, name and active flag of the editor
// state, so list and editor agree. Callers pass just the other projects.
QWidget* page(const ProjectEditorState& open, int height = 960, QList<ProjectListEntry> others = {}) {
    auto* page = new ProjectsPage;
    others.prepend({open.project.id, open.project.name, open.isActive});
    page->display({others, open});
    page->setMinimumHeight(height);
    return page;
}

QWidget* none() {
    auto* page = new ProjectsPage;
    page->display({});
    page->setMinimumHeight(420);
    return page;
}

QWidget* one() {
    return page(editor());
}

QWidget* many() {
    QList<ProjectListEntry> others;
    // i runs from 1 to 29, so with the open project the list has 30 entries. The last flag is true
    // from i = 13 on, which makes 17 of them.
    for (int i = 1; i < 30; ++i)
        others.append({QUuid::createUuid(), ui(u"Werbespot %1"_s, u"Commercial %1"_s, i), false, i > 12});
    // Index 3 is the entry made with i = 4. It needs the loop to have run first.
    others[3].name = u"The Extraordinarily Long Working Title of a Series, Season 2"_s;
    return page(editor(), 960, others);
}

QWidget* unsaved() {
    ProjectEditorState state = editor();
    state.isDirty = true;
    state.isActive = false;
    state.autoDestinations = false;
    state.project.proxyEnabled = true;
    state.project.proxyLUTPath = u"/home/anna/LUTs/Northern Light Day Exterior v3.cube"_s;
    // AWAY equals no uuid in volumes, which have the form "uuid of SHOOT_A". The project's one
    // destination therefore has no connected drive, while both connected drives are offered as
    // candidates.
    state.project.destinations = {{.volumeUUID = u"AWAY"_s, .name = u"SHOOT_C"_s, .untrusted = true}};
    state.candidates = state.volumes;
    state.notices = {{.text = ui(u"Vorlage „%1“ gesichert"_s, u"Template “%1” saved"_s, state.project.name),
                      .symbol = Symbol::check}};
    return page(state, 1240);
}

QWidget* problems() {
    ProjectEditorState state = editor();
    state.isDirty = true;
    // page() copies the name into the list entry, so the entry is nameless too.
    state.project.name.clear();
    state.project.templates.video = u"/{project}/{camera}"_s;
    state.notices = {
        {.text = ui(u"Die Projekte konnten nicht gesichert werden: Kein Platz mehr auf dem Gerät."_s,
                    u"The projects could not be saved: No space left on device."_s),
         .symbol = Symbol::damaged,
         .color = DS::error}};
    return page(state);
}

// The array holds functions, not widgets. It is built during static initialisation, and a QWidget
// can't be constructed before the QApplication exists.
const Scene scenes[] = {{u"projects-none"_s, none, {769}},
                        {u"projects-one"_s, one, {769, 1230, 1710}},
                        {u"projects-many"_s, many, {769}},
                        {u"projects-unsaved"_s, unsaved, {769, 1230}},
                        {u"projects-problems"_s, problems, {769}}};

}  // namespace
