#include "Today/EmptyToday.h"

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

EmptyTodayContent emptyToday(const std::optional<Project>& project) {
    if (!project)
        return {ui(u"Zuerst ein Projekt anlegen."_s, u"Create a project first."_s),
                ui(u"Projekt anlegen"_s, u"Create project"_s), true};
    if (project->destinations.size() < 2)
        return {ui(u"Zwei Zielplatten anschließen"_s, u"Connect two destination drives"_s),
                ui(u"Zum Projekt"_s, u"Open project"_s)};
    return {ui(u"Karte einstecken. Vasterline erledigt den Rest."_s,
               u"Insert a card. Vasterline does the rest."_s)};
}

EmptyToday::EmptyToday() : text(new Label(DS::title2)), button(new Button) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 60, 0, 60);
    column->setSpacing(16);
    column->addWidget(new SymbolView(64, Symbol::card, DS::textTertiary), 0, Qt::AlignHCenter);
    column->addWidget(text, 0, Qt::AlignHCenter);
    column->addWidget(button, 0, Qt::AlignHCenter);
    connect(button, &QPushButton::clicked, this, &EmptyToday::projectsRequested);
}

void EmptyToday::display(const EmptyTodayContent& content) {
    text->display(content.text);
    button->setKind(content.needsProject ? Button::Kind::prominent : Button::Kind::plain);
    button->display(content.button);
    button->setVisible(!content.button.isEmpty());
}
