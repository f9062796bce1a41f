#pragma once

#include <QSet>
#include <string_view>

// The list of all kinds of problems, and what each of them means for a card. Whoever names one that is not in
// it, or misspells one, is told so by the compiler:
//
//     issues << Issue(Severity::warning, "clip-gap", text(…));
//     if (issue.is("clip-gap")) …
//
// The names stand in the history and in the files of copies: none may ever change or go.
class IssueCode {
    // Whether a card with this problem may be formatted, once everything else is right. "Forbidden" holds
    // whatever the severity, and for ever: the user can acknowledge the problem, but not lift this. Choose it
    // for whatever casts doubt on what the copies hold or on whether the card's clips are whole.
    enum Formatting { allowed = 1, forbidden };
    // What becomes of the problem when the copy is resumed. "Settled" is what the next attempt finds out
    // anew: the problem is set aside, and comes back if it is still there.
    enum NextAttempt { stays = 1, settled };
    struct Kind {
        std::string_view name;
        Formatting formatting;
        NextAttempt nextAttempt;
    };

    // clang-format off
    static constexpr Kind kinds[] = {
        // what lies on the card
        {"incomplete-clip",      forbidden, stays},
        {"zero-byte",            forbidden, stays},
        {"zero-byte-file",       allowed,   stays},
        {"clip-gap",             allowed,   stays},
        {"clip-no-sidecar",      allowed,   stays},
        {"clip-parts-missing",   allowed,   stays},
        {"sidecar-no-clip",      allowed,   stays},
        {"multiple-rolls",       allowed,   stays},
        {"multiple-serials",     allowed,   stays},
        {"unknown-card",         allowed,   stays},

        // how it was shot
        {"camera-clock",         allowed,   stays},
        {"multi-day-card",       allowed,   stays},
        {"target-fps",           allowed,   stays},
        {"target-resolution",    allowed,   stays},
        {"target-codec",         allowed,   stays},
        {"target-color",         allowed,   stays},
        {"color-mixed",          allowed,   stays},
        {"color-cameras",        allowed,   stays},
        {"tc-zero",              allowed,   stays},
        {"tc-backwards",         allowed,   stays},
        {"tc-offset-drift",      allowed,   stays},
        {"tc-missing-one",       allowed,   stays},

        // where it goes
        {"unknown-camera",       allowed,   stays},
        {"duplicate-letter",     allowed,   stays},
        {"roll-exists",          allowed,   stays},
        {"roll-partial",         allowed,   stays},
        {"roll-add-missing",     allowed,   stays},
        {"copy-resumed",         allowed,   stays},
        {"one-destination",      allowed,   stays},
        {"fixed-full",           allowed,   stays},
        {"fixed-missing",        allowed,   stays},
        {"dest-untrusted",       allowed,   stays},
        {"smart-failing",        allowed,   stays},

        // before the copy
        {"no-destination",       allowed,   stays},
        {"space",                allowed,   stays},
        {"nearly-full",          allowed,   stays},
        {"readonly",             allowed,   stays},
        {"write-test",           allowed,   stays},
        {"fat32-4gb",            allowed,   stays},
        {"fs-fat32",             allowed,   stays},
        {"nested",               allowed,   stays},
        {"dest-on-source",       allowed,   stays},
        {"dest-internal",        allowed,   stays},
        {"same-physical",        allowed,   stays},
        {"name-conflict",        allowed,   stays},
        {"symlinks",             allowed,   stays},
        {"unreadable",           allowed,   stays},
        {"battery",              allowed,   stays},
        {"mounted-writable",     allowed,   stays},

        // reading the card; "source-" with a path is a file that the card did not give
        {"source-read",          allowed,   stays},
        {"source-unstable",      allowed,   stays},
        {"source-changed",       forbidden, stays},
        {"source-count",         forbidden, stays},
        {"second-read",          allowed,   stays},
        {"second-read-mismatch", forbidden, stays},
        {"second-read-hung",     forbidden, stays},
        {"read-from-memory",     allowed,   stays},
        {"holds-copies",         allowed,   settled},
        {"copies-left-out",      allowed,   settled},
        {"reader-suspect",       allowed,   stays},
        {"reader-swap",          allowed,   stays},
        {"previous-changed",     forbidden, stays},  // raised no more, but known from earlier files

        // the copies
        {"dest-folder",          allowed,   stays},
        {"dest-offline",         allowed,   settled},
        {"dest-write",           forbidden, settled},
        {"verify-failed",        forbidden, settled},
        {"engine",               allowed,   settled},
        {"conflict",             allowed,   stays},
        {"own-copy-replaced",    allowed,   stays},
        {"slow-disk",            allowed,   stays},

        // the clips
        {"clip-defective",       forbidden, stays},
        {"still-mismatch",       allowed,   stays},
        {"analysis-skipped",     allowed,   stays},
        {"analysis-timeout",     allowed,   stays},

        // papers and the lock
        {"mhl-write",            allowed,   stays},
        {"mhl-differs",          allowed,   stays},
        {"report-write",         allowed,   stays},
        {"lock-skipped",         allowed,   stays},
        {"lock-no-backup-gpt",   allowed,   stays},
        {"save-failed",          allowed,   stays},

        // the day; errors of "dayclose-" keep its report from saying that everything is complete
        {"plan-missing",         allowed,   stays},
        {"plan-unexpected",      allowed,   stays},
        {"missing-rolls",        allowed,   stays},
        {"dayclose-nocard",      allowed,   stays},
        {"dayclose-offline",     allowed,   stays},
        {"dayclose-nocopy",      allowed,   stays},
        {"dayclose-mhl",         allowed,   stays},
        {"dayclose-cross",       allowed,   stays},
    };
    // clang-format on

public:
    consteval IssueCode(const char* code) : name(code) {
        for (const Kind& kind : kinds) {
            if (kind.name != name) continue;
            if (kind.formatting && kind.nextAttempt) return;
            throw "the list in IssueCode.h does not say what this code means for a card";
        }
        throw "this code is not in the list of IssueCode.h";
    }

    QLatin1String text() const { return {name.data(), qsizetype(name.size())}; }

    static QSet<QString> forbiddingFormatting();
    static QSet<QString> settledByNextAttempt();

private:
    friend class IssueFamily;
    std::string_view name;
};

// The codes that begin alike, such as "dayclose-".
class IssueFamily {
public:
    consteval IssueFamily(const char* beginning) : beginning(beginning) {
        for (const IssueCode::Kind& kind : IssueCode::kinds)
            if (kind.name.starts_with(beginning)) return;
        throw "no code in the list of IssueCode.h begins like this";
    }

    QLatin1String text() const { return {beginning.data(), qsizetype(beginning.size())}; }

private:
    std::string_view beginning;
};
