/*
 * Turns the state of a card into the plain values its row displays, without touching a widget. One
 * function serves cards of the queue, the other those of which no copy began. Both settle roll,
 * camera and visual state first, join them to the line for screen readers, and then add notices
 * and buttons. Later parts read earlier ones, so the order counts. Whatever does not apply stays
 * empty.
 */
#include "CardRows/CardRowContent.h"

#include "Components/CardIdentity.h"
#include "Design/Counts.h"
#include "Design/Fmt.h"
#include "Support/ByteFormat.h"

namespace {

QStringList factsOf(const PreparedCard& card) {
    const QList<ClipRef>& clips = card.plan.card.clips;
    QStringList facts{Counts::clips(clips.size()), ByteFormat::string(card.scan.totalBytes())};
    facts << card.colorProfiles;
    // The frame rate is that of the first clip alone. The tests run from left to right: first()
    // needs a list that is not empty, and the metadata has to be there before its frame rate is
    // looked at.
    if (!clips.isEmpty() && clips.first().meta && clips.first().meta->formatFps)
        facts << *clips.first().meta->formatFps;
    return facts;
}

// What screen readers say of it. Nobody knows the camera before the card was read.
QString headline(const QString& roll, const QString& camera, const CardVisualState& state) {
    QStringList parts{roll, camera, state.word()};
    // Empty parts go, so that no comma stands alone: “A001”, no camera and “Ready” give “A001,
    // Ready”.
    parts.removeAll(QString());
    return parts.join(u", "_s);
}

// Somebody's films on a backup drive look like those on a card without a camera's folders. Once it was copied
// as a card, it can take no backups any more.
bool mayBeBackupDrive(const CardRowState& state) {
    const CardState& card = state.card;
    // The plan below is read from the preparation, so that has to be there. A card that runs, is
    // queued or has a result is past the question.
    if (!state.isDrive || !card.prepared || card.isRunning() || card.result || card.queued) return false;
    const CardPlan& plan = card.prepared->plan;
    return plan.card.family == CardFamily::unknown && !plan.previous;
}

}  // namespace

CardRowContent notCopiedRow(const KnownCard& card, bool isThere, bool hasNamesake,
                            const QString& otherProject) {
    // The caller has to pass a card with a sight: id, camera, date and size are all read from it.
    const CardSight& sight = *card.sight;
    CardRowContent content{.id = sight.id,
                           .kind = symbolOf(CardKind::unknown),
                           .roll = card.name(),
                           .camera = cameraLine(sight.cameraName.value_or(QString()), otherProject),
                           .facts = {Fmt::dateTime(sight.seenAt)},
                           .state = CardVisualState::of(card.standing),
                           .buttons = {removeButton()}};
    // A total of zero bytes is not shown. Any other goes in front, so the facts read size, then
    // date.
    if (const quint64 size = sight.totalBytes()) content.facts.prepend(ByteFormat::string(size));
    content.headline = headline(content.roll, content.camera, content.state);
    // The notices of this row have fixed ids: 0 for the reason, 2 for the request to insert the
    // card, 1 for the namesake. Each keeps its own, whichever of the others are there.
    if (card.standing.reason)
        content.notices << Notice{
            .id = 0, .text = card.standing.reason->current(), .color = DS::error, .font = DS::body};
    if (isThere)
        content.buttons << copyAnywayButton();
    else
        content.notices << Notice{.id = 2,
                                  .text = ui(u"Zum Kopieren bitte noch einmal einstecken."_s,
                                             u"To copy it, please insert it once more."_s)};
    if (hasNamesake)
        content.notices << Notice{
            .id = 1,
            .text = ui(u"Heute heißt noch eine Karte so."_s, u"Another card has the same name today."_s)};
    return content;
}

CardRowContent cardRow(const CardRowState& state) {
    const CardState& card = state.card;
    // Visual state and the notice about a doubtful card both come from this one standing, so they
    // cannot contradict each other.
    const CardStanding standing = state.standing.value_or(standingOf(card));
    CardRowContent content{.id = card.id,
                           .kind = symbolOf(CardKind::unknown),
                           .roll = card.roll(),
                           .camera = card.cameraName(),
                           .volume = card.volumeName(),
                           .state = CardVisualState::of(standing)};
    if (card.prepared) {
        const CardPlan& plan = card.prepared->plan;
        content.kind = symbolOf(plan.card.kind);
        content.camera = cameraLine(card.cameraName(), plan.model);
    }
    // Facts and details wait while the card is being read. Symbol and model above are taken from
    // the plan even then.
    if (card.prepared && !isBeingRead(card)) {
        content.facts = factsOf(*card.prepared);
        content.details = cardDetails(card, state.global, state.lockTestedModels);
    }
    // Adds the other project to a line that may already hold the model. The headline starts again
    // from the bare camera name and so leaves the model out.
    content.camera = cameraLine(content.camera, state.otherProject);
    content.headline =
        headline(content.roll, cameraLine(card.cameraName(), state.otherProject), content.state);
    content.progress = copyBars(card, state.volumes);
    content.notices = cardNotices(card, state.now, state.isAutomationOn);
    // A doubtful standing has to bring its reason, since the text is read from it directly.
    if (standing.situation == CardSituation::doubtful)
        content.notices << Notice{.id = -1,  // none of the card's own
                                  .text = standing.reason->current(),
                                  .symbol = Symbol::warning,
                                  .color = DS::warn};
    content.existingCopies = existingCopies(card);
    content.existingFolder = existingFolder(card);
    // With exactly one destination the text names it, so that the user learns in time that there
    // will be a single copy. With none or several it gives only the seconds.
    if (card.countdown && card.stage == PipelineStage::waiting)
        content.countdown =
            card.prepared && card.prepared->destinations.size() == 1
                ? ui(u"Kopie startet in %1 s, nur auf „%2“"_s, u"Copy starts in %1 s, only to “%2”"_s,
                     *card.countdown, card.prepared->destinations.first().destination.name)
                : ui(u"Kopie startet in %1 s"_s, u"Copy starts in %1 s"_s, *card.countdown);
    content.canTest = state.canTest;
    content.buttons = cardButtons(card);
    // Has to come after the buttons are set: the text quotes the first of them, and first() needs
    // a list that is not empty.
    if (mayBeBackupDrive(state) && !content.buttons.isEmpty())
        content.notices << Notice{
            .id = -2,
            .text = ui(
                u"Ist das eine Platte für deine Sicherungen? Dann „%1“ anklicken und danach oben „Als Ziel nehmen“."_s,
                u"Is this a drive for your backups? Then click “%1”, and after that “Use as destination” above."_s,
                content.buttons.first().text),
            .symbol = Symbol::drive,
            .color = DS::warn};
    return content;
}
