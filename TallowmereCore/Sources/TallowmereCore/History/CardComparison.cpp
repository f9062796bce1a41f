#include "History/CardComparison.h"

#include <algorithm>

#include "Cards/MediaTypes.h"
#include "History/FileDates.h"

namespace {

using Answer = CardComparison::Answer;

// Larger ones are no index and no state of a camera, whatever they are called.
constexpr quint64 largestBook = 16'000'000;

constexpr qint64 tolerance = 2;  // seconds: FAT counts in steps of two

// Without footage, every file tells whose card it is.
bool hasFootage(const QMap<QString, quint64>& files) {
    return std::any_of(files.keyBegin(), files.keyEnd(),
                       [](const QString& file) { return MediaTypes::isFootage(file); });
}

// Cameras write their indexes and states again: that is nothing new.
bool isWrittenAgain(quint64 before, quint64 now) {
    return before == now || std::max(before, now) <= largestBook;
}

bool isClip(const ScannedFile& file) {
    const FileKind kind = MediaTypes::ofFile(file.relativePath).kind;
    return kind == FileKind::video || kind == FileKind::raw || kind == FileKind::audio;
}

// A clip rather than its small picture, which may be black on both cards.
ScannedFile smallestClip(const QList<ScannedFile>& files) {
    return *std::ranges::min_element(files, [](const ScannedFile& a, const ScannedFile& b) {
        return std::pair(!isClip(a), a.size) < std::pair(!isClip(b), b.size);
    });
}

}  // namespace

CardComparison CardComparison::of(const CardRecord& record, const ScanResult& card) {
    // All that its folder may hold: also what was deleted on the card before its last copy began.
    QMap<QString, quint64> before = record.files;
    auto dates = FileDates::of(record.files, record.fileDates);
    if (record.startedFiles) {
        before.insert(*record.startedFiles);
        dates.insert(FileDates::of(*record.startedFiles, record.startedDates));
    }
    const bool footageTells = hasFootage(before);
    const QSet<QString> unfinished = record.unfinishedClips();

    CardComparison result{.holdsNothingNew = card.unreadable.isEmpty()};
    QList<ScannedFile> shared, moved;
    QList<qint64> shifts;
    for (const ScannedFile& file : card.files) {
        const auto size = before.constFind(file.relativePath);
        if (size == before.constEnd()) {
            result.holdsNothingNew = false;
            continue;
        }
        if (footageTells && !MediaTypes::isFootage(file.relativePath)) {
            if (!isWrittenAgain(*size, file.size)) result.holdsNothingNew = false;
            continue;
        }
        // The camera may have restored a clip since. An empty one tells nothing anyway.
        if (footageTells && file.size != *size && (*size == 0 || unfinished.contains(file.relativePath))) {
            result.holdsNothingNew = false;
            continue;
        }
        if (file.size != *size) return {};
        shared << file;
        if (dates.isEmpty()) continue;
        const qint64 shift = qint64(secondsSince1970(file.modificationDate)) - dates.value(file.relativePath);
        if (std::abs(shift) <= tolerance) continue;
        moved << file;
        shifts << shift;
    }
    if (shared.isEmpty() || (!footageTells && shared.size() < before.size())) return {};

    if (!dates.isEmpty() && moved.isEmpty()) {
        result.answer = Answer::same;
        return result;
    }
    result.answer = Answer::doubtful;
    const bool isTogether = moved.size() == shared.size() && FileDates::isZoneShift(shifts.first()) &&
                            std::ranges::all_of(shifts, [&](qint64 shift) {
                                return std::abs(shift - shifts.first()) <= tolerance;
                            });
    if (isTogether || dates.isEmpty()) {  // records of earlier releases know no dates
        result.toCompare = {smallestClip(shared)};
    } else {
        result.toCompare = moved;
        std::ranges::stable_sort(result.toCompare, {}, &ScannedFile::size);
    }
    return result;
}

// Both lists are in the order of the names. The rows of a long history ask this at once.
bool CardComparison::isBackedUp(const QMap<QString, quint64>& files, const std::optional<QString>& dates,
                                const CardRecord& backup) {
    // Nearly all records of a card lack one of the names, which takes no time to see.
    const auto isMissing = [&](const QString& file) { return !backup.files.contains(file); };
    if (std::any_of(files.keyBegin(), files.keyEnd(), isMissing)) return false;
    const auto seenDates = FileDates::unpack(dates, files.size());
    const auto copiedDates = FileDates::unpack(backup.fileDates, backup.files.size());
    if (seenDates.isEmpty() || copiedDates.isEmpty()) return false;
    const bool footageTells = hasFootage(files);
    auto copied = backup.files.begin();
    auto copiedDate = copiedDates.begin(), seenDate = seenDates.begin();
    for (auto file = files.begin(); file != files.end(); ++file, ++seenDate) {
        for (; copied != backup.files.end() && copied.key() < file.key(); ++copied) ++copiedDate;
        if (copied == backup.files.end() || copied.key() != file.key()) return false;
        const bool hasToBeSame = !footageTells || MediaTypes::isFootage(file.key());
        const bool isSame = *copied == *file && std::abs(*copiedDate - *seenDate) <= tolerance;
        if (hasToBeSame ? !isSame : !isWrittenAgain(*copied, *file)) return false;
    }
    return true;
}

bool CardComparison::shareClip(const Listing& a, const Listing& b) {
    QStringList footage, others;  // with the same name and size
    const auto& [fewer, more] = a.files.size() < b.files.size() ? std::tie(a, b) : std::tie(b, a);
    for (auto file = fewer.files.begin(); file != fewer.files.end(); ++file)
        if (const auto known = more.files.constFind(file.key());
            known != more.files.constEnd() && *known == *file)
            (MediaTypes::isFootage(file.key()) ? footage : others) << file.key();
    if (footage.isEmpty() && (hasFootage(a.files) || hasFootage(b.files))) return false;
    const auto datesA = FileDates::of(a.files, a.dates), datesB = FileDates::of(b.files, b.dates);
    return std::ranges::any_of(footage.isEmpty() ? others : footage, [&](const QString& file) {
        if (datesA.isEmpty() || datesB.isEmpty()) return true;  // earlier releases did not keep them
        const qint64 shift = datesA.value(file) - datesB.value(file);
        return std::abs(shift) <= tolerance || FileDates::isZoneShift(shift);
    });
}
