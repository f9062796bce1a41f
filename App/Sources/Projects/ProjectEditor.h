#pragma once

#include "Design/ListBox.h"
#include "Projects/EditorSection.h"

class Button;
class Card;
class Label;
class ScrollPage;

// Edits one project. Nothing is stored before the user saves.
class ProjectEditor : public QWidget {
    Q_OBJECT
public:
    ProjectEditor();
    void display(const ProjectEditorState& state);
    void startAnew();  // closes what was opened; it stays where it was scrolled

signals:
    void edited(const ProjectEdit& change);
    void saveRequested();
    void discardRequested();
    void templateRequested();
    void activationRequested();

private:
    void fillBar();

    static constexpr int widest = 820;  // lines stay readable

    ScrollPage* page;
    QList<EditorSection*> sections;
    Card* bar;
    NoticeLine* problems;
    ListBox<NoticeLine, Notice>* notices;
    Label* unsaved;
    Button* discard;
    Button* save;
};
