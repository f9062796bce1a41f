#include "Phones/PhoneState.h"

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

}  // namespace

RemoteState PhoneState::now() {
    refresh();
    seenBefore = std::exchange(seen, {});
    const TrafficLight worst = app.controller.worstStatus();
    RemoteState state{.serverTime = currentDate(),
                      .automatik = app.controller.automationOn(),
                      .light = lightOf(worst),
                      .lightText = textOf(worst),
                      .project = project,
                      .targets = targets};
    const QSet<QString> slow = slowDrives(app.controller.items());
    for (RemoteTarget& drive : state.targets)
        drive.isSlow = drive.connected && (slow.contains(drive.id) || slow.contains(drive.name));
    addCards(state);
    addMessages(state);
    return state;
}

void PhoneState::refresh() {
    const TallowmereContext& context = *app.controller.context();
    Basis now{.history = context.history->revision(),
              .queue = app.controller.revision(),
              .day = CardRecords::today(),
              .project = context.projects->active(),
              .volumes = app.drives.volumes(),
              .language = uiLanguage()};
    if (basis == now) return;
    basis = std::move(now);
    project = projectNow();
    targets = targetsNow();
    standings = standingsNow();
}

std::optional<RemoteProject> PhoneState::projectNow() const {
    if (!basis->project) return std::nullopt;
    RemoteProject result{
        .id = PhoneCards::textOf(basis->project->id), .name = basis->project->name, .date = basis->day};
    if (const auto cards = app.records.records(basis->day); !cards.isEmpty())
        result.shootDay = u"%1"_s.arg(cards.first().dayNumber, 2, 10, QChar(u'0'));
    return result;
}

QList<RemoteTarget> PhoneState::targetsNow() const {
    QList<RemoteTarget> result;
    if (!basis->project) return result;
    for (const ProjectDestination& drive : basis->project->destinations) {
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

QMap<QUuid, PhoneCards::Standing> PhoneState::standingsNow() const {
    QMap<QUuid, PhoneCards::Standing> result;
    const auto& checks = app.controller.recordChecks();
    for (const CardItemPtr& item : app.controller.items()) {
        if (!item->state().result) continue;
        const QUuid id = item->state().result->record.id;
        const auto record = app.controller.context()->history->record(id);
        if (!record) continue;
        const auto check = checks.find(id);
        result[id] = {*record,
                      doneRow({.record = *record,
                               .state = app.records.state(*record),
                               .check = check == checks.end() ? std::nullopt : std::optional(*check)})};
    }
    return result;
}

void PhoneState::addCards(RemoteState& state) {
    const QList<CardItemPtr>& queue = app.controller.items();
    for (const CardItemPtr& item : queue) {
        const CardState& card = item->state();
        const QString id = PhoneCards::idOf(card, queue);
        const auto phase = PhoneCards::phaseOf(card);
        if (!phase) {
            state.cards << PhoneCards::waiting(card, id);
            continue;
        }
        const auto standing =
            card.result ? standings.constFind(card.result->record.id) : standings.constEnd();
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
