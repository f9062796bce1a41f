#pragma once

#include "Automation/CardList.h"
#include "Components/CardVisualState.h"
#include "Components/QueueStatus.h"

// One card in the tray's panel.
struct TrayCard {
    QUuid id;
    Symbol symbol;
    DS::Color color;
    QString roll;
    QString camera;
    QString word;     // its state …
    QString seconds;  // … or what is left of its countdown
    std::optional<double> copied;

    static TrayCard of(const CardState& card, const CardStanding& standing);
    static TrayCard of(const KnownCard& card);  // that was copied, or never will be
    bool operator==(const TrayCard&) const = default;
};

// What the panel shows that opens from the tray.
struct TrayContent {
    QueueStatus status = QueueStatus::of(TrafficLight::idle);
    bool automationOn = true;
    QString project;
    QList<TrayCard> running;  // the first four
    QList<TrayCard> today;    // the first eight
    bool operator==(const TrayContent&) const = default;
};

// The queue's state as the tray's symbol.
Symbol traySymbol(TrafficLight worst);
