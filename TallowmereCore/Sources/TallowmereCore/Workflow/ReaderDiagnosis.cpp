/*
 * Keeps samples of reading speed and errors for each reader in one JSON file and draws advice from
 * them. Samples go in through add, which noteCopy calls after a copy and test after a measurement.
 * The lookups go through history, which reads the whole file afresh under the lock, so nothing is
 * held in memory between calls. A table that cannot be read counts as empty.
 */
#include "Workflow/ReaderDiagnosis.h"

#include "Files/AppPaths.h"
#include "Files/WholeFile.h"
#include "Support/IssueCode.h"
#include "Support/JSON.h"
#include "Support/ReadFile.h"

namespace {

using Sample = ReaderDiagnosis::Sample;
using Table = QMap<QString, QList<Sample>>;

constexpr qsizetype mostSamples = 200;
constexpr qsizetype recentSamples = 10;
constexpr quint64 largestTable = 100'000'000;
constexpr quint64 enoughForUsual = 50'000'000;
// The comparison counts this value itself as too little, so a warning about speed needs at least
// 100,000,000 bytes.
constexpr quint64 enoughForWarnings = 99'999'999;

const QString fileName = u"reader-stats.json"_s;
// Held in add from reading to saving, so that two samples arriving together don't overwrite each
// other.
std::mutex fileLock;

// Takes no lock itself: the caller must hold fileLock. Calling history from add instead would lock
// the same mutex twice.
Table read() {
    try {
        const QByteArray text = readFile(AppPaths::support() + u'/' + fileName, largestTable);
        return fromJSON<Table>(parseJSON(text), DateForm::iso8601);
    } catch (const TMError&) {
        return {};
    }
}

// In millions of bytes per second: 200,000,000 bytes in 4 s give 50. Without a duration it is 0
// instead of a division by zero.
double speed(quint64 bytes, double seconds) {
    return seconds > 0 ? double(bytes) / seconds / 1e6 : 0;
}

QString rounded(double speed) {
    return QString::number(speed, 'f', 0);
}

}  // namespace

double Sample::mbps() const {
    return speed(bytes, seconds);
}

double ReaderDiagnosis::Result::mbps() const {
    return speed(measured.bytes, measured.seconds);
}

// The result is a key in the saved table. Changing or translating these words, or the order of the
// names, would cut a reader off from its earlier samples.
QString ReaderDiagnosis::readerKey(const VolumeInfo& card) {
    if (card.isBuiltInCardSlot()) return u"SD-Slot im Mac"_s;
    QStringList names;
    for (const auto& name : {card.deviceVendor, card.mediaName, card.deviceSerial})
        if (name && !name->isEmpty()) names << *name;
    return names.isEmpty() ? u"unbekannter Leser"_s : names.join(u' ');
}

Table ReaderDiagnosis::history() {
    const std::lock_guard guard(fileLock);
    return read();
}

void ReaderDiagnosis::add(const Sample& sample, const QString& reader) {
    const std::lock_guard guard(fileLock);
    Table table = read();
    QList<Sample>& samples = table[reader];
    samples << sample;
    // Drops the oldest samples from the front: of 201, mid(1) keeps the last 200.
    samples = samples.mid(std::max<qsizetype>(0, samples.size() - mostSamples));
    try {
        WholeFile::save(HeldFolder(AppPaths::support()), fileName,
                        jsonText(toJSON(table, DateForm::iso8601), false));
    } catch (const TMError&) {
        // The next sample tries again.
    }
}

void ReaderDiagnosis::noteCopy(const VolumeInfo& card, const JobState& job) {
    // A copy without both times, or with an end not after its start, has no usable duration.
    if (!job.copyStarted || !job.copyEnded || *job.copyEnded <= *job.copyStarted) return;
    // Only errors in reading count against the reader; other issues of the job do not.
    const auto errors = std::ranges::count_if(job.issues, [](const Issue& issue) {
        return issue.isOf("source-read") || issue.isOf("second-read");
    });
    add({.date = *job.copyEnded,
         .card = card.name,
         .bytes = job.totalBytes(),
         .seconds = (*job.copyEnded - *job.copyStarted).count(),
         .errors = errors,
         .source = u"copy"_s},
        readerKey(card));
}

