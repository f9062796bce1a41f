/*
 * Turns a code that the compiler has checked into the plain text an issue stores, and later
 * compares that text, whole or by its beginning.
 */
#include "Support/Issue.h"

#include "Support/IssueCode.h"

Issue::Issue(Severity severity, IssueCode code, LText message, std::optional<QString> path, bool requiresAck)
    : severity(severity),
      code(code.text()),
      message(std::move(message)),
      path(std::move(path)),
      requiresAck(requiresAck) {}

bool Issue::is(IssueCode code) const {
    return this->code == code.text();
}

bool Issue::isOf(IssueFamily family) const {
    return code.startsWith(family.text());
}
