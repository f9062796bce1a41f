#pragma once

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
    using Standings = QMap<QUuid, PhoneCards::Standing>;  // by the card's place in the queue

    std::optional<RemoteProject> projectNow() const;
    QList<RemoteTarget> targetsNow() const;
    Standings standingsNow() const;
    void addCards(RemoteState& state, const Standings& standings);
    void addMessages(RemoteState& state);
    Date firstSeen(const QString& what, Date now);

    const PhoneParts app;
    Kept<std::optional<RemoteProject>, quint64, std::optional<Project>, QString> project;
    Kept<QList<RemoteTarget>, quint64, std::optional<Project>, QList<VolumeInfo>> targets;
    // A running copy changes the queue all the time, so this part has to be quick.
    Kept<Standings, quint64, qint64, ReportLanguage> standings;
    // When notices and ends without a copy appeared first. A new time each time would count as a change.
    QMap<QString, Date> seen, seenBefore;
};
