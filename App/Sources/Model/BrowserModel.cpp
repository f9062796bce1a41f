/*
 * Browses one card or drive at a time, reading in the background and putting the results into one
 * state that listeners look at after a change signal. Opening a source starts a visit, whose token
 * is the parent of those for the listing and for the selection's metadata, so ending the visit
 * ends both. Moving to another folder goes through reload(), which cancels what still runs,
 * empties the results and lists again. Changes to the drive list close a visit whose volume is
 * gone and start the search for volumes that look like cards.
 */
#include "Model/BrowserModel.h"

#include <QMimeDatabase>
#include <QTimer>

#include "Design/Fmt.h"
#include "Metadata/MediaInspector.h"
#include "Metadata/SonyModels.h"
#include "Planning/SonyMediaProfile.h"
#include "Platform/Desktop.h"
#include "Platform/Disks.h"
#include "Support/InBackground.h"
#include "Support/Paths.h"
#include "Support/TimedProbe.h"

using namespace std::chrono_literals;

namespace {

// The arrow keys pass many clips a second: only the one on which they rest is read.
constexpr auto restingTime = 150ms;

// The path alone would take a card that was put in place of another for the same one.
bool isSameVolume(const VolumeInfo& a, const VolumeInfo& b) {
    return a.mountPath == b.mountPath && a.uuid == b.uuid && a.bsdName == b.bsdName;
}

// A folder that cannot be read is answered with a listing that names it as unreadable: on silence,
// on an error, and when the volume is no longer mounted at the end. Each entry beats the heart, so
// a long listing is not taken for a hanging drive.
BrowseListing listFolder(const DriveVisitPtr& visit, const std::shared_ptr<CancelToken>& cancel,
                         const VolumeInfo& volume, const QString& folder, bool isFlat) {
    const BrowseListing unreadable{.unreadable = {folder}};
    const auto list = [visit, cancel, volume, folder, isFlat, unreadable](Heartbeat& heart) {
        const auto onEntry = [&] {
            cancel->throwIfCancelled();
            heart.beat();
        };
        const BrowseListing listing = isFlat ? MediaBrowser::media(folder, BrowserModel::mostClips, onEntry)
                                             : MediaBrowser::list(folder, onEntry);
        // Where nothing is mounted, an empty folder is left, which says nothing about the card.
        return Disks::current()->isMounted(volume.mountPath, volume.uuid) ? listing : unreadable;
    };
    try {
        return callWhileAlive(devicePatience, list, cancel.get()).value_or(unreadable);
    } catch (const TMError&) {
        return unreadable;  // cancelled: nobody looks at it
    }
}

ClipMetadata metaOf(const DriveVisitPtr& visit, const std::shared_ptr<CancelToken>& cancel,
                    const QString& path) {
    try {
        const auto read = [visit, cancel, path] { return MediaInspector::read(path, cancel.get()); };
        if (const auto meta = callWithin(devicePatience, read, cancel.get())) return *meta;
    } catch (const TMError&) {
    }
    ClipMetadata meta(Paths::name(path), path);
    meta.unreadable = ui(u"keine Antwort"_s, u"no answer"_s);
    return meta;
}

// Asks the clip first, then the Sony profile at the source's root. Manufacturer "Sony" without a
// model gives "Sony", as empty parts are removed before joining. After a cancellation the result
// may be an empty string, which detectCamera() drops.
std::optional<QString> cameraOf(const QString& root, const std::optional<QString>& clip,
                                const CancelToken& cancel) {
    QStringList names;
    if (clip) {
        const ClipMetadata meta = MediaInspector::read(*clip, &cancel);
        names << meta.manufacturer.value_or(QString()) << meta.model.value_or(QString());
        names.removeAll(QString());
    }
    if (!names.isEmpty() || cancel.isCancelled()) return names.join(u' ');
    const auto profile = SonyMediaProfile::read(root);
    if (!profile) return std::nullopt;
    return u"Sony "_s + SonyModels::shortName(profile->modelRaw).value_or(profile->modelRaw);
}

// Files from somebody else's card may be programs with a harmless name, so only what is a document by its
// name is opened.
bool isDocument(const BrowseEntry& entry) {
    const QString type = QMimeDatabase().mimeTypeForFile(entry.path, QMimeDatabase::MatchExtension).name();
    // An entry of kind other passes only as PDF: one named a.txt is refused here, though
    // text/plain is in the list below.
    if (entry.kind == BrowseEntry::Kind::other) return type == u"application/pdf"_s;
    static const QSet<QString> texts{u"text/plain"_s,      u"text/csv"_s, u"application/json"_s,
                                     u"application/xml"_s, u"text/xml"_s, u"application/rdf+xml"_s};
    return type.startsWith(u"image/"_s) || texts.contains(type);
}

}  // namespace

