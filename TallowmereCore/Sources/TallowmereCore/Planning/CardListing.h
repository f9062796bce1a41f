#pragma once

#include "Cards/CardInfo.h"
#include "History/CardRecord.h"
#include "Scan/ScanResult.h"

// What the list of a card's files tells, before any of them is read.
struct CardListing {
    explicit CardListing(const ScanResult& scan);

    // The clips of a card that was copied, by their paths: those that were tested, and those whose test is
    // missing, because it took too long or somebody has skipped it.
    static QStringList clipsOf(const CardRecord& record);

    CardFamily family = CardFamily::unknown;
    bool confident = false;     // the family was recognised from clear evidence
    bool isFromCamera = false;  // by its folders or file names, not only by how many files are of a kind
    std::optional<QString> letter;
    std::optional<QString> roll;
    std::optional<QString> device;
    QList<ClipRef> clips;   // in the byte order of their paths
    QSet<QString> guests;   // the clips among them that another camera has left on a card of Sony's
    QSet<QString> doubles;  // the small ones that cameras make of their clips
    QList<Issue> issues;    // parts of clips that are missing

private:
    void readSonyClips(const ScanResult& scan, const QString& clipFolder, const QString& extension);
    void readSonyFolders(const ScanResult& scan);
    void recogniseCamera(const ScanResult& scan);
    void recogniseContent(const ScanResult& scan);
    void readOtherClips(const ScanResult& scan, const QStringList& sonyFolders);
};
