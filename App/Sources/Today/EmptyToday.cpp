/*
 * Tells what to do next while there is nothing to show: create a project, get two destination
 * drives, or insert a card. emptyToday() picks the first of these steps that is still open, and
 * EmptyToday::display() puts it on the page. Whatever the button says, a click on it emits
 * projectsRequested().
 */
#include "Today/EmptyToday.h"

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

namespace {

// Asks for nothing that lies on the table already.
QString missingDrives(qsizetype destinations, qsizetype others) {
    // Expects fewer than two destinations. The sum tells whether enough drives are connected or
    // known, the destinations alone how many are left to choose: 0 and 3 others ask to choose two,
    // 1 and 1 other to choose a second, 1 and 0 to connect one.
    if (destinations + others == 0)
        return ui(u"Zwei Zielplatten anschließen"_s, u"Connect two destination drives"_s);
    if (destinations + others == 1)
        return ui(u"Eine zweite Zielplatte anschließen"_s, u"Connect a second destination drive"_s);
    return destinations == 0 ? ui(u"Zwei Zielplatten wählen"_s, u"Choose two destination drives"_s)
                             : ui(u"Eine zweite Zielplatte wählen"_s, u"Choose a second destination drive"_s);
}

}  // namespace

EmptyTodayContent emptyToday(const std::optional<Project>& project, qsizetype others) {
    if (!project)
        return {.text = ui(u"Zuerst ein Projekt anlegen."_s, u"Create a project first."_s),
                .button = ui(u"Projekt anlegen"_s, u"Create project"_s),
                .needsProject = true};
    // Nothing is left to set up, so there is no button text, and display() hides the button.
    if (project->destinations.size() >= 2)
        return {.text = ui(u"Karte einstecken. Vasterline erledigt den Rest."_s,
                           u"Insert a card. Vasterline does the rest."_s)};
    EmptyTodayContent content{.text = missingDrives(project->destinations.size(), others),
                              .button = ui(u"Zum Projekt"_s, u"Open project"_s)};
    // The advice is about a link on other drives, so it needs at least one of them.
    if (others > 0)
        content.detail = ui(
            u"Oben „Als Ziel nehmen“ anklicken. So wird keine Platte zur Sicherung, die für etwas anderes gedacht ist."_s,
            u"Click “Use as destination” above. That way no drive becomes a backup that is meant for something else."_s);
    return content;
}

EmptyToday::EmptyToday()
    : text(new Label(DS::title2)),
      detail(new Label(DS::body, DS::textSecondary, Label::Fit::wrapped)),
      button(new Button) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 60, 0, 60);
    column->setSpacing(16);
    column->addWidget(new SymbolView(64, Symbol::card, DS::textTertiary), 0, Qt::AlignHCenter);
    column->addWidget(text, 0, Qt::AlignHCenter);
    detail->setAlignment(Qt::AlignCenter);
    column->addWidget(detail);
    column->addWidget(button, 0, Qt::AlignHCenter);
    connect(button, &QPushButton::clicked, this, &EmptyToday::projectsRequested);
}

void EmptyToday::display(const EmptyTodayContent& content) {
    text->display(content.text);
    detail->display(content.detail);
    // Set on each call, as the same button serves for creating a project and for opening one.
    button->setKind(content.needsProject ? Button::Kind::prominent : Button::Kind::plain);
    button->display(content.button);
    button->setVisible(!content.button.isEmpty());
}
