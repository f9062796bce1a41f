/*
 * Declares the content shown in place of clips, the function that derives it from the browser's
 * state, and the widget that draws it. The owner passes the derived content to display() and
 * answers the two signals, since the widget starts no reading itself.
 */
#pragma once

#include <QWidget>

#include "Design/Symbol.h"

class Button;
class Label;
class Spinner;
class SymbolView;
struct BrowseState;

// What stands in the media browser in place of clips.
struct MediaPlaceholderContent {
    // Says what the button does. With none there is no button.
    enum class Action { none, searchBelow, retry };

    QString text;
    QString hint;
    Symbol symbol;
    bool isLoading = false;
    bool isWarning = false;
    Action action = Action::none;
    // Compares all fields, so a caller can tell whether anything to be shown has changed.
    bool operator==(const MediaPlaceholderContent&) const = default;
};
std::optional<MediaPlaceholderContent> mediaPlaceholder(const BrowseState& browser);  // none beside clips

class MediaPlaceholder : public QWidget {
    Q_OBJECT
public:
    MediaPlaceholder();
    void display(const MediaPlaceholderContent& content);

signals:
    void searchRequested();  // in all folders below
    void retryRequested();

private:
    // Kept from the last display(), for the click that comes later.
    MediaPlaceholderContent::Action action = MediaPlaceholderContent::Action::none;
    SymbolView* symbol;
    Spinner* spinner;
    Label* text;
    Label* hint;
    Button* button;
};
