/*
 * Presents an offer in one row of icon, texts and buttons. Its own two buttons become signals of
 * the banner, while those for downloading and installing report through the public actions, which
 * have to be connected separately. display() hands the same offer on to them, so texts and buttons
 * agree.
 */
#include "Updates/UpdateBanner.h"

#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/SymbolView.h"
#include "Support/Program.h"

UpdateBanner::UpdateBanner()
    : Card({.fill = DS::bgElevated, .radius = 8}),
      actions(new UpdateActions),
      versions(new Label(DS::body, DS::textPrimary, Label::Fit::wrapped)),
      note(new Label(DS::caption, DS::textSecondary, Label::Fit::shortened)),
      later(new Button(ui(u"Später"_s, u"Later"_s))) {
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(12, 12, 12, 12);
    row->setSpacing(8);
    row->addWidget(new SymbolView(16, Symbol::download, DS::accent));
    auto* texts = new QVBoxLayout;
    texts->setSpacing(2);
    texts->addWidget(versions);
    texts->addWidget(note);
    texts->addWidget(new Label(
        ui(u"Laufende Kopien sind davon nicht betroffen. Erst installieren, wenn nichts mehr kopiert."_s,
           u"Running copies are not affected. Install only when nothing is copying."_s),
        DS::caption, DS::textTertiary, Label::Fit::wrapped));
    // The texts take the width that icon and buttons leave over.
    row->addLayout(texts, 1);
    auto* notes = new Button(ui(u"Was ist neu?"_s, u"What’s new?"_s), Button::Kind::quiet);
    for (QWidget* widget : std::initializer_list<QWidget*>{notes, later, actions}) row->addWidget(widget);
    connect(notes, &QPushButton::clicked, this, &UpdateBanner::notesRequested);
    connect(later, &QPushButton::clicked, this, &UpdateBanner::dismissed);
}

void UpdateBanner::display(const UpdateOffer& offer) {
    versions->display(ui(u"Vasterline %1 ist da (du hast %2)."_s,
                         u"Vasterline %1 is available (you have %2)."_s, offer.version, Program::version()));
    // Just the first note fits here. value(0) yields an empty string for an empty list, where
    // at(0) would be out of range.
    note->display(offer.notes.value(0));
    // Once a download has begun, the banner can't be put off with this button, not even after a
    // failure.
    later->setVisible(offer.stage.kind == Updates::Stage::idle);
    actions->display(offer);
}
