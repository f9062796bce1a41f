#pragma once

#include "Projects/EditorSection.h"
#include "Projects/ValuePicker.h"

class Label;
class TextField;

// How new drives of the project are formatted and named.
class DriveFormatSection : public EditorSection {
    Q_OBJECT
public:
    DriveFormatSection();
    void display(const ProjectEditorState& state) override;

private:
    ValuePicker<DriveFormat::FileSystem>* fileSystem;
    TextField* pattern;
    Label* example;
};
