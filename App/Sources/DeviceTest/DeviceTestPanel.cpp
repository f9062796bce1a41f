/*
 * Turns the state of a device test into texts, rows and button states, and shows them in a card.
 * deviceTest() decides whether there is anything to show and whether there are results; titleOf(),
 * subtitleOf() and rowsOf() then read the same state, so they agree. Clicks leave the panel as
 * signals and change nothing in it: the buttons switch with the next display().
 */
#include "DeviceTest/DeviceTestPanel.h"

#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

namespace {

// The first case that applies wins, and problems come before gaps: with one problem and one
// untested device among three, the title is “One device needs a look” and the untested one goes
// unmentioned.
QString titleOf(const DeviceTestState& state, bool hasResults) {
    if (state.isRunning) return ui(u"Test läuft …"_s, u"Testing …"_s);
    if (!hasResults) return ui(u"Vor dem Kopieren testen?"_s, u"Test before copying?"_s);
    const auto problems = std::ranges::count_if(state.devices + state.lost, &TestedDevice::hasProblem);
    if (problems == 1) return ui(u"Ein Gerät ist auffällig"_s, u"One device needs a look"_s);
    if (problems > 1) return ui(u"%1 Geräte sind auffällig"_s, u"%1 devices need a look"_s, problems);
    const auto untested =
        std::ranges::count_if(state.devices, [](const TestedDevice& device) { return !device.outcome; });
    if (untested > 0)
        return ui(u"%1 Gerät(e) noch nicht getestet"_s, u"%1 device(s) not tested yet"_s, untested);
    return ui(u"Keine Probleme gefunden"_s, u"No problems found"_s);
}

// Copying is asked before isBlocked, so a blocked test is put down to reading only when no card is
// copied or queued. The last text serves a running test as well as one without results.
QString subtitleOf(const DeviceTestState& state, bool hasResults) {
    if (state.devices.isEmpty())
        return ui(u"Keine Karte und keine Platte angeschlossen."_s, u"No card and no drive connected."_s);
    if (state.isCopying) return ui(u"Während einer Kopie nicht möglich."_s, u"Not possible while copying."_s);
    if (!state.isRunning && state.isBlocked)
        return ui(u"Karten und Platten werden gerade noch gelesen. Danach kannst du testen."_s,
                  u"Cards and drives are still being read. You can test after that."_s);
    if (!state.isRunning && hasResults)
        return ui(u"Nach dem Umstecken oder mit einem anderen Kabel bitte neu testen."_s,
                  u"After replugging or with another cable, please test again."_s);
    return ui(
        u"Prüft Geschwindigkeit, Kabel und Lesefehler, höchstens etwa 15 Sekunden pro Gerät. Karten werden nur gelesen. Auf die Zielplatten schreibt der Test kurz eine eigene Datei (1 GB) und löscht sie wieder."_s,
        u"Checks speed, cables and read errors, about 15 seconds per device at most. Cards are only read. On the destinations the test briefly writes a file of its own (1 GB) and deletes it again."_s);
}

QList<DeviceTestRowContent> rowsOf(const DeviceTestState& state) {
    QList<DeviceTestRowContent> rows;
    for (const TestedDevice& device : state.devices) {
        DeviceTestRowContent row = deviceTestRow(device);
        // Without a current device the optional is empty and equals no id, so no row gets a bar. A
        // progress of 1.03 counts as 1.
        if (state.current == row.id) row.progress = std::min(1.0, state.progress);
        // DeviceTestRow hides its button when this text is empty, so no single test can be asked
        // for during a run.
        if (state.isRunning) row.test.clear();
        row.canTest = !state.isBlocked;
        rows << row;
    }
    for (const TestedDevice& device : state.lost) {
        rows << deviceTestRow(device);
        // join() looks a path up among the connected devices, so a button here would have nothing
        // to start.
        rows.last().test.clear();
    }
    return rows;
}

}  // namespace

