#pragma once

#include "Engine/JobState.h"
#include "Workflow/ReadTest.h"

// Remembers how fast and how cleanly each card reader and each drive delivered its data, so that one that has
// become slow or unreliable stands out. It is only advice: what cannot be read or saved stops nothing.
//
// Any thread but the main thread.
namespace ReaderDiagnosis {

// How fast a device is, by itself and compared with what it usually does.
enum class Pace { fine, slowerThanUsual, likeUSB2 };
Pace paceOf(double megabytesPerSecond, const std::optional<double>& usual);

struct Sample {
    Date date;
    QString card;  // the volume's name
    quint64 bytes = 0;
    double seconds = 0;
    qint64 errors = 0;
    QString source;  // "copy" of a card, "test" of a reader, "read" or "write" in the test of a drive

    double mbps() const;

    JSON_FIELDS(Sample, date, card, bytes, seconds, errors, source)
    bool operator==(const Sample&) const = default;
};

struct Result {
    QString reader;
    std::optional<QString> bus;
    ReadTest measured;
    std::optional<double> usualMBps;
    QList<LText> warnings;

    double mbps() const;
    bool ok() const { return warnings.isEmpty(); }
};

// What a reader is known by, in every language.
QString readerKey(const VolumeInfo& card);

QMap<QString, QList<Sample>> history();  // by reader, the oldest first
void add(const Sample& sample, const QString& reader);
void noteCopy(const VolumeInfo& card, const JobState& job);

// In MB/s; none before there are two samples to go by.
std::optional<double> usual(const QString& reader, const QString& source);
qint64 recentErrors(const QString& reader);

// What to do about a card that could not be read everywhere, and about a reader that often had errors lately.
LText cardErrors(qint64 errors);
std::optional<LText> readerErrors(qint64 recentErrors);
QList<LText> warnings(const Result& result, qint64 previousErrors);

// Reads from a card and remembers the result, unless it was cancelled.
Result test(const VolumeInfo& card, quint64 maxBytes, double maxSeconds, const CancelToken& cancel,
            const ReadTest::Progress& progress);

}  // namespace ReaderDiagnosis
