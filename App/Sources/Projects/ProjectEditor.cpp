/*
 * Stacks the sections of one project on a scrolling page, above a bar that stays in place with
 * problems, notices and buttons. State comes in through display(), which hands it to each section
 * and then works out the bar from it. Changes go out as signals: an edit of a section is passed on
 * as it is, and the buttons emit requests. No copy of the project is kept here, so the bar follows
 * an edit only at the next display().
 */
#include "Projects/ProjectEditor.h"

#include <QShortcut>

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Card.h"
#include "Design/Fmt.h"
#include "Design/Hairline.h"
#include "Design/Label.h"
#include "Projects/CamerasSection.h"
#include "Projects/DestinationsSection.h"
#include "Projects/DriveFormatSection.h"
#include "Projects/FoldersSection.h"
#include "Projects/GeneralSection.h"
#include "Projects/ProjectProblems.h"
#include "Projects/ProxySection.h"
#include "Projects/TargetsSection.h"
#include "Window/ScrollPage.h"

ProjectEditor::ProjectEditor()
    : page(new ScrollPage),
      bar(new Card({.fill = DS::bgWindow, .line = DS::bgWindow, .radius = 0})),
      problems(new NoticeLine),
      notices(new ListBox<NoticeLine, Notice>(new QVBoxLayout)),
      unsaved(new Label(DS::bodyStrong)),
      discard(new Button(ui(u"Verwerfen"_s, u"Discard"_s))),
      save(new Button(ui(u"Sichern"_s, u"Save"_s), Button::Kind::prominent, Symbol::none,
                      ui(u"Änderungen sichern (Strg+S)"_s, u"Save changes (Ctrl+S)"_s))) {
    // The general section gets a variable because its activationRequested is connected here too,
    // besides the edited that the loop below connects for each section.
    auto* general = new GeneralSection;
    connect(general, &GeneralSection::activationRequested, this, &ProjectEditor::activationRequested);
    // The order here is the order on the page.
    sections = {general,
                new DestinationsSection,
                new DriveFormatSection,
                new FoldersSection,
                new CamerasSection,
                new TargetsSection,
                new ProxySection};
    for (EditorSection* section : std::as_const(sections)) {
        connect(section, &EditorSection::edited, this, &ProjectEditor::edited);
        page->sections()->addWidget(section);
    }
    page->widget()->setMaximumWidth(widest);

    // Only the page stretches, so the bar keeps its height at the bottom while the sections
    // scroll.
    auto* column = columnIn(this, 0);
    column->addWidget(page, 1);
    column->addWidget(new Hairline(Qt::Horizontal));
    column->addWidget(bar);
    fillBar();
}

void ProjectEditor::fillBar() {
    auto* column = new QVBoxLayout(bar);
    column->setContentsMargins(24, 12, 24, 12);
    column->setSpacing(8);
    column->addWidget(problems);
    column->addWidget(notices);
    auto* row = new QHBoxLayout;
    row->setSpacing(8);
    row->addWidget(unsaved);
    row->addStretch();
    auto* keep = new Button(
        ui(u"Als Vorlage sichern"_s, u"Save as template"_s), Button::Kind::plain, Symbol::none,
        ui(u"Kameras, Ordner, Zielmodus, Plattenformat, Proxys und Sprache für das nächste Projekt merken"_s,
           u"Keep cameras, folders, destination mode, drive format, proxies and language for the next project"_s));
    row->addWidget(discard);
    row->addWidget(keep);
    row->addWidget(save);
    column->addLayout(row);
    // Not the button's: it may not know yet of the last letter that was typed.
    new QShortcut(Qt::CTRL | Qt::Key_S, this, [this] { emit saveRequested(); });
    // The button can be disabled by display(), while the shortcut above emits all the same.
    // Whoever handles saveRequested must expect it for a project without edits or with problems.
    connect(save, &QPushButton::clicked, this, &ProjectEditor::saveRequested);
    connect(discard, &QPushButton::clicked, this, &ProjectEditor::discardRequested);
    connect(keep, &QPushButton::clicked, this, &ProjectEditor::templateRequested);
}

void ProjectEditor::display(const ProjectEditorState& state) {
    page->change([&] {
        for (EditorSection* section : std::as_const(sections)) section->display(state);
    });

    // Checked anew at each display(), on the project with its edits. Two problems A and B become
    // the one line "A · B", and none gives an empty text.
    const QStringList found = projectProblems(state.project);
    problems->display({.text = found.join(u" · "_s), .symbol = Symbol::error, .color = DS::error});
    notices->display(state.notices);
    // One sees from afar that something would be lost.
    bar->display(
        {.fill = state.isDirty ? DS::accentSoft : DS::bgWindow, .line = DS::bgWindow.faded(0), .radius = 0});
    unsaved->display(state.isDirty ? ui(u"Nicht gesichert"_s, u"Not saved"_s) : QString());
    discard->setVisible(state.isDirty);
    // Saving takes both an edit and no problem. With edits but an empty name, discard is shown and
    // save stays disabled.
    save->setEnabled(state.isDirty && found.isEmpty());
}

void ProjectEditor::startAnew() {
    for (EditorSection* section : std::as_const(sections)) section->startAnew();
}
