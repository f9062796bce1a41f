#pragma once

#include <QTimer>

#include "Media/BrowserHeader.h"
#include "Media/ClipGrid.h"
#include "Media/ClipInspector.h"
#include "Media/MediaPlaceholder.h"
#include "Media/SourceList.h"
#include "Model/BrowseState.h"
#include "Model/Thumbnails.h"

struct MediaPageState {
    BrowseState browser;
    QList<BrowseSource> sources;
    QSet<QString> ejecting;  // mount paths
};

struct MediaPageContent {
    SourceListContent sources;
    BrowserHeaderContent header;
    std::optional<MediaPlaceholderContent> placeholder;  // in place of the clips
    Notice notice;                                       // what is missing among them
    ClipGridContent clips;
    std::optional<ClipInspectorContent> inspector;
};
MediaPageContent mediaPage(const MediaPageState& state);

// The cards and drives that are there, the clips on one of them, and what is known of the selected clip.
class MediaPage : public QWidget {
    Q_OBJECT
public:
    using PictureOf = std::function<Picture(const Thumbnails::Wish&)>;
    explicit MediaPage(const PictureOf& pictureOf);

    void display(const MediaPageContent& content);

protected:
    void displayPictures();                  // some have come
    QList<Thumbnails::Wish> wanted() const;  // the most urgent first

    SourceList* sources;
    BrowserHeader* header;
    MediaPlaceholder* placeholder;
    ClipGrid* clips;
    ClipInspector* inspector;

private:
    // A column or a text that may be gone again in a moment only comes after a while.
    void displaySoon(QWidget* widget, QTimer& timer, int milliseconds);

    NoticeLine* notice;
    QWidget* inspectorColumn;
    QTimer opening;  // of the inspector
    QTimer waiting;  // until it is said that something is loaded
    std::optional<BrowseEntry> selection;
};
