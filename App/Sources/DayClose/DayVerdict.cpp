#include "DayClose/DayVerdict.h"

#include "Cards/ShootDay.h"
#include "Design/Fmt.h"
#include "History/History.h"
#include "Support/Paths.h"

namespace {

// What is left to do for a card, the worst last.
enum class Lack {
    toFormat,  // it is backed up, but may not be formatted yet
    leftOut,   // somebody did not want it copied, or it was inserted by mistake
    backup,
};

struct Finding {
    QString card;
    Lack lack = Lack::backup;
    QString reason;
};
using Findings = QList<Finding>;

class Judge {
public:
    explicit Judge(const DayAtItsEnd& day) : day(day) {}

    Findings findings() {
        for (const DayAtItsEnd::Card& card : day.cards) judge(card);
        for (qsizetype index = 0; index < day.queue.size(); ++index) judge(index);
        for (const QString& disk : day.heldBack)
            add(ui(u"Karte (%1)"_s, u"card (%1)"_s, disk), Lack::backup,
                ui(u"nicht eingehängt und nicht kopiert"_s, u"not mounted, not copied"_s));
        for (const QString& disk : day.silent)
            add(disk, Lack::backup,
                ui(u"antwortet nicht, vielleicht eine Karte"_s, u"does not respond, maybe a card"_s));
        for (const QString& disk : day.unread)
            add(disk, Lack::leftOut,
                ui(u"ließ sich nicht lesen und wurde entfernt, vielleicht eine Karte"_s,
                   u"could not be read and was removed, maybe a card"_s));
        return found;
    }

private:
    // Two cards may have the same name, and one card may be in the history and in the queue.
    void add(const QString& card, Lack lack, const QString& reason) {
        const auto known = std::ranges::find(found, card, &Finding::card);
        if (known == found.end()) {
            found.append({card, lack, reason});
        } else if (lack > known->lack) {
            *known = {card, lack, reason};
        }
    }

    void judge(const DayAtItsEnd::Card& card) {
        const CardRecord& record = card.record;
        const auto lacks = [&](Lack lack, const QString& reason) { add(record.roll, lack, reason); };
        const bool hasNothing = record.copies.isEmpty() && !record.earlierCopies;
        if (record.status == CardStatus::copying)
            return lacks(Lack::backup, ui(u"noch nicht fertig kopiert"_s, u"not copied completely yet"_s));
        if (hasNothing && card.wasStopped)
            return lacks(Lack::leftOut, ui(u"Kopie abgebrochen"_s, u"copy stopped"_s));
        if (record.copies.isEmpty()) return lacks(Lack::backup, ui(u"nicht kopiert"_s, u"not copied"_s));
        if (const auto damage = damageOf(record)) return lacks(Lack::backup, *damage);
        if (!record.isBackedUp()) return lacks(Lack::backup, record.notSafeReason()->current());
        if (const auto problem = checkProblem(record)) return lacks(Lack::backup, *problem);
        if (card.state == CardVisualState::copiesMissing)
            return lacks(Lack::backup, ui(u"Eine Kopie liegt nicht mehr auf der Platte."_s,
                                          u"A copy is no longer on its drive."_s));
        if (const auto reason = record.notSafeReason()) return lacks(Lack::toFormat, reason->current());
        if (card.state == CardVisualState::error)
            lacks(Lack::backup, ui(u"kam mit neuen Clips zurück, die nicht kopiert sind"_s,
                                   u"came back with new clips that are not copied"_s));
    }

    // On which drive the check found what is wrong.
    std::optional<QString> damageOf(const CardRecord& record) const {
        for (const auto& check : day.check.checks)
            if (check.record == record.id && (check.root ? !check.passed() : check.isFolderGone))
                return u"%1: %2"_s.arg(check.drive, check.finding().current());
        return std::nullopt;
    }

