#pragma once

#include <QHash>

#include "Scan/ScanResult.h"
#include "Support/TimedCall.h"

// How much of a card lies in a folder on the drives. Only lists folders and asks for sizes: what is really
// the same is left to the copy's checksums. All drives are asked at once, and each once for each folder.
// After a drive was silent for too long, everything else on it counts as absent.
class CardOnDrives {
public:
    CardOnDrives(const ScanResult& scan, const QList<QString>& roots, std::chrono::duration<double> patience);

    // The names of the drives on which the folder holds anything, in the order of the drives.
    QList<QString> holding(const QList<QString>& folder);

    // The most files of the card that lie there on any one drive, by path and size.
    qint64 matchedFiles(const QList<QString>& folder);

    // Whether the card's files can go there on every drive without meeting anything else. The card's own
    // folder may hold more, as long as none of its files has another size.
    bool canContinue(const QList<QString>& folder, bool isOwn);

    qint64 totalFiles() const { return scan.files.size(); }

private:
    struct Comparison {
        qint64 same = 0;
        qint64 different = 0;
    };

    class Drive {
    public:
        explicit Drive(const QString& root) : root(root) {}

        bool holds(const QString& folder, const CardOnDrives& card);
        Comparison compare(const QString& folder, const CardOnDrives& card);
        bool canContinue(const QString& folder, bool isOwn, const CardOnDrives& card);

        const QString root;

    private:
        template <class Value, class Work>
        Value ask(Value ifSilent, const CardOnDrives& card, Work work);

        bool isSilent = false;
        QHash<QString, bool> held;
        QHash<QString, Comparison> compared;
    };

    template <class Question>
    auto askAll(Question question);

    const ScanResult scan;
    const std::chrono::duration<double> patience;
    std::vector<Drive> drives;
};
