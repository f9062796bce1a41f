#pragma once

#include "CardRows/DoneRowContent.h"

class Button;

// One verified copy of a card, in the details of its row.
class CopyLine : public QWidget {
    Q_OBJECT
public:
    CopyLine();
    void display(const DoneRowContent::Copy& copy);
    void noteFolder(bool wasFound);

signals:
    void folderRequested();

private:
    bool isGone = false;
    SymbolView* symbol;
    Label* drive;
    Label* folder;
    Label* checked;
    Button* show;
};
