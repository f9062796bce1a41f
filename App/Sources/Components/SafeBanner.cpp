/*
 * Shows a result in large type on a tinted card, and can fade it out before hiding it. Both
 * methods work with the widget's graphics effect: fadeAway sets it and takes its presence as a
 * sign that a fade has begun. display removes it, which makes the banner opaque and lets it fade
 * again.
 */
#include "Components/SafeBanner.h"

#include <QGraphicsOpacityEffect>
#include <QPropertyAnimation>

#include "Design/Label.h"
#include "Design/SymbolView.h"

SafeBanner::SafeBanner()
    : symbol(new SymbolView(48)),
      title(new Label(DS::display, DS::textPrimary, Label::Fit::wrapped)),
      detail(new Label(DS::body, DS::textSecondary, Label::Fit::wrapped)) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(24, 24, 24, 24);
    row->setSpacing(16);
    row->addWidget(symbol);
    auto* texts = new QVBoxLayout;
    texts->setSpacing(4);
    texts->addWidget(title);
    texts->addWidget(detail);
    row->addLayout(texts, 1);
}

void SafeBanner::display(const CardVisualState& state, const QString& titleText, const QString& detailText) {
    const DS::Color color = state.color();
    Card::display({.fill = color.faded(0.14), .line = color.faded(0.4), .radius = 20});
    symbol->display(state.symbol(), color);
    title->display(titleText);
    detail->display(detailText);
    // Deletes the effect and with it the animation, its child, so a fade that was running can no
    // longer hide the banner.
    setGraphicsEffect(nullptr);  // it was fading
    show();
}

void SafeBanner::fadeAway() {
    // Covers a banner on a hidden page too, which would otherwise come back with the page.
    if (!isVisible()) return hide();
    if (graphicsEffect()) return;  // it does already
    auto* effect = new QGraphicsOpacityEffect(this);
    // The animation has no start value and begins at the current opacity, which for a new effect
    // is 0.7.
    effect->setOpacity(1);
    setGraphicsEffect(effect);
    auto* fading = new QPropertyAnimation(effect, "opacity", effect);
    fading->setDuration(350);
    fading->setEasingCurve(QEasingCurve::InQuad);
    fading->setEndValue(0.0);
    connect(fading, &QAbstractAnimation::finished, this, &QWidget::hide);
    fading->start();
}
