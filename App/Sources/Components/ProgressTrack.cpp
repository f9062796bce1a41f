/*
 * Paints two bars over a track, both growing from the left and moved by one animation. The two
 * values travel as the x and y of a point, so they start and arrive together. Painting reads only
 * shown, never the target.
 */
#include "Components/ProgressTrack.h"

#include <cmath>

#include "Design/Paint.h"

namespace {

double share(double value) {
    // 0 / 0 gives NaN, which clamp would let through, so it counts as 0, as infinity does. 1.2
    // becomes 1.
    return std::isfinite(value) ? std::clamp(value, 0.0, 1.0) : 0;
}

}  // namespace

ProgressTrack::ProgressTrack(int height) : thickness(height) {
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    motion.setDuration(300);
    motion.setEasingCurve(QEasingCurve::OutCubic);
    connect(&motion, &QVariantAnimation::valueChanged, this, [this](const QVariant& value) {
        shown = value.toPointF();
        update();
    });
}

void ProgressTrack::display(double copy, double verify, bool hasFailed) {
    const QPointF next(share(copy), share(verify));
    // A failure changes only the colour, so it needs its own repaint: the return below may skip
    // the animation.
    if (hasFailed != failed) update();
    failed = hasFailed;
    if (next == target) return;
    target = next;
    motion.stop();
    if (!isVisible()) {  // nobody has seen the old value
        shown = next;
        return;
    }
    motion.setStartValue(shown);
    motion.setEndValue(next);
    motion.start();
}

void ProgressTrack::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const auto layer = [&](double part, const QColor& color) {
        if (part > 0)
            Paint::panel(painter, QRectF(0, 0, width() * part, height()), {.radius = 4, .fill = color});
    };
    // Later layers cover earlier ones: with 0.8 copied and 0.3 verified, the copy colour is seen
    // from 0.3 to 0.8.
    layer(1, DS::bgInset);
    layer(shown.x(), failed ? DS::error : DS::copy);
    layer(shown.y(), DS::verify);
}