std::optional<double> ReaderDiagnosis::usual(const QString& reader, const QString& source) {
    QList<double> speeds;
    for (const Sample& sample : history().value(reader))
        if (sample.source == source && sample.bytes > enoughForUsual) speeds << sample.mbps();
    if (speeds.size() < 2) return std::nullopt;
    std::ranges::sort(speeds);
    // The median, so that a single odd run hardly shifts it. With an even number it is the upper
    // middle: the third of four.
    return speeds[speeds.size() / 2];
}

qint64 ReaderDiagnosis::recentErrors(const QString& reader) {
    const QList<Sample> samples = history().value(reader);
    qint64 errors = 0;
    // Counts the newest samples of every source, copies and tests alike.
    for (const Sample& sample : samples.mid(std::max<qsizetype>(0, samples.size() - recentSamples)))
        errors += sample.errors;
    return errors;
}

ReaderDiagnosis::Pace ReaderDiagnosis::paceOf(double megabytesPerSecond, const std::optional<double>& usual) {
    // The fixed limit comes first: a reader that usually does 40 MB/s is still reported at 40.
    // Above it, with a usual speed of 200, 110 is slower than usual and 130 is fine.
    if (megabytesPerSecond < 45) return Pace::likeUSB2;
    return usual && megabytesPerSecond < 0.6 * *usual ? Pace::slowerThanUsual : Pace::fine;
}

LText ReaderDiagnosis::cardErrors(qint64 errors) {
    return text("%1 Lesefehler. Karte in einem anderen Leser testen, bevor sie formatiert wird.",
                "%1 read errors. Test the card in another reader before formatting it.", errors);
}

std::optional<LText> ReaderDiagnosis::readerErrors(qint64 recentErrors) {
    if (recentErrors < 2) return std::nullopt;
    return text("Dieser Leser hatte zuletzt %1 Lesefehler. Leser oder Kabel tauschen.",
                "This reader had %1 read errors recently. Swap the reader or cable.", recentErrors);
}

// previousErrors must not include the measured run, whose errors have a warning of their own.
QList<LText> ReaderDiagnosis::warnings(const Result& result, qint64 previousErrors) {
    QList<LText> warnings;
    if (result.measured.errors >= 1) warnings << cardErrors(result.measured.errors);
    if (const auto warning = readerErrors(previousErrors)) warnings << *warning;
    // Errors are reported after any amount of data, but a speed only after enough of it. This also
    // keeps out runs from memory, whose bytes are 0.
    if (result.measured.bytes <= enoughForWarnings) return warnings;
    const QString speed = rounded(result.mbps());
    switch (paceOf(result.mbps(), result.usualMBps)) {
        case Pace::likeUSB2:
            warnings << text(
                "Nur %1 MB/s, so schnell wie USB 2. Meist Kabel, Hub oder falscher Anschluss: Leser direkt an den Mac, anderes Kabel.",
                "Only %1 MB/s, USB 2 speed. Usually the cable, a hub or the wrong port: plug the reader straight into the Mac, try another cable.",
                speed);
            break;
        case Pace::slowerThanUsual:
            // paceOf gives this case only when there is a usual speed, so it can be read without a
            // check.
            warnings << text(
                "%1 MB/s statt sonst %2 MB/s mit diesem Leser. Kabel, Hub oder Karte prüfen.",
                "%1 MB/s instead of the usual %2 MB/s with this reader. Check cable, hub or card.", speed,
                rounded(*result.usualMBps));
            break;
        case Pace::fine:
            break;
    }
    return warnings;
}

ReaderDiagnosis::Result ReaderDiagnosis::test(const VolumeInfo& card, quint64 maxBytes, double maxSeconds,
                                              const CancelToken& cancel, const ReadTest::Progress& progress) {
    Result result{.reader = readerKey(card), .bus = card.busProtocol};
    result.measured = ReadTest::run(card.mountPath, maxBytes, maxSeconds, cancel, progress);
    // Both lookups come before add, so the new run is compared with earlier ones only.
    result.usualMBps = usual(result.reader, u"test"_s);
    result.warnings = warnings(result, recentErrors(result.reader));
    // A run without bytes has no speed and would only take up a place among the samples kept.
    if (result.measured.bytes > 0 && !cancel.isCancelled())
        add({.date = currentDate(),
             .card = card.name,
             .bytes = result.measured.bytes,
             .seconds = result.measured.seconds,
             .errors = result.measured.errors,
             .source = u"test"_s},
            result.reader);
    return result;
}
