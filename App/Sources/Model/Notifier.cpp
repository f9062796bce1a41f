/*
 * Turns what happened to a card into a desktop notice, a push message, a tone and a spoken
 * sentence. For a finished card, finished() picks one of three builders by the card's standing,
 * and the Message it returns feeds the notice, the push and the speech alike. A blocked card is
 * told by push alone, a detected one by tone and, if it was found at launch, by a notice. The
 * settings are asked at the moment of each tone or sentence, so a change counts from the next one
 * on.
 */
#include "Model/Notifier.h"

#include <QGuiApplication>
#include <QTimer>

#include "Design/Fmt.h"
#include "Model/AppSettings.h"
#include "Model/Tones.h"
#include "Platform/Notices.h"
#include "Support/ByteFormat.h"
#include "Support/IssueCode.h"
#include "Support/NumberWords.h"
#include "Support/Numbers.h"

namespace {

// Runs from the start of the copy to the end of the verification, or to the end of the copy if
// there is no verification: started at 0, copied at 600 and verified at 900 gives 900, without the
// last 600. Without a start or without both ends it is 0.
double secondsTaken(const JobState& job) {
    const auto end = job.verifyEnded ? job.verifyEnded : job.copyEnded;
    return job.copyStarted && end ? (*end - *job.copyStarted).count() : 0;
}

bool saysNoSpace(const Issue& issue) {
    return issue.is("space") || issue.is("fixed-full");
}

// Either sign is enough: a destination that ran full, or an issue about space in the record.
bool driveWasFull(const PipelineResult& result) {
    return std::ranges::any_of(result.job.destinations, &DestinationState::ranFull) ||
           std::ranges::any_of(result.record.issues, saysNoSpace);
}

}  // namespace

Notifier::Notifier(const AppSettings& settings) : settings(settings) {}

void Notifier::detected(const CardState& card) {
    if (settings.soundOn()) Tones::play(Tones::Kind::detected);
    if (!card.foundAtLaunch) return;
    post(ui(u"Karte beim Start gefunden"_s, u"Card found at launch"_s),
         ui(u"„%1“ war schon eingesteckt, als Vasterline startete. Bitte prüfen und starten."_s,
            u"“%1” was inserted before Vasterline started. Please check and start it."_s,
            card.volume ? card.volume->name : QString()));
}

void Notifier::finished(const PipelineResult& result, const CardStanding& card) {
    const CardRecord& record = result.record;
    const bool mayBeFormatted = isSafe(card.situation);
    // Notices still count as backed up. Only a card that is not makes the notice critical, plays
    // the error tone and has it repeated.
    const bool isBackedUp = mayBeFormatted || card.situation == CardSituation::notices;
    const Message message = mayBeFormatted ? safe(result)
                            : isBackedUp   ? withNotices(record)
                                           : notSafe(result, card);
    post(message.title, message.body, !isBackedUp);
    // The tag is made from the roll, so that a later result for the same roll replaces this one;
    // blocked() has a prefix of its own and leaves it alone.
    if (push) push(message.kind, message.title, message.body, u"card-"_s + record.roll);
    if (settings.soundOn()) Tones::play(isBackedUp ? Tones::Kind::safe : Tones::Kind::error);
    if (settings.speechOn()) Notices::speak(message.sentence, rawValue(uiLanguage()));
    if (!isBackedUp) repeatError();
}

Notifier::Message Notifier::safe(const PipelineResult& result) {
    const CardRecord& record = result.record;
    return {Push::cardSafe, ui(u"%1 darf formatiert werden"_s, u"%1 is safe to format"_s, record.roll),
            ui(u"%1 Kopien geprüft · %2 · %3"_s, u"%1 copies verified · %2 · %3"_s, record.driveCount(),
               ByteFormat::string(record.totalBytes), Fmt::duration(secondsTaken(result.job))),
            ui(u"%1, gesichert. Darf formatiert werden."_s, u"%1, backed up. Safe to format."_s,
               spoken(record.roll))};
}

Notifier::Message Notifier::withNotices(const CardRecord& record) {
    const auto notices = std::ranges::count_if(
        record.issues, [](const Issue& issue) { return issue.severity >= Severity::warning; });
    QStringList first;
    // QList::first(n) must not ask for more than the list holds, hence the minimum: five issues
    // give two messages, a single one gives one, none an empty body.
    for (const Issue& issue : record.issues.first(std::min<qsizetype>(record.issues.size(), 2)))
        first << issue.message.current();
    return {Push::needsAttention,
            ui(u"%1 gesichert, %2 Hinweise"_s, u"%1 backed up, %2 notices"_s, record.roll, notices),
            first.join(u", "_s),
            ui(u"%1 gesichert, mit Hinweisen."_s, u"%1 backed up, with notices."_s, spoken(record.roll))};
}

Notifier::Message Notifier::notSafe(const PipelineResult& result, const CardStanding& card) {
    const CardRecord& record = result.record;
    // The order decides: a full drive is named even if other things went wrong too. A record that
    // is fine by itself, or only awaits a restored clip, needs attention and is not reported as a
    // failed copy.
    return {driveWasFull(result)                                   ? Push::driveFull
            : record.safeToFormat() || record.awaitsRestoredClip() ? Push::needsAttention
                                                                   : Push::copyFailed,
            ui(u"%1 nicht formatieren"_s, u"Do not format %1"_s, record.roll),
            card.reason ? card.reason->current() : QString(),
            ui(u"Achtung, %1 nicht formatieren."_s, u"Attention, do not format %1."_s, spoken(record.roll))};
}

// Nobody may have been near.
void Notifier::repeatError() {
    // With `this` as context, the timer does nothing once the notifier is gone. Setting and window
    // are looked at when the minute is over, so somebody who has come back to the program by then
    // is not disturbed.
    QTimer::singleShot(std::chrono::minutes(1), this, [this] {
        if (settings.soundOn() && QGuiApplication::applicationState() != Qt::ApplicationActive)
            Tones::play(Tones::Kind::error);
    });
}

void Notifier::blocked(const CardState& card, const QList<Issue>& issues) {
    if (!push) return;
    const QString name = card.prepared ? card.prepared->plan.roll
                         : card.volume ? card.volume->name
                                       : ui(u"Karte"_s, u"Card"_s);
    const QString tag = u"blocked-"_s + name;
    // A lack of space wins wherever it stands in the list. Otherwise the first issue gives the
    // reason, or the card's own message if there are no issues.
    if (const auto full = std::ranges::find_if(issues, saysNoSpace); full != issues.end())
        return push(Push::driveFull, ui(u"Zu wenig Platz für %1"_s, u"Not enough space for %1"_s, name),
                    full->message.current(), tag);
    const LText reason = issues.isEmpty() ? card.message.value_or(LText()) : issues.first().message;
    push(Push::needsAttention, ui(u"%1 braucht dich"_s, u"%1 needs you"_s, name), reason.current(), tag);
}

void Notifier::post(const QString& title, const QString& body, bool critical) {
    Notices::post(title, body, critical);
}

QString Notifier::spoken(const QString& roll) {
    // The first character is cut off and the rest read as a number, which drops leading zeros:
    // "007" becomes 7. If the rest is no whole number, the roll is returned unchanged.
    const auto number = Numbers::whole(QStringView(roll).mid(1));
    return number ? roll.first(1) + u' ' + numberInWords(*number, uiLanguage()) : roll;
}
