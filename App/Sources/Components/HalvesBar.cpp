/*
 * Paints a progress bar whose shown value glides to its target, with a band of light over it while
 * work goes on. Painting uses shown alone, which may lag behind the target for 300 ms. Two things
 * cause repaints: the animation, while the value moves, and a timer for the light, which runs only
 * while the bar is both working and visible.
 */
#include "Components/HalvesBar.h"

#include <QPainterPath>
#include <chrono>
#include <cmath>

#include "Design/Paint.h"

namespace {

// Where the light is on its way, 0 to 1: once across in 1.6 seconds.
double sweepPhase() {
    using namespace std::chrono;
    const double seconds = duration<double>(steady_clock::now().time_since_epoch()).count();
    // Taken from the clock and not from a count of ticks, so a late tick does not slow the light.
    // At 4.0 seconds the rest is 0.8, which gives 0.5.
    return std::fmod(seconds, 1.6) / 1.6;
}

}  // namespace

HalvesBar::HalvesBar(Kind kind) : kind(kind) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    motion.setDuration(300);
    connect(&motion, &QVariantAnimation::valueChanged, this, [this](const QVariant& value) {
        shown = value.toDouble();
        update();
    });
}

void HalvesBar::display(double fraction, bool working) {
    isWorking = working;
    // Comes before the return below, since work can start or stop while the fraction stays the
    // same.
    updateTimer();
    if (fraction == target) return;
    target = fraction;
    motion.stop();
    if (!isVisible()) {
        shown = fraction;
        return;
    }
    // Starts at what is on screen, so a new target in the middle of a motion causes no jump.
    motion.setStartValue(shown);
    motion.setEndValue(fraction);
    motion.start();
}

void HalvesBar::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const QRectF box = Paint::onPixels(painter, rect());
    const double width = box.width(), radius = kind == Kind::backup ? 5 : 3;
    QPainterPath track;
    track.addRoundedRect(box, radius, radius);
    painter.fillPath(track, QColor(DS::bgInset));

    // Takes shares of the width. Cutting with the track keeps the round ends, and an empty or
    // reversed range paints nothing.
    const auto fill = [&](double from, double to, const QBrush& brush) {
        if (to <= from) return;
        QPainterPath part;
        part.addRect(QRectF(box.x() + from * width, box.y(), (to - from) * width, box.height()));
        painter.fillPath(track.intersected(part), brush);
    };
    const bool isChecking = kind == Kind::backup && shown > 0.5;
    if (kind == Kind::clips) {
        fill(0, shown, QColor(DS::safe.faded(0.85)));
    } else {
        fill(0, std::min(shown, 0.5), QColor(DS::copy));
        // At 0.7 the first colour ends at 0.5 and this one covers 0.5 to 0.7; up to 0.5 it paints
        // nothing.
        fill(0.5, shown, QColor(DS::verify));
    }
    if (isWorking) {
        const double from = isChecking ? 0.5 : 0, room = (shown - from) * width;
        const double band = std::clamp(room * 0.3, 40.0, 120.0);
        // The band enters from outside and leaves completely: with a room of 200 it is 60 wide,
        // and x runs from -60 to 200, counted from the start of the part.
        const double x = box.x() + from * width + (room + band) * sweepPhase() - band;
        QLinearGradient light(x, 0, x + band, 0);
        light.setColorAt(0, QColor(255, 255, 255, 0));
        light.setColorAt(0.5, QColor(255, 255, 255, 71));
        light.setColorAt(1, QColor(255, 255, 255, 0));
        fill(from, shown, light);
    }
    // Painted last, so that neither fill nor light covers the mark in the middle.
    if (kind == Kind::backup)
        painter.fillRect(Paint::onPixels(painter, {box.center().x() - 1, box.y(), 2, box.height()}),
                         DS::textTertiary);
}

void HalvesBar::updateTimer() {
    if (!isWorking || !isVisible())
        sweep.stop();
    else if (!sweep.isActive())
        sweep.start(33, this);
}

void HalvesBar::showEvent(QShowEvent*) {
    updateTimer();
}

void HalvesBar::hideEvent(QHideEvent*) {
    sweep.stop();
}

void HalvesBar::timerEvent(QTimerEvent*) {
    update();
}
