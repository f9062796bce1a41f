/*
 * Shows the progress of one card as text, time left and bars. display() takes new values as often
 * as they come, while a timer calls tick() once a second to move the time on. The time goes
 * through an EtaSmoother shared by all who show the same card.
 */
#include "Components/CombinedProgressBar.h"

#include "Components/HalvesBar.h"
#include "Design/BaselineRow.h"
#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Label.h"

CombinedProgressBar::CombinedProgressBar()
    : phase(new Label(DS::bodyStrong)),
      time(new Label(DS::data, DS::textSecondary)),
      percent(new Label(DS::dataLarge)),
      backup(new HalvesBar(HalvesBar::Kind::backup)),
      clips(new HalvesBar(HalvesBar::Kind::clips)) {
    auto* column = columnIn(this, 4);
    auto* texts = new BaselineRow(10);
    texts->addWidget(phase);
    texts->addStretch();
    texts->addWidget(time);
    texts->addWidget(percent);
    column->addLayout(texts);
    column->addWidget(backup);
    column->addWidget(clips);
    auto* halves = new QHBoxLayout;
    halves->addWidget(new Label(ui(u"Kopieren"_s, u"Copy"_s), DS::caption, DS::textTertiary));
    halves->addStretch();
    halves->addWidget(new Label(ui(u"Prüfen (Platten und Karte)"_s, u"Verify (drives and card)"_s),
                                DS::caption, DS::textTertiary));
    column->addLayout(halves);
    connect(&seconds, &QTimer::timeout, this, &CombinedProgressBar::tick);
    seconds.start(1000);
}

void CombinedProgressBar::display(const CardProgress& next) {
    // Fetched only when the card changes, so the countdown of the same card runs on undisturbed.
    if (next.card != progress.card) eta = EtaSmoother::of(next.card);
    progress = next;
    phase->setText(progress.phase);
    // Cut, not rounded: 0.999 shows 99 %.
    percent->setText(u"%1 %"_s.arg(int(progress.fraction * 100)));
    backup->display(progress.fraction, !progress.analysis && progress.fraction > 0 && progress.fraction < 1);
    clips->display(progress.analysis.value_or(0), true);
    clips->setVisible(progress.analysis.has_value());
    // Later calls leave the time to the timer, or it would jump with each new estimate.
    if (!eta->shown()) tick();  // the first estimate at once
}

void CombinedProgressBar::tick() {
    // Does nothing if another view has just moved the shared estimate; the text below is then
    // still current.
    eta->follow(progress.secondsLeft);
    const auto left = eta->shown();
    time->setText(left ? ui(u"noch %1"_s, u"%1 left"_s, Fmt::duration(*left)) : QString());
}
