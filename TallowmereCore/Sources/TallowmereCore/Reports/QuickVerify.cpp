/*
 * Checks a folder against its checksum lists without reading all of it: every listed file is
 * looked up for presence and size, but only a few clips are read and hashed. compare() gathers the
 * differences and the clips, choose() picks the sample, and quickVerify() hashes it and puts both
 * into one result. The work on the drive has a time limit, and a folder that stops answering ends
 * in an error instead of a list of missing files.
 */
#include <errno.h>

#include <QDir>
#include <random>

#include "Cards/MediaTypes.h"
#include "MHL/FolderRead.h"
#include "MHL/ListedFiles.h"
#include "MHL/MHLReader.h"
#include "Reports/DayClose.h"
#include "Support/TimedCall.h"

namespace {

constexpr size_t middleSamples = 3;

struct Sample {
    MHLFileEntry expected;
    QString path;  // as the file system spells it, relative to the root; empty when it is not there
    quint64 size = 0;
};

struct Listing {
    MHLVerifyResult result;
    std::vector<Sample> media;
};

// Compares the lists with what is there, without reading any file.
Listing compare(const QString& root, Heartbeat& heart) {
    const MHLReader::History history = MHLReader::fullHistory(root, [&heart] { heart.beat(); });
    if (!history.unreadable.isEmpty())
        throw TMError::message(text("%1 ist beschädigt", "%1 is damaged", history.unreadable.join(u", "_s)));
    if (history.generations.isEmpty())
        throw TMError::message(text("Keine Prüfliste in %1", "No checksum list in %1", root));

    Listing listing;
    ListedFiles files(root);
    const MHLReader::Entries entries = MHLReader::expectedHashes(history.generations);
    for (const MHLFileEntry& entry : entries) {
        heart.beat();
        const auto place = files.find(entry.path);
        // An entry that is found without a size counts as missing too.
        const bool isThere = place && place->size;
        if (!isThere)
            listing.result.missing << entry.path;
        else if (entry.size != 0 && entry.size != *place->size)
            listing.result.sizeMismatch << entry.path;
        if (!MediaTypes::ofFile(entry.path).is(MediaUse::copyClip)) continue;
        // Missing clips stay among the candidates with an empty path, so that quickVerify() can
        // name them as mismatched.
        listing.media.push_back(isThere ? Sample{entry, place->path.mid(root.size() + 1), *place->size}
                                        : Sample{entry, {}, 0});
    }
    listing.result.checkedFiles = entries.size();
    return listing;
}

// The first one, the last one, and some of those between them.
std::vector<Sample> choose(std::vector<Sample> media) {
    // Up to five are all taken. This also keeps begin() + 1 valid below, which it would not be for
    // an empty list.
    if (media.size() <= middleSamples + 2) return media;
    // Of ten clips, the eight between the ends are shuffled. Slot 4 then takes the last clip, so
    // slots 0 to 4 hold the first one, three random ones and the last one.
    std::shuffle(media.begin() + 1, media.end() - 1, std::mt19937(std::random_device()()));
    std::swap(media[middleSamples + 1], media.back());
    media.resize(middleSamples + 2);
    return media;
}

}  // namespace

MHLVerifyResult DayClose::quickVerify(const QString& folder, const std::shared_ptr<CancelToken>& cancel,
                                      std::chrono::duration<double> patience) {
    const QString root = QDir::cleanPath(folder);
    const Date start = currentDate();
    auto listing = callWhileAlive(
        patience, [root](Heartbeat& heart) { return compare(root, heart); }, cancel.get());
    if (!listing) throw TMError::io(u"read "_s + root, ETIMEDOUT);
    // A drive that has just gone has lost nothing.
    if (!listing->result.missing.isEmpty() &&
        !FolderRead{cancel, nullptr, nullptr, patience}.canReadLists(root))
        throw TMError::io(u"read "_s + root, EIO);
    MHLVerifyResult result = listing->result;
    result.root = folder;
    result.date = start;

    std::vector<Sample> samples;
    std::vector<FolderRead::File> toRead;
    for (const Sample& sample : choose(std::move(listing->media))) {
        // Without a listed checksum there is nothing to compare, so the clip is neither ok nor
        // mismatched.
        if (sample.expected.hashes.isEmpty()) continue;
        if (sample.path.isEmpty()) {
            result.mismatched << sample.expected.path;
            continue;
        }
        // Both lists grow together: outcome i below belongs to sample i.
        samples.push_back(sample);
        toRead.push_back({sample.path, sample.size, sample.expected.hashes.first().algorithm});
    }
    const auto outcomes = FolderRead{cancel, nullptr, nullptr, patience}.check(root, toRead);
    // Before the outcomes are judged, so that a cancelled check is not taken for mismatches.
    if (cancel) cancel->throwIfCancelled();
    for (size_t i = 0; i < samples.size(); ++i) {
        const MHLFileEntry& expected = samples[i].expected;
        if (outcomes[i].hash == expected.hashes.first().value) {
            result.ok << expected.path;
            result.checkedBytes += expected.size;
        } else {
            result.mismatched << expected.path;
        }
    }
    return result;
}
