/*
 * Shows one fact as symbol, label and value, or with an entry field in place of the value when it
 * can be edited. Return emits the field's text with the id of the fact shown last. display
 * compares the new fact with that one to decide whether it may overwrite the field.
 */
#include "CardRows/CardFactRow.h"

#include <QEvent>

#include "Design/BaselineRow.h"
#include "Design/EntryField.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

using Fact = CardDetails::Fact;

// The id given here only selects how the value label fits its text. Destinations are numbered from
// destination upwards, hence the comparison instead of a test for equality.
CardFactRow::CardFactRow(Fact::Id fact)
    : symbol(new SymbolView(11)),
      label(new Label(DS::body, DS::textSecondary)),
      value(new Label(DS::data, DS::textPrimary,
                      fact >= Fact::destination ? Label::Fit::path : Label::Fit::wrapped)),
      field(new EntryField),
      suffix(new Label(DS::data, DS::textSecondary)) {
    auto* row = new BaselineRow(8);
    setLayout(row);
    row->addWidget(symbol);
    label->setMinimumWidth(120);
    row->addWidget(label);
    row->addWidget(value, 1);
    field->setFont(DS::data);
    field->setFixedWidth(180);
    // QLineEdit has no signal for gaining focus, so eventFilter watches for it.
    field->installEventFilter(this);
    row->addWidget(field);
    row->addWidget(suffix);
    row->addStretch();
    connect(field, &QLineEdit::returnPressed, this, [this] {
        isApplied = true;
        emit edited(Fact::Id(shown.id), field->text());
    });
}

void CardFactRow::display(const Fact& fact) {
    // Only a new plan changes the field, never a redraw: somebody may be typing there.
    const bool isNew = !shown.isEditable || isApplied || fact.value != shown.value;
    // With "A" shown and "AB" half typed, a redraw with "A" leaves the field alone. After Return,
    // the next fact that is not outdated is written even if it is "A" again, so the field then
    // shows what the plan really holds.
    if (fact.isEditable && isNew && !fact.isOutdated) {
        field->setText(fact.value);
        isApplied = false;
    }
    shown = fact;
    symbol->display(fact.isEditable ? Symbol::pencil : Symbol::check,
                    fact.isEditable ? DS::textSecondary : DS::safe);
    label->display(fact.label);
    field->setAccessibleName(fact.label);
    field->setVisible(fact.isEditable);
    value->display(fact.isEditable ? QString() : fact.value + fact.suffix);
    setHelp(value, fact.help);
    suffix->display(fact.isEditable ? fact.suffix.trimmed() : QString());
}

bool CardFactRow::eventFilter(QObject* watched, QEvent* event) {
    if (watched == field && event->type() == QEvent::FocusIn) emit editingBegan();
    return QWidget::eventFilter(watched, event);
}
