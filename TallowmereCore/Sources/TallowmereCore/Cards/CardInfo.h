#pragma once

#include "Cards/CardFamily.h"
#include "Cards/ClipRef.h"
#include "Support/Issue.h"

// What a mounted card is and what is on it.
struct CardInfo {
    QString root;
    CardFamily family = CardFamily::unknown;
    CardKind kind = CardKind::unknown;
    QList<ClipRef> clips;
    std::optional<QString> model;
    std::optional<QString> modelRaw;  // as the camera wrote it
    std::optional<QString> manufacturer;
    std::optional<QString> serial;
    std::optional<QString> letterFromNames;
    std::optional<QString> rollFromNames;
    std::optional<QString> device;
    std::optional<QString> systemId;
    QList<Issue> issues;
    bool confident = false;  // the family was recognised from clear evidence
    QList<qint64> clipNumberGaps;

    JSON_FIELDS(CardInfo, root, family, kind, clips, model, modelRaw, manufacturer, serial, letterFromNames,
                rollFromNames, device, systemId, issues, confident, clipNumberGaps)
};
