/*
 * Declares the editor section for a project's general data. It keeps pointers to its fields,
 * because display() has to refill them whenever the state changes.
 */
#pragma once

#include "Projects/EditorSection.h"
#include "Projects/ValuePicker.h"

class Label;
class TextField;

// What the production is called, who gets its reports, and in which language.
class GeneralSection : public EditorSection {
    Q_OBJECT
public:
    GeneralSection();
    void display(const ProjectEditorState& state) override;

signals:
    void activationRequested();

private:
    using Change = std::function<void(Project&, const QString&)>;
    // Adds a text field whose typed text reaches the project through the given setter.
    TextField* addText(const QString& label, const Change& change);
    void chooseLogo();

    TextField* name;
    TextField* production;
    TextField* dit;
    TextField* recipients;
    TextField* location;
    Label* logo;
    ValuePicker<ReportLanguage>* language;
    QWidget* activation;
};
