#pragma once

#include "Browse/BrowseEntry.h"
#include "Cards/ClipMetadata.h"
#include "Design/SheetWindow.h"

class Label;
class PlayerScreen;

// What stands above the picture.
struct PlayerTitle {
    QString name;
    QString format;  // of the camera: "ILME-FX6V · H.264 (AVC) · 4:2:2 · 10 Bit · S-Log3"
};
// `meta` is what is known of the selected clip, which may be another one.
PlayerTitle playerTitle(const BrowseEntry& clip, const std::optional<BrowseEntry>& selection,
                        const std::optional<ClipMetadata>& meta);

// Plays one clip.
class PlayerSheet : public SheetWindow {
    Q_OBJECT
public:
    PlayerSheet(const QString& clip, QWidget* window);
    void display(const PlayerTitle& title);
    PlayerScreen& screen() const { return *picture; }

signals:
    void showRequested();  // in the file manager

public slots:
    void reject() override;  // in full screen, the Escape key only leaves that

private:
    void toggleFullScreen();

    QWidget* head;
    Label* name;
    Label* format;
    PlayerScreen* picture;
};
