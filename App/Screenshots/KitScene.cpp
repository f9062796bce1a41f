// Every element that screens are built from.
#include <QComboBox>
#include <QLineEdit>
#include <QMetaEnum>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QSpinBox>
#include <QTimeEdit>

#include "Components/CombinedProgressBar.h"
#include "Components/DriveTile.h"
#include "Components/MetaChip.h"
#include "Components/ProgressTrack.h"
#include "Components/SafeBanner.h"
#include "Components/SectionLabel.h"
#include "Components/StatusBadge.h"
#include "Components/StepHeader.h"
#include "Components/StillThumb.h"
#include "Components/TrackBar.h"
#include "Components/WarningRow.h"
#include "Design/BaselineRow.h"
#include "Design/Button.h"
#include "Design/EntryField.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Segments.h"
#include "Design/Spinner.h"
#include "Design/Switch.h"
#include "Design/SymbolView.h"
#include "Scene.h"
#include "Support/IssueCode.h"
#include "Window/ScrollPage.h"

namespace {

// Builds four showcase pages out of made-up states, and the kit array at the end registers each
// page under a name. A page function runs only when its scene is made; it fills a page and returns
// it as a bare pointer, so the caller owns the page and, through Qt's parent links, what lies on
// it. Three pages use the Column below, which takes single widgets or whole groups, while the page
// of cards brings its own layouts. Most texts are given in German and English through ui, at the
// moment the widget is built.
class Column : public QWidget {
public:
    // Passing this as the parent installs the layout on the page, so the page takes its size from
    // it and deletes it.
    Column() {
        column = new QVBoxLayout(this);
        column->setContentsMargins(24, 24, 24, 24);
        column->setSpacing(16);
    }
    void add(QWidget* widget) { column->addWidget(widget); }
    // Adds a group as one entry: the widgets go into a FlowLayout of their own, and addLayout then
    // hands that layout and its widgets to the page. A braced list at the call picks this
    // overload, a single pointer the other.
    void add(const QList<QWidget*>& widgets) {
        auto* row = new FlowLayout(12, 12);
        for (QWidget* widget : widgets) row->addWidget(widget);
        column->addLayout(row);
    }

private:
    // Kept with its own type because layout() returns a plain QLayout, which has no addLayout.
    QVBoxLayout* column;
};

QWidget* symbols() {
    auto* page = new Column;
    // Reads the names from the enum itself, so a newly declared drawing appears here without a
    // change to this function.
    const auto drawings = QMetaEnum::fromType<Symbol::Drawing>();
    for (const int side : {14, 24, 48}) {
        QList<QWidget*> row;
        // Starts at 1, so the key declared first is left out. The loop counts keys, and
        // value(index) turns that position into the enum's value, which need not be the same
        // number.
        for (int index = 1; index < drawings.keyCount(); ++index)
            row += new SymbolView(side, Symbol::Drawing(drawings.value(index)), DS::textPrimary);
        const auto badges = QMetaEnum::fromType<Symbol::Badge>();
        // Each badge but the first is shown on three drawings, so an enum of four badges would add
        // 3 × 3 = 9 views per size.
        for (int index = 1; index < badges.keyCount(); ++index)
            for (const auto drawing : {Symbol::drive, Symbol::card, Symbol::folder})
                row += new SymbolView(side, {drawing, Symbol::Badge(badges.value(index))}, DS::warn);
        page->add(row);
    }
    return page;
}

// Configures a new widget and returns the same pointer, so it can be done inside an argument list.
// Callers have to name the type, as in with<Button>, because a lambda can't be matched against
// std::function while Widget is still being deduced.
template <class Widget>
Widget* with(Widget* widget, const std::function<void(Widget&)>& change) {
    // Runs before with returns and is not kept, so callers may capture loop variables and locals
    // by reference.
    change(*widget);
    return widget;
}

QWidget* controls() {
    auto* page = new Column;
    page->add(new Label(ui(u"A004 darf formatiert werden"_s, u"A004 is safe to format"_s), DS::display));
    page->add(new Label(ui(u"Heute"_s, u"Today"_s), DS::title1));
    page->add(
        new Label(ui(u"Zwei Zielplatten anschließen"_s, u"Connect two destination drives"_s), DS::title2));
    page->add({new Label(u"Northern Light"_s), new Label(u"Northern Light"_s, DS::bodyStrong),
               new Label(u"Northern Light"_s, DS::caption, DS::textSecondary),
               new Label(u"DT04 · 31.12.2026"_s, DS::data, DS::textSecondary),
               new Label(u"62 %"_s, DS::dataLarge),
               new Label(u"PRIVATE/M4ROOT/CLIP/C0019.MP4"_s, DS::dataSmall, DS::textTertiary)});

    using Kind = Button::Kind;
    // Qt's own buttons read a single & as the mark of a shortcut letter, so the title with "&
    // Söhne" shows how Button treats it. The last button has an empty title and passes its word as
    // a fourth argument instead.
    QList<QWidget*> buttons{new Button(ui(u"Jetzt starten"_s, u"Start now"_s), Kind::prominent),
                            new Button(ui(u"Alle starten"_s, u"Start all"_s), Kind::prominent, Symbol::start),
                            new Button(ui(u"Nicht kopieren"_s, u"Don't copy"_s)),
                            new Button(ui(u"Auswerfen"_s, u"Eject"_s), Kind::plain, Symbol::eject),
                            new Button(u"Northern Light & Söhne"_s, Kind::quiet, Symbol::folder),
                            new Button(ui(u"Anhalten"_s, u"Hold"_s), Kind::link),
                            new Button({}, Kind::quiet, Symbol::chevron, ui(u"Mehr"_s, u"More"_s))};
    for (const auto kind : {Kind::prominent, Kind::plain})
        buttons += with<Button>(new Button(ui(u"Geht nicht"_s, u"Not now"_s), kind),
                                [](Button& button) { button.setEnabled(false); });
    // Comes after the loop because add reads the list once; a button appended later would get no
    // parent and appear nowhere.
    page->add(buttons);

    const QString choice = ui(u"Karte sperren"_s, u"Lock card"_s);
    // Takes the common base class, so the one lambda serves check boxes, radio buttons and
    // switches alike.
    const auto isOn = [](QAbstractButton& button) { button.setChecked(true); };
    // Radio buttons with the same parent exclude each other, so only one of the two here may be
    // checked.
    page->add({new QCheckBox(choice), with<QCheckBox>(new QCheckBox(choice), isOn), new QRadioButton(choice),
               with<QRadioButton>(new QRadioButton(choice), isOn), new Switch(choice),
               with<Switch>(new Switch(choice), isOn),
               new Segments({ui(u"Dunkel"_s, u"Dark"_s), ui(u"Hell"_s, u"Light"_s), u"System"_s}),
               new Spinner});
    page->add({with<QLineEdit>(new QLineEdit,
                               [](QLineEdit& field) {
                                   // A placeholder shows only while the field is empty, so this
                                   // field gets no text.
                                   field.setPlaceholderText(
                                       ui(u"Ort (z. B. München)"_s, u"Location (e.g. Munich)"_s));
                                   field.setMinimumWidth(200);
                               }),
               with<EntryField>(new EntryField, [](EntryField& field) { field.insert(u"München"_s); }),
               with<QComboBox>(new QComboBox,
                               [](QComboBox& box) {
                                   // Adding to an empty box makes the first item current, so the
                                   // closed box reads "Northern Light".
                                   box.addItems({u"Northern Light"_s, u"B"_s});
                               }),
               new QSpinBox, new QTimeEdit(QTime(14, 5))});
    page->add(with<QPlainTextEdit>(new QPlainTextEdit, [](QPlainTextEdit& text) {
        // Nine repeats that each end in a line break give ten lines, the last one empty. That is
        // more than 80 pixels hold at usual font sizes, so the scroll bar shows too.
        text.setPlainText(QString(u"Northern Light\n"_s).repeated(9));
        text.setFixedHeight(80);
    }));
    return page;
}

// Banner, tiles, bars and warning rows are created empty and then given a state through display,
// while chips, badges and section labels take theirs in the constructor.
QWidget* components() {
    auto* page = new Column;
    using State = CardVisualState;
    page->add(with<SafeBanner>(new SafeBanner, [](SafeBanner& banner) {
        banner.display({.kind = State::safe},
                       ui(u"A004 darf formatiert werden"_s, u"A004 is safe to format"_s),
                       ui(u"2 von 2 Kopien geprüft · Prüfliste geschrieben"_s,
                          u"2 of 2 copies verified · checksum list written"_s));
    }));
    page->add(new SectionLabel(ui(u"Ziele"_s, u"Destinations"_s)));
    // Both drives hold 4 TB: this one has 2.87 TB left, about 72 percent, the next 271.4 GB, about
    // 7 percent.
    const VolumeInfo volume{.capacity = 4'000'000'000'000, .available = 2'870'000'000'000};
    const VolumeInfo full{.capacity = 4'000'000'000'000, .available = 271'400'000'000};
    QList<QWidget*> tiles;
    // Four cases: an ordinary drive; a long name with little space and no trust; a health message
    // during ejecting; and a drive with only name and location, whose other fields keep their
    // defaults. The list lives as long as the loop, so the references stay valid.
    for (const DriveTileState& drive :
         {DriveTileState{.name = u"SHOOT_A"_s,
         .volume = volume,
         .location = u"Transporter 1"_s,
         .cardsLeft = 29,
         .canEject = true},
          DriveTileState{.name = u"SHOOT_B mit einem sehr langen Namen"_s,
          .volume = full,
          .untrusted = true,
          .cardsLeft = 2,
          .canEject = true},
          DriveTileState{.name = u"SHOOT_C"_s,
          .volume = full,
          .health = ui(u"SMART meldet für „SHOOT_C“ einen drohenden Ausfall. Platte ersetzen."_s,
                       u"SMART reports imminent failure for “SHOOT_C”. Replace the drive."_s),
          .ejecting = true,
          .canEject = true},
          DriveTileState{.name = u"SHUTTLE"_s, .location = u"Büro München"_s}})
        tiles += with<DriveTile>(new DriveTile, [&](DriveTile& tile) { tile.display(driveTile(drive)); });
    page->add(tiles);

    QList<QWidget*> badges;
    // Walks the kinds by number with both ends included, so it relies on the enum having no gaps
    // between countdown and copiesMissing. A kind declared outside that range would not show up.
    // Each kind gets the same seconds and fraction.
    for (int kind = State::countdown; kind <= State::copiesMissing; ++kind)
        badges += new StatusBadge({.kind = State::Kind(kind), .seconds = 7, .fraction = 0.62});
    page->add(badges);
    page->add({new MetaChip(u"29 Clips"_s), new MetaChip(u"86,3 GB"_s), new MetaChip(u"S-Log3"_s),
               new MetaChip(u"25p"_s, u"24p"_s)});
    page->add(new StepHeader(
        {ui(u"Karten"_s, u"Cards"_s), ui(u"Kopien"_s, u"Copies"_s), ui(u"Bericht"_s, u"Report"_s)}, 1));
    // One condition per bar: 1.5 GB/s, slow at 142 MB/s, copied and 70 percent verified, and
    // offline at 38 percent. Unlike the tiles, the bars are added singly, so each takes a line of
    // its own.
    for (const TrackBarState& drive :
         {TrackBarState{.name = u"SHOOT_A"_s, .copy = 0.62, .rate = 1.5e9},
          TrackBarState{.name = u"SHOOT_B mit einem langen Namen"_s, .copy = 0.62, .slow = 142e6},
          TrackBarState{.name = u"SHOOT_C"_s, .copy = 1, .verify = 0.7, .isVerifying = true, .busy = true},
          TrackBarState{.name = u"SHOOT_D"_s, .copy = 0.38, .offline = true}})
        page->add(with<TrackBar>(new TrackBar, [&](TrackBar& bar) { bar.display(trackBar(drive)); }));

    // The last entry skips the third value with {} to reach the fourth: 3 of 29 clips is about
    // 0.1.
    for (const CardProgress& progress :
         {CardProgress{0.31, ui(u"Kopieren"_s, u"Copying"_s), 760},
          CardProgress{0.82, ui(u"Prüfen"_s, u"Verifying"_s), 42},
          CardProgress{
              1, ui(u"Gesichert. Clips prüfen 3 / 29"_s, u"Backed up. Checking clips 3 / 29"_s), {}, 0.1}})
        page->add(with<CombinedProgressBar>(new CombinedProgressBar,
                                            [&](CombinedProgressBar& bar) { bar.display(progress); }));

    Issue issue(
        Severity::warning, "slow-disk",
        text(
            u"„SHOOT_B“ schreibt gerade nur 142 MB/s und bremst die Kopie. Manche Platten sind direkt nach dem Anstecken kurz langsam und erholen sich von selbst."_s,
            u"“SHOOT_B” is writing at only 142 MB/s right now and slows the copy down. Some drives are slow for a short while after being plugged in and recover by themselves."_s),
        u"PRIVATE/M4ROOT/CLIP/C0019.MP4"_s, true);
    // Captures issue by reference, so each call shows it as it is at that moment: first the open
    // warning, then, after the changes below, an acknowledged error.
    const auto row = [&] {
        return with<WarningRow>(new WarningRow, [&](WarningRow& warning) {
            // The handler does nothing; it only gives the signal a receiver, and it is in place
            // before display runs.
            QObject::connect(&warning, &WarningRow::acknowledged, &warning, [] {});
            warning.display(issue);
        });
    };
    page->add(row());
    issue.severity = Severity::error;
    issue.acknowledgedBy = u"Ada"_s;
    // A fixed moment instead of the clock, so the row doesn't change from run to run.
    issue.acknowledgedAt = dateFromSeconds(1798725900);
    page->add(row());
    page->add(with<StillThumb>(new StillThumb, [](StillThumb& still) {
        still.setFixedSize(160, 90);
        still.display(std::nullopt, true);
    }));
    return page;
}

// Cards side by side where there is room, as on a scrolling page.
QWidget* columns() {
    auto* page = new ScrollPage;
    auto* cards = new ColumnLayout(640, 16, 16);
    // The sentence is repeated 2, 6 and 4 times, which gives neighbouring cards different heights.
    for (const int lines : {1, 3, 2}) {
        auto* card = new Card;
        auto* column = new QVBoxLayout(card);
        column->setContentsMargins(16, 16, 16, 16);
        auto* title = new BaselineRow(8);
        title->addWidget(new Label(u"A005"_s, DS::Font{17, QFont::Medium, true}));
        title->addWidget(new Label(u"B-Cam · ILME-FX3"_s, DS::body, DS::textSecondary));
        title->addStretch();
        column->addLayout(title);
        // The space at the end separates the repeats; trimmed() removes the last one.
        const QString sentence = ui(u"Manche Platten sind direkt nach dem Anstecken kurz langsam. "_s,
                                    u"Some drives are slow for a short while after being plugged in. "_s);
        column->addWidget(
            new Label(sentence.repeated(2 * lines).trimmed(), DS::body, DS::warn, Label::Fit::wrapped));
        cards->addWidget(card);
    }
    page->sections()->addWidget(new SectionLabel(ui(u"Erledigt heute"_s, u"Done today"_s)));
    page->sections()->addLayout(cards);
    return page;
}

// The constructor registers each element by address, so the array needs static storage and nothing
// has to refer to it by name. Symbols and controls name no widths and get the default of Scene.
const Scene kit[] = {{u"kit-columns"_s, columns, {980, 1440}},
                     {u"kit-symbols"_s, symbols},
                     {u"kit-controls"_s, controls},
                     {u"kit-components"_s, components, {700, 980}}};

}  // namespace