    // What else the check says against a card, if only that it has not seen it as it is now.
    std::optional<QString> checkProblem(const CardRecord& record) const {
        bool wasChecked = false, wasFound = false;
        for (const auto& check : day.check.checks) {
            if (check.record != record.id) continue;
            const bool isCurrent = std::ranges::any_of(record.copies, [&](const VerifiedCopy& copy) {
                return copy.place().isSameAs(check.copy.place()) && copy.verifiedAt == check.copy.verifiedAt;
            });
            wasChecked |= isCurrent;
            wasFound |= isCurrent && check.root;
        }
        if (!wasChecked) return ui(u"kam erst nach der Prüfung dazu"_s, u"came after the check"_s);
        if (!wasFound)
            return ui(u"keine ihrer Platten war angeschlossen"_s, u"none of its drives was connected"_s);
        for (const QString& path : day.check.crossMismatches)
            if (path.startsWith(record.roll + u'/'))
                return ui(u"Die Kopien unterscheiden sich."_s, u"The copies differ."_s);
        return std::nullopt;
    }

    // Cards that never got a record, or are about to get one.
    void judge(qsizetype index) {
        const CardState& card = day.queue[index];
        const QString insertedOn = ShootDay::day(card.insertedAt, QTimeZone::systemTimeZone());
        // Those that are done with stay in the queue for as long as the application runs. The last card of a
        // night may be inserted in the morning, and may never have been read.
        const bool isOfDay = insertedOn == day.day ||
                             (card.prepared ? card.prepared->plan.day == day.day : insertedOn > day.day);
        const auto lacks = [&](Lack lack, const QString& reason) { add(nameOf(card), lack, reason); };
        if (card.result) {
            // Of another day, else it is among the day's cards.
            const CardRecord& record = card.result->record;
            const bool isListed = std::ranges::any_of(
                day.cards, [&](const DayAtItsEnd::Card& listed) { return listed.record.id == record.id; });
            if (!isListed && isOfDay && record.projectID == day.project && !record.isBackedUp() &&
                card.stage != PipelineStage::cancelled)
                lacks(Lack::backup, record.notSafeReason()->current());
            return;
        }
        if (card.prepared) {
            const ScanResult& scan = card.prepared->scan;
            const bool isWhole = scan.unreadable.isEmpty();  // else it may hold more than anybody knows
            if (scan.files.isEmpty() && isWhole) return;     // there is nothing on it
            // The next day has begun. A camera's clock alone does not say so.
            if (card.prepared->plan.day > day.day && insertedOn > day.day) return;
            const bool isBackupThere = !card.backup || !card.backup->dataMissing();
            if (isWhole && card.prepared->plan.unchangedSafeRecord() && isBackupThere) return;
            // Its record tells what is left to do.
            if (isWhole && isBackedUpToday(card.prepared->plan)) return;
        }
        if (card.stage == PipelineStage::cancelled) {
            if (!isOfDay || wasSeenAgain(index)) return;
            return lacks(Lack::leftOut, ui(u"nicht kopiert"_s, u"not copied"_s));
        }
        lacks(Lack::backup,
              card.isRunning() ? ui(u"wird noch kopiert"_s, u"is still being copied"_s)
                               : ui(u"steckt noch und ist nicht kopiert"_s, u"is inserted but not copied"_s));
    }

    bool isBackedUpToday(const CardPlan& plan) const {
        return plan.isUnchanged() && std::ranges::any_of(day.cards, [&](const DayAtItsEnd::Card& card) {
                   return card.record.id == plan.previous->id && card.record.isBackedUp();
               });
    }

    // What became of the card since says more: it was inserted once more, or its record tells. But only of
    // what it held then: the camera may have gone on with it before, or formatted it in between.
    bool wasSeenAgain(qsizetype index) const {
        const CardState& card = day.queue[index];
        const auto uuidOf = [](const CardState& card) {  // a folder that was added by hand has none
            return card.volume ? card.volume->uuid : std::nullopt;
        };
        const auto uuid = uuidOf(card);
        // Without a UUID only its files tell which one it was.
        if (!uuid && (!card.prepared || !card.prepared->scan.unreadable.isEmpty())) return false;
        const auto isIn = [&](const QMap<QString, quint64>& files) {
            return includes(files, card.prepared->scan.sizes());
        };
        const auto tells = [&](const CardRecord& record) {
            if (card.prepared)
                return isIn(record.files) || (record.startedFiles && isIn(*record.startedFiles));
            return record.createdAt > card.insertedAt ||
                   std::ranges::any_of(record.copies, [&](const VerifiedCopy& copy) {
                       return copy.verifiedAt > card.insertedAt;
                   });
        };
        const auto isLaterSight = [&](const CardState& other) {
            if (uuidOf(other) != uuid || (!uuid && other.mountPath != card.mountPath)) return false;
            if (other.result) return tells(other.result->record);
            return other.prepared && (!card.prepared || isIn(other.prepared->scan.sizes()));
        };
        return std::any_of(day.queue.begin(), day.queue.begin() + index, isLaterSight) ||
               std::ranges::any_of(day.cards, [&](const DayAtItsEnd::Card& listed) {
                   return listed.record.cardVolumeUUID == uuid && tells(listed.record);
               });
    }

