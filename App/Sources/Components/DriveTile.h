#pragma once

#include "Design/Card.h"
#include "Design/Symbol.h"
#include "Volumes/VolumeInfo.h"

class Button;
class Label;
class ProgressTrack;
class Spinner;
class SymbolView;

// One backup drive of the project, as the application knows it.
struct DriveTileState {
    QString id;  // of the destination, for lists
    QString name;
    std::optional<VolumeInfo> volume;  // only while the drive is connected
    QString location;
    bool untrusted = false;
    QString health = {};      // what it says of itself when it is about to fail
    bool isExcluded = false;  // in the settings: nothing is copied to it
    bool isBlank = false;     // it may be a card that was just formatted
    bool holdsClips = false;  // that nobody has copied, as on a camera's SSD
    QString ofCamera = {};    // the folder or clip at its top that a camera has made on a backup drive
    QString twin = {};        // the drive that has the same identifier, and counts instead
    std::optional<qint64> cardsLeft;
    bool ejecting = false;
    bool canEject = false;
};

// What its tile shows.
struct DriveTileContent {
    enum class Eject { none, button, running };

    QString id;
    QString name;
    bool isConnected = false;
    DS::Color symbolColor;
    QString warning;  // why the drive is not trusted
    Eject eject = Eject::none;
    QString ejectHelp;
    double used = 0;  // 0 to 1
    QString space;
    DS::Color spaceColor;
    QString location;
    DS::Color locationColor;
    bool operator==(const DriveTileContent&) const = default;
};
DriveTileContent driveTile(const DriveTileState& drive);

class DriveTile : public Card {
    Q_OBJECT
public:
    DriveTile();
    static constexpr int leastHeight = 84, usualWidth = 232;

    void display(const DriveTileContent& content);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

signals:
    void ejectRequested();

private:
    SymbolView* symbol;
    Label* name;
    SymbolView* warning;
    Button* eject;
    Spinner* spinner;
    ProgressTrack* fill;
    Label* space;
    Label* location;
};
