#pragma once

#include <QImage>
#include <QTimer>

#include "Browse/ClipPlayer.h"
#include "Media/PlayerBar.h"

class Label;
class Spinner;

struct PlayerState {
    std::optional<Playback> playback;  // none before it has begun
    bool hasFailed = false;
};

struct PlayerScreenContent {
    std::optional<PlayerBarContent> bar;
    bool isSound = false;  // and nothing else
    bool isWaiting = false;
    QString message, explanation;  // of what can't be shown
    bool operator==(const PlayerScreenContent&) const = default;
};
PlayerScreenContent playerScreen(const PlayerState& state);

// The picture of a clip on black, with the bar that fades while it plays.
class PlayerScreen : public QWidget {
    Q_OBJECT
public:
    PlayerScreen();
    void display(const PlayerScreenContent& content);
    void displayPicture(const QImage& picture);

signals:
    void playRequested(bool shallPlay);
    void stepped(int pictures);
    void placeChosen(double place);  // 0 is the start, 1 the end
    void volumeChosen(int percent);
    void fullScreenToggled();
    void resized(const QSize& pixels);

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    void showBar();
    void toggle();
    void step(int pictures, const QKeyEvent& key);
    void chooseVolume(double volume);

    PlayerScreenContent content;
    QImage picture;
    bool isStepping = false;  // and has not arrived
    PlayerBar* bar;
    Spinner* spinner;
    QWidget* texts;
    Label* message;
    Label* explanation;
    QTimer resting;  // of the pointer
    QTimer waiting;  // until it is worth a sign
};
