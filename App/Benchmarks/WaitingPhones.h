#pragma once

#include <QUrlQuery>
#include <thread>

#include "Kit/Phone.h"
#include "Model/AppModel.h"
#include "Phones/PhoneState.h"

// Phones in the Wi-Fi that all wait for the next change, as the page makes them.
class WaitingPhones {
public:
    explicit WaitingPhones(AppModel& model) : model(model) { model.remote.setEnabled(true); }
    ~WaitingPhones() {
        isOver = true;
        model.remote.setEnabled(false);  // ends what they wait for
    }

    bool isReady() const { return !model.remote.urls().isEmpty(); }
    void follow(int count) {
        const QUrl link = model.remote.urls().first();
        for (int phone = 0; phone < count; ++phone)
            threads.emplace_back(
                [this, port = quint16(link.port()), token = QUrlQuery(link).queryItemValue(u"k"_s)] {
                    Phone(port, token).follow(isOver, answers);
                });
    }

    // What the main thread spends on them while a card is copied: they look four times a second, all
    // together.
    void report() {
        PhoneState state({model.controller, model.settings, model.drives, model.maintenance, model.records});
        constexpr int looks = 100;
        const auto start = std::chrono::steady_clock::now();
        for (int look = 0; look < looks; ++look) {
            // The copy gets on, and once a second something else changes as well.
            model.controller.setOptions(model.controller.items().first(), [](PipelineOptions&) {});
            if (look % 4 == 0) model.context->history->update([](HistoryData&) {});
            state.now();
        }
        const std::chrono::duration<double> each = (std::chrono::steady_clock::now() - start) / looks;
        std::printf("      %d answers to phones, %.2f ms for each look: %.2f %% of the main thread\n",
                    answers.load(), each.count() * 1000, each.count() * 4 * 100);
    }

private:
    AppModel& model;
    std::atomic<bool> isOver = false;
    std::atomic<int> answers = 0;
    std::vector<std::jthread> threads;
};
