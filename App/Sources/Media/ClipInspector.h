#pragma once

#include <QScrollArea>

#include "Media/MetadataTable.h"
#include "Media/Picture.h"

class Button;
class Label;
class PictureView;
struct BrowseState;

// The selected file: a larger picture and what the camera wrote.
struct ClipInspectorContent {
    BrowseEntry entry;
    bool isReading = false;
    std::optional<MetadataTableContent> metadata;
    bool operator==(const ClipInspectorContent&) const = default;
};
std::optional<ClipInspectorContent> clipInspector(const BrowseState& browser);  // none without a selection

class ClipInspector : public QScrollArea {
    Q_OBJECT
public:
    explicit ClipInspector(Pictures pictures);
    static constexpr int width = 300;

    void display(const ClipInspectorContent& content);
    void displayPicture();  // it has come

signals:
    void opened(const BrowseEntry& entry);
    void playRequested(const BrowseEntry& entry);
    void shown(const BrowseEntry& entry);  // in the file manager

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    const Pictures pictures;
    ClipInspectorContent content;
    PictureView* picture;
    Label* name;
    Button* open;
    Button* play;
    Button* show;
    QWidget* reading;
    MetadataTable* metadata;
};
