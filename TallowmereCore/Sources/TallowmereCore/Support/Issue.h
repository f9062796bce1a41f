#pragma once

#include <QUuid>

#include "Support/Date.h"
#include "Support/LText.h"

// Ordered by weight; stored as the bare number.
enum class Severity { info = 0, warning = 1, error = 2 };
RAW_NUMBERS(Severity, info, warning, error)

// Whoever names a code includes IssueCode.h.
class IssueCode;
class IssueFamily;

// A problem found anywhere, as the user sees it.
struct Issue {
    QUuid id = QUuid::createUuid();
    Severity severity = Severity::info;
    // One of IssueCode.h. It stays a text, so that a file with the code of another release can be read. Such
    // a code forbids nothing by itself: what counts is the severity, and whether the user has to acknowledge
    // it.
    QString code;
    LText message;
    std::optional<QString> path;
    bool requiresAck = false;
    std::optional<QString> acknowledgedBy;
    std::optional<Date> acknowledgedAt;

    Issue() = default;
    Issue(Severity severity, IssueCode code, LText message, std::optional<QString> path = std::nullopt,
          bool requiresAck = false);

    bool is(IssueCode code) const;
    bool isOf(IssueFamily family) const;
    // Still waits for the user's acknowledgement.
    bool isOpen() const { return requiresAck && !acknowledgedAt; }

    JSON_FIELDS(Issue, id, severity, code, message, path, requiresAck, acknowledgedBy, acknowledgedAt)
    bool operator==(const Issue&) const = default;
};
