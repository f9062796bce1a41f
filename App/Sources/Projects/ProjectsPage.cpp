/*
 * Sets the project list beside a pane that holds either an editor or, with no project open, a hint
 * with a button. display() passes the entries to the list and then creates, replaces or updates
 * the editor to suit the open project. What the user does in either half is emitted again by the
 * page, which stores nothing but the id of the open project. The editor is null until a project is
 * opened and again after it is closed.
 */
#include "Projects/ProjectsPage.h"

#include <QSplitter>

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Projects/ProjectEditor.h"

ProjectsPage::ProjectsPage() : list(new ProjectList), pane(new QWidget), empty(makeEmpty()) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    auto* panes = new QSplitter;
    panes->setChildrenCollapsible(false);
    panes->setHandleWidth(1);
    panes->addWidget(makeList());
    panes->addWidget(pane);
    // Additional width goes to the pane; the list stays between 220 and 300.
    panes->setStretchFactor(1, 1);
    row->addWidget(panes);
    pane->setMinimumWidth(520);
    // The hint and the editor share this layout. makeEditor() adds to it later, and display() sees
    // to it that only one of them is visible.
    auto* column = new QVBoxLayout(pane);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(empty);
    connect(list, &ProjectList::selected, this, &ProjectsPage::selected);
    connect(list, &ProjectList::commanded, this, &ProjectsPage::commanded);
}

QWidget* ProjectsPage::makeList() {
    auto* side = new QWidget;
    side->setMinimumWidth(220);
    side->setMaximumWidth(300);
    auto* column = new QVBoxLayout(side);
    column->setContentsMargins(0, 8, 0, 0);
    column->setSpacing(0);
    column->addWidget(list, 1);
    auto* create = new Button(ui(u"Neues Projekt"_s, u"New project"_s), Button::Kind::prominent, Symbol::plus,
                              ui(u"Neues Projekt (Strg+Umschalt+N)"_s, u"New project (Ctrl+Shift+N)"_s));
    // Only this button gets the keys. It stays on screen beside the hint, which has a button for
    // the same.
    create->setKeys(Qt::CTRL | Qt::SHIFT | Qt::Key_N);
    connect(create, &QPushButton::clicked, this, &ProjectsPage::newProjectRequested);
    create->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    auto* foot = new QHBoxLayout;
    foot->setContentsMargins(8, 8, 8, 8);
    foot->addWidget(create);
    column->addLayout(foot);
    return side;
}

QWidget* ProjectsPage::makeEmpty() {
    auto* widget = new QWidget;
    auto* column = new QVBoxLayout(widget);
    column->setSpacing(12);
    column->addStretch();
    column->addWidget(new Label(ui(u"Noch kein Projekt"_s, u"No project yet"_s), DS::title2), 0,
                      Qt::AlignHCenter);
    auto* create = new Button(ui(u"Neues Projekt anlegen"_s, u"Create a project"_s), Button::Kind::prominent);
    connect(create, &QPushButton::clicked, this, &ProjectsPage::newProjectRequested);
    column->addWidget(create, 0, Qt::AlignHCenter);
    column->addStretch();
    return widget;
}

// Runs again for each project that is opened, so a signal of the editor must be connected here and
// not in the constructor.
void ProjectsPage::makeEditor() {
    editor = new ProjectEditor;
    connect(editor, &ProjectEditor::edited, this, &ProjectsPage::edited);
    connect(editor, &ProjectEditor::saveRequested, this, &ProjectsPage::saveRequested);
    connect(editor, &ProjectEditor::discardRequested, this, &ProjectsPage::discardRequested);
    connect(editor, &ProjectEditor::templateRequested, this, &ProjectsPage::templateRequested);
    connect(editor, &ProjectEditor::activationRequested, this, &ProjectsPage::activationRequested);
    pane->layout()->addWidget(editor);
}

void ProjectsPage::display(const ProjectsContent& content) {
    // A null id stands for no open project.
    const QUuid next = content.open ? content.open->project.id : QUuid();
    list->display(content.projects, next);
    // Each project has an editor of its own, which begins at its top.
    if (std::exchange(open, next) != next && editor) {
        // Hidden at once, since deleteLater() waits for the event loop and the old editor would
        // share the pane with the new one until then. It is not deleted directly because one of
        // its own signals may have led here.
        editor->hide();
        editor->deleteLater();
        editor = nullptr;
    }
    empty->setVisible(!content.open);
    if (!content.open) return;
    if (!editor) makeEditor();
    // For the same project the editor is kept, and with it the place it was scrolled to.
    editor->display(*content.open);
}

void ProjectsPage::startAnew() {
    if (editor) editor->startAnew();
}
