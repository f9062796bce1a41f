#include "History/CardComparison.h"

#include <algorithm>

#include "Cards/MediaTypes.h"
#include "History/FileDates.h"

namespace {

using Answer = CardComparison::Answer;

// Larger ones are no index and no state of a camera, whatever they are called.
constexpr quint64 largestBook = 16'000'000;

constexpr qint64 tolerance = 2;  // seconds: FAT counts in steps of two
constexpr qint64 zoneStep = 15 * 60, mostZones = 26 * 60 * 60;

bool isZoneShift(qint64 shift) {
    const qint64 beside = std::abs(shift) % zoneStep;
    return std::abs(shift) <= mostZones + tolerance && std::min(beside, zoneStep - beside) <= tolerance;
}

// Without footage, every file tells whose card it is.
bool hasFootage(const QMap<QString, quint64>& files) {
    return std::any_of(files.keyBegin(), files.keyEnd(),
                       [](const QString& file) { return MediaTypes::isFootage(file); });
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
    const bool isStarted = record.startedFiles && !record.startedFiles->isEmpty();
    const QMap<QString, quint64>& before = isStarted ? *record.startedFiles : record.files;
    const auto dates = FileDates::of(before, isStarted ? record.startedDates : record.fileDates);
    const bool footageTells = hasFootage(before);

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
            if (file.size != *size && std::max(file.size, *size) > largestBook)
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
    const bool isTogether = moved.size() == shared.size() && isZoneShift(shifts.first()) &&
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
bool CardComparison::isBackedUp(const CardRecord& stopped, const CardRecord& backup) {
    if (!stopped.startedFiles || stopped.startedFiles->isEmpty()) return false;
    const QMap<QString, quint64>& begun = *stopped.startedFiles;
    const auto begunDates = FileDates::unpack(stopped.startedDates, begun.size());
    const auto dates = FileDates::unpack(backup.fileDates, backup.files.size());
    if (begunDates.isEmpty() || dates.isEmpty()) return false;
    const bool footageTells = hasFootage(begun);
    auto copied = backup.files.begin();
    auto date = dates.begin(), begunDate = begunDates.begin();
    for (auto file = begun.begin(); file != begun.end(); ++file, ++begunDate) {
        for (; copied != backup.files.end() && copied.key() < file.key(); ++copied) ++date;
        if (copied == backup.files.end() || copied.key() != file.key()) return false;
        const bool isSame = *copied == *file && std::abs(*date - *begunDate) <= tolerance;
        if (!isSame && (!footageTells || MediaTypes::isFootage(file.key()))) return false;
    }
    return true;
}
