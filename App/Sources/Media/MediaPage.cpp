/*
 * Builds the media page and fills it. mediaPage() turns a state into a content without touching a
 * widget, and display() hands its parts to the sources, header, notice, clips and inspector. The
 * placeholder and the inspector's column may come with a delay, each through its own timer.
 * Subclasses supply the pictures through a function, learn from wanted() which to load and call
 * displayPictures() when some have come.
 */
#include "Media/MediaPage.h"

#include "Design/Boxes.h"
#include "Design/Card.h"
#include "Design/Fmt.h"
#include "Design/Hairline.h"
#include "Model/BrowserModel.h"

namespace {

// The pictures' longest sides.
constexpr int inGrid = 220, inInspector = 300;

QString count(const BrowseState& browser) {
    const qsizetype count = browser.listing.entries.size();
    // A flat listing that reaches the limit is taken to be cut off, so the text speaks of the
    // first ones instead of a total.
    if (browser.flat && count >= BrowserModel::mostClips)
        return ui(u"Die ersten %1 Einträge. Es gibt mehr."_s, u"The first %1 items. There are more."_s,
                  count);
    return count == 1 ? ui(u"1 Eintrag"_s, u"1 item"_s) : ui(u"%1 Einträge"_s, u"%1 items"_s, count);
}

Notice missing(const BrowseListing& listing) {
    const qsizetype count = listing.unreadable.size();
    // The warning is about gaps among the clips listed, so an empty listing gets none.
    if (count == 0 || listing.entries.isEmpty()) return {};
    return {.text = count == 1 ? ui(u"Ein Ordner konnte nicht gelesen werden. Es kann mehr Clips geben."_s,
                                    u"One folder could not be read. There may be more clips."_s)
                               : ui(u"%1 Ordner konnten nicht gelesen werden. Es kann mehr Clips geben."_s,
                                    u"%1 folders could not be read. There may be more clips."_s, count),
            .symbol = Symbol::warning,
            .color = DS::warn};
}

}  // namespace

MediaPageContent mediaPage(const MediaPageState& state) {
    const BrowseState& browser = state.browser;
    MediaPageContent content{
        .sources = sourceList(state.sources, browser.source, state.ejecting),
        .header = browserHeader(browser),
        .placeholder = mediaPlaceholder(browser),
        .notice = missing(browser.listing),
        .clips = {.entries = browser.listing.entries, .hasTitles = browser.flat, .count = count(browser)},
        .inspector = clipInspector(browser)};
    if (browser.selection) content.clips.selected = browser.selection->path;
    return content;
}

MediaPage::MediaPage(const PictureOf& pictureOf)
    : sources(new SourceList),
      header(new BrowserHeader),
      placeholder(new MediaPlaceholder),
      clips(new ClipGrid([pictureOf](const BrowseEntry& entry) {
          return pictureOf({entry, inGrid});
      })),
      inspector(new ClipInspector([pictureOf](const BrowseEntry& entry) {
          return pictureOf({entry, inInspector});
      })),
      notice(new NoticeLine),
      inspectorColumn(
          new Card({.fill = DS::bgRaised.faded(0.4), .line = DS::bgRaised.faded(0), .radius = 0})) {
    auto* listing = new QVBoxLayout;
    listing->setSpacing(0);
    listing->addWidget(header);
    listing->addWidget(new Hairline(Qt::Horizontal));
    notice->setContentsMargins(16, 8, 16, 8);
    listing->addWidget(notice);
    listing->addWidget(clips, 1);
    // The placeholder lies inside the grid's viewport, so the grid stays visible and need not give
    // up the focus.
    auto* inPlaceOfClips = new QVBoxLayout(clips->viewport());  // which keep the focus
    inPlaceOfClips->setContentsMargins(0, 0, 0, 0);
    inPlaceOfClips->addWidget(placeholder);

    auto* column = rowIn(inspectorColumn, 0);
    column->addWidget(new Hairline(Qt::Vertical));
    column->addWidget(inspector);

    auto* row = rowIn(this, 0);
    row->addWidget(sources);
    row->addWidget(new Hairline(Qt::Vertical));
    row->addLayout(listing, 1);
    row->addWidget(inspectorColumn);

    connect(&opening, &QTimer::timeout, inspectorColumn, &QWidget::show);
    connect(&waiting, &QTimer::timeout, placeholder, &QWidget::show);
    for (QTimer* timer : {&opening, &waiting}) timer->setSingleShot(true);
}

void MediaPage::display(const MediaPageContent& content) {
    sources->display(content.sources);
    header->display(content.header);
    notice->display(content.notice);
    clips->display(content.clips);
    if (content.placeholder) {
        placeholder->display(*content.placeholder);
        // Only the loading text waits. Whatever else the placeholder says is shown at once, also
        // when a wait for the loading text is still running.
        displaySoon(placeholder, waiting, content.placeholder->isLoading ? 250 : 0);
    } else {
        // Without this a wait begun earlier would bring the placeholder up over clips that have
        // arrived.
        waiting.stop();
        placeholder->hide();
    }

    selection = content.inspector ? std::optional(content.inspector->entry) : std::nullopt;
    if (!selection) {
        // Stopped for the same reason: the column would otherwise open after the selection has
        // gone.
        opening.stop();
        return inspectorColumn->hide();
    }
    // Filled even while the column is still hidden, so it opens with the present entry.
    inspector->display(*content.inspector);
    // The clips move aside for it, and the second click of a double click has to find the same clip.
    displaySoon(inspectorColumn, opening, QApplication::doubleClickInterval());
}

void MediaPage::displaySoon(QWidget* widget, QTimer& timer, int milliseconds) {
    // On a page that is not visible nothing can flicker or move under the pointer, so there is no
    // need to wait.
    if (milliseconds == 0 || !isVisible()) {
        timer.stop();
        // A timer that is running is left alone. Otherwise frequent calls of display() would put
        // the widget off again and again.
        widget->show();
    } else if (widget->isHidden() && !timer.isActive()) {
        timer.start(milliseconds);
    }
}

void MediaPage::displayPictures() {
    // Repainting is enough for the grid, whereas the inspector has to fetch its picture anew.
    clips->viewport()->update();
    if (selection) inspector->displayPicture();
}

QList<Thumbnails::Wish> MediaPage::wanted() const {
    QList<Thumbnails::Wish> wishes;
    // The selected entry comes first, and may come again below in the grid's size, as each size is
    // a wish of its own.
    if (selection) wishes.append({*selection, inInspector});
    for (const BrowseEntry& entry : clips->wanted()) wishes.append({entry, inGrid});
    return wishes;
}
