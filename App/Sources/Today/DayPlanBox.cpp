/*
 * Prepares and shows the plan of the day: which devices were expected to deliver how many cards,
 * and what has been copied. dayPlan() turns plan and records into finished texts and colors, and
 * DayPlanBox only displays these, with one PlannedDevice for each line. spaceForecast() stands
 * beside that and words a notice on whether the drives have room for the cards still expected.
 */
#include "Today/DayPlanBox.h"

#include "Components/SectionLabel.h"
#include "Design/BaselineRow.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Support/ByteFormat.h"

DayPlanContent dayPlan(const std::optional<DayPlan>& plan, const QList<CardRecord>& done) {
    // Without a plan the default content is returned, which makes the box offer to create one.
    if (!plan) return {};
    const DayPlanStatus status = DayPlanChecker::check(*plan, done);
    DayPlanContent content{.hasPlan = true,
                           .count = u"%1 / %2"_s.arg(status.copiedCount()).arg(status.expectedCount()),
                           .color = status.complete() ? DS::safe : DS::textSecondary};
    for (const auto& line : status.lines) {
        // With 3 cards copied, 4 expected and 1 missing, the text is “3 of 4, 1 missing” in the
        // secondary color. When nothing is missing it is “✓ 4 of 4” in the color for safe.
        const qint64 missing = line.missing(), copied = line.copied.size();
        const qint64 expected = line.entry.expectedCards;
        // The id is the size of the list before the line is added, so the devices are numbered 0,
        // 1, 2 in the order of the plan.
        content.devices.append(
            {.id = int(content.devices.size()),
             .name = line.entry.label,
             .count = missing > 0 ? ui(missing == 1 ? u"%1 von %2, %3 fehlt"_s : u"%1 von %2, %3 fehlen"_s,
                                       u"%1 of %2, %3 missing"_s, copied, expected, missing)
                                  : ui(u"✓ %1 von %2"_s, u"✓ %1 of %2"_s, copied, expected),
             .color = missing > 0 ? DS::textSecondary : DS::safe,
             .cards = line.copied.join(u' ')});
    }
    // Cards that were copied but match no line of the plan are named by their roll. Without any,
    // the text stays empty.
    QStringList unexpected;
    for (const CardRecord& record : status.unexpected) unexpected += record.roll;
    if (!unexpected.isEmpty())
        content.unexpected = ui(u"Nicht im Plan: %1"_s, u"Not in plan: %1"_s, unexpected.join(u", "_s));
    return content;
}

Notice spaceForecast(const std::optional<SpaceForecast::Result>& forecast) {
    // Neither a lacking forecast nor one that expects no card is worth a notice, so an empty one
    // is returned.
    if (!forecast || forecast->cardsExpected < 1) return {};
    const QString needed = ByteFormat::string(forecast->bytesNeeded);
    QStringList tight;
    // Collects every drive that is too small, each with its free space. One is enough to turn the
    // notice into a warning.
    for (const auto& drive : forecast->drives)
        if (!drive.enough)
            tight +=
                ui(u"„%1“ hat nur %2"_s, u"“%1” has only %2"_s, drive.name, ByteFormat::string(drive.free));
    if (tight.isEmpty())
        return {
            .text = ui(u"Platz reicht für den Rest des Tages: %1 Karte(n) erwartet, ca. %2 pro Platte."_s,
                       u"Enough space for the rest of the day: %1 card(s) expected, about %2 per drive."_s,
                       forecast->cardsExpected, needed),
            .symbol = Symbol::drive};
    QString text = ui(
        u"Platz wird knapp: Für %1 erwartete Karte(n) braucht es ca. %2 pro Platte. %3 frei. Heute eine weitere Platte mitnehmen."_s,
        u"Space is getting tight: %1 expected card(s) need about %2 per drive. %3 free. Bring another drive today."_s,
        forecast->cardsExpected, needed, tight.join(u", "_s));
    // Added to the warning alone. The message that space suffices does not say when its figure is
    // a rough estimate.
    if (!forecast->fromHistory)
        text += ui(u" (grob geschätzt, noch keine Karten in diesem Projekt)"_s,
                   u" (rough estimate, no cards in this project yet)"_s);
    return {.text = text, .symbol = Symbol::warning, .color = DS::warn};
}

PlannedDevice::PlannedDevice()
    : Card({.radius = 8}),
      name(new Label(DS::Font{12, QFont::DemiBold})),
      count(new Label(DS::caption)),
      cards(new Label(DS::dataSmall, DS::textTertiary, Label::Fit::wrapped)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(10, 8, 10, 8);
    column->setSpacing(2);
    column->addWidget(name);
    column->addWidget(count);
    column->addWidget(cards);
    // Keeps the texts at the top when the tile is given more height than they need.
    column->addStretch();
}

void PlannedDevice::display(const DayPlanContent::Device& device) {
    name->display(device.name);
    count->display(device.count, device.color);
    cards->display(device.cards);
}

// Creates both faces of the box at once: the button that offers a plan, and the plan itself.
// display() switches between them, so nothing has to be rebuilt when a plan is created or removed.
DayPlanBox::DayPlanBox()
    : create(new Button(
          ui(u"Tagesplan anlegen: Was wurde heute gedreht?"_s, u"Create day plan: what was shot today?"_s),
          Button::Kind::plain, Symbol::plan)),
      plan(new QWidget),
      count(new Label(DS::data)),
      devices(new ListBox<PlannedDevice, DayPlanContent::Device>(new FlowLayout(12, 8))),
      unexpected(new Label(DS::caption, DS::warn, Label::Fit::wrapped)) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(create);
    column->addWidget(plan);

    auto* inPlan = columnIn(plan, 8);
    auto* title = new BaselineRow(8);
    title->addWidget(new SectionLabel(ui(u"Tagesplan"_s, u"Day plan"_s)));
    title->addWidget(count);
    auto* edit = new Button(ui(u"Ändern"_s, u"Edit"_s), Button::Kind::link);
    title->addStretch();
    title->addWidget(edit);
    inPlan->addLayout(title);
    inPlan->addWidget(devices);
    inPlan->addWidget(unexpected);
    // Both buttons send the same signal, so the receiver has to know for itself whether a plan
    // exists.
    for (const Button* button : {create, edit})
        connect(button, &QPushButton::clicked, this, &DayPlanBox::editRequested);
}

void DayPlanBox::display(const DayPlanContent& content) {
    // Exactly one of the two is visible. The texts are set in either case, so no old plan lingers
    // in the hidden part.
    create->setVisible(!content.hasPlan);
    plan->setVisible(content.hasPlan);
    count->display(content.count, content.color);
    devices->display(content.devices);
    unexpected->display(content.unexpected);
}
