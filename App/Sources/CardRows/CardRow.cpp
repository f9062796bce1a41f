/*
 * Puts together the whole row of one card: header, progress, notices, earlier copies, countdown,
 * details and buttons. Data comes down through display, which keeps the content in shown and hands
 * each part its share. What the user does goes up as signals: commands through commanded,
 * corrections through planEdited, cameraNamed and optionsEdited. Expanding the row runs display
 * again with the stored content. Stopping a copy takes a detour through a question first.
 */
#include "CardRows/CardRow.h"

#include "CardRows/CardHeader.h"
#include "Design/BaselineRow.h"
#include "Design/EntryField.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Sheet.h"
#include "Design/SymbolView.h"

CardRow::CardRow()
    : header(new CardHeader),
      progress(new CopyBars),
      notices(new QVBoxLayout),
      noticeList(notices),
      existingCopies(new ExistingCopiesWarning),
      existingFolder(new ExistingFolderChoiceView),
      countdown(new QWidget),
      countdownText(new Label(DS::data)),
      testFirst(new Button(ui(u"Erst alles testen"_s, u"Test everything first"_s), Button::Kind::link)),
      details(new QWidget),
      detailPanel(new CardDetailPanel),
      actions(new QWidget),
      buttons(new QHBoxLayout(actions)),
      buttonList(buttons, [this](const CardButton& button) { return makeButton(button); }) {
    // The header has its own margin of 6 for the focus ring, and the other distances make up for
    // it. The sides get 16 - 6 = 10 outside plus 6 inside, the gap below the header 12 - 6 = 6
    // plus its lower 6. The column is indented by the same 6, so its content lines up with the
    // header's.
    constexpr int margin = 16, gap = 12, ring = CardHeader::margin;
    auto* row = new QVBoxLayout(this);
    row->setContentsMargins(margin - ring, margin - ring, margin - ring, margin);
    row->setSpacing(gap - ring);
    row->addWidget(header);
    auto* column = new QVBoxLayout;
    column->setContentsMargins(ring, 0, ring, 0);
    column->setSpacing(gap);
    row->addLayout(column);

    column->addWidget(progress);
    notices->setSpacing(8);
    column->addLayout(notices);
    column->addWidget(existingCopies);
    column->addWidget(existingFolder);
    column->addWidget(makeCountdown());
    column->addWidget(makeDetails());
    buttons->setContentsMargins(0, 0, 0, 0);
    buttons->setSpacing(8);
    buttons->setAlignment(Qt::AlignRight);
    column->addWidget(actions);

    connect(header, &QPushButton::clicked, this, [this] { setExpanded(!isExpanded); });
    connect(existingFolder, &ExistingFolderChoiceView::chosen, this, &CardRow::planEdited);
}

QWidget* CardRow::makeCountdown() {
    auto* row = new BaselineRow(8);
    countdown->setLayout(row);
    row->addWidget(new SymbolView(14, Symbol::countdown, DS::accent));
    row->addWidget(countdownText);
    // This link needs no member because it is never changed later, whereas testFirst is enabled or
    // disabled on each display.
    auto* hold = new Button(ui(u"Anhalten"_s, u"Hold"_s), Button::Kind::link);
    connect(hold, &QPushButton::clicked, this, [this] { emit commanded(CardCommand::hold); });
    row->addWidget(hold);
    connect(testFirst, &QPushButton::clicked, this, [this] { emit commanded(CardCommand::testFirst); });
    row->addWidget(testFirst);
    row->addStretch();
    return countdown;
}

QWidget* CardRow::makeDetails() {
    auto* column = new QVBoxLayout(details);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(12);
    auto* line = new Card({.fill = DS::lineSubtle, .line = DS::lineSubtle, .radius = 0});
    line->setFixedHeight(1);
    column->addWidget(line);
    column->addWidget(detailPanel);
    // Entering a field sends the same command as the hold link, so that a countdown does not run
    // out while somebody types.
    connect(detailPanel, &CardDetailPanel::editingBegan, this, [this] { emit commanded(CardCommand::hold); });
    connect(detailPanel, &CardDetailPanel::planEdited, this, &CardRow::planEdited);
    connect(detailPanel, &CardDetailPanel::cameraNamed, this, &CardRow::cameraNamed);
    connect(detailPanel, &CardDetailPanel::optionsEdited, this, &CardRow::optionsEdited);
    return details;
}

