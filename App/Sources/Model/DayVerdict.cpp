#include "Model/DayVerdict.h"

#include "Design/Fmt.h"
#include "Projects/ProjectStore.h"

namespace {

// What is left to do for a card, the worst last.
enum class Lack {
    toFormat,  // it is backed up, but may not be formatted yet
    check,     // it is backed up, but the day's check has not seen it as it is now
    leftOut,   // somebody did not want it copied, or it was inserted by mistake
    backup,
};

struct Finding {
    QString card;
    Lack lack = Lack::backup;
    QString reason;
    bool isEarlier = false;  // it is of a day before: who works with one drive has many
};
using Findings = QList<Finding>;

// What the check has found on the drives comes first: it is newer than what is stored. The card's situation
// says the rest.
class Judge {
public:
    explicit Judge(const DayAtItsEnd& day) : day(day) {}

    // Cards of earlier days are no part of this one, and named as exceptions.
    std::optional<Finding> finding(const KnownCard& card) const {
        auto finding = lackOf(card);
        if (!card.isEarlier || !finding) return finding;
        finding->lack = Lack::leftOut;
        finding->isEarlier = true;
        return finding;
    }

private:
    std::optional<Finding> lackOf(const KnownCard& card) const {
        const auto lacks = [&](Lack lack, const QString& reason) {
            return std::optional(Finding{nameOf(card, day.others), lack, reason});
        };
        if (isEmpty(card)) return std::nullopt;
        const bool isCopied = isAsItsRecord(card);
        if (isCopied)
            if (const auto damage = damageOf(*card.record)) return lacks(Lack::backup, *damage);
        const CardStanding standing =
            isCopied && isInsertedAgain(card) ? standingOf(*card.record) : card.standing;
        const auto reason = [&](const QString& otherwise) {
            return standing.reason ? standing.reason->current() : otherwise;
        };
        switch (standing.situation) {
            case CardSituation::reading:
            case CardSituation::searching:
            case CardSituation::found:
            case CardSituation::waiting:
            case CardSituation::countdown:
            case CardSituation::queued:
            case CardSituation::blocked:
                return lacks(Lack::backup, reason(ui(u"steckt noch und ist nicht kopiert"_s,
                                                     u"is inserted but not copied"_s)));
            case CardSituation::copying:
            case CardSituation::checking:
            case CardSituation::testing:
            case CardSituation::reporting:
                return lacks(Lack::backup, ui(u"wird noch kopiert"_s, u"is still being copied"_s));
            case CardSituation::leftOut:
            case CardSituation::removed:
                return lacks(Lack::leftOut, reason(ui(u"nicht kopiert"_s, u"not copied"_s)));
            case CardSituation::incomplete:
                if (card.record && card.record->awaitsRestoredClip())
                    return lacks(Lack::toFormat,
                                 reason(ui(u"noch nicht formatieren"_s, u"do not format yet"_s)));
                if (card.record && card.record->wasStopped.value_or(false) && card.record->copies.isEmpty() &&
                    !card.record->earlierCopies)
                    return lacks(Lack::leftOut, ui(u"Kopie abgebrochen"_s, u"copy stopped"_s));
                return lacks(Lack::backup, reason(ui(u"nicht kopiert"_s, u"not copied"_s)));
            case CardSituation::copyMissing:
            case CardSituation::holdsMore:
            case CardSituation::unread:
                return lacks(Lack::backup,
                             reason(ui(u"nicht vollständig gesichert"_s, u"not fully backed up"_s)));
            case CardSituation::replaced:
                return std::nullopt;
            case CardSituation::known:
            case CardSituation::confirmed:
            case CardSituation::safe:
            case CardSituation::locked:
            case CardSituation::notices:
            case CardSituation::doubtful:  // as all others: it is said once
                break;
        }
        if (card.record)
            if (const auto problem = checkProblem(*card.record)) return lacks(problem->lack, problem->reason);
        if (standing.situation == CardSituation::notices)
            return lacks(Lack::toFormat, reason(ui(u"noch nicht formatieren"_s, u"do not format yet"_s)));
        return std::nullopt;
    }

    // Only a card that waits was read right before: one that was copied keeps no list of its files.
    static bool isEmpty(const KnownCard& card) {
        const CardState* state = card.item ? &card.item->state() : nullptr;
        if (!state || state->stage != PipelineStage::waiting || !state->prepared) return false;
        const ScanResult& scan = state->prepared->scan;
        return scan.files.isEmpty() && scan.unreadable.isEmpty();  // else it may hold more than anybody knows
    }

    // Whether the record of a card speaks for all that is on it.
    static bool isAsItsRecord(const KnownCard& card) {
        if (!card.record || card.record->copies.isEmpty()) return false;
        if (!card.item || card.item->state().result) return true;
        const CardState& state = card.item->state();
        return !state.isRunning() && state.prepared && state.prepared->scan.unreadable.isEmpty() &&
               state.prepared->plan.isUnchanged();
    }

    // It is in its reader, and nothing on it is new: its record tells what is left to do.
    static bool isInsertedAgain(const KnownCard& card) {
        if (!card.item || card.item->state().result || card.standing.situation == CardSituation::copyMissing)
            return false;
        return card.record->isBackedUp() || card.record->awaitsRestoredClip() ||
               card.standing.situation == CardSituation::known;
    }

    // On which drive the check found what is wrong.
    std::optional<QString> damageOf(const CardRecord& record) const {
        for (const auto& check : day.check.checks)
            if (check.record == record.id && (check.root ? !check.passed() : check.isFolderGone))
                return u"%1: %2"_s.arg(check.drive, check.finding().current());
        return std::nullopt;
    }

