/*
 * Turns a prepared card into the facts, issues and options that the panel shows, and carries typed
 * text back into the plan's overrides. cardDetails requires card.prepared to be set, because it
 * and its helpers dereference it without asking. facts builds the lines in the order they are
 * listed and takes the one about earlier copies from historyOf. applyEdit is the way back for
 * camera, roll and day.
 */
#include "CardRows/CardDetails.h"

#include "Design/Fmt.h"
#include "Support/ByteFormat.h"

namespace {

using Fact = CardDetails::Fact;

// A resumed copy takes precedence over a previous one, so at most one history line results. A card
// with a known backup gets none unless it is resumed.
std::optional<Fact> historyOf(const CardState& card) {
    const CardPlan& plan = card.prepared->plan;
    if (plan.resumed)
        return Fact{.id = Fact::history,
                    .label = ui(u"Wird fortgesetzt"_s, u"Resumed"_s),
                    .value = ui(u"%1 von %2 Dateien liegen schon auf den Platten"_s,
                                u"%1 of %2 files are already on the drives"_s, plan.resumed->matchedFiles,
                                plan.resumed->totalFiles)};
    if (!plan.previous || card.knownBackup()) return std::nullopt;
    return Fact{.id = Fact::history,
                .label = ui(u"Schon gesichert"_s, u"Already backed up"_s),
                .value = ui(u"gleiche Karte wie %1; kopiert wird nur, was auf den Zielen fehlt"_s,
                            u"same card as %1; only what is missing on the destinations is copied"_s,
                            plan.previous->roll)};
}

QList<Fact> facts(const CardState& card, bool isEditable) {
    // A prepared card that is back in the detected stage still carries its old plan. The flag
    // keeps CardFactRow from putting these old values back into its fields.
    const bool isOutdated = card.stage == PipelineStage::detected;
    const PreparedCard& prepared = *card.prepared;
    const CardPlan& plan = prepared.plan;
    QList<Fact> facts{
        {.id = Fact::card,
         .label = ui(u"Karte"_s, u"Card"_s),
         .value = (plan.model.isEmpty() ? displayName(plan.card.family) : plan.model) + u" · "_s +
                  label(plan.card.kind).current()},
        {.id = Fact::camera,
         .label = ui(u"Kamera"_s, u"Camera"_s),
         .value = plan.cameraName,
         .isEditable = isEditable,
         .isOutdated = isOutdated},
        {.id = Fact::roll,
         .label = ui(u"Rolle"_s, u"Roll"_s),
         .value = plan.roll,
         .isEditable = isEditable,
         .isOutdated = isOutdated},
        {.id = Fact::day,
         .label = ui(u"Drehtag"_s, u"Shoot day"_s),
         .value = QString::number(plan.dayNumber),
         .suffix = u" · "_s + Fmt::day(plan.day),
         .isEditable = isEditable,
         .isOutdated = isOutdated},
        {.id = Fact::clips,
         .label = u"Clips"_s,
         .value = ui(u"%1 · %2 · %3 Dateien"_s, u"%1 · %2 · %3 files"_s, plan.card.clips.size(),
                     ByteFormat::string(prepared.scan.totalBytes()), prepared.scan.files.size())}};
    if (prepared.mediaFormat)
        facts << Fact{.id = Fact::format, .label = u"Format"_s, .value = *prepared.mediaFormat};
    if (!prepared.colorProfiles.isEmpty())
        facts << Fact{.id = Fact::colours,
                      .label = ui(u"Farbprofil"_s, u"Colour profile"_s),
                      .value = prepared.colorProfiles.join(u", "_s)};
    // destination is the last enumerator, so counting up from it cannot collide with another fact.
    // With two targets the ids are 8 and 9, and 9 has no name of its own.
    int id = Fact::destination;
    for (const QString& path : prepared.targetPaths())
        facts << Fact{
            .id = id++, .label = ui(u"Ziel"_s, u"Destination"_s), .value = Fmt::path(path, 72), .help = path};
    if (const auto history = historyOf(card)) facts << *history;
    return facts;
}

// toLongLong accepts surrounding spaces, so the comparison with the trimmed text is what rejects
// them. "12" gives 12, while " 12", "12a" and an empty text give nothing.
std::optional<qint64> wholeNumber(const QString& text) {
    bool isNumber = false;
    const qint64 number = text.toLongLong(&isNumber);
    return isNumber && text == text.trimmed() ? std::optional(number) : std::nullopt;
}

}  // namespace

CardDetails cardDetails(const CardState& card, const GlobalSettings& global,
                        const QStringList& lockTestedModels) {
    const CardPlan& plan = card.prepared->plan;
    // While it is planned again after an edit, the fields stay: somebody may be typing in the next one.
    const bool waits = card.stage <= PipelineStage::waiting;
    // A queued card still counts as waiting and keeps its options below, but its facts can no
    // longer be edited.
    CardDetails details{.facts = facts(card, waits && !card.queued)};
    // Issues of the plan come before those of the preflight, and mere information is left out.
    for (const Issue& issue : plan.issues + card.prepared->preflight.issues)
        if (issue.severity != Severity::info) details.issues << issue;
    if (!waits) return details;

    // A choice made for this card wins over the global setting, also when it is false. With
    // lockCard unset and lockCards true, the lock is on.
    CardDetails::Options options{.lock = card.options.lockCard.value_or(global.lockCards),
                                 .eject = card.options.ejectCard.value_or(global.ejectCards)};
    // An empty model gives no warning, since there is no name to look up or to show.
    if (options.lock && !plan.model.isEmpty() && !lockTestedModels.contains(plan.model))
        options.lockWarning = ui(u"Wirkung bei diesem Modell (%1) nicht geprüft."_s,
                                 u"Effect on this model (%1) not tested."_s, plan.model);
    details.options = options;
    return details;
}

// Other facts are ignored. Text that is not a whole number clears the day override instead of
// keeping the earlier number.
void applyEdit(PlanOverrides& overrides, CardDetails::Fact::Id field, const QString& text) {
    if (field == Fact::camera) overrides.cameraName = text;
    if (field == Fact::roll) overrides.roll = text;
    if (field == Fact::day) overrides.dayNumber = wholeNumber(text);
}
