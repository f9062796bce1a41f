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
    // All that the slow part is made of.
    struct Basis {
        quint64 history = 0;
        qint64 queue = 0;
        QString day;
        std::optional<Project> project;
        QList<VolumeInfo> volumes;
        ReportLanguage language = ReportLanguage::en;
        bool operator==(const Basis&) const = default;
    };
    void refresh();
    std::optional<RemoteProject> projectNow() const;
    QList<RemoteTarget> targetsNow() const;
    QMap<QUuid, PhoneCards::Standing> standingsNow() const;
    void addCards(RemoteState& state);
    void addMessages(RemoteState& state);
    Date firstSeen(const QString& what, Date now);

    const PhoneParts app;
    std::optional<Basis> basis;
    std::optional<RemoteProject> project;
    QList<RemoteTarget> targets;
    QMap<QUuid, PhoneCards::Standing> standings;  // by the card's record
    // When notices and ends without a copy appeared first. A new time each time would count as a change.
    QMap<QString, Date> seen, seenBefore;
};
