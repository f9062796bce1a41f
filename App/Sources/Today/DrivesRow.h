#pragma once

#include "Components/DriveTile.h"
#include "Components/NoticeLine.h"
#include "Design/ListBox.h"
#include "Projects/Project.h"

// The backup drives of the project, and the others that could become one.
struct DrivesRowState {
    DestinationMode mode = DestinationMode::connected;
    QList<DriveTileState> destinations;  // in the project's order
    QList<DriveTileState> others;        // connected
    QList<DriveTileState> withClips;     // connected, and good for nothing but to copy the clips there
    QList<DriveTileState> twins;         // with the identifier of another drive
    std::optional<LText> note;           // why a drive can't be used
    bool takesDrives = true;             // by itself, when they are connected
};

struct DrivesRowContent {
    struct Drive {
        QString id;
        DriveTileContent tile;
        std::optional<VolumeInfo> volume;
        QString kind = {};  // of a drive that is no destination yet
        QString help = {};
        bool canUse = false;
        bool canFormat = false;
        bool canCopy = false;  // the clips on it
    };

    QString mode;
    QString hint;
    Notice full;
    Notice note;
    QList<Drive> drives;
};
DrivesRowContent drivesRow(const DrivesRowState& state);

// A drive's tile. One that is no destination yet can become one.
class DriveColumn : public QWidget {
    Q_OBJECT
public:
    DriveColumn();
    void display(const DrivesRowContent::Drive& drive);

    DriveTile* const tile;

signals:
    void useRequested();
    void copyRequested();
    void formatRequested();

private:
    void openMenu(const QPoint& place);

    bool canFormat = false;
    QWidget* offer;
    Button* use;
    Button* copy;
    Button* format;
    Label* kind;
};

class DrivesRow : public QWidget {
    Q_OBJECT
public:
    DrivesRow();
    void display(const DrivesRowContent& content);

signals:
    void ejectRequested(const VolumeInfo& volume);
    void useRequested(const VolumeInfo& volume);
    void copyRequested(const VolumeInfo& volume);
    void formatRequested(const VolumeInfo& volume);
    void projectsRequested();  // the page

private:
    DriveColumn* makeDrive(const QString& id);

    DrivesRowContent shown;
    Label* mode;
    QWidget* hint;
    Label* hintText;
    NoticeLine* full;
    NoticeLine* note;
    ListBox<DriveColumn, DrivesRowContent::Drive>* drives;
};
