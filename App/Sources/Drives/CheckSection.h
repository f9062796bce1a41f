#pragma once

#include "Components/CardVisualState.h"
#include "Design/ListBox.h"
#include "Drives/CheckFinding.h"
#include "Drives/DriveCheckRow.h"

class Button;
class PassedFolders;
class SafeBanner;
class Spinner;

struct CheckSectionState {
    QList<VolumeInfo> drives;  // that can be checked
    QSet<QString> ticked;      // see DriveChecks::idOf
    QList<DriveChecks::Run> checks = {};
    std::optional<DriveChecks::Run> folder = {};
    bool isChecking = false;
    bool isCopying = false;  // to a third drive
    bool isOtherReading = false;
    DriveChecks::Clock::time_point now = DriveChecks::Clock::now();
};

struct CheckSectionContent {
    struct Summary {
        CardVisualState state;
        QString title;
        QString detail;
        bool operator==(const Summary&) const = default;
    };

    QList<DriveCheckRowContent> drives;
    bool canCheck = false;   // the ticked drives
    bool canChoose = false;  // a folder
    bool canCancel = false;
    QString reading;  // the folder that is checked now
    QString busy;     // why nothing can be checked
    QString error;
    std::optional<Summary> summary;
    QList<CheckFindingContent> findings;  // what somebody should look at
    QStringList passed;                   // all other folders
};
CheckSectionContent checkSection(const CheckSectionState& state);

// Reads backup drives again, and says in one sentence whether all is as it was.
class CheckSection : public QWidget {
    Q_OBJECT
public:
    CheckSection();
    void display(const CheckSectionContent& content);

signals:
    void ticked(const QString& drive, bool isTicked);
    void checkRequested();
    void folderRequested();
    void cancelled();

private:
    DriveCheckRow* makeDrive(const QString& id);

    Label* none;
    ListBox<DriveCheckRow, DriveCheckRowContent>* drives;
    Button* check;
    Button* choose;
    Button* cancel;
    Spinner* spinner;
    Label* reading;
    Label* error;
    SafeBanner* summary;
    ListBox<CheckFinding, CheckFindingContent>* findings;
    PassedFolders* passed;
};
