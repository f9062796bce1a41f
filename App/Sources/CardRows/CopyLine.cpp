/*
 * Shows one copy with its drive, folder and check, and a link that asks for the folder by a
 * signal. The answer comes back through noteFolder, and a folder that was not found keeps the link
 * off across later displays.
 */
#include "CardRows/CopyLine.h"

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"

CopyLine::CopyLine()
    : symbol(new SymbolView(16)),
      drive(new Label(DS::Font{11, QFont::DemiBold}, DS::textPrimary, Label::Fit::shortened)),
      folder(new Label(DS::caption, DS::textSecondary, Label::Fit::path)),
      checked(new Label(DS::caption, DS::textTertiary)),
      show(new Button(ui(u"Im Finder zeigen"_s, u"Show in Finder"_s), Button::Kind::link)) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(4, 0, 0, 0);
    row->setSpacing(8);
    row->addWidget(symbol);
    drive->setMinimumWidth(72);  // so that the folders of most drives stand in one column
    row->addWidget(drive);
    row->addWidget(folder);
    row->addStretch(1);
    row->addWidget(checked);
    show->setFont(DS::caption);
    row->addWidget(show);
    connect(show, &QPushButton::clicked, this, &CopyLine::folderRequested);
}

void CopyLine::display(const DoneRowContent::Copy& copy) {
    symbol->display(copy.symbol, copy.color);
    drive->display(copy.drive);
    folder->display(copy.folder);
    checked->display(copy.checked);
    // After a failed search, a display with canShow leaves the link off. One without canShow
    // forgets the failure, so the next one with it turns the link on again.
    if (!copy.canShow) isGone = false;  // when the drive comes back, it is looked at again
    show->setEnabled(copy.canShow && !isGone);
}

// Takes effect at once and is remembered too, because the next display would otherwise enable the
// link again.
void CopyLine::noteFolder(bool wasFound) {
    isGone = !wasFound;
    show->setEnabled(wasFound);
}
