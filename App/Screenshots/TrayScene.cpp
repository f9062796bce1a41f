// The panel that opens from the tray.
#include "SampleCards.h"
#include "Scene.h"
#include "Shell/TrayPanel.h"

namespace {

QWidget* panel(const TrayContent& content) {
    auto* panel = new TrayPanel;
    panel->display(content);
    return panel;
}

// Works out the standing from the same card, so the two can't disagree.
TrayCard running(const CardState& card) {
    return TrayCard::of(card, standingOf(card));
}

// Shows a running card in each stage: waiting with 7 seconds on its countdown, copying, checking,
// and just inserted. The second finished card has a long roll name and a standing set by hand, to
// show notices that its record would not give.
QWidget* busy() {
    CardState soon = SampleCards::waiting();
    soon.countdown = 7;
    const CardRecord done = SampleCards::done();
    return panel({.status = QueueStatus::of(TrafficLight::running),
                  .project = u"Northern Light, Staffel 2, Folge 7 bis 12, zweite Einheit, Nachdreh"_s,
                  .running = {running(soon), running(SampleCards::copying()),
                              running(SampleCards::checking()), running(SampleCards::inserted())},
                  .today = {TrayCard::of({.record = done, .standing = standingOf(done)}),
                            TrayCard::of({.record = SampleCards::done(u"A004_ZWEITE_EINHEIT"_s),
                                          .standing = {CardSituation::notices}})}});
}

// The quiet panel gets a default content, without project or cards.
const Scene scenes[] = {{u"tray-busy"_s, busy, {360}}, {u"tray-quiet"_s, [] { return panel({}); }, {360}}};

}  // namespace
