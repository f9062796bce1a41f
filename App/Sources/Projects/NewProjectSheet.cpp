/*
 * A sheet that collects the data of a new project and hands it over as a form, without creating
 * anything itself. The constructor builds the fields, refresh() keeps button and choices in step
 * with the input, and form() reads the fields when the user confirms. Settings come from a
 * template, from another project or from the defaults, and a template wins.
 */
#include "Projects/NewProjectSheet.h"

#include <QComboBox>
#include <QLineEdit>

#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Label.h"

NewProjectSheet::NewProjectSheet(const Choices& given, QWidget* window)
    : Sheet(ui(u"Neues Projekt"_s, u"New project"_s), window),
      choices(given),
      name(new QLineEdit),
      production(new QLineEdit),
      dit(new QLineEdit(given.dit)),
      projectTemplate(new QComboBox),
      basedOn(new QComboBox) {
    setLeastWidth(440);
    addField(ui(u"Projektname"_s, u"Project name"_s), name);
    addField(ui(u"Produktion (optional)"_s, u"Production (optional)"_s), production);
    addField(u"DIT"_s, dit);

    // The entry at 0 stands for no template, so template number i sits at i + 1. The list of
    // projects below is built the same way.
    projectTemplate->addItem(ui(u"keine"_s, u"none"_s));
    for (const ProjectTemplate& one : choices.templates) projectTemplate->addItem(one.name);
    // The field is hidden if there is nothing to choose; the index then stays 0, which means no
    // template.
    addField(ui(u"Vorlage"_s, u"Template"_s), projectTemplate)->setVisible(!choices.templates.isEmpty());
    basedOn->addItem(ui(u"Standard"_s, u"Default"_s));
    for (const Project& project : choices.projects) basedOn->addItem(project.name);
    basedOnField = addField(ui(u"Einstellungen übernehmen von"_s, u"Copy settings from"_s), basedOn);

    content()->addWidget(new Label(
        ui(u"Ordnerstruktur, Kameras und Soll-Werte kannst du danach anpassen. Die Zielplatten nimmt Vasterline automatisch: die angesteckten externen Platten."_s,
           u"You can adjust folders, cameras and target values afterwards. Vasterline takes the connected external drives as destinations automatically."_s),
        DS::caption, DS::textSecondary, Label::Fit::wrapped));

    addButton(ui(u"Abbrechen"_s, u"Cancel"_s), Button::Kind::plain, [this] { reject(); });
    // The form is emitted before the sheet is accepted, so receivers get it while the sheet is
    // still open.
    create = addButton(ui(u"Anlegen"_s, u"Create"_s), Button::Kind::prominent, [this] {
        emit created(form());
        accept();
    });
    connect(name, &QLineEdit::textChanged, this, &NewProjectSheet::refresh);
    connect(projectTemplate, &QComboBox::currentIndexChanged, this, &NewProjectSheet::refresh);
    // Needs create and basedOnField, so it comes after both are set. With the name still empty,
    // the sheet starts with its create button disabled.
    refresh();
}

QWidget* NewProjectSheet::addField(const QString& label, QWidget* field) {
    auto* both = new QWidget;
    auto* column = columnIn(both, 4);
    column->addWidget(new Label(label, DS::caption, DS::textSecondary));
    column->addWidget(field);
    field->setAccessibleName(label);
    content()->addWidget(both);
    return both;
}

NewProjectForm NewProjectSheet::form() const {
    NewProjectForm form{.name = name->text().trimmed(), .production = production->text(), .dit = dit->text()};
    // Takes off the leading entry: index 2 gives templates[1]. The project to copy from counts
    // only without a template, so the form never carries both.
    if (const int index = projectTemplate->currentIndex(); index > 0)
        form.projectTemplate = choices.templates[index - 1];
    else if (const int project = basedOn->currentIndex(); project > 0)
        form.basedOn = choices.projects[project - 1].id;
    return form;
}

void NewProjectSheet::refresh() {
    // A name of blanks alone is not enough, in line with form(), which trims it.
    create->setEnabled(!name->text().trimmed().isEmpty());
    // Choosing a template hides the other source but keeps its selection, which is back when the
    // template is set to none.
    basedOnField->setVisible(projectTemplate->currentIndex() == 0);
}
