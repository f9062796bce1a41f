/*
 * Makes one row of the device test out of a TestedDevice and shows it. deviceTestRow() starts from
 * the look of an untested device and overwrites it once there is a judgement; progress and canTest
 * are left to the caller. display() then sets every part anew, so that nothing of the previous
 * content remains, and a running test takes precedence over older results.
 */
#include "DeviceTest/DeviceTestRow.h"

#include "Components/ProgressTrack.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

namespace {

using DeviceTest::Verdict;

constexpr int gap = 8, symbolSide = 18, nameWidth = 170, barWidth = 160, widestText = 700;

// A value that was not measured is left out together with its separator; with none the text is
// empty. The speeds come in MB/s and are passed on in bytes: 250 becomes 250,000,000.
QString valuesOf(const DeviceTest::Outcome& outcome) {
    QStringList values;
    if (const auto speed = outcome.readMBps())
        values << ui(u"Lesen %1"_s, u"Read %1"_s, Fmt::speed(*speed * 1e6));
    if (const auto speed = outcome.writeMBps())
        values << ui(u"Schreiben %1"_s, u"Write %1"_s, Fmt::speed(*speed * 1e6));
    if (outcome.link) values << outcome.link->label();
    return values.join(u" · "_s);
}

std::pair<Symbol, DS::Color> signOf(Verdict verdict) {
    switch (verdict) {
        case Verdict::ok:
            return {Symbol::chosen, DS::textSecondary};
        case Verdict::notMeasured:
            return {Symbol::notMeasured, DS::textSecondary};
        case Verdict::warning:
            return {Symbol::warning, DS::warn};
        case Verdict::failed:
            return {Symbol::error, DS::error};
    }
    // Reached only by a value outside the four verdicts, as the switch has no default.
    return {};
}

}  // namespace

DeviceTestRowContent deviceTestRow(const TestedDevice& device) {
    const VolumeInfo& volume = device.target.volume;
    DeviceTestRowContent row{
        .id = volume.mountPath,
        .symbol = Symbol::notTested,
        .color = DS::textSecondary,
        .kind = device.target.kind == DeviceTest::Kind::drive ? Symbol::drive : Symbol::card,
        .name = volume.name,
        .state = device.isWaiting ? ui(u"wartet"_s, u"waiting"_s) : ui(u"nicht getestet"_s, u"not tested"_s),
        .test = ui(u"Testen"_s, u"Test"_s)};
    const auto judgement = device.judgement();
    if (!judgement) return row;
    std::tie(row.symbol, row.color) = signOf(judgement->verdict);
    // This relies on a judgement existing only where there is an outcome.
    row.values = valuesOf(*device.outcome);
    // The values take the place of the state, so a waiting device with a judgement shows its last
    // result instead of “waiting”.
    row.state.clear();
    for (const LText& message : judgement->messages) row.advice << message.current();
    // Advice has the colour of the sign, except for notMeasured, where it is fainter than the
    // sign.
    row.adviceColor = judgement->verdict == Verdict::notMeasured ? DS::textTertiary : row.color;
    row.test = ui(u"Noch einmal"_s, u"Again"_s);
    return row;
}

DeviceTestRow::DeviceTestRow()
    : symbol(new SymbolView(14)),
      kind(new SymbolView(14)),
      name(new Label(DS::body, DS::textPrimary, Label::Fit::shortened)),
      progress(new ProgressTrack(6)),
      values(new Label(DS::dataSmall, DS::textSecondary)),
      state(new Label(DS::caption, DS::textTertiary)),
      test(new Button(Button::Kind::link)),
      advice(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)) {
    auto* column = columnIn(this, 2);
    auto* row = new QHBoxLayout;
    row->setSpacing(gap);
    row->addStrut(20);  // with or without a button
    symbol->setFixedWidth(symbolSide);
    name->setFixedWidth(nameWidth);
    progress->setFixedWidth(barWidth);
    test->setFont(DS::caption);
    // The fixed widths above line up the columns of all rows. A hidden bar gives up its room, so
    // values and state then begin where it would stand.
    for (QWidget* part : std::initializer_list<QWidget*>{symbol, kind, name, progress, values, state})
        row->addWidget(part);
    row->addStretch();
    row->addWidget(test);
    column->addLayout(row);
    auto* below = new QHBoxLayout;
    // 18 + 8 = 26 pixels: the advice begins below the second symbol, not below the verdict.
    below->setContentsMargins(symbolSide + gap, 0, 0, 0);
    advice->setMaximumWidth(widestText);
    below->addWidget(advice, 1);
    below->addStretch();
    column->addLayout(below);
    connect(test, &QPushButton::clicked, this, &DeviceTestRow::testRequested);
}

void DeviceTestRow::display(const DeviceTestRowContent& content) {
    QStringList all{content.name, content.values, content.state};
    // Empty parts would be read as stray commas: a name, no values and “waiting” give “name,
    // waiting”.
    all.removeAll(QString());
    setAccessibleName((all + content.advice).join(u", "_s));
    symbol->display(content.symbol, content.color);
    kind->display(content.kind, DS::textSecondary);
    name->display(content.name);
    progress->setVisible(content.progress.has_value());
    progress->display(content.progress.value_or(0));
    // During a test the bar stands alone: values, state and advice of an earlier run are held back
    // until progress is gone.
    values->display(content.progress ? QString() : content.values);
    state->display(content.progress ? QString() : content.state);
    test->display(content.test, Symbol::none, ui(u"„%1“ testen"_s, u"Test “%1”"_s, content.name));
    test->setEnabled(content.canTest);
    test->setVisible(!content.test.isEmpty());
    advice->display(content.progress ? QString() : content.advice.join(u'\n'), content.adviceColor);
}
