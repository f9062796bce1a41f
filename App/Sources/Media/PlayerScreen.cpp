/*
 * Shows the pictures of a clip on black and turns keys, mouse and bar into requests.
 * playerScreen() derives from the player's state what is to be seen, display() applies it, and the
 * pictures arrive on their own through displayPicture(). The screen never changes the playing
 * state itself: it emits a signal and waits for the next content. Two timers work beside this, one
 * that lets bar and pointer vanish after a rest and one that holds back the spinner during short
 * waits.
 */
#include "Media/PlayerScreen.h"

#include <QKeyEvent>
#include <QPainter>
#include <QVBoxLayout>

#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Spinner.h"
#include "Design/Symbol.h"
#include "Timecode/Timecode.h"

using namespace std::chrono_literals;

namespace {

constexpr int widestBar = 860;

// Film people count pictures.
QString time(double seconds, const Playback& playback) {
    // Without pictures, or with a rate below 1, whole seconds are counted at a rate of 1.
    const bool countsPictures = playback.hasPictures && playback.pictureRate >= 1;
    const double rate = countsPictures ? playback.pictureRate : 1;
    // Pictures are rounded, as a time may lie a hair before its picture: 2.48 s at 25 is picture
    // 62, which is 2 seconds and 12 pictures. Seconds are rounded down, so 62.9 s stays at 62
    // until the next one is full.
    const auto count = qint64(countsPictures ? std::lround(seconds * rate) : std::floor(seconds));
    const QString text = Timecode::from(std::max<qint64>(0, count), rate, false).description();
    // Cuts off the last three characters, the field of pictures with its separator, which means
    // nothing when seconds are counted.
    return countsPictures ? text : text.chopped(3);
}

}  // namespace

// A failure ends it at once, with a message and no bar. Before playback has begun there is no bar
// either, just the waiting.
PlayerScreenContent playerScreen(const PlayerState& state) {
    PlayerScreenContent content;
    if (state.hasFailed) {
        content.message =
            ui(u"Dieser Clip lässt sich hier nicht abspielen."_s, u"This clip can't be played here."_s);
        content.explanation =
            ui(u"Das heißt nicht, dass er beschädigt ist."_s, u"That does not mean that it is damaged."_s);
        return content;
    }
    content.isWaiting = !state.playback || state.playback->isWaiting;
    if (!state.playback) return content;
    const Playback& playback = *state.playback;
    content.isSound = !playback.hasPictures;
    // The sound still plays, so here the message comes together with a bar. Only stepping is taken
    // away.
    if (playback.isBlind) {
        content.message = ui(u"Das Bild dieses Clips lässt sich hier nicht zeigen."_s,
                             u"The picture of this clip can't be shown here."_s);
        content.explanation = ui(u"Sein Ton ist zu hören."_s, u"Its sound can be heard."_s);
    }
    // The place is clamped because the position may lie outside the clip, and it is 0 without a
    // duration, which avoids dividing by zero. Position 5 of 20 gives 0.25.
    content.bar = PlayerBarContent{
        .isPlaying = playback.isPlaying,
        .canStep = playback.hasPictures && !playback.isBlind,
        .position = time(playback.position, playback),
        .duration = time(playback.duration, playback),
        .place = playback.duration > 0 ? std::clamp(playback.position / playback.duration, 0.0, 1.0) : 0};
    return content;
}

