/*
 * Declares the section for the target values, whose two pickers and two menus each write one text
 * field of TargetValues through the same setter().
 */
#pragma once

#include "Projects/Catalog.h"
#include "Projects/EditorSection.h"
#include "Projects/ValuePicker.h"

class CatalogMenu;

// What the production expects of every clip.
class TargetsSection : public EditorSection {
    Q_OBJECT
public:
    TargetsSection();
    void display(const ProjectEditorState& state) override;

private:
    using Field = QString TargetValues::*;
    // The function it returns holds this, so it must not outlive the section.
    std::function<void(const QString&)> setter(Field field);
    CatalogMenu* addMenu(const QString& title, QList<Catalog::Choice> Catalog::Maker::*items, Field field);

    ValuePicker<QString>* fps;
    ValuePicker<QString>* resolution;
    CatalogMenu* codec;
    CatalogMenu* colorProfile;
};
