#pragma once

#include <QUuid>

#include "Support/Date.h"
#include "Support/LText.h"

// Ordered by weight; stored as the bare number.
enum class Severity { info = 0, warning = 1, error = 2 };
RAW_NUMBERS(Severity, info, warning, error)

// A problem found anywhere, as the user sees it.
struct Issue {
    QUuid id = QUuid::createUuid();
    Severity severity = Severity::info;
    QString code;  // short kebab-case name of the kind of problem
    LText message;
    std::optional<QString> path;
    bool requiresAck = false;
    std::optional<QString> acknowledgedBy;
    std::optional<Date> acknowledgedAt;

    Issue() = default;
    Issue(Severity severity, QString code, LText message, std::optional<QString> path = std::nullopt,
          bool requiresAck = false)
        : severity(severity),
          code(std::move(code)),
          message(std::move(message)),
          path(std::move(path)),
          requiresAck(requiresAck) {}

    // Still waits for the user's acknowledgement.
    bool isOpen() const { return requiresAck && !acknowledgedAt; }

    JSON_FIELDS(Issue, id, severity, code, message, path, requiresAck, acknowledgedBy, acknowledgedAt)
    bool operator==(const Issue&) const = default;
};