    // What else the check says against a card, if only that it has not seen it as it is now.
    std::optional<Finding> checkProblem(const CardRecord& record) const {
        if (!day.toCheck.contains(record.id)) return std::nullopt;
        if (day.lost.contains(record.id))
            return Finding{.reason = ui(u"Eine Kopie liegt nicht mehr auf der Platte."_s,
                                        u"A copy is no longer on its drive."_s)};
        bool wasChecked = false, wasFound = false;
        for (const auto& check : day.check.checks) {
            if (check.record != record.id) continue;
            const bool isCurrent = std::ranges::any_of(record.copies, [&](const VerifiedCopy& copy) {
                return copy.place().isSameAs(check.copy.place()) && copy.verifiedAt == check.copy.verifiedAt;
            });
            wasChecked |= isCurrent;
            wasFound |= isCurrent && check.root;
        }
        if (!wasChecked)
            return Finding{.lack = Lack::check,
                           .reason = ui(u"kam erst nach der Prüfung dazu"_s, u"came after the check"_s)};
        if (!wasFound)
            return Finding{.reason = ui(u"keine ihrer Platten war angeschlossen"_s,
                                        u"none of its drives was connected"_s)};
        for (const QString& path : day.check.crossMismatches)
            if (path.startsWith(record.roll + u'/'))
                return Finding{.reason = ui(u"Die Kopien unterscheiden sich."_s, u"The copies differ."_s)};
        return std::nullopt;
    }

    const DayAtItsEnd& day;
};

// "A001, A002 und 9 weitere": the banner can be read from the door.
QString names(const Findings& findings, Lack lack) {
    constexpr qsizetype most = 6;
    QStringList cards;
    for (const Finding& finding : findings)
        if (finding.lack == lack && !cards.contains(finding.card)) cards << finding.card;
    if (cards.size() <= most) return cards.join(u", "_s);
    return ui(u"%1 und %2 weitere"_s, u"%1 and %2 more"_s, QStringList(cards.mid(0, most - 1)).join(u", "_s),
              cards.size() - most + 1);
}

}  // namespace

QString otherProject(const std::optional<QUuid>& project, const std::optional<QUuid>& own,
                     const ProjectStore& projects) {
    const auto known = project && project != own ? projects.project(*project) : std::nullopt;
    return known ? known->name : QString();
}

OtherProjects otherProjects(const QList<KnownCard>& cards, const QUuid& own, const ProjectStore& projects) {
    OtherProjects names;
    for (const KnownCard& card : cards)
        if (const QString name = otherProject(card.project(), own, projects); !name.isEmpty())
            names[*card.project()] = name;
    return names;
}

QString nameOf(const KnownCard& card, const OtherProjects& others) {
    const QString project = others.value(card.project().value_or(QUuid()));
    return project.isEmpty() ? card.name() : u"%1 (%2)"_s.arg(card.name(), project);
}

DayVerdict dayVerdict(const DayAtItsEnd& day) {
    Findings findings;
    const Judge judge(day);
    for (const KnownCard& card : day.cards)
        if (const auto finding = judge.finding(card)) findings << *finding;
    DayVerdict verdict;
    QMap<QString, Findings> earlier;  // by reason
    for (const Finding& finding : findings)
        if (finding.isEarlier)
            earlier[finding.reason] << finding;
        else
            verdict.reasons << u"%1: %2"_s.arg(finding.card, finding.reason);
    for (auto same = earlier.begin(); same != earlier.end(); ++same)
        verdict.reasons << u"%1: %2"_s.arg(names(*same, Lack::leftOut), same.key());
    const auto lacks = [&](Lack lack) {
        return std::ranges::find(findings, lack, &Finding::lack) != findings.end();
    };

    verdict.needsCheck = lacks(Lack::check);
    if (lacks(Lack::backup)) {
        verdict.title = ui(u"Tag nicht vollständig gesichert: %1"_s, u"Day not completely backed up: %1"_s,
                           names(findings, Lack::backup));
    } else if (!day.check.passed() || day.toCheck.isEmpty() || day.doubt) {
        verdict.title = ui(u"Tag nicht vollständig gesichert"_s, u"Day not completely backed up"_s);
        for (const Issue& issue : day.check.issues)
            if (issue.severity == Severity::error) verdict.reasons << issue.message.current();
    } else if (lacks(Lack::leftOut)) {
        verdict.state = CardVisualState::warning;
        verdict.title =
            ui(u"Tag gesichert, außer %1."_s, u"Day backed up, except %1."_s, names(findings, Lack::leftOut));
    } else if (verdict.needsCheck) {
        verdict.state = CardVisualState::warning;
        verdict.title = ui(u"Tag gesichert. Bitte die Prüfung wiederholen: %1"_s,
                           u"Day backed up. Please repeat the check: %1"_s, names(findings, Lack::check));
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
        // One that was away all evening may be anywhere.
        const bool areAllOut = day.areDrivesOut && day.check.notConnected.isEmpty();
        verdict.title = areAllOut ? ui(u"Tag gesichert. Beide Platten können abgezogen werden."_s,
                                       u"Day backed up. Both drives can be unplugged."_s)
                                  : ui(u"Tag gesichert."_s, u"Day backed up."_s);
    }
    verdict.reasons << day.missing;
    if (day.doubt) verdict.reasons << day.doubt->current();
    if (!day.check.notConnected.isEmpty())
        verdict.reasons << ui(u"Nicht angeschlossen und nicht geprüft: %1"_s,
                              u"Not connected and not checked: %1"_s, day.check.notConnected.join(u", "_s));
    return verdict;
}
