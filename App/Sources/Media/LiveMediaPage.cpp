/*
 * Joins the media page to the application's models. A change in the models leads to draw(), which
 * builds the whole content from their present state, while a new thumbnail only refreshes the
 * pictures. In the other direction, the widgets' signals go to the browser and the ejector. Which
 * pictures to load is asked through one timer, and all of this rests while the page is hidden,
 * until showEvent() draws again.
 */
#include "Media/LiveMediaPage.h"

#include <QHideEvent>

#include "Design/Redraw.h"
#include "Media/LivePlayer.h"

using namespace std::chrono_literals;

// The base is built before the member model, so the picture function captures the browser from the
// parameter.
LiveMediaPage::LiveMediaPage(AppModel& model)
    : MediaPage([&browser = model.browser](const Thumbnails::Wish& wish) {
          return Picture{browser.thumbnails().picture(wish), browser.thumbnails().isAwaited(wish)};
      }),
      model(model) {
    BrowserModel& browser = model.browser;
    auto* redraw = new Redraw(this, [this] {
        if (isVisible()) draw();
    });
    redraw->watch(model);
    redraw->watch(browser);
    connect(&browser.thumbnails(), &Observable::changed, this, &LiveMediaPage::displayPictures);
    loading.setSingleShot(true);
    connect(&loading, &QTimer::timeout, this, [this] {
        if (isVisible()) this->model.browser.wantPictures(wanted());
    });
    connect(clips, &ClipGrid::wantedChanged, this, [this] {
        // A running timer is not started again. Steady scrolling thus still asks for pictures
        // about every 80 ms instead of only once it stops.
        if (!loading.isActive()) loading.start(80ms);
    });

    connect(sources, &SourceList::chosen, this, [this](const QString& path) {
        // The sources are gathered anew, so a path that has gone since the list was drawn is
        // ignored.
        if (const auto source = sourceAt(path)) this->model.browser.open(*source);
        clips->setFocus();  // for the arrow keys
    });
    connect(sources, &SourceList::ejectRequested, this, [this](const QString& path) {
        if (const auto source = sourceAt(path)) this->model.ejector.requestEject(source->volume);
    });
    connect(header, &BrowserHeader::backRequested, &browser, &BrowserModel::back);
    connect(header, &BrowserHeader::crumbChosen, &browser, &BrowserModel::goTo);
    connect(header, &BrowserHeader::flatChosen, &browser, &BrowserModel::setFlat);
    connect(header, &BrowserHeader::showRequested, this,
            [&browser] { BrowserModel::showInFileManager(browser.state().current()); });
    connect(placeholder, &MediaPlaceholder::searchRequested, &browser, [&browser] { browser.setFlat(true); });
    connect(placeholder, &MediaPlaceholder::retryRequested, &browser, &BrowserModel::reload);

    connect(clips, &ClipGrid::selected, &browser, &BrowserModel::select);
    connect(clips, &ClipGrid::opened, &browser, &BrowserModel::activate);
    connect(clips, &ClipGrid::playRequested, &browser, &BrowserModel::play);
    connect(clips, &ClipGrid::shown, this,
            [](const BrowseEntry& entry) { BrowserModel::showInFileManager(entry.path); });
    connect(inspector, &ClipInspector::opened, &browser, &BrowserModel::activate);
    connect(inspector, &ClipInspector::playRequested, &browser, &BrowserModel::play);
    connect(inspector, &ClipInspector::shown, this,
            [](const BrowseEntry& entry) { BrowserModel::showInFileManager(entry.path); });
    new LivePlayer(browser, this);
}

void LiveMediaPage::showEvent(QShowEvent* event) {
    // Has to precede draw(), which reads the card roots through allSources().
    model.browser.updateCardRoots();
    draw();  // before the first picture
    if (model.browser.state().source) clips->setFocus();
    MediaPage::showEvent(event);
}

void LiveMediaPage::hideEvent(QHideEvent* event) {
    model.browser.wantPictures({});
    // A spontaneous hide comes from the window system, as when the window is minimised, and lets
    // the clip play on. Leaving the page stops it. The wishes for pictures are dropped in both
    // cases.
    if (!event->spontaneous()) model.browser.stopPlaying();
    MediaPage::hideEvent(event);
}

void LiveMediaPage::draw() {
    display(mediaPage(
        {.browser = model.browser.state(), .sources = allSources(), .ejecting = model.ejector.ejecting()}));
    // Zero lets pending events, such as those of the layout, be handled before wanted() is asked.
    // If a request is already waiting, that one serves.
    if (!loading.isActive()) loading.start(0ms);
}

// Besides volumes and card roots, browseSources() is given the active project's destinations and
// the mount paths of cards whose work is not finished.
QList<BrowseSource> LiveMediaPage::allSources() const {
    BrowseSourcesState state{.volumes = model.drives.volumes(), .cardRoots = model.browser.cardRoots()};
    if (const auto project = model.projects.active())
        for (const ProjectDestination& drive : project->destinations) state.destinations << drive.volumeUUID;
    for (const CardItemPtr& item : model.controller.items())
        if (!item->state().isFinished()) state.queue << item->state().mountPath;
    return browseSources(state);
}

std::optional<BrowseSource> LiveMediaPage::sourceAt(const QString& mountPath) const {
    const auto sources = allSources();
    const auto found = std::ranges::find(sources, mountPath, &BrowseSource::path);
    return found == sources.end() ? std::nullopt : std::optional(*found);
}
