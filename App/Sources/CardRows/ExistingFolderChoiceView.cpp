/*
 * Finds out whether part of a waiting card already lies in a folder on the drives, and lets the
 * user complete that folder or begin a new one. existingFolder makes the content from the card's
 * state, and the view displays it. A click does not change the view's marks: it emits an edit of
 * the plan's overrides, and the marks follow when display is called with the new choice.
 */
#include "CardRows/ExistingFolderChoiceView.h"

#include "Design/EntryField.h"
#include "Design/FlowLayout.h"
#include "Design/Fmt.h"

// Gives nothing unless the card is waiting, not yet queued, and prepared with a plan that found an
// existing roll. The tests run in this order so that the plan is read only when there is one.
std::optional<ExistingFolderContent> existingFolder(const CardState& card) {
    if (card.stage != PipelineStage::waiting || card.queued || !card.prepared ||
        !card.prepared->plan.existingRoll)
        return std::nullopt;
    const ExistingRollFolder& folder = *card.prepared->plan.existingRoll;
    return ExistingFolderContent{
        .headline = {.text =
                         ui(u"Ein Teil dieser Karte liegt schon im Ordner %1 (%2 von %3 Dateien, auf %4)."_s,
                            u"Part of this card is already in folder %1 (%2 of %3 files, on %4)."_s,
                            folder.name, folder.matchedFiles, folder.totalFiles, folder.drives.join(u", "_s)),
                     .symbol = {Symbol::folder, Symbol::Badge::question},
                     .color = DS::warn},
        .choice = card.overrides.existingFolder};
}

ExistingFolderChoiceView::ExistingFolderChoiceView()
    : Card({.fill = DS::warn.faded(0.08), .line = DS::warn.faded(0), .radius = 8}),
      headline(new NoticeLine),
      addMissing(new Button),
      newFolder(new Button),
      ownName(new EntryField) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(8, 8, 8, 8);
    column->setSpacing(8);
    column->addWidget(headline);
    auto* choices = new FlowLayout(8, 8);
    choices->addWidget(addMissing);
    choices->addWidget(newFolder);
    choices->addWidget(ownName);
    column->addLayout(choices);
    ownName->setFixedWidth(140);
    ownName->setPlaceholderText(ui(u"Eigener Name"_s, u"Own name"_s));

    // Emits a function that sets choice and name together, so either button also clears a name
    // given before. It captures copies, since it may be applied after this call has returned.
    const auto choose = [this](ExistingFolderChoice choice, const std::optional<QString>& name = {}) {
        if (!name) ownName->setText({});  // else it would still be entered when the card starts
        emit chosen([=](PlanOverrides& overrides) {
            overrides.existingFolder = choice;
            overrides.folderName = name;
        });
    };
    connect(addMissing, &QPushButton::clicked, this, [choose] { choose(ExistingFolderChoice::addMissing); });
    connect(newFolder, &QPushButton::clicked, this, [choose] { choose(ExistingFolderChoice::newFolder); });
    // An own name implies a new folder. Spaces around it are cut, and a blank entry emits nothing,
    // so the earlier choice stays.
    connect(ownName, &QLineEdit::returnPressed, this, [this, choose] {
        const QString name = ownName->text().trimmed();
        if (!name.isEmpty()) choose(ExistingFolderChoice::newFolder, name);
    });
}

void ExistingFolderChoiceView::display(const ExistingFolderContent& content) {
    headline->display(content.headline);
    // Before anything is chosen the empty optional equals neither value, and both buttons are
    // drawn unchosen.
    const auto sign = [&](ExistingFolderChoice choice) {
        return content.choice == choice ? Symbol::chosen : Symbol::unchosen;
    };
    addMissing->display(
        ui(u"Fehlende ergänzen"_s, u"Add missing files"_s), sign(ExistingFolderChoice::addMissing),
        ui(u"Gleiche Dateien werden per Prüfsumme bestätigt, nur fehlende kopiert. Nichts wird überschrieben."_s,
           u"Identical files are confirmed by checksum, only missing ones are copied. Nothing is overwritten."_s));
    // Marked for an own name too, since that also stores newFolder as the choice.
    newFolder->display(ui(u"Neuer Ordner"_s, u"New folder"_s), sign(ExistingFolderChoice::newFolder));
}