PlayerScreen::PlayerScreen()
    : bar(new PlayerBar),
      spinner(new Spinner(28, DS::onPicture, DS::dyn(0, 0, 0.5))),
      texts(new QWidget),
      message(new Label(DS::title2, DS::onPicture)),
      explanation(new Label(DS::body, DS::onPicture.faded(0.75))) {
    setFocusPolicy(Qt::StrongFocus);
    // Without tracking, movements would only arrive while a button is held, and the bar would not
    // come back.
    setMouseTracking(true);
    // Promises Qt that every pixel is painted. paintEvent() keeps this by filling with black
    // first.
    setAttribute(Qt::WA_OpaquePaintEvent);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setAccessibleName(ui(u"Bild"_s, u"Picture"_s));
    spinner->hide();
    auto* words = new QVBoxLayout(texts);
    words->setSpacing(6);
    words->addWidget(message, 0, Qt::AlignHCenter);
    words->addWidget(explanation, 0, Qt::AlignHCenter);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(24, 24, 24, 24);
    column->addStretch(1);
    column->addWidget(spinner, 0, Qt::AlignHCenter);
    column->addWidget(texts, 0, Qt::AlignHCenter);
    column->addStretch(1);
    // The bar is in no layout, because it lies over the picture. resizeEvent() gives it its place.
    bar->setParent(this);
    bar->hide();

    resting.setSingleShot(true);
    // While the clip stands, nothing fades and the timer is not started again. With the pointer on
    // the bar, start() waits once more for the interval set by showBar().
    connect(&resting, &QTimer::timeout, this, [this] {
        if (!content.bar || !content.bar->isPlaying) return;
        if (bar->underMouse()) return resting.start();
        bar->fade();
        setCursor(Qt::BlankCursor);
    });
    waiting.setSingleShot(true);
    connect(&waiting, &QTimer::timeout, spinner, &QWidget::show);

    connect(bar, &PlayerBar::toggled, this, &PlayerScreen::toggle);
    connect(bar, &PlayerBar::stepped, this, &PlayerScreen::stepped);
    connect(bar, &PlayerBar::placeChosen, this, &PlayerScreen::placeChosen);
    connect(bar, &PlayerBar::volumeChosen, this, &PlayerScreen::chooseVolume);
    connect(bar, &PlayerBar::fullScreenToggled, this, &PlayerScreen::fullScreenToggled);
}

// What has changed is worked out before content is overwritten, because the comparisons need the
// old one.
void PlayerScreen::display(const PlayerScreenContent& next) {
    const bool wasPlaying = content.bar && content.bar->isPlaying;
    const bool isNew = content.bar.has_value() != next.bar.has_value();
    // A changed bar is taken as the sign that the step has arrived, which lets a held key ask for
    // the next one.
    if (content.bar != next.bar) isStepping = false;
    content = next;
    message->display(content.message);
    explanation->display(content.explanation);
    texts->setVisible(!content.message.isEmpty());
    if (content.bar) bar->display(*content.bar);
    if (isNew) {
        bar->setVisible(content.bar.has_value());
        update();
    }
    // Shows the bar when it is new or when playing starts or stops, but not with every new
    // position. Otherwise it would never fade while the clip plays.
    if (isNew || (content.bar && content.bar->isPlaying != wasPlaying)) showBar();

    if (!content.isWaiting) {
        waiting.stop();
        spinner->hide();
    } else if (spinner->isHidden() && !waiting.isActive()) {
        waiting.start(500ms);
    }
}

void PlayerScreen::displayPicture(const QImage& next) {
    // The same image data has the same key, so handing in a picture twice causes no repaint.
    if (next.cacheKey() == picture.cacheKey()) return;
    picture = next;
    update();
    if (!content.isWaiting) return;
    spinner->hide();  // whoever drags through a clip sees that it comes along
    // Each picture begins the wait anew, with the interval that display() set when the waiting
    // began. The spinner returns only if no picture comes for that long.
    waiting.start();
}

// It goes when the pointer rests, but never while the clip stands.
void PlayerScreen::showBar() {
    unsetCursor();
    if (!content.bar) return;
    bar->appear();
    resting.start(2500ms);
}

void PlayerScreen::toggle() {
    // Asks for the opposite of what is shown. The button changes only when the new state comes
    // back through display().
    if (content.bar) emit playRequested(!content.bar->isPlaying);
}

