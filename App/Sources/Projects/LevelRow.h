#pragma once

#include "Projects/FolderStructure.h"
#include "Projects/ValuePicker.h"

class Button;
class Label;
class TextField;

// One level of the folders on a drive.
struct LevelContent {
    int id = 0;  // its place, from 0
    FolderStructure::Level level;
    QString example;  // none while what it is called after is empty: cards get no such folder then
    int count = 0;    // of all levels
};

// Changes one level. It belongs to a place, not to a level, which may move.
class LevelRow : public QWidget {
    Q_OBJECT
public:
    static constexpr int numberWidth = 22, nameWidth = 174, gap = 6;

    LevelRow();
    void display(const LevelContent& content);

signals:
    void changed(const FolderStructure::Level& level);
    void moved(int by);
    void removed();

private:
    void choose(FolderStructure::Level::Kind kind);

    LevelContent content;
    QString custom;  // the own name that was last typed here
    Label* number;
    ValuePicker<FolderStructure::Level::Kind>* kind;
    Label* example;
    Label* leftOut;
    TextField* name;
    Button* up;
    Button* down;
    Button* remove;
};
