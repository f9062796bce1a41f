/*
 * Works out how far a card's backup is: one fraction, a text for the phase and the seconds left.
 * of() lets ofStage() choose the formula by pipeline stage, and the later stages build on copied()
 * and checked(), so that a card pulled halfway does not look complete. Estimates are the bytes
 * left divided by the measured speed. Nothing is kept between calls; everything comes from the
 * CardState passed in.
 */
#include "Components/CardProgress.h"

#include "Design/Fmt.h"

namespace {

// Without a measured speed there is no estimate, which also avoids a division by zero.
std::optional<double> secondsFor(double bytes, double speed) {
    return speed > 0 ? std::optional(bytes / speed) : std::nullopt;
}

// What is left to copy, and then one pass over everything to check it.
std::optional<double> copySeconds(const CardState& card, const CopyProgress& progress) {
    const quint64 onCard = card.prepared ? card.prepared->scan.totalBytes() : progress.bytesTotal;
    const double copy = (1 - progress.fraction()) * double(progress.bytesTotal);
    // The pass of checking is at least as large as the card. With 100 GB on it, a job of 100 GB
    // half done and 0.5 GB per second, 50 + 100 GB are left, so 300 seconds.
    return secondsFor(copy + double(std::max(onCard, progress.bytesTotal)), progress.bytesPerSecond);
}

// The drives and the card are read at the same time: the slower one counts.
std::optional<double> checkSeconds(const CopyProgress& progress) {
    const auto drives =
        secondsFor((1 - progress.fraction()) * double(progress.bytesTotal), progress.bytesPerSecond);
    if (progress.cardBytesTotal == 0) return drives.value_or(0);
    // The counts are unsigned: more bytes done than planned would wrap around to a huge rest in
    // the subtraction below.
    const quint64 done = std::min(progress.cardBytesDone, progress.cardBytesTotal);
    const auto card = secondsFor(double(progress.cardBytesTotal - done), progress.cardBytesPerSecond);
    // If only one side has a speed yet, its estimate stands alone; with neither there is none.
    return drives && card ? std::max(drives, card) : drives ? drives : card;
}

// Relies on the order of JobPhase: a phase inserted between these two counts as checking.
bool isOfCheck(const CopyProgress& progress) {
    return progress.phase >= JobPhase::verifying && progress.phase <= JobPhase::finalCheck;
}

// Whether the copy ended before anything was checked.
bool isBrokenOff(const CardState& card) {
    // The phase gives it away: the card is at one of the closing stages while its job still stands
    // at copying. Callers must make sure that progress is set.
    const bool isEnding = card.stage == PipelineStage::mhl || card.stage == PipelineStage::reports;
    return isEnding && card.progress->phase == JobPhase::copying;
}

// Whether a drive has dropped out of the copy whose clips are tested now.
bool lacksACopy(const CardState& card) {
    // An empty list of destinations is not taken as a lost copy. With two drives prepared and one
    // in the list, 1 < 2 tells that one is gone.
    const qsizetype copies = card.progress->perDestination.size();
    return copies > 0 && card.prepared && copies < card.prepared->destinations.size();
}

}  // namespace

// Without progress the stage decides alone, by its order in the enum: everything after copying
// counts as copied. During the copy, or when it broke off, the fraction of the job is the answer.
double CardProgress::copied(const CardState& card) {
    if (!card.progress) return card.stage > PipelineStage::copying ? 1 : 0;
    const CopyProgress& progress = *card.progress;
    if (card.stage <= PipelineStage::copying || isBrokenOff(card)) return progress.fraction();
    const double onCard = card.prepared ? double(card.prepared->scan.totalBytes()) : 0;
    if (onCard == 0 || !isOfCheck(progress)) return 1;
    // Only what was read is checked.
    if (progress.cardBytesTotal > 0) return std::min(1.0, double(progress.cardBytesTotal) / onCard);
    // The total of the check is taken as the sum over the drives, so it is divided by their
    // number. With 100 GB on the card, two drives and 100 GB to check, half was copied. At least
    // one drive is assumed, to keep the divisor above zero.
    const auto drives = double(std::max<qsizetype>(1, progress.perDestination.size()));
    return std::min(1.0, double(progress.bytesTotal) / (onCard * drives));
}

