#pragma once

#include "Browse/ClipPlayer.h"
#include "Model/BrowseState.h"
#include "Model/DriveList.h"
#include "Model/Thumbnails.h"

// Looks at the files of one card or drive, and only reads. There is one for the life of the process, so that
// whoever leaves the page finds the same place again.
//
// Whatever reads from the drive belongs to one visit. It ends when something else is opened, when the drive
// is gone or another one is in its place, and when anybody wants to unmount it.
class BrowserModel : public Observable {
public:
    explicit BrowserModel(const DriveList& drives);
    ~BrowserModel() override;

    const BrowseState& state() const { return state_; }
    const QSet<QString>& cardRoots() const { return cardRoots_; }  // mount paths of what looks like a card
    Thumbnails& thumbnails() { return thumbnails_; }
    void wantPictures(const QList<Thumbnails::Wish>& wishes) { thumbnails_.want(visit, wishes); }

    static constexpr qsizetype mostClips = 5000;  // of a flat listing

    void open(const BrowseSource& source);
    void enter(const QString& folder);
    void goTo(qsizetype index);  // in the stack; below 0 is the source's root
    void back();
    void setFlat(bool isFlat);
    void reload();
    void select(const BrowseEntry& entry);
    // What a double click does: enters a folder, plays a clip, shows every other file in the program for it.
    void activate(const BrowseEntry& entry);
    void close();

    // The player is opened and closed here and nowhere else.
    void play(const BrowseEntry& clip);
    void stopPlaying();
    const std::shared_ptr<ClipPlayer>& player() const { return player_; }  // while a clip plays

    void updateCardRoots();

    static void showInFileManager(const QString& path);

private:
    void notePlaces();
    void showClipsOfCard(const VolumeInfo& volume);
    void readMeta();
    void detectCamera();

    const DriveList& drives;
    BrowseState state_;
    DriveVisitPtr visit;  // while a source is open
    std::shared_ptr<CancelToken> listing;
    std::shared_ptr<CancelToken> reading;  // of the selection's metadata
    std::shared_ptr<ClipPlayer> player_;
    Thumbnails thumbnails_;
    QSet<QString> cardRoots_;
    QList<VolumeInfo> known;  // those that were looked at
};
