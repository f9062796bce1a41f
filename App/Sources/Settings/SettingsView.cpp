/*
 * Builds the settings window from a table of tabs: a bar of buttons, a stack of pages and a list
 * of save problems below. A click on a button reaches select() through the button group, and code
 * can call select() directly; both ways end with the same page and button chosen.
 */
#include "Settings/SettingsView.h"

#include <QButtonGroup>
#include <QShortcut>
#include <QStackedWidget>

#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Hairline.h"
#include "Settings/TabButton.h"

SettingsView::SettingsView(const QList<SettingsTab>& tabs)
    : table(tabs),
      buttons(new QButtonGroup(this)),
      stack(new QStackedWidget),
      problems(new ListBox<NoticeLine, Notice>(new QVBoxLayout)) {
    setObjectName(u"settings"_s);
    setWindowTitle(ui(u"Einstellungen"_s, u"Settings"_s));
    setMinimumSize(660, 560);
    resize(minimumSize());
    auto* column = columnIn(this, 0);
    auto* bar = new QHBoxLayout;
    bar->setContentsMargins(12, 8, 12, 8);
    bar->setSpacing(2);
    for (const SettingsTab& tab : table) {
        auto* button = new TabButton(ui(tab.title), tab.symbol);
        // The id is the number of buttons so far: three tabs get 0, 1 and 2, which are also their
        // indexes in the table.
        buttons->addButton(button, int(buttons->buttons().size()));
        bar->addWidget(button);
    }
    // Going from one tab to another toggles two buttons; the one that is switched off is ignored.
    connect(buttons, &QButtonGroup::idToggled, this, [this](int tab, bool isChosen) {
        if (isChosen) select(tab);
    });
    column->addLayout(bar);
    column->addWidget(new Hairline(Qt::Horizontal));
    column->addWidget(stack, 1);
    problems->layout()->setContentsMargins(24, 8, 24, 12);
    column->addWidget(problems);
    for (const QKeySequence& keys : {QKeySequence(Qt::Key_Escape), QKeySequence(Qt::CTRL | Qt::Key_W)})
        connect(new QShortcut(keys, this), &QShortcut::activated, this, &QWidget::close);
    display({});
    select(0);
}

void SettingsView::select(int tab) {
    if (tab < 0 || tab >= table.size()) return;
    // A reference into the map: an unknown tab gets a null entry here, which the next line fills,
    // so make() runs once per tab.
    QWidget*& page = opened[tab];
    if (!page) stack->addWidget(page = table[tab].make());
    stack->setCurrentWidget(page);
    // When the button was not checked yet, this calls select() again through idToggled. That call
    // finds the page and a checked button, and ends there.
    buttons->button(tab)->setChecked(true);
}

void SettingsView::display(const QList<Issue>& notSaved) {
    QList<Notice> notices;
    for (const Issue& issue : notSaved)
        notices << Notice{.id = int(notices.size()),
                          .text = ui(issue.message),
                          .symbol = Symbol::damaged,
                          .color = DS::error};
    problems->display(notices);
}
