/*
 * Writes the card down as text, one line for the volume and one for each file in the order of the
 * paths, and gives the SHA-256 of it in hex.
 */
#include "Scan/Fingerprint.h"

#include <cmath>

#include "Hashing/Hashing.h"

QString Fingerprint::compute(const ScanResult& scan, const std::optional<QString>& volumeUUID) {
    // Whole paths in byte order, which is neither the order of the scan nor that of QString.
    std::vector<std::pair<QByteArray, const ScannedFile*>> files;
    files.reserve(size_t(scan.files.size()));
    for (const ScannedFile& file : scan.files) files.emplace_back(file.relativePath.toUtf8(), &file);
    std::stable_sort(files.begin(), files.end(),
                     [](const auto& a, const auto& b) { return a.first < b.first; });

    // A volume without a UUID is written as "-", so the line is there in both cases.
    QByteArray text = "uuid:" + volumeUUID.value_or(u"-"_s).toUtf8() + '\n';
    for (const auto& [path, file] : files) {
        // Parts of a second are dropped: 12.0 and 12.9 both count as 12.
        const double second = std::floor(secondsSince1970(file->modificationDate));
        text +=
            path + '\t' + QByteArray::number(file->size) + '\t' + QByteArray::number(second, 'f', 0) + '\n';
    }
    return SHA256::hex(text);
}
