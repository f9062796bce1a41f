#pragma once

#include "Design/WidgetList.h"
#include "Projects/FolderPreview.h"

class Label;
class PathFolder;

// One folder of a path.
struct PathFolderContent {
    int id = 0;  // its place in the path
    QString name;
    bool isLast = false;
};

// Where a kind of card lands: the drive and the folders below it. A long path takes a second line, since its
// end says the most.
class FinderPathBar : public QWidget {
    Q_OBJECT
public:
    FinderPathBar();
    void display(const PreviewRow& row);

private:
    Label* title;
    Label* drive;
    QLayout* path;
    WidgetList<PathFolder, PathFolderContent> folders;
};
