#pragma once

#include "Design/ListBox.h"
#include "Projects/EditorSection.h"

class Button;
class Label;
class TextField;

// Another camera, with the first letter that is free.
void addCamera(Project& project, const QString& model);

class CameraRow : public QWidget {
    Q_OBJECT
public:
    CameraRow();
    void display(const CameraEntry& camera);

signals:
    void edited(const std::function<void(CameraEntry&)>& change);
    void removed();

private:
    void openModels();

    TextField* letter;
    TextField* name;
    Button* model;
    Label* serial;
};

// The cameras of the production. Their names appear in folders and reports.
class CamerasSection : public EditorSection {
    Q_OBJECT
public:
    CamerasSection();
    void display(const ProjectEditorState& state) override;

private:
    CameraRow* makeRow(const QUuid& id);
    void openModels();

    ListBox<CameraRow, CameraEntry>* cameras;
    Button* add;
};
