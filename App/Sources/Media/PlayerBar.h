#pragma once

#include <QWidget>

class Label;
class PlayerButton;
class QPropertyAnimation;
class QGraphicsOpacityEffect;
class ValueBar;

struct PlayerBarContent {
    bool isPlaying = false;
    bool canStep = false;  // picture by picture
    QString position, duration;
    double place = 0;  // 0 is the start, 1 the end
    bool operator==(const PlayerBarContent&) const = default;
};

// Lies over the picture. The keys do the same, so it takes no focus from them.
class PlayerBar : public QWidget {
    Q_OBJECT
public:
    PlayerBar();
    void display(const PlayerBarContent& content);
    void setVolume(double volume);  // from 0 to 1
    double volume() const;

    void appear();
    void fade();  // as if it were not there

signals:
    void toggled();
    void stepped(int pictures);
    void placeChosen(double place);
    void volumeChosen(double volume);
    void fullScreenToggled();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent*) override {}  // what misses a button was not meant for the picture

private:
    void animate(double opacity);

    PlayerButton* back;
    PlayerButton* play;
    PlayerButton* forward;
    Label* position;
    ValueBar* place;
    Label* duration;
    ValueBar* loudness;
    QGraphicsOpacityEffect* effect;
    QPropertyAnimation* animation;
    bool faded = false;
};
