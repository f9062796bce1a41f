#pragma once

#include "Components/EtaSmoother.h"
#include "Phones/PhoneCards.h"
#include "Phones/PhoneParts.h"

// Everything that phones see at one moment, made for them several times a second. What takes long, such as
// looking through the history, is only done again when something has changed. Main thread only.
class PhoneState {
public:
    explicit PhoneState(const PhoneParts& app) : app(app) {}

    RemoteState now();

private:
    // A part of the state, with all that it was made of.
    template <class Value, class... Basis>
    struct Kept {
        std::optional<std::tuple<Basis...>> basis;
        Value value;

        template <class Make>
        const Value& get(const std::tuple<Basis...>& now, Make make) {
            if (basis != now) value = make();
            basis = now;
            return value;
        }
    };

    std::optional<RemoteProject> projectNow() const;
    QList<RemoteTarget> targetsNow() const;
    void addCards(RemoteState& state);
    DoneRowContent rowOf(const KnownCard& card) const;
    void addMessages(RemoteState& state);
    Date firstSeen(const QString& what, Date now);

    const PhoneParts app;
    Kept<std::optional<RemoteProject>, quint64, std::optional<Project>, QString> project;
    Kept<QList<RemoteTarget>, quint64, std::optional<Project>, QList<VolumeInfo>> targets;
    QMap<QUuid, std::shared_ptr<EtaSmoother>> times;  // left of the cards that are copied
    // When notices appeared first. A new time each time would count as a change.
    QMap<QString, Date> seen, seenBefore;
};
