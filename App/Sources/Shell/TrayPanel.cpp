/*
 * Lays out the tray's panel and fills it from a TrayContent. Each display() replaces the whole
 * content: the two lists hand their cards to rows, and the panel then takes the height it needs.
 * User actions leave as signals, so the panel changes no model itself. It hides when it loses
 * activation, on Escape, and before it asks for the window or for quitting.
 */
#include "Shell/TrayPanel.h"

#include <QKeyEvent>

#include "Components/ProgressTrack.h"
#include "Components/SectionLabel.h"
#include "Design/Boxes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Hairline.h"
#include "Design/Label.h"
#include "Design/Paint.h"
#include "Design/Switch.h"
#include "Design/SymbolView.h"
#include "Window/StatusDot.h"

TrayRow::TrayRow()
    : symbol(new SymbolView),
      roll(new Label(DS::data, DS::textPrimary, Label::Fit::shortened)),
      camera(new Label(DS::caption, DS::textSecondary, Label::Fit::shortened)),
      word(new Label(DS::caption)),
      seconds(new Label(DS::data, DS::accent)),
      track(new ProgressTrack(6)) {
    auto* column = columnIn(this, 4);
    auto* row = new QHBoxLayout;
    row->setSpacing(6);
    row->addWidget(symbol);
    row->addWidget(roll);
    // Takes the spare width, which pushes the word or the seconds to the right edge.
    row->addWidget(camera, 1);
    row->addWidget(word);
    row->addWidget(seconds);
    column->addLayout(row);
    column->addWidget(track);
}

// Rows can be filled again with another card, so every part is set each time, and the track is
// hidden when there is no progress.
void TrayRow::display(const TrayCard& card) {
    symbol->display(card.symbol, card.color);
    roll->display(card.roll);
    camera->setText(card.camera);  // keeps its room without a name
    word->display(card.word, card.color);
    seconds->display(card.seconds);
    track->setVisible(card.copied.has_value());
    if (card.copied) track->display(*card.copied);
}

// The layouts for the rows are created before the two lists that receive them. This relies on the
// order in which the members are declared in the class.
TrayPanel::TrayPanel()
    : QWidget(nullptr, Qt::Tool | Qt::FramelessWindowHint),
      dot(new StatusDot(10)),
      automation(new Switch(ui(u"Automatik"_s, u"Automation"_s))),
      project(new Label(DS::caption, DS::textSecondary, Label::Fit::shortened)),
      noCard(new Label(ui(u"Keine Karte in Arbeit."_s, u"No card in progress."_s), DS::caption,
                       DS::textSecondary)),
      heading(new SectionLabel(ui(u"Heute"_s, u"Today"_s))),
      runningRows(new QVBoxLayout),
      todayRows(new QVBoxLayout),
      running(runningRows),
      today(todayRows) {
    setWindowTitle(u"Vasterline"_s);
    setAttribute(Qt::WA_TranslucentBackground);  // for its round corners
    setFixedWidth(360);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(14, 14, 14, 14);
    column->setSpacing(10);
    auto* header = new QHBoxLayout;
    header->setSpacing(8);
    header->addWidget(dot);
    header->addWidget(new Label(u"Vasterline"_s, DS::bodyStrong));
    header->addStretch();
    header->addWidget(automation);
    column->addLayout(header);
    column->addWidget(project);
    column->addWidget(new Hairline(Qt::Horizontal));
    column->addWidget(noCard);
    runningRows->setSpacing(10);
    column->addLayout(runningRows);
    column->addWidget(heading);
    todayRows->setSpacing(10);
    column->addLayout(todayRows);
    column->addWidget(new Hairline(Qt::Horizontal));
    auto* footer = new QHBoxLayout;
    auto* open = new Button(ui(u"Fenster öffnen"_s, u"Open window"_s));
    auto* quit = new Button(ui(u"Beenden"_s, u"Quit"_s));
    footer->addWidget(open);
    footer->addStretch();
    footer->addWidget(quit);
    column->addLayout(footer);

    // In Qt, setChecked() does not emit clicked, so display() can set the switch without asking
    // for a toggle.
    connect(automation, &Switch::clicked, this, &TrayPanel::automationToggled);
    connect(open, &QPushButton::clicked, this, [this] {
        // The panel goes first, so it does not stand over the window that is about to appear.
        hide();
        emit windowRequested();
    });
    connect(quit, &QPushButton::clicked, this, [this] {
        hide();
        emit quitRequested();
    });
    // Starts with the defaults: no card in progress, and no heading for today.
    display({});
}

void TrayPanel::display(const TrayContent& content) {
    dot->display(content.status.color);
    automation->setChecked(content.automationOn);
    project->display(content.project);
    // The note stands in for an empty list of running cards, whereas the heading for today
    // vanishes with its list.
    noCard->setVisible(content.running.isEmpty());
    heading->setVisible(!content.today.isEmpty());
    running.display(content.running);
    today.display(content.today);
    // Rows may just have appeared or gone, so the layout is brought up to date before its height
    // is asked for. The width stays at 360.
    layout()->activate();
    resize(width(), sizeHint().height());
}

void TrayPanel::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    Paint::panel(painter, rect(), {.radius = 12, .fill = DS::bgRaised, .line = DS::lineStrong});
}

bool TrayPanel::event(QEvent* event) {
    // A click elsewhere takes the activation away. The event still goes on to QWidget.
    if (event->type() == QEvent::WindowDeactivate) hide();
    return QWidget::event(event);
}

void TrayPanel::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) hide();
}