void PlayerScreen::chooseVolume(double volume) {
    // The keys add or take 0.1 without looking at the ends: from 0.95 the way up leads to 1, not
    // to 1.05.
    volume = std::clamp(volume, 0.0, 1.0);
    bar->setVolume(volume);
    showBar();
    // Rounded, because a product such as 0.29 * 100 lies just below 29 and would be cut to 28.
    emit volumeChosen(int(std::lround(volume * 100)));
}

// A key that is held down asks faster than pictures can be found. Whoever lets go of it wants to stand there.
void PlayerScreen::step(int pictures, const QKeyEvent& key) {
    // Only repeats are dropped while a step is on its way. A fresh press always counts.
    if (key.isAutoRepeat() && isStepping) return;
    isStepping = true;
    emit stepped(pictures);
}

void PlayerScreen::keyPressEvent(QKeyEvent* event) {
    switch (event->key()) {
        case Qt::Key_Space:
            // Held down, the key would switch between playing and pausing all the time. The
            // repeats are swallowed here and not passed on.
            if (!event->isAutoRepeat()) toggle();
            return;
        case Qt::Key_Left:
            return step(-1, *event);
        case Qt::Key_Right:
            return step(1, *event);
        case Qt::Key_Up:
            return chooseVolume(bar->volume() + 0.1);
        case Qt::Key_Down:
            return chooseVolume(bar->volume() - 0.1);
        case Qt::Key_F:
        case Qt::Key_F11:
            emit fullScreenToggled();
            return;
        default:
            // Keys that mean nothing here go on to the parent widget.
            QWidget::keyPressEvent(event);
    }
}

void PlayerScreen::mouseMoveEvent(QMouseEvent*) {
    showBar();
}

void PlayerScreen::mouseDoubleClickEvent(QMouseEvent*) {
    emit fullScreenToggled();
}

void PlayerScreen::resizeEvent(QResizeEvent*) {
    // Leaves at least 24 on both sides: a screen 1000 wide gets a bar of 860 at 70, one 600 wide
    // gets 552 at 24.
    const int width = std::min(widestBar, this->width() - 48), height = bar->sizeHint().height();
    bar->setGeometry((this->width() - width) / 2, this->height() - height - 20, width, height);
    // Tells the size in device pixels, so that pictures can be made to fit: 800 × 450 at a ratio
    // of 2 is 1600 × 900.
    emit resized(size() * devicePixelRatioF());
}

// The pictures come in the right size. One that is smaller is smaller in the clip, or the window has grown.
void PlayerScreen::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    painter.fillRect(event->rect(), Qt::black);
    if (content.isSound) {
        const int side = 72;
        Symbol(Symbol::sound)
            .paint(painter, QRectF((width() - side) / 2.0, (height() - side) / 2.0, side, side),
                   DS::onPicture.faded(0.35));
    }
    if (picture.isNull()) return;
    const double scale = devicePixelRatioF();
    // The comparison is made in device pixels, the unit of the picture's own size. What is drawn
    // is divided by the scale again.
    const QSizeF room = QSizeF(size()) * scale, own = picture.size();
    const QSizeF fitting = own.scaled(room, Qt::KeepAspectRatio);
    // A difference of less than two pixels comes from rounding and is not worth a blur. A picture
    // of 1599 × 899 in a room of 1600 × 900 is drawn at its own size.
    const bool isExact =
        std::abs(fitting.width() - own.width()) < 2 && std::abs(fitting.height() - own.height()) < 2;
    const QSizeF drawn = (isExact ? own : fitting) / scale;
    // Puts the corner on a whole device pixel. On half a pixel even a picture of the exact size
    // would be smeared.
    const QPointF corner(std::floor((width() - drawn.width()) / 2 * scale) / scale,
                         std::floor((height() - drawn.height()) / 2 * scale) / scale);
    painter.setRenderHint(QPainter::SmoothPixmapTransform, !isExact);
    // Dims the picture so that the message over it can be read.
    if (!content.message.isEmpty()) painter.setOpacity(0.3);
    painter.drawImage(QRectF(corner, drawn), picture);
}