QString BrowseState::current() const {
    if (!stack.isEmpty()) return stack.last();
    return source ? source->path() : QString();
}

BrowserModel::BrowserModel(const DriveList& drives) : drives(drives) {
    connect(&drives, &Observable::changed, this, &BrowserModel::notePlaces);
}

BrowserModel::~BrowserModel() {
    close();
}

// Closes first, which empties the state, so source must not refer into state_. A card starts flat,
// with the clips of all its folders, a drive with the files of its root.
void BrowserModel::open(const BrowseSource& source) {
    close();
    state_.source = source;
    state_.flat = source.kind == BrowseSource::Kind::card;
    // The callback only posts to the main thread. By the time that runs, another source may be
    // open: its token is not cancelled, so it stays open.
    visit = std::make_shared<DriveVisit>(source.path(), [self = QPointer(this)] {
        MainThread::post(self, [self] {
            if (self->visit && self->visit->end->isCancelled()) self->close();
        });
    });
    reload();
}

void BrowserModel::enter(const QString& folder) {
    state_.stack << folder;
    state_.flat = false;
    reload();
}

void BrowserModel::goTo(qsizetype index) {
    // With three folders in the stack, index 0 keeps one and -1 keeps none, which is the root. The
    // lower bound is needed because mid() takes a length of -1 as everything, so index -2 would
    // keep the whole stack.
    state_.stack = state_.stack.mid(0, std::max<qsizetype>(index + 1, 0));
    reload();
}

void BrowserModel::back() {
    if (state_.stack.isEmpty()) return;
    state_.stack.removeLast();
    reload();
}

void BrowserModel::setFlat(bool isFlat) {
    state_.flat = isFlat;
    reload();
}

void BrowserModel::reload() {
    if (listing) listing->cancel();
    if (reading) reading->cancel();
    state_.listing = {};
    state_.loading = visit != nullptr;
    state_.selection.reset();
    state_.meta.reset();
    state_.metaLoading = false;
    state_.folderCamera.reset();
    emit changed();
    if (!visit) return;

    listing = std::make_shared<CancelToken>(visit->end);
    inBackground(
        this,
        [visit = visit, cancel = listing, volume = state_.source->volume, folder = state_.current(),
         flat = state_.flat] { return listFolder(visit, cancel, volume, folder, flat); },
        [this, cancel = listing](const BrowseListing& found) {
            // Asks the token this listing began with: the member may belong to a later listing by
            // now.
            if (cancel->isCancelled()) return;
            state_.listing = found;
            state_.loading = false;
            detectCamera();
            emit changed();
        });
}

// Works under the listing's token, so a reload ends both, and the entries show without waiting for
// the camera.
void BrowserModel::detectCamera() {
    const auto& entries = state_.listing.entries;
    const auto clip = std::ranges::find_if(entries, [](const BrowseEntry& entry) {
        return entry.kind == BrowseEntry::Kind::video || entry.kind == BrowseEntry::Kind::raw;
    });
    const auto path = clip == entries.end() ? std::nullopt : std::optional(clip->path);
    inBackground(
        this,
        [visit = visit, cancel = listing, root = state_.source->path(), path] {
            return cameraOf(root, path, *cancel);
        },
        [this, cancel = listing](const std::optional<QString>& camera) {
            if (cancel->isCancelled()) return;
            state_.folderCamera = camera;
            emit changed();
        });
}

void BrowserModel::select(const BrowseEntry& entry) {
    if (!visit || state_.selection == entry) return;
    if (reading) reading->cancel();
    state_.selection = entry;
    state_.meta.reset();
    state_.metaLoading = entry.kind != BrowseEntry::Kind::folder;
    emit changed();
    if (!state_.metaLoading) return;
    reading = std::make_shared<CancelToken>(visit->end);
    // Three clips passed 50 ms apart start three timers, but each selection cancels the token
    // before it. Only the third timer, 150 ms after its clip, finds a live token and reads.
    QTimer::singleShot(restingTime, this, [this, token = reading] {
        if (!token->isCancelled()) readMeta();
    });
}

