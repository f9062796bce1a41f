/*
 * Filters the table of codes into sets of names, one set for each rule. The table is walked anew
 * on every call, so keep the set when testing many codes.
 */
#include "Support/IssueCode.h"

namespace {

template <class Kinds, class Test>
QSet<QString> names(const Kinds& kinds, Test test) {
    QSet<QString> codes;
    for (const auto& kind : kinds)
        if (test(kind)) codes << QString::fromLatin1(kind.name.data(), qsizetype(kind.name.size()));
    return codes;
}

}  // namespace

QSet<QString> IssueCode::forbiddingFormatting() {
    return names(kinds, [](const Kind& kind) { return kind.formatting == forbidden; });
}

QSet<QString> IssueCode::settledByNextAttempt() {
    return names(kinds, [](const Kind& kind) { return kind.nextAttempt == settled; });
}
