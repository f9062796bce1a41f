#include "Phones/PhoneState.h"

#include "CardRows/DoneRowContent.h"

namespace {

RemoteLight lightOf(TrafficLight worst) {
    switch (worst) {
        case TrafficLight::idle:
            return RemoteLight::grey;
        case TrafficLight::safe:
            return RemoteLight::green;
        case TrafficLight::countdown:
        case TrafficLight::running:
            return RemoteLight::blue;
        case TrafficLight::warning:
            return RemoteLight::yellow;
        case TrafficLight::error:
            return RemoteLight::red;
    }
    return RemoteLight::grey;
}

QString textOf(TrafficLight worst) {
    switch (worst) {
        case TrafficLight::idle:
            return RL(u"Bereit"_s, u"Ready"_s);
        case TrafficLight::safe:
            return RL(u"Alle Karten doppelt geprüft gesichert"_s,
                      u"All cards backed up twice and verified"_s);
        case TrafficLight::countdown:
            return RL(u"Start gleich"_s, u"Starting soon"_s);
        case TrafficLight::running:
            return RL(u"Kopiert"_s, u"Copying"_s);
        case TrafficLight::warning:
            return RL(u"Hinweis offen"_s, u"Open warning"_s);
        case TrafficLight::error:
            return RL(u"Fehler"_s, u"Error"_s);
    }
    return {};
}

QSet<QString> slowDrives(const QList<CardItemPtr>& queue) {
    QSet<QString> slow;
    for (const CardItemPtr& item : queue) {
        const CardState& card = item->state();
        if (card.stage != PipelineStage::copying || !card.progress) continue;
        for (auto drive = card.progress->slowDrives.begin(); drive != card.progress->slowDrives.end();
             ++drive)
            slow << drive.key();
    }
    return slow;
}

// The card's record. One that was pulled out before it was copied may have one all the same, from another
// time: then it is not said to be in danger.
std::optional<QUuid> recordOf(const CardState& card, const QList<CardItemPtr>& queue) {
    if (card.result) return card.result->record.id;
    if (card.stage != PipelineStage::cancelled || !card.prepared) return std::nullopt;
    const CardPlan& plan = card.prepared->plan;
    if (const auto before = plan.unchangedSafeRecord()) return before->id;
    for (const CardItemPtr& item : queue) {
        const auto& later = item->state().result;
        if (later && !plan.fingerprint.isEmpty() && later->record.fingerprint == plan.fingerprint)
            return later->record.id;
    }
    return std::nullopt;
}

// Why the card must not be formatted, in the window's words.
QStringList reasons(const DoneRowContent& row) {
    QStringList texts{row.reason};
    if (row.state.kind == CardVisualState::known) texts.prepend(row.reportNote.text);  // the later backup
    for (const Notice& notice : row.missingCopies) texts << notice.text;
    return texts;
}

}  // namespace

RemoteState PhoneState::now() {
    seenBefore = std::exchange(seen, {});
    const TallowmereContext& context = *app.controller.context();
    const quint64 history = context.history->revision();
    const auto active = context.projects->active();
    const TrafficLight worst = app.controller.worstStatus();
    RemoteState state{
        .serverTime = currentDate(),
        .automatik = app.controller.automationOn(),
        .light = lightOf(worst),
        .lightText = textOf(worst),
        .project = project.get({history, active, CardRecords::today()}, [this] { return projectNow(); }),
        .targets = targets.get({history, active, app.drives.volumes()}, [this] { return targetsNow(); })};
    const QSet<QString> slow = slowDrives(app.controller.items());
    for (RemoteTarget& drive : state.targets) drive.isSlow = drive.connected && slow.contains(drive.id);
    addCards(state, standings.get({history, app.controller.revision(), uiLanguage()},
                                  [this] { return standingsNow(); }));
    addMessages(state);
    return state;
}

std::optional<RemoteProject> PhoneState::projectNow() const {
    const auto active = app.controller.context()->projects->active();
    if (!active) return std::nullopt;
    const QString day = CardRecords::today();
    RemoteProject result{.id = PhoneCards::textOf(active->id), .name = active->name, .date = day};
    if (const auto cards = app.records.records(day); !cards.isEmpty())
        result.shootDay = u"%1"_s.arg(cards.first().dayNumber, 2, 10, QChar(u'0'));
    return result;
}

QList<RemoteTarget> PhoneState::targetsNow() const {
    QList<RemoteTarget> result;
    const auto active = app.controller.context()->projects->active();
    if (!active) return result;
    for (const ProjectDestination& drive : active->destinations) {
        RemoteTarget target{.id = drive.volumeUUID, .name = drive.name};
        if (const auto volume = app.drives.volume(drive.volumeUUID)) {
            target.connected = true;
            target.freeBytes = qint64(volume->available);
            target.totalBytes = qint64(volume->capacity);
            target.cardsRemaining = app.drives.cardsLeft(*volume);
        }
        result << target;
    }
    return result;
}

PhoneState::Standings PhoneState::standingsNow() const {
    Standings result;
    const History& history = *app.controller.context()->history;
    for (const CardItemPtr& item : app.controller.items()) {
        const auto id = recordOf(item->state(), app.controller.items());
        const auto record = id ? history.record(*id) : std::nullopt;
        if (!record) continue;
        const CardStanding now = app.records.standing(*record);
        PhoneCards::Standing standing{*record, CardVisualState::of(now), {}};
        if (!standing.state.isSafe()) {
            if (!item->state().result) continue;
            const auto later = history.laterBackup(*record);
            standing.reasons =
                reasons(doneRow({.record = *record,
                                 .standing = now,
                                 .check = app.records.check(*id),
                                 .laterRoll = later ? std::optional(later->roll) : std::nullopt}));
        }
        result[item->id()] = standing;
    }
    return result;
}

void PhoneState::addCards(RemoteState& state, const Standings& standings) {
    const QList<CardItemPtr>& queue = app.controller.items();
    for (const CardItemPtr& item : queue) {
        const CardState& card = item->state();
        const QString id = PhoneCards::idOf(card, queue);
        const auto phase = PhoneCards::phaseOf(card);
        if (!phase) {
            state.cards << PhoneCards::waiting(card, id);
            continue;
        }
        const auto standing = standings.constFind(card.id);
        const Date since =
            card.isFinished() ? firstSeen(PhoneCards::textOf(card.id), state.serverTime) : Date();
        state.jobs << PhoneCards::job(card, id, *phase,
                                      standing == standings.constEnd() ? nullptr : &*standing, since);
    }
}

void PhoneState::addMessages(RemoteState& state) {
    const auto add = [&](const LText& message) {
        state.messages << RemoteMessage{.text = RL(message), .time = firstSeen(message.de, state.serverTime)};
    };
    for (const LText& reminder : app.maintenance.reminders()) add(reminder);
    if (const auto& drive = app.maintenance.idleCheckRunning())
        add(text("Plattenprüfung läuft: %1", "Drive check running: %1", *drive));
}

Date PhoneState::firstSeen(const QString& what, Date now) {
    return seen[what] = seenBefore.value(what, now);
}
