#include "Phones/PhoneState.h"

#include "Components/CardProgress.h"
#include "Components/QueueStatus.h"
#include "Phones/PhoneCommands.h"
#include "Reports/DayReport.h"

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
    seenBefore = std::exchange(seen, {});
    const TallowmereContext& context = *app.controller.context();
    const quint64 history = context.history->revision();
    const auto active = context.projects->active();
    const TrafficLight worst = app.controller.worstStatus();
    RemoteState state{
        .serverTime = currentDate(),
        .automatik = app.controller.automationOn(),
        .light = lightOf(worst),
        .lightText = QueueStatus::of(worst).text,
        .project = project.get({history, active, CardRecords::today()}, [this] { return projectNow(); }),
        .targets = targets.get({history, active, app.drives.volumes()}, [this] { return targetsNow(); })};
    const QSet<QString> slow = slowDrives(app.controller.items());
    for (RemoteTarget& drive : state.targets) drive.isSlow = drive.connected && slow.contains(drive.id);
    addCards(state);
    addMessages(state);
    return state;
}

std::optional<RemoteProject> PhoneState::projectNow() const {
    const auto active = app.controller.context()->projects->active();
    if (!active) return std::nullopt;
    const QString day = CardRecords::today();
    RemoteProject result{.id = PhoneCards::textOf(active->id), .name = active->name, .date = day};
    if (const auto cards = app.records.records(day); !cards.isEmpty())
        result.shootDay = u"%1"_s.arg(DayReport::numberOf(*active, day, cards), 2, 10, QChar(u'0'));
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

// One tile for each card, however often it was inserted.
void PhoneState::addCards(RemoteState& state) {
    const QList<CardItemPtr>& queue = app.controller.items();
    const auto timesBefore = std::exchange(times, {});
    for (const KnownCard& card : app.controller.cards().today()) {
        const CardItemPtr item = card.wasNotCopied() ? app.controller.leftOut(card.sight->id) : card.item;
        const QString id = item ? PhoneCards::idOf(item->state(), queue) : QString();
        const auto phase = PhoneCards::phaseOf(card);
        if (!phase) {
            state.cards << PhoneCards::waiting(card, id);
            continue;
        }
        PhoneCards::Around around{.id = PhoneCards::textOf(item          ? item->id()
                                                           : card.record ? card.record->id
                                                                         : card.sight->id),
                                  .cardID = id,
                                  .canRetry = item && PhoneCommands::canRetry(app, item)};
        if (item && item->state().isRunning()) {
            const auto time = times[item->id()] = EtaSmoother::of(item->id());
            time->follow(CardProgress::of(item->state()).secondsLeft);
            around.secondsLeft = time->shown();
        }
        if (card.record && !isActive(*phase)) around.row = rowOf(card);
        state.jobs << PhoneCards::job(card, *phase, around);
    }
}

DoneRowContent PhoneState::rowOf(const KnownCard& card) const {
    const auto other = app.controller.context()->history->backupOf(*card.record);
    return doneRow({.record = *card.record,
                    .standing = card.standing,
                    .check = app.records.check(card.record->id),
                    .backedUpAs = other ? std::optional(other->roll) : std::nullopt});
}

void PhoneState::addMessages(RemoteState& state) {
    const auto add = [&](const LText& message, RemoteMessage::Level level = RemoteMessage::Level::info) {
        state.messages << RemoteMessage{
            .level = level, .text = RL(message), .time = firstSeen(message.de, state.serverTime)};
    };
    if (const auto doubt = app.controller.standings().doubt()) add(*doubt, RemoteMessage::Level::error);
    if (const auto open = app.maintenance.openCards()) add(*open);
    for (const LText& reminder : app.maintenance.reminders()) add(reminder);
    if (const auto& drive = app.maintenance.idleCheckRunning())
        add(text("Plattenprüfung läuft: %1", "Drive check running: %1", *drive));
}

Date PhoneState::firstSeen(const QString& what, Date now) {
    return seen[what] = seenBefore.value(what, now);
}
