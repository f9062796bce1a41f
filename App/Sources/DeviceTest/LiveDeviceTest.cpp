/*
 * Connects a DeviceTestPanel with the model in both directions. Each drawing takes a fresh
 * DeviceTestState from the model and lets deviceTest() make the content; the panel's signals go
 * back to the DeviceTestModel. The lambdas keep references to panel and model, so the model must
 * outlive the panel.
 */
#include "DeviceTest/LiveDeviceTest.h"

#include <QTimer>

#include "Design/Redraw.h"
#include "Model/AppModel.h"

using namespace std::chrono_literals;

namespace {

DeviceTestState stateOf(const AppModel& model, bool onToday) {
    const DeviceTestModel& test = model.deviceTest;
    // Both uses look at the cards as they are now: the notice about held cards needs one that is
    // ready to start, besides the test holding them.
    const auto isAnyCard = [&](auto holds) {
        return std::ranges::any_of(model.controller.items(),
                                   [&](const CardItemPtr& card) { return holds(card->state()); });
    };
    return {
        .devices = test.devices(),
        .lost = test.lost(),
        .isRunning = test.isRunning(),
        .current = test.current(),
        .progress = test.progress(),
        .isBlocked = test.isBlocked(),
        .isCopying = isAnyCard([](const CardState& card) { return card.isRunning() || card.queued; }),
        .holdsCards = test.holdsCards() && isAnyCard([](const auto& card) { return card.readyToStart(); }),
        .onToday = onToday};
}

}  // namespace

void join(DeviceTestPanel& panel, AppModel& model, bool onToday) {
    DeviceTestModel& test = model.deviceTest;
    auto* clock = new QTimer(&panel);
    // The clock runs only during a test, to follow its progress. It is not started twice, as that
    // would begin the 200 ms again, and frequent changes of the model could put off its tick for
    // good.
    const auto draw = [&panel, &model, clock, onToday] {
        panel.display(deviceTest(stateOf(model, onToday)));
        if (!model.deviceTest.isRunning())
            clock->stop();
        else if (!clock->isActive())
            clock->start(200ms);
    };
    draw();  // before the first picture
    auto* redraw = new Redraw(&panel, draw);
    redraw->watch(model);
    QObject::connect(clock, &QTimer::timeout, redraw, &Redraw::request);

    QObject::connect(&panel, &DeviceTestPanel::cancelled, &test, &DeviceTestModel::cancel);
    QObject::connect(&panel, &DeviceTestPanel::testRequested, &test, [&test](const QString& mountPath) {
        if (mountPath.isEmpty()) return test.start();
        // The list is held here so that the target stays valid while start() runs. A path that is
        // no longer connected starts nothing.
        const QList<TestedDevice> devices = test.devices();
        for (const TestedDevice& device : devices)
            if (device.target.volume.mountPath == mountPath) return test.start(device.target);
    });
}