std::optional<DeviceTestContent> deviceTest(const DeviceTestState& state) {
    const bool hasDevices = !state.devices.isEmpty() || !state.lost.isEmpty();
    // On this page an idle panel makes way for a copy, and for having no device at all. A lost
    // device counts as one, so its result stays visible after the last connected device is gone.
    if (state.onToday && !state.isRunning && (state.isCopying || !hasDevices)) return std::nullopt;
    const bool hasResults =
        !state.lost.isEmpty() || std::ranges::any_of(state.devices, [](const TestedDevice& device) {
            return device.outcome.has_value();
        });
    // With nothing but lost devices the button reads “Test everything again” but is disabled,
    // because canTest asks for a connected one.
    DeviceTestContent content{.title = titleOf(state, hasResults),
                              .subtitle = subtitleOf(state, hasResults),
                              .isRunning = state.isRunning,
                              .test = hasResults
                                          ? ui(u"Alles noch einmal testen"_s, u"Test everything again"_s)
                                          : ui(u"Alles testen"_s, u"Test everything"_s),
                              .canTest = !state.isBlocked && !state.devices.isEmpty()};
    // With onToday set, the rows wait for a run or a result; until then the header stands without
    // them.
    if (state.isRunning || hasResults || !state.onToday) content.devices = rowsOf(state);
    if (state.holdsCards && !state.isRunning)
        content.held = {
            .text = ui(
                u"Die Karten starten jetzt nicht von selbst. Mit „Jetzt starten“ kannst du trotzdem kopieren."_s,
                u"The cards do not start by themselves now. You can still copy with “Start now”."_s),
            .color = DS::warn};
    return content;
}

DeviceTestPanel::DeviceTestPanel()
    : Card({.radius = 8}),
      title(new Label(DS::bodyStrong)),
      subtitle(new Label(DS::caption, DS::textSecondary, Label::Fit::wrapped)),
      test(new Button),
      cancel(new Button(ui(u"Abbrechen"_s, u"Cancel"_s))),
      devices(new ListBox<DeviceTestRow, DeviceTestRowContent>(
          new QVBoxLayout, [this](const DeviceTestRowContent& device) { return makeDevice(device.id); })),
      held(new NoticeLine) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(12, 12, 12, 12);
    column->setSpacing(12);
    auto* header = new QHBoxLayout;
    header->setSpacing(12);
    header->addWidget(new SymbolView(18, Symbol::deviceTest, DS::accent));
    auto* texts = new QWidget;
    texts->setMaximumWidth(700);
    auto* lines = columnIn(texts, 2);
    lines->addWidget(title);
    lines->addWidget(subtitle);
    // The texts take the free width up to their 700 pixels; beyond that the stretch takes it,
    // which keeps the buttons at the edge.
    header->addWidget(texts, 1);
    header->addStretch();
    header->addWidget(test);
    header->addWidget(cancel);
    column->addLayout(header);
    devices->layout()->setSpacing(8);
    column->addWidget(devices);
    column->addWidget(held);
    connect(test, &QPushButton::clicked, this, [this] { emit testRequested({}); });
    connect(cancel, &QPushButton::clicked, this, &DeviceTestPanel::cancelled);
}

// The row's signal carries no path, so the connection holds a copy. It never changes, so a row
// must stay with the device it was made for.
DeviceTestRow* DeviceTestPanel::makeDevice(const QString& mountPath) {
    auto* device = new DeviceTestRow;
    connect(device, &DeviceTestRow::testRequested, this,
            [this, mountPath] { emit testRequested(mountPath); });
    return device;
}

void DeviceTestPanel::display(const std::optional<DeviceTestContent>& content) {
    // Without content the old texts stay in the hidden widgets until the next content replaces
    // them.
    setVisible(content.has_value());
    if (!content) return;
    title->display(content->title);
    subtitle->display(content->subtitle);
    test->display(content->test);
    test->setEnabled(content->canTest);
    test->setVisible(!content->isRunning);
    cancel->setVisible(content->isRunning);
    devices->display(content->devices);
    held->display(content->held);
}
