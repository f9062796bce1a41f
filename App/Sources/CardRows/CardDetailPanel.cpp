/*
 * Shows the facts, issues and option switches of one card and reports what the user changes. The
 * panel does not alter the plan or the options itself: it emits small functions that the receiver
 * applies to its own PlanOverrides or PipelineOptions. display fills the panel from a CardDetails,
 * and makeFact supplies and connects the rows for factList.
 */
#include "CardRows/CardDetailPanel.h"

#include "CardRows/CardFactRow.h"
#include "Design/Boxes.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Switch.h"

using Fact = CardDetails::Fact;

CardDetailPanel::CardDetailPanel()
    : facts(new QVBoxLayout),
      factList(facts, [this](const Fact& fact) { return makeFact(Fact::Id(fact.id)); }),
      issues(new QVBoxLayout),
      issueList(issues),
      options(new QWidget),
      lock(new Switch(ui(u"Karte sperren"_s, u"Lock card"_s))),
      lockWarning(new Label(DS::caption, DS::warn, Label::Fit::wrapped)),
      eject(new Switch(ui(u"Auswerfen, wenn sicher"_s, u"Eject when safe"_s))) {
    auto* column = columnIn(this, 12);
    facts->setSpacing(8);
    column->addLayout(facts);
    issues->setSpacing(4);
    column->addLayout(issues);
    column->addWidget(options);
    auto* switches = new FlowLayout(16, 8);
    options->setLayout(switches);
    switches->addWidget(lock);
    switches->addWidget(lockWarning);
    switches->addWidget(eject);

    // Only a click writes them, not what they are filled with.
    connect(lock, &QAbstractButton::clicked, this, [this](bool isOn) {
        // The function holds the clicked state by value, so it does not depend on the switch when
        // it is applied later.
        emit optionsEdited([isOn](PipelineOptions& options) { options.lockCard = isOn; });
    });
    connect(eject, &QAbstractButton::clicked, this, [this](bool isOn) {
        emit optionsEdited([isOn](PipelineOptions& options) { options.ejectCard = isOn; });
    });
}

CardFactRow* CardDetailPanel::makeFact(Fact::Id id) {
    auto* row = new CardFactRow(id);
    connect(row, &CardFactRow::editingBegan, this, &CardDetailPanel::editingBegan);
    connect(row, &CardFactRow::edited, this, [this](Fact::Id fact, const QString& text) {
        // Capturing by value copies the text. The signal's reference may be gone by the time the
        // edit is applied.
        emit planEdited([=](PlanOverrides& overrides) { applyEdit(overrides, fact, text); });
        if (fact == Fact::camera) emit cameraNamed(text);
    });
    return row;
}

void CardDetailPanel::display(const CardDetails& details) {
    factList.display(details.facts);
    issueList.display(details.issues);
    options->setVisible(details.options.has_value());
    // Without options the switches are hidden and keep their last state. Returning here also keeps
    // the lines below from reading an empty optional.
    if (!details.options) return;
    lock->setChecked(details.options->lock);
    lockWarning->display(details.options->lockWarning);
    eject->setChecked(details.options->eject);
}
