#pragma once

#include <QWidget>

class Button;
class Card;
class Label;
class QHBoxLayout;
class QScrollArea;
class Switch;
struct BrowseState;

// Where one is in the media browser, and what is shown there.
struct BrowserHeaderContent {
    QStringList crumbs;  // the source, then the folders that were entered; none without a source
    QString camera;
    bool isFlat = false;
    bool operator==(const BrowserHeaderContent&) const = default;
};
BrowserHeaderContent browserHeader(const BrowseState& browser);

class BrowserHeader : public QWidget {
    Q_OBJECT
public:
    BrowserHeader();
    void display(const BrowserHeaderContent& content);

signals:
    void backRequested();
    void crumbChosen(int index);  // -1 is the source itself
    void flatChosen(bool isFlat);
    void showRequested();  // in the file manager

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void displayCamera();
    void displayCrumbs(const QStringList& names);

    QStringList shown;
    Button* back;
    Label* title;
    QScrollArea* path;
    QHBoxLayout* crumbs;
    Card* camera;
    Label* cameraName;
    Switch* flat;
    Button* show;
};