// Can't exceed copied(): with 0.6 copied and the check half done it is 0.3. Once the phase is no
// longer one of checking, all that was copied counts as read back.
double CardProgress::checked(const CardState& card) {
    if (card.stage <= PipelineStage::copying || (card.progress && isBrokenOff(card))) return 0;
    return copied(card) * (card.progress && isOfCheck(*card.progress) ? card.progress->fraction() : 1);
}

namespace {

CardProgress ofStage(const CardState& card) {
    // Has to come first, since the cases below use the progress without asking again.
    if (!card.progress) return {.phase = ui(u"Vorbereiten"_s, u"Preparing"_s)};
    const CopyProgress& progress = *card.progress;
    const double done = progress.fraction();
    switch (card.stage) {
        case PipelineStage::preflight:
        case PipelineStage::copying:
            return {.fraction = done / 2,
                    .phase = ui(u"Kopieren"_s, u"Copying"_s),
                    .secondsLeft = copySeconds(card, progress)};
        case PipelineStage::verifying: {
            const double read = progress.cardBytesTotal > 0 ? progress.cardFraction() : done;
            // Drives and card are read side by side, so the one that lags sets the pace. With all
            // copied, drives at 0.6 and card at 0.4, the bar stands at 0.7.
            return {.fraction = CardProgress::copied(card) * (1 + std::min(done, read)) / 2,
                    .phase = ui(u"Prüfen"_s, u"Verifying"_s),
                    .secondsLeft = checkSeconds(progress)};
        }
        case PipelineStage::secondRead:
            return {
                .fraction = CardProgress::copied(card) * (1 + done) / 2,
                .phase = ui(u"Karte prüfen"_s, u"Checking card"_s),
                .secondsLeft = secondsFor((1 - done) * double(progress.bytesTotal), progress.bytesPerSecond)};
        case PipelineStage::mhl:
        case PipelineStage::reports:
            // A copy that broke off at 0.4 has nothing checked and stays at 0.2, just where the
            // copying stage had left the bar.
            return {
                .fraction = (CardProgress::copied(card) + CardProgress::checked(card)) / 2,
                .phase = ui(u"Abschluss: Prüfliste und Bericht"_s, u"Finishing: checksum list and report"_s)};
        case PipelineStage::analysing: {
            const quint64 bytes = std::min(progress.bytesDone, progress.bytesTotal);
            // The bar of the backup is full by now and the clips are counted in analysis. The text
            // says that the card is backed up only if no drive has dropped out.
            return {.fraction = 1,
                    .phase = lacksACopy(card) ? ui(u"Clips prüfen %1 / %2"_s, u"Checking clips %1 / %2"_s,
                                                   progress.filesDone, progress.filesTotal)
                                              : ui(u"Gesichert. Clips prüfen %1 / %2"_s,
                                                   u"Backed up. Checking clips %1 / %2"_s, progress.filesDone,
                                                   progress.filesTotal),
                    .secondsLeft = secondsFor(double(progress.bytesTotal - bytes), progress.bytesPerSecond),
                    .analysis = done};
        }
        case PipelineStage::detected:
        case PipelineStage::waiting:
        case PipelineStage::done:
        case PipelineStage::failed:
        case PipelineStage::cancelled:
            return {.fraction = card.result ? 1.0 : 0.0};
    }
    return {};
}

}  // namespace

CardProgress CardProgress::of(const CardState& card) {
    // The id is set here for all stages. CombinedProgressBar needs it to notice that another card
    // is shown.
    CardProgress progress = ofStage(card);
    progress.card = card.id;
    return progress;
}