CardActionButton* CardRow::makeButton(const CardButton& content) {
    auto* button = new CardActionButton(content.isProminent);
    // The command is copied, because the content is merely a reference to the caller's value.
    // shown is read at the time of the click and so reflects the latest display, not the one that
    // built the button.
    connect(button, &QPushButton::clicked, this, [this, command = content.id] {
        // Nothing is sent yet: askToStop emits the command once the user has confirmed.
        if (command == CardCommand::stop) return askToStop();
        // The card is copied as it says here, also where the Return key is still missing. A known card would
        // be planned again, and what was found out about its copies forgotten.
        const auto kind = shown.state.kind;
        // Only the ready and countdown states count as not known, so copyAnyway in any other state
        // leaves typed text unentered.
        const bool isKnown = kind != CardVisualState::ready && kind != CardVisualState::countdown;
        // start always enters the fields, copyAnyway only for a card that is not known. The search
        // reaches fields at any depth, including those of the folder choice, which are skipped
        // while that choice is not offered.
        if (command == CardCommand::start || (command == CardCommand::copyAnyway && !isKnown))
            for (EntryField* field : findChildren<EntryField*>())
                if (shown.existingFolder || !existingFolder->isAncestorOf(field)) field->enter();
        // The command goes last, after the fields have been entered, so that it follows the
        // corrections it should be carried out with.
        emit commanded(command);
    });
    return button;
}

void CardRow::display(const CardRowContent& content) {
    // Stored first, because the click handlers, askToStop and setExpanded work from it later.
    shown = content;
    const auto kind = content.state.kind;
    const bool needsLook = kind == CardVisualState::error || kind == CardVisualState::warning;
    Card::display({.line = needsLook ? content.state.color().faded(0.4) : DS::lineSubtle});
    setAccessibleName(content.roll);
    header->display(content, isExpanded);
    // An optional part is filled only when it has content and is hidden otherwise. Its widget then
    // keeps the old content, which is not seen.
    if (content.progress) progress->display(*content.progress);
    progress->setVisible(content.progress.has_value());
    noticeList.display(content.notices);
    if (content.existingCopies) existingCopies->display(*content.existingCopies);
    existingCopies->setVisible(content.existingCopies.has_value());
    if (content.existingFolder) existingFolder->display(*content.existingFolder);
    existingFolder->setVisible(content.existingFolder.has_value());
    countdownText->display(content.countdown);
    testFirst->setEnabled(content.canTest);
    // An empty text stands for no countdown, so there is no separate flag.
    countdown->setVisible(!content.countdown.isEmpty());
    // Closed details are not built: a damaged card has hundreds of notices.
    if (isExpanded && content.details) detailPanel->display(*content.details);
    // isExpanded survives when the details are missing for a while, so an open row shows them
    // again as soon as they return.
    details->setVisible(isExpanded && content.details);
    buttonList.display(content.buttons);
    actions->setVisible(!content.buttons.isEmpty());
}

// The full display is needed, not just a change of visibility: it skips the panel while the row is
// closed, so the panel may hold old details.
void CardRow::setExpanded(bool expanded) {
    isExpanded = expanded;
    display(shown);
}

void CardRow::askToStop() {
    Sheet* question = Sheet::alert(
        ui(u"Laufende Kopie von %1 wirklich abbrechen?"_s, u"Really cancel the running copy of %1?"_s,
           shown.roll),
        ui(u"Die Karte ist dann nicht gesichert. Beim nächsten Einstecken setzt Vasterline dort fort, wo es stand."_s,
           u"The card is then not backed up. When it is inserted again, Vasterline continues where it stopped."_s),
        window());
    // The sheet is closed before the command goes out, so the question is already answered when
    // receivers act on it.
    question->addButton(ui(u"Kopie abbrechen"_s, u"Cancel copy"_s), Button::Kind::plain, [this, question] {
        question->accept();
        emit commanded(CardCommand::stop);
    });
    question->addButton(ui(u"Weiterkopieren"_s, u"Keep copying"_s), Button::Kind::prominent,
                        [question] { question->reject(); });
    // The confirm button uses this row. If the row is destroyed while the question is open, the
    // sheet is rejected with it and cannot call back into a row that is gone.
    connect(this, &QObject::destroyed, question, &QDialog::reject);
    // open() returns at once instead of waiting for an answer. The row keeps being updated
    // meanwhile, and the answer arrives through the button functions.
    question->open();
}
