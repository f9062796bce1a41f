/*
 * The strip of controls over a playing clip. It plays nothing itself: buttons and value bars are
 * passed on as signals, and display() shows the state that comes back. Appearing and fading share
 * one animation of an opacity effect, steered by the flag faded, which has to be changed before
 * animate() is called. The effect is switched on only around a fade, and a bar that has faded out
 * is hidden in the end.
 */
#include "Media/PlayerBar.h"

#include <QAbstractButton>
#include <QGraphicsOpacityEffect>
#include <QHBoxLayout>
#include <QPropertyAnimation>

#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/Paint.h"
#include "Design/SymbolView.h"
#include "Media/ValueBar.h"

// A button that paints just a sign, with a light panel behind it under the pointer. Its help text
// is its accessible name as well.
class PlayerButton : public QAbstractButton {
public:
    PlayerButton(Symbol symbol, const QString& help, int side = 16) : side(side) {
        // A click must not take the focus from the player, or its keys would stop working.
        setFocusPolicy(Qt::NoFocus);
        setAttribute(Qt::WA_Hover);
        display(symbol, help);
    }
    void display(Symbol next, const QString& help) {
        // The bar calls this with each of its updates, so an unchanged sign costs no repaint.
        if (next == symbol && help == accessibleName()) return;
        symbol = next;
        setAccessibleName(help);
        setHelp(this, help);
        update();
    }
    // The 8 on each side that paintEvent() leaves free. A side of 16 gives a button of 32, the
    // play button's 20 gives 36.
    QSize sizeHint() const override { return {side + 16, side + 16}; }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        // Being pressed wins over being under the pointer. Otherwise the panel is fully
        // transparent.
        const int light = isDown() ? 60 : underMouse() ? 34 : 0;
        Paint::panel(painter, rect(), {.radius = 7, .fill = QColor(255, 255, 255, light)});
        symbol.paint(painter, QRectF(rect()).adjusted(8, 8, -8, -8), DS::onPicture);
    }

private:
    const int side;
    Symbol symbol;
};

PlayerBar::PlayerBar()
    : back(new PlayerButton(Symbol::stepBack, ui(u"Ein Bild zurück"_s, u"One picture back"_s))),
      play(new PlayerButton(Symbol::pause, ui(u"Anhalten"_s, u"Pause"_s), 20)),
      forward(new PlayerButton(Symbol::stepForward, ui(u"Ein Bild weiter"_s, u"One picture on"_s))),
      position(new Label(DS::dataSmall, DS::onPicture)),
      place(new ValueBar(ui(u"Stelle im Clip"_s, u"Place in the clip"_s))),
      duration(new Label(DS::dataSmall, DS::onPicture.faded(0.7))),
      loudness(new ValueBar(ui(u"Lautstärke"_s, u"Volume"_s))),
      effect(new QGraphicsOpacityEffect(this)),
      animation(new QPropertyAnimation(effect, "opacity", this)) {
    auto* screen = new PlayerButton(Symbol::fullScreen, ui(u"Vollbild"_s, u"Full screen"_s));
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(12, 6, 12, 6);
    row->setSpacing(4);
    for (QWidget* button : {back, play, forward}) row->addWidget(button);
    row->addSpacing(8);
    row->addWidget(position);
    row->addSpacing(4);
    row->addWidget(place, 1);
    row->addSpacing(4);
    row->addWidget(duration);
    row->addSpacing(12);
    row->addWidget(new SymbolView(16, Symbol::volume, DS::onPicture));
    loudness->setFixedWidth(80);
    // Starts at full volume. This is also what volume() returns until another one is set or
    // chosen.
    loudness->display(1);
    row->addWidget(loudness);
    row->addSpacing(4);
    row->addWidget(screen);
    setCursor(Qt::ArrowCursor);

    effect->setEnabled(false);  // it costs time with every picture
    setGraphicsEffect(effect);
    animation->setDuration(200);
    // Runs when an animation has reached its end, not when animate() stops it halfway. So a fade
    // that is interrupted by appear() does not hide the bar.
    connect(animation, &QPropertyAnimation::finished, this, [this] {
        effect->setEnabled(faded);
        if (faded) hide();
    });

    connect(play, &QAbstractButton::clicked, this, &PlayerBar::toggled);
    connect(back, &QAbstractButton::clicked, this, [this] { emit stepped(-1); });
    connect(forward, &QAbstractButton::clicked, this, [this] { emit stepped(1); });
    connect(screen, &QAbstractButton::clicked, this, &PlayerBar::fullScreenToggled);
    connect(place, &ValueBar::chosen, this, &PlayerBar::placeChosen);
    connect(loudness, &ValueBar::chosen, this, &PlayerBar::volumeChosen);
}

// Leaves the volume alone, which has its own way in through setVolume().
void PlayerBar::display(const PlayerBarContent& content) {
    back->setVisible(content.canStep);
    forward->setVisible(content.canStep);
    if (content.isPlaying)
        play->display(Symbol::pause, ui(u"Anhalten"_s, u"Pause"_s));
    else
        play->display(Symbol::start, ui(u"Abspielen"_s, u"Play"_s));
    position->display(content.position);
    duration->display(content.duration);
    place->display(content.place);
}

void PlayerBar::setVolume(double volume) {
    loudness->display(volume);
}

// The value bar holds the only copy of the volume, so there is none that could differ from what is
// shown.
double PlayerBar::volume() const {
    return loudness->value();
}

void PlayerBar::appear() {
    // Only the first call after a fade starts an animation. Further ones cost next to nothing,
    // which matters because each movement of the pointer leads here.
    if (std::exchange(faded, false)) animate(1);
}

void PlayerBar::fade() {
    if (!std::exchange(faded, true)) animate(0);
}

// Expects faded to hold the new state already, because both the mouse attribute and the handler
// for the end of the animation read it.
void PlayerBar::animate(double opacity) {
    setAttribute(Qt::WA_TransparentForMouseEvents, faded);  // whoever moves over it wants it back
    animation->stop();
    effect->setEnabled(true);
    // An earlier fade may have hidden the bar, and hidden it could not be seen coming back.
    show();
    // Starts from where the opacity stands, so a change of direction does not jump: a fade
    // interrupted at 0.4 goes from 0.4 back to 1.
    animation->setStartValue(effect->opacity());
    animation->setEndValue(opacity);
    animation->start();
}

void PlayerBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint::panel(painter, rect(),
                 {.radius = 12, .fill = QColor(20, 21, 24, 215), .line = QColor(255, 255, 255, 28)});
}
