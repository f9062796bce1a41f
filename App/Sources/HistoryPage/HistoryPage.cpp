/*
 * Lays out two views behind one search field: a card table beside its inspector in a splitter, and
 * a footage search. The segments hold the current mode, and showMode derives the visible view and
 * the prompt of the field from it. Typing, choosing a card and switching the mode all end in the
 * changed signal, so a listener can redraw on that one alone. The values of Mode double as segment
 * numbers and stack indexes.
 */
#include "HistoryPage/HistoryPage.h"

#include <QSplitter>
#include <QStackedWidget>

#include "Design/Boxes.h"
#include "Design/Fmt.h"
#include "Design/Hairline.h"
#include "Design/SearchField.h"
#include "Design/Segments.h"

HistoryPage::HistoryPage(CardTableModel::StateOf stateOf, qint64 mode)
    : cards(new CardTable(std::move(stateOf))),
      inspector(new RecordInspector),
      footage(new FootageSearch),
      panes(new QSplitter),
      modes(new Segments({ui(u"Karten"_s, u"Cards"_s), ui(u"Clips und Platten"_s, u"Clips and drives"_s)},
                         int(mode))),
      field(new SearchField),
      stack(new QStackedWidget) {
    panes->setHandleWidth(1);
    panes->addWidget(cards);
    panes->addWidget(inspector);
    panes->setStretchFactor(0, 1);
    panes->setStretchFactor(1, 0);
    panes->setChildrenCollapsible(false);
    cards->setMinimumWidth(400);
    // The order must follow the enum: panes get index 0 (showsCards), footage index 1
    // (showsClips).
    stack->addWidget(panes);
    stack->addWidget(footage);

    auto* bar = new QGridLayout;  // the choice stands in the middle, whatever is beside it
    bar->setContentsMargins(16, 8, 16, 8);
    bar->setHorizontalSpacing(12);
    bar->addWidget(modes, 0, 1);
    bar->addWidget(field, 0, 2);
    for (const int side : {0, 2}) bar->setColumnStretch(side, 1);
    auto* column = columnIn(this, 0);
    column->addLayout(bar);
    column->addWidget(new Hairline(Qt::Horizontal));
    column->addWidget(stack, 1);

    showMode();
    connect(modes, &Segments::changed, this, [this](int chosen) { choose(Mode(chosen)); });
    connect(field, &QLineEdit::textChanged, this, &HistoryPage::changed);
    // Moving the edge by hand emits this, setSizes in resizeEvent does not, so the automatic
    // division can't switch itself off.
    connect(panes, &QSplitter::splitterMoved, this, [this] { isShared = false; });
    connect(cards, &CardTable::cardChosen, this, &HistoryPage::changed);
    connect(footage, &FootageSearch::changed, this, &HistoryPage::changed);
    for (const TableView* table : {static_cast<TableView*>(cards), static_cast<TableView*>(footage->table)})
        connect(table, &TableView::typed, this, [this](const QString& text) {
            // The focus moves first, so the next keys go straight to the field. The text replaces
            // what the field held.
            field->setFocus();
            setSearch(text);
        });
}

// The details of a card give way to the columns of the table, as far as they can.
void HistoryPage::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    if (!isShared) return;
    const int room = width() - panes->handleWidth();
    // With 999 pixels of room, a table that needs 700 leaves 299 for the details. One that needs
    // 500 leaves them 340, not 499, and one that needs 800 still leaves them 290.
    const int details =
        std::clamp(room - cards->leastWidth(), RecordInspector::leastWidth, RecordInspector::usualWidth);
    panes->setSizes({room - details, details});
}

HistoryPage::Mode HistoryPage::mode() const {
    // A stored number that is no Mode is read as showsClips, so the stack gets an index it has.
    return modes->chosen() == showsCards ? showsCards : showsClips;
}

QString HistoryPage::search() const {
    return field->text();
}

void HistoryPage::setSearch(const QString& text) {
    field->setText(text);
}

void HistoryPage::choose(Mode mode) {
    modes->choose(mode);
    // The stack still has the old index here, so the footage search is reset when the mode really
    // changes. After showMode both would be equal.
    if (stack->currentIndex() != mode) footage->startOver();
    showMode();
    emit modeChosen(mode);
    emit changed();
}

void HistoryPage::showMode() {
    stack->setCurrentIndex(mode());
    field->setPrompt(mode() == showsCards ? QString()
                                          : ui(u"Clip, Rolle, Kamera, Tag, Platte, Notiz …"_s,
                                               u"Clip, roll, camera, day, drive, note …"_s));
}
