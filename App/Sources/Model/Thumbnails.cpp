/*
 * Makes pictures for what is on the screen and caches them. want() replaces the waiting list and
 * cancels what is no longer wanted, makeNext() starts work while places are free, and take() files
 * each result as a picture or a failure. Every piece of work that ends calls makeNext() again,
 * which keeps the list moving without a timer.
 */
#include "Model/Thumbnails.h"

#include "Metadata/MediaHelper.h"
#include "Stills/Stills.h"
#include "Support/InBackground.h"
#include "Support/TimedCall.h"

namespace {

constexpr int mostAtOnce = 4;
// The cache counts kilobytes, not pictures. One of 440 × 440 pixels with 4 bytes each costs 774,
// so about 258 of them fit.
constexpr int mostKept = 200'000;  // kilobytes
constexpr int pixelsPerPoint = 2;  // enough for every screen
constexpr std::chrono::seconds timeLimit(15);

// The date and size tell the clips of two cards with the same name apart.
QString keyOf(const Thumbnails::Wish& wish) {
    const BrowseEntry& entry = wish.entry;
    return u"%1#%2#%3#%4"_s.arg(entry.path)
        .arg(wish.side)
        .arg(entry.size)
        .arg(entry.modified ? entry.modified->time_since_epoch().count() : 0, 0, 'f', 3);
}

// A frame of the clip, else what the camera itself made of it.
QImage make(const BrowseEntry& entry, int pixels, const CancelToken& cancel) {
    // The sources are tried in turn, and a cancel is checked after the first attempt so that the
    // next one is not begun for nothing.
    const auto photo = [&](const QString& file) { return MediaHelper::photo(file, pixels, &cancel); };
    if (entry.kind == BrowseEntry::Kind::image) return photo(entry.path);
    if (const auto frame = Stills::quickStill(entry.path, 0.1, pixels, &cancel)) return *frame;
    if (cancel.isCancelled()) return {};
    if (const auto file = Stills::cameraThumbnailFile(entry.path)) return photo(*file);
    return entry.kind == BrowseEntry::Kind::raw ? photo(entry.path) : QImage();  // one picture in a file: DNG
}

}  // namespace

Thumbnails::Thumbnails() : pictures(mostKept) {}

bool Thumbnails::hasPicture(BrowseEntry::Kind kind) {
    using Kind = BrowseEntry::Kind;
    return kind == Kind::video || kind == Kind::raw || kind == Kind::image;
}

void Thumbnails::want(const DriveVisitPtr& drive, const QList<Wish>& wishes) {
    const bool isSameVisit = std::exchange(visit, drive) == drive;
    if (!isSameVisit) {
        failed.clear();
        // A new counter, not a reset to 0: work from the earlier visit still holds the old one and
        // counts that down. The new visit thus starts with all its places free.
        atWork = std::make_shared<int>(0);
    }
    QSet<QString> wanted;
    waiting.clear();
    for (const Wish& wish : wishes) wanted << keyOf(wish);
    running.removeIf([&](const auto& one) {
        if (isSameVisit && wanted.contains(one.key())) return false;
        one.value()->cancel();
        return true;
    });
    for (const Wish& wish : wishes) {
        const QString key = keyOf(wish);
        if (isAwaited(wish) && !running.contains(key)) waiting.append({key, wish});
    }
    makeNext();
}

void Thumbnails::makeNext() {
    // `visit` has to be tested first, since `atWork` is null until there has been a visit.
    while (visit && !visit->end->isCancelled() && *atWork < mostAtOnce && !waiting.isEmpty()) {
        const Waiting next = waiting.takeFirst();
        const auto cancel = std::make_shared<CancelToken>(visit->end);
        running[next.key] = cancel;
        ++*atWork;
        // What is cancelled keeps its place until it has ended. Otherwise, whoever scrolls through a card
        // that hangs would leave hundreds of programs behind.
        const auto work = [visit = visit, cancel, wish = next.wish] {
            const auto makeIt = [visit, cancel, wish] {
                return make(wish.entry, wish.side * pixelsPerPoint, *cancel);
            };
            try {
                return callWithin(timeLimit, makeIt).value_or(QImage());
            } catch (const TMError&) {
                return QImage();
            }
        };
        inBackground(this, work, [this, key = next.key, cancel, atWork = atWork](const QImage& picture) {
            --*atWork;
            // Cancelled work only gives back its place. want() has already removed its key, which
            // may by now belong to newer work, so it must not be removed here.
            if (!cancel->isCancelled()) {
                // A call that ran out of time may still be going on; this tells it to end.
                cancel->cancel();  // what has run out of time
                running.remove(key);
                take(key, picture);
            }
            makeNext();
        });
    }
}

void Thumbnails::take(const QString& key, const QImage& picture) {
    // A timeout, an error and a file without a picture all arrive as a null image. Noting the key
    // keeps isAwaited() from asking for it again during this visit.
    if (picture.isNull())
        failed << key;
    else
        pictures.insert(key, new QPixmap(QPixmap::fromImage(picture)), int(picture.sizeInBytes() / 1000));
    emit changed();
}

QPixmap Thumbnails::picture(const Wish& wish) const {
    const QPixmap* found = pictures.object(keyOf(wish));
    return found ? *found : QPixmap();
}

bool Thumbnails::isAwaited(const Wish& wish) const {
    const QString key = keyOf(wish);
    return hasPicture(wish.entry.kind) && !pictures.contains(key) && !failed.contains(key);
}