// Needs a selection. The timer makes sure of it, since reload() and close() cancel the token when
// they clear the selection.
void BrowserModel::readMeta() {
    inBackground(
        this,
        [visit = visit, cancel = reading, path = state_.selection->path] {
            return metaOf(visit, cancel, path);
        },
        [this, cancel = reading](const ClipMetadata& meta) {
            if (cancel->isCancelled()) return;
            state_.meta = meta;
            state_.metaLoading = false;
            emit changed();
        });
}

void BrowserModel::activate(const BrowseEntry& entry) {
    if (entry.kind == BrowseEntry::Kind::folder) return enter(entry.path);
    if (entry.isClip()) return play(entry);
    if (isDocument(entry) && Desktop::open(QUrl::fromLocalFile(entry.path))) return;
    showInFileManager(entry.path);
}

void BrowserModel::showInFileManager(const QString& path) {
    std::thread([path] { Desktop::show({path}); }).detach();
}

// The pointer given to the player points at the token but counts as an owner of the visit. player_
// is set before playing, so stopPlaying() can use it whenever playing is set.
void BrowserModel::play(const BrowseEntry& clip) {
    if (!visit) return;
    select(clip);
    // The player holds the visit together with its token: it reads from the drive.
    player_ = std::make_shared<ClipPlayer>(clip.path, std::shared_ptr<CancelToken>(visit, visit->end.get()));
    state_.playing = clip;
    emit changed();
}

void BrowserModel::stopPlaying() {
    if (!state_.playing) return;
    state_.playing.reset();
    player_->stop();
    player_.reset();
    emit changed();
}

void BrowserModel::close() {
    if (!visit) return;
    // Has to come before visit.reset(): running jobs own the visit too, so letting go of it here
    // would not stop them.
    visit->end->cancel();  // listings, metadata, pictures and the player
    visit.reset();
    player_.reset();
    thumbnails_.want(nullptr, {});
    state_ = {};
    emit changed();
}

void BrowserModel::notePlaces() {
    const auto& volumes = drives.volumes();
    if (visit && std::ranges::none_of(volumes, [&](const VolumeInfo& volume) {
            return isSameVolume(volume, state_.source->volume);
        }))
        close();
    // While a card is copied, the list changes every few seconds, but only in its free space.
    if (!std::ranges::equal(volumes, known, isSameVolume)) updateCardRoots();
}

// Whoever was quick has opened it as a drive.
void BrowserModel::showClipsOfCard(const VolumeInfo& volume) {
    // A copy, because open() empties state_ first. The view switches only while the user is still
    // at the root and has selected nothing.
    const auto source = state_.source;
    if (!source || source->isDestination || source->kind == BrowseSource::Kind::card ||
        !isSameVolume(source->volume, volume) || !state_.stack.isEmpty() || state_.selection)
        return;
    open({source->volume, BrowseSource::Kind::card});
}

void BrowserModel::updateCardRoots() {
    // One that hangs keeps no other from being recognised.
    static TimedProbe<bool> probe(devicePatience);
    known = drives.volumes();
    // Starts with all former card roots and loses each path that is still mounted. With /A and /B
    // known as cards and /B and /C mounted, /A is left and is removed at the end.
    QSet<QString> gone = cardRoots_;
    for (const VolumeInfo& volume : std::as_const(known)) {
        const QString path = volume.mountPath;
        gone.remove(path);
        const auto look = [path] {
            return probe.ask(path, 5s, [path] { return std::optional(MediaBrowser::looksLikeCard(path)); });
        };
        inBackground(this, look, [this, volume](std::optional<bool> isCard) {
            const bool isStillThere =
                std::ranges::any_of(known, [&](const VolumeInfo& one) { return isSameVolume(one, volume); });
            // Without an answer the former decision stays, and an answer about a volume that went
            // or was replaced meanwhile is dropped. The same answer as before sends no signal.
            if (!isStillThere || !isCard || *isCard == cardRoots_.contains(volume.mountPath)) return;
            if (*isCard)
                cardRoots_ << volume.mountPath;
            else
                cardRoots_.remove(volume.mountPath);
            emit changed();
            if (*isCard) showClipsOfCard(volume);
        });
    }
    if (gone.isEmpty()) return;
    cardRoots_ -= gone;
    emit changed();
}
