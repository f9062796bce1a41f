#pragma once

#include <QHash>
#include <QSet>

#include "Scan/ScanResult.h"
#include "Support/TimedCall.h"

// How much of a card lies in a folder on the drives. Its clips, photos and recordings tell whether the folder
// is the card's own: small files are alike on many cards. Names and sizes are compared, and the beginning of
// one clip; what is really the same is left to the copy's checksums. All drives are asked at once, and each
// once for each folder. After a drive was silent for too long, everything else on it counts as absent.
class CardOnDrives {
public:
    // Whole paths of copies that were written for this card, where their drives are mounted now.
    using Written = std::function<QSet<QString>()>;

    // `begun` are the card's files as they were when its copies began that came to no end: cameras write
    // their small files again, so those may lie there as they were at any of these times. `written` is asked
    // on other threads, when a clip is not what it should be: a drive that dropped out may have lost some.
    CardOnDrives(const ScanResult& scan, const QList<QString>& roots, std::chrono::duration<double> patience,
                 const QList<ScannedFile>& begun = {}, Written written = nullptr);

    // The names of the drives on which the folder holds anything, in the order of the drives.
    QList<QString> holding(const QList<QString>& folder);

    // The most files of the card that lie there on any one drive, by path and size; none where the folder is
    // another card's.
    qint64 matchedFiles(const QList<QString>& folder);

    enum class Claim {
        none,     // the folder may only hold files of the card
        stopped,  // the card's copy began there: it may hold more, as long as no clip has another size
        copied,   // the card was copied there: what is damaged is copied again
    };
    // Whether the card's files can go there on every drive without meeting another card.
    bool canContinue(const QList<QString>& folder, Claim claim);

    qint64 totalFiles() const { return scan.files.size(); }

private:
    struct Comparison {
        qint64 same = 0;
        qint64 different = 0;
        bool hasOwnClip = false;    // or whatever else tells whose folder it is
        bool hasOtherClip = false;  // of the same name
    };
    using Begun = QMultiHash<QString, ScannedFile>;  // by path
    static Comparison compare(const ScanResult& card, const Begun& begun, const Written& written,
                              const QString& folder, Heartbeat& heart);

    class Drive {
    public:
        explicit Drive(const QString& root) : root(root) {}

        bool holds(const QString& folder, const CardOnDrives& card);
        Comparison compare(const QString& folder, const CardOnDrives& card);
        bool canContinue(const QString& folder, Claim claim, const CardOnDrives& card);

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
    const Begun begun;
    const Written written;
    const std::chrono::duration<double> patience;
    std::vector<Drive> drives;
};
