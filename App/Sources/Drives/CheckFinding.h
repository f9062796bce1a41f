#pragma once

#include "Design/Symbol.h"
#include "Workflow/DriveCheck.h"

class Label;
class SelectableText;
class SymbolView;

// What a check says about one folder, or why something could not be checked.
struct CheckFindingContent {
    int id = 0;  // for lists
    Symbol symbol = {};
    DS::Color color = {};
    QString title;
    QString files = {};  // that are damaged, one a line
    QString unlisted = {};
    bool operator==(const CheckFindingContent&) const = default;
};
CheckFindingContent checkFinding(const MHLVerifyResult& folder);
CheckFindingContent checkFinding(const QString& drive, const LText& problem);

class CheckFinding : public QWidget {
    Q_OBJECT
public:
    CheckFinding();
    void display(const CheckFindingContent& finding);

private:
    SymbolView* symbol;
    Label* title;
    SelectableText* files;
    Label* unlisted;
};
