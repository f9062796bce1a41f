/*
 * Turns the state of the media browser into what is shown when there are no clips to list, and
 * draws it. mediaPlaceholder() is a pure decision: it reads the BrowseState and returns texts,
 * sign and offered action, or nothing when there are entries. The widget keeps none of that
 * reasoning: display() spreads the content over its children and remembers just the action. A
 * click on the one button is turned by that action into a signal to search or to retry. The order
 * of the checks in mediaPlaceholder() carries the meaning, above all that a failed reading is
 * reported before anything is called empty.
 */
#include "Media/MediaPlaceholder.h"

#include "Cards/MediaTypes.h"
#include "Design/Button.h"
#include "Design/Fmt.h"
#include "Design/Label.h"
#include "Design/Spinner.h"
#include "Design/SymbolView.h"
#include "Model/BrowseState.h"
#include "Platform/Subfolders.h"

namespace {

using Action = MediaPlaceholderContent::Action;

// On many drives, one of the system's own folders is closed to whoever uses the computer. It holds no clips,
// but of a card nothing is taken for granted.
bool isUnreadable(const BrowseState& browser) {
    // On a card, one unreadable folder of whatever kind is enough. On other sources, folders that
    // Subfolders counts as the system's are forgiven, and the rest still make the listing
    // unreadable.
    const bool isCard = browser.source->kind == BrowseSource::Kind::card;
    return std::ranges::any_of(browser.listing.unreadable, [&](const QString& folder) {
        return isCard || !Subfolders::isSystems(folder, browser.source->path());
    });
}

bool holdsOtherFiles(const BrowseListing& listing) {
    // Reaching the limit is already enough: when exactly mostSystemFiles files were passed over,
    // the listing counts as holding others even if hasOthers is false.
    return listing.hasOthers || listing.passedOver >= MediaTypes::mostSystemFiles;
}

// Whoever reads that a card is empty may format it. So it is only said of a card that was read to its end.
QString hintAboutCard(const BrowseState& browser) {
    // Further down in a card, or on a source of another kind, there is no hint. The source is
    // dereferenced here, so the caller has to have checked it.
    if (browser.source->kind != BrowseSource::Kind::card || !browser.stack.isEmpty()) return {};
    // Without the flat search this listing can't tell whether the card is empty, so the hint only
    // speaks of hidden files.
    if (!browser.flat)
        return ui(u"Versteckte Dateien werden hier nicht gezeigt."_s, u"Hidden files are not shown here."_s);
    if (!holdsOtherFiles(browser.listing))
        return ui(
            u"Die Karte enthält nur die Systemdateien der Kamera. Sie ist leer oder frisch formatiert."_s,
            u"The card only holds the camera's system files. It is empty or freshly formatted."_s);
    return ui(
        u"Die Karte ist nicht leer: Auf ihr liegen andere Dateien.\n"
        u"Ohne „Alle Clips“ sind alle zu sehen, die nicht versteckt sind."_s,
        u"The card is not empty: it holds other files.\n"
        u"Turn off “All clips” to see those that are not hidden."_s);
}

}  // namespace

// The missing source has to be handled first, because the later checks dereference it. Loading
// comes next, so that an unfinished listing is not judged.
std::optional<MediaPlaceholderContent> mediaPlaceholder(const BrowseState& browser) {
    if (!browser.source)
        return MediaPlaceholderContent{
            .text = ui(u"Links eine Karte oder Platte wählen."_s, u"Pick a card or drive on the left."_s),
            .hint = ui(u"Vasterline liest dabei nur, es schreibt nichts auf die Karte."_s,
                       u"Vasterline only reads, it writes nothing to the card."_s),
            .symbol = Symbol::media};
    // No symbol is set here. It does not matter, since display() hides the symbol while isLoading
    // is true.
    if (browser.loading)
        return MediaPlaceholderContent{.text = ui(u"Lese Inhalt …"_s, u"Reading contents …"_s),
                                       .isLoading = true};
    // Entries win over unreadable folders: if some were found, there is no placeholder and so no
    // warning from here.
    if (!browser.listing.entries.isEmpty()) return std::nullopt;
    const bool isCard = browser.source->kind == BrowseSource::Kind::card;
    // This has to stand before the last return. Otherwise a card with a closed folder could be
    // called empty or freshly formatted by hintAboutCard().
    if (isUnreadable(browser))
        return MediaPlaceholderContent{
            .text = ui(u"Der Inhalt konnte nicht gelesen werden."_s, u"The contents could not be read."_s),
            .hint = isCard ? ui(u"Das heißt nicht, dass die Karte leer ist. Bitte nicht formatieren."_s,
                                u"This does not mean that the card is empty. Please do not format it."_s)
                           : QString(),
            .symbol = Symbol::warning,
            .isWarning = true,
            .action = Action::retry};
    // What is left was read and has no entries. The warning colour needs a card at its top with
    // other files on it. A search is offered only while the view is not flat, since a flat one has
    // already looked below.
    return MediaPlaceholderContent{
        .text = browser.flat ? ui(u"Keine Clips gefunden, auch nicht in den Unterordnern."_s,
                                  u"No clips found, not even in subfolders."_s)
                             : ui(u"Ordner ist leer."_s, u"Folder is empty."_s),
        .hint = hintAboutCard(browser),
        .symbol = isCard ? Symbol::card : Symbol::folder,
        .isWarning = isCard && browser.stack.isEmpty() && holdsOtherFiles(browser.listing),
        .action = browser.flat ? Action::none : Action::searchBelow};
}

MediaPlaceholder::MediaPlaceholder()
    : symbol(new SymbolView(40)),
      spinner(new Spinner(20)),
      text(new Label(DS::body, DS::textSecondary, Label::Fit::wrapped)),
      hint(new Label(DS::caption, DS::textTertiary, Label::Fit::wrapped)),
      button(new Button) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(24, 24, 24, 24);
    column->setSpacing(12);
    // This stretch and the one at the end share the spare height, which keeps the group in the
    // middle.
    column->addStretch();
    column->addWidget(symbol, 0, Qt::AlignHCenter);
    column->addWidget(spinner, 0, Qt::AlignHCenter);
    for (Label* label : {text, hint}) {
        label->setAlignment(Qt::AlignHCenter);
        column->addWidget(label);
    }
    column->addWidget(button, 0, Qt::AlignHCenter);
    column->addStretch();
    // The action is read at the moment of the click, so one connection serves both meanings of the
    // button.
    connect(button, &QPushButton::clicked, this, [this] {
        if (action == Action::retry) return emit retryRequested();
        emit searchRequested();
    });
}

// Sets every child anew on each call, so nothing of the content before is left. Sign and spinner
// take turns: exactly one of them is visible.
void MediaPlaceholder::display(const MediaPlaceholderContent& content) {
    action = content.action;
    symbol->display(content.symbol, content.isWarning ? DS::warn : DS::textTertiary);
    symbol->setVisible(!content.isLoading);
    spinner->setVisible(content.isLoading);
    text->display(content.text);
    hint->display(content.hint, content.isWarning ? DS::warn : DS::textTertiary);
    // With Action::none the button gets the search text too, but it is hidden right after.
    button->display(action == Action::retry
                        ? ui(u"Erneut versuchen"_s, u"Try again"_s)
                        : ui(u"Alle Clips darunter suchen"_s, u"Search all clips below"_s));
    button->setVisible(action != Action::none);
}
