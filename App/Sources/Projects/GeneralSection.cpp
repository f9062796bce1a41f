/*
 * Builds the general fields of the project editor and turns user input into edits. Nothing here
 * changes a project directly: each input emits edited() with a function that is to be applied to
 * the project. In the other direction, display() writes the given state into the same fields. The
 * request to activate the project is a signal of its own, not an edit.
 */
#include "Projects/GeneralSection.h"

#include <QFileDialog>

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/TextField.h"
#include "Support/Paths.h"

GeneralSection::GeneralSection()
    : EditorSection(ui(u"Allgemein"_s, u"General"_s)),
      logo(new Label(DS::body, DS::textSecondary, Label::Fit::shortened)),
      language(new ValuePicker<ReportLanguage>),
      activation(new QWidget) {
    name = addText(ui(u"Projekt"_s, u"Project"_s),
                   [](Project& project, const QString& text) { project.name = text; });
    production = addText(ui(u"Produktion"_s, u"Production"_s),
                         [](Project& project, const QString& text) { project.production = text; });
    dit = addText(u"DIT"_s, [](Project& project, const QString& text) { project.dit = text; });
    // Cleared text is stored as nullopt, not as an empty string; display() turns nullopt back into
    // an empty field.
    recipients = addText(
        ui(u"Tagesbericht an (Mail, mit Komma getrennt)"_s, u"Day report to (mail, comma separated)"_s),
        [](Project& project, const QString& text) {
            project.reportRecipients = text.isEmpty() ? std::nullopt : std::optional(text);
        });
    location = addText(ui(u"Ort (Standard, z. B. München)"_s, u"Location (default, e.g. Munich)"_s),
                       [](Project& project, const QString& text) { project.location = text; });

    auto* choose = new Button(ui(u"Wählen …"_s, u"Choose …"_s));
    connect(choose, &QPushButton::clicked, this, &GeneralSection::chooseLogo);
    addFile(u"Logo"_s, logo, {choose});

    language->offer({{ReportLanguage::de, u"Deutsch"_s}, {ReportLanguage::en, u"English"_s}});
    language->onChosen = [this](ReportLanguage chosen) {
        emit edited([chosen](Project& project) { project.settings.language = chosen; });
    };
    addField(ui(u"Sprache der Berichte"_s, u"Report language"_s), language);

    auto* activate = new Button(ui(u"Als aktives Projekt setzen"_s, u"Set as active project"_s));
    connect(activate, &QPushButton::clicked, this, &GeneralSection::activationRequested);
    auto* line = new QHBoxLayout(activation);
    line->setContentsMargins(0, 0, 0, 0);
    line->addWidget(activate);
    line->addStretch();
    addNote(activation);
}

// The setter says which member of the project the field writes, so the fields share one connection
// pattern.
TextField* GeneralSection::addText(const QString& label, const Change& change) {
    auto* field = new TextField;
    // textEdited comes only from typing, not from setText(), so filling the field by program does
    // not count as an edit. The setter is captured by value because the reference ends with this
    // call.
    connect(field, &QLineEdit::textEdited, this, [this, change](const QString& text) {
        emit edited([change, text](Project& project) { change(project, text); });
    });
    addField(label, field);
    return field;
}

void GeneralSection::display(const ProjectEditorState& state) {
    const Project& project = state.project;
    name->display(project.name);
    production->display(project.production);
    dit->display(project.dit);
    recipients->display(project.reportRecipients.value_or(QString()));
    location->display(project.location.value_or(QString()));
    logo->display(project.logoPath ? Paths::name(*project.logoPath) : u"–"_s);
    language->display(project.settings.language);
    // The button is of use only while another project, or none, is active.
    activation->setVisible(!state.isActive);
}

// open() returns at once, so the dialog lives on the heap and deletes itself when closed. The path
// arrives through fileSelected, which a cancelled dialog does not send, so the logo then stays as
// it was.
void GeneralSection::chooseLogo() {
    auto* dialog = new QFileDialog(window(), u"Logo"_s);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setFileMode(QFileDialog::ExistingFile);
    dialog->setNameFilter(u"PNG, JPEG (*.png *.jpg *.jpeg)"_s);
    connect(dialog, &QFileDialog::fileSelected, this, [this](const QString& path) {
        emit edited([path](Project& project) { project.logoPath = path; });
    });
    dialog->open();
}
