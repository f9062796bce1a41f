/*
 * Runs rows against a real AppModel, so clicks travel through the model and come back as changed
 * state or text. One test changes a card and follows its badge, then steers the card with the
 * row's buttons until it is gone; the other works on a record stored in the history. Since answers
 * may arrive later, the tests poll with a time limit instead of expecting them at once.
 */
#include "CardRows/LiveRows.h"

#include <gtest/gtest.h>

#include "Components/StatusBadge.h"
#include "Design/Button.h"
#include "Design/Label.h"
#include "Kit/Eventually.h"
#include "Kit/Profile.h"
#include "Platform/Preferences.h"
#include "SampleCards.h"
#include "Support/IssueCode.h"

namespace {

class LiveRowsTests : public testing::Test {
protected:
    LiveRowsTests() {
        Preferences::set(u"app.language"_s, u"en"_s);
        // The model is an optional so that it can be built here, after the language preference is
        // set.
        model.emplace();
        window.setLayout(new QVBoxLayout);
    }
    ~LiveRowsTests() override {
        model->flush();
        Preferences::remove(u"app.language"_s);
    }

    void click(const QString& name) {
        // The click is part of the polled condition: it waits for a visible button of that name,
        // presses it and reports success at once, without touching the other buttons.
        const auto press = [&] {
            for (auto* button : window.findChildren<Button*>())
                if (button->accessibleName() == name && button->isVisible()) {
                    button->click();
                    return true;
                }
            return false;
        };
        EXPECT_TRUE(becomes(press)) << name.toStdString();
    }
    // Once everything that was asked for has been answered.
    template <class Condition>
    static bool becomes(Condition holds) {
        return happens(holds, std::chrono::seconds(20));
    }

    // Members are destroyed in reverse order: first the window with its rows, then the model they
    // use, and the profile last.
    const Profile profile;
    std::optional<AppModel> model;
    QWidget window;
};

}  // namespace

TEST_F(LiveRowsTests, FollowsItsCardAndSteersIt) {
    const auto card = std::make_shared<CardItem>(u"/nowhere"_s, std::nullopt);
    card->change([id = card->id()](CardState& state) {
        state = SampleCards::waiting();
        // Assigning the sample replaces the whole state including the id, so the card's own id is
        // put back.
        state.id = id;
        state.countdown = 7;
    });
    model->controller.showScreenshotDemo({card});
    window.layout()->addWidget(liveCardRow(*model, card));
    window.show();
    // The pointer is used across both countdown values, so the row has to update this badge in
    // place and not build a new one.
    const auto* badge = window.findChild<StatusBadge*>();
    EXPECT_TRUE(becomes([&] { return badge->text() == u"Starts in 7 s"_s; }));
    card->change([](CardState& state) { state.countdown = 6; });
    EXPECT_TRUE(becomes([&] { return badge->text() == u"Starts in 6 s"_s; }));

    click(u"Hold"_s);
    EXPECT_TRUE(card->state().countdownStopped);
    click(u"Don't copy"_s);
    EXPECT_EQ(card->state().stage, PipelineStage::cancelled);
    click(u"Remove"_s);
    EXPECT_TRUE(model->controller.items().isEmpty());
}

TEST_F(LiveRowsTests, AsksForTheReportAndAcknowledges) {
    CardRecord record = SampleCards::done();
    // Nothing exists at this path, so opening the report has to end in the message awaited below.
    record.reportFiles = {u"/nowhere/report.pdf"_s};
    record.issues = {Issue(Severity::warning, "clip-gap", {u"Lücke"_s, u"Gap"_s}, std::nullopt, true)};
    // The row knows its record by id, so the record must be in the history before a button acts on
    // it.
    model->context->history->upsert(record);
    DoneRow* row = liveDoneRow(*model, record.id);
    row->display(doneRow(*model, {.record = record, .standing = standingOf(record)}));
    window.layout()->addWidget(row);
    window.show();

    click(u"Open report"_s);
    EXPECT_TRUE(becomes([&] {
        const auto labels = window.findChildren<Label*>();
        return std::any_of(labels.begin(), labels.end(), [](const Label* label) {
            return label->isVisible() && label->text().startsWith(u"The report was not found."_s);
        });
    }));
    click(u"Acknowledge"_s);
    // Reads the history again, because the local record does not see the acknowledgement.
    EXPECT_TRUE(model->context->history->record(record.id)->safeToFormat());
}
