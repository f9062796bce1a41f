/*
 * Computes the day, project, places and totals at the top of the Today page and shows them with
 * two menus and a field for the place. display() keeps the content in `shown`, from which the
 * menus are built when they are opened and the place is restored when the page comes back. The
 * widget stores no choice itself: it emits signals and waits for the next display() to show what
 * was made of them.
 */
#include "Today/TodayHeader.h"

#include <QMenu>

#include "Design/BaselineRow.h"
#include "Design/Button.h"
#include "Design/Counts.h"
#include "Design/EntryField.h"
#include "Design/Fmt.h"
#include "Design/Help.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"
#include "Support/ByteFormat.h"

namespace {

// Collects the places of all days and the project's own one, each once and sorted. Values that are
// not set become empty strings, which are removed together with places left empty.
QStringList placesOf(const Project& project) {
    QStringList places = project.dayLocations.value_or(QMap<QString, QString>()).values();
    places += project.location.value_or(QString());
    places.removeAll(QString());
    places.removeDuplicates();
    places.sort();
    return places;
}

}  // namespace

TodayHeaderContent todayHeader(const TodayHeaderState& state) {
    TodayHeaderContent content{.day = Fmt::day(state.day),
                               .projectName = ui(u"Projekt wählen"_s, u"Choose project"_s)};
    if (const auto& project = state.project) {
        const qint64 number = project->peekDayNumber(state.day);
        // Numbers below 1 get no prefix. The number is padded to two digits: 3 gives “DT03”, 12
        // gives “DT12”.
        if (number >= 1) content.day = u"DT%1 · %2"_s.arg(number, 2, 10, QChar(u'0')).arg(content.day);
        content.project = project->id;
        content.projectName = project->name;
        content.place = project->locationFor(state.day);
        content.places = placesOf(*project);
    }
    // Without an active project `content.project` is empty and equals no id, so no choice is
    // marked.
    for (const Project& project : state.projects)
        content.projects.append({project.id, project.name, project.id == content.project});

    quint64 bytes = 0;
    qsizetype notices = 0;
    for (const CardRecord& record : state.done) {
        bytes += record.totalBytes;
        // Issues that are mere information are not counted: a card with three issues, one of them
        // information, adds 2.
        notices += std::ranges::count_if(record.issues,
                                         [](const Issue& issue) { return issue.severity != Severity::info; });
    }
    content.counts = ui(u"%1 · %2 · %3"_s, u"%1 · %2 · %3"_s, Counts::cards(state.done.size()),
                        ByteFormat::string(bytes), Counts::notices(notices));
    return content;
}

TodayHeader::TodayHeader()
    : day(new Label(DS::data, DS::textSecondary)),
      counts(new Label(DS::body, DS::textSecondary)),
      project(new Button(Button::Kind::quiet)),
      pin(new SymbolView(14, Symbol::place)),
      place(new EntryField),
      places(new Button({}, Button::Kind::quiet, Symbol::chevron,
                        ui(u"Frühere Drehorte"_s, u"Earlier locations"_s))) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(12);
    auto* title = new BaselineRow(12);
    title->addWidget(new Label(ui(u"Heute"_s, u"Today"_s), DS::title1));
    title->addWidget(day);
    title->addStretch();
    title->addWidget(counts);
    column->addLayout(title);

    auto* row = new QHBoxLayout;
    row->setSpacing(12);
    project->setOpensMenu();
    row->addWidget(project);
    row->addWidget(pin);
    const QString placeHelp = ui(u"Drehort heute. Wird als Ordnerebene „Ort“ verwendet."_s,
                                 u"Today's location. Used as the “Location” folder level."_s);
    place->setFixedWidth(200);
    place->setPlaceholderText(ui(u"Ort (z. B. München)"_s, u"Location (e.g. Munich)"_s));
    place->setAccessibleName(ui(u"Drehort"_s, u"Location"_s));
    setHelp(place, placeHelp);
    row->addWidget(place);
    row->addWidget(places);
    row->addStretch();
    column->addLayout(row);

    connect(project, &QPushButton::clicked, this, &TodayHeader::openProjects);
    connect(places, &QPushButton::clicked, this, &TodayHeader::openPlaces);
    connect(place, &QLineEdit::returnPressed, this, [this] { choosePlace(place->text()); });
}

void TodayHeader::display(const TodayHeaderContent& content) {
    // Has to be compared before `shown` is overwritten. The page is redrawn often, and setting the
    // text each time would wipe out what is being typed.
    const bool isOther = content.project != shown.project || content.place != shown.place;
    shown = content;
    day->display(content.day);
    counts->display(content.counts);
    project->display(content.projectName, Symbol::folder,
                     ui(u"Projekt für die nächsten Karten"_s, u"Project for the next cards"_s));
    if (isOther) place->setText(content.place);
    // A place belongs to a project, so without one there is nothing to enter. The menu of earlier
    // places also needs at least one entry.
    pin->setVisible(content.project.has_value());
    place->setVisible(content.project.has_value());
    places->setVisible(content.project && !content.places.isEmpty());
}

// What was typed and not stored is not where the next cards go.
void TodayHeader::showEvent(QShowEvent* event) {
    // Spontaneous events come from the window system, for example when a minimised window returns,
    // and leave the typed text alone. Others come from the application itself, as when the page is
    // opened again.
    if (!event->spontaneous()) place->setText(shown.place);
    QWidget::showEvent(event);
}

void TodayHeader::openProjects() {
    auto* menu = new QMenu(this);
    for (const auto& choice : shown.projects) {
        // Menus take a single & as the mark of a shortcut key. Doubled, it is shown as it is:
        // “R&D” is passed as “R&&D” and reads “R&D”.
        QAction* action = menu->addAction(QString(choice.name).replace(u'&', u"&&"_s));
        action->setCheckable(true);
        action->setChecked(choice.isActive);
        // Captures the id by value, since display() may replace `shown` while the menu is open.
        connect(action, &QAction::triggered, this, [this, id = choice.id] { emit projectChosen(id); });
    }
    menu->addSeparator();
    menu->addAction(ui(u"Neues Projekt …"_s, u"New project …"_s), this, &TodayHeader::newProjectRequested);
    menu->addAction(ui(u"Projekt bearbeiten …"_s, u"Edit project …"_s), this,
                    &TodayHeader::projectsRequested);
    project->popUp(menu);
}

void TodayHeader::openPlaces() {
    auto* menu = new QMenu(this);
    for (const QString& text : shown.places)
        menu->addAction(QString(text).replace(u'&', u"&&"_s), this, [this, text] { choosePlace(text); });
    places->popUp(menu);
}

// Both the return key and the menu end here. Trimming in the field first means that “ Munich ” is
// shown and emitted as “Munich”, and so matches the stored place when that comes back. An empty
// text is emitted too.
void TodayHeader::choosePlace(const QString& text) {
    place->setText(text.trimmed());  // as it is stored
    emit placeChosen(place->text());
}