    // One that could not be read is known by its volume.
    QString nameOf(const CardState& card) const {
        if (card.prepared || card.result) return card.roll();
        if (!card.volume) return Paths::name(card.mountPath);
        for (const DayAtItsEnd::Card& known : day.cards)
            if (card.volume->uuid && known.record.cardVolumeUUID == card.volume->uuid)
                return known.record.roll;
        return card.volume->name;
    }

    const DayAtItsEnd& day;
    Findings found;
};

// "A001, A002 und 9 weitere": the banner can be read from the door.
QString names(const Findings& findings, Lack lack) {
    constexpr qsizetype most = 6;
    QStringList cards;
    for (const Finding& finding : findings)
        if (finding.lack == lack) cards << finding.card;
    if (cards.size() <= most) return cards.join(u", "_s);
    return ui(u"%1 und %2 weitere"_s, u"%1 and %2 more"_s, QStringList(cards.mid(0, most - 1)).join(u", "_s),
              cards.size() - most + 1);
}

}  // namespace

DayVerdict dayVerdict(const DayAtItsEnd& day) {
    const Findings findings = Judge(day).findings();
    DayVerdict verdict;
    for (const Finding& finding : findings) verdict.reasons << u"%1: %2"_s.arg(finding.card, finding.reason);
    const auto lacks = [&](Lack lack) {
        return std::ranges::find(findings, lack, &Finding::lack) != findings.end();
    };

    if (lacks(Lack::backup)) {
        verdict.title = ui(u"Tag nicht vollständig gesichert: %1"_s, u"Day not completely backed up: %1"_s,
                           names(findings, Lack::backup));
    } else if (!day.check.passed() || day.cards.isEmpty() || day.isHistoryLost) {
        verdict.title = ui(u"Tag nicht vollständig gesichert"_s, u"Day not completely backed up"_s);
        for (const Issue& issue : day.check.issues)
            if (issue.severity == Severity::error) verdict.reasons << issue.message.current();
    } else if (lacks(Lack::leftOut)) {
        verdict.state = CardVisualState::warning;
        verdict.title =
            ui(u"Tag gesichert, außer %1."_s, u"Day backed up, except %1."_s, names(findings, Lack::leftOut));
    } else if (!day.missing.isEmpty()) {
        verdict.state = CardVisualState::warning;
        verdict.title =
            ui(u"Tag gesichert. Fehlt noch eine Karte?"_s, u"Day backed up. Is a card missing?"_s);
    } else if (lacks(Lack::toFormat)) {
        verdict.state = CardVisualState::warning;
        verdict.title = ui(u"Tag gesichert. Noch nicht formatieren: %1"_s,
                           u"Day backed up. Do not format yet: %1"_s, names(findings, Lack::toFormat));
    } else {
        verdict.state = CardVisualState::safe;
        verdict.title = day.areDrivesOut ? ui(u"Tag gesichert. Beide Platten können abgezogen werden."_s,
                                              u"Day backed up. Both drives can be unplugged."_s)
                                         : ui(u"Tag gesichert."_s, u"Day backed up."_s);
    }
    verdict.reasons << day.missing;
    if (day.isHistoryLost)
        verdict.reasons << ui(
            u"Verlauf oder Projekte waren beschädigt: Karten, die vorher kopiert wurden, sind nicht geprüft."_s,
            u"History or projects were damaged: cards that were copied before are not checked."_s);
    if (!day.check.notConnected.isEmpty())
        verdict.reasons << ui(u"Nicht angeschlossen und nicht geprüft: %1"_s,
                              u"Not connected and not checked: %1"_s, day.check.notConnected.join(u", "_s));
    return verdict;
}
