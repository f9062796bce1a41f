#pragma once

#include "Automation/CardItem.h"
#include "Planning/GlobalSettings.h"

// Everything that the plan knows about a card: only for one that is prepared.
struct CardDetails {
    struct Fact {
        enum Id { card, camera, roll, day, clips, format, colours, history, destination };

        int id;  // one of these; drives are numbered from `destination` on
        QString label;
        QString value;
        QString help;    // the whole value, when it was shortened
        QString suffix;  // behind a value that can be edited
        bool isEditable = false;
        bool isOutdated = false;  // the card is planned again after an edit
        bool operator==(const Fact&) const = default;
    };
    struct Options {
        bool lock = false;
        QString lockWarning;
        bool eject = true;
        bool operator==(const Options&) const = default;
    };

    QList<Fact> facts;
    QList<Issue> issues;
    std::optional<Options> options;  // only while they can still be changed
};
CardDetails cardDetails(const CardState& card, const GlobalSettings& global,
                        const QStringList& lockTestedModels);

// Puts what was typed into the field of a fact into the plan.
void applyEdit(PlanOverrides& overrides, CardDetails::Fact::Id field, const QString& text);
