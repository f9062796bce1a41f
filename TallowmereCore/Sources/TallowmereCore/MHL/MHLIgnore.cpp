/*
 * Asks fnmatch about a path as a whole and then about each name in it, while the calling thread is
 * switched to the "C" locale. The first match ends the search, and literal() escapes a name so
 * that it passes the same test as plain text.
 */
#include "MHL/MHLIgnore.h"

#include <fnmatch.h>
#include <locale.h>

namespace {

// The system's wildcards follow the thread's language; "C" knows nothing but bytes.
class PlainBytes {
public:
    // uselocale changes the calling thread alone and returns its former locale, so the object must
    // end on the thread where it began.
    PlainBytes() : before(uselocale(plain())) {}
    ~PlainBytes() { uselocale(before); }
    PlainBytes(const PlainBytes&) = delete;
    PlainBytes& operator=(const PlainBytes&) = delete;

private:
    static locale_t plain() {
        static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
        return locale;
    }

    const locale_t before;
};

}  // namespace

bool MHLIgnore::matches(const QString& pattern, const QString& path) {
    const PlainBytes plain;
    const QByteArray wildcards = (pattern.endsWith(u'/') ? pattern.chopped(1) : pattern).toUtf8();
    const QByteArray bytes = path.toUtf8();
    const auto isMatch = [&](const QByteArray& text) {
        // Without flags, "*" also crosses slashes: "a*c" matches "a/b/c".
        return fnmatch(wildcards.constData(), text.constData(), 0) == 0;
    };
    if (isMatch(bytes)) return true;
    for (const QByteArray& name : bytes.split('/'))
        if (!name.isEmpty() && isMatch(name)) return true;
    return false;
}

bool MHLIgnore::matchesAny(const QStringList& patterns, const QString& path) {
    return std::any_of(patterns.begin(), patterns.end(),
                       [&](const QString& pattern) { return matches(pattern, path); });
}

QString MHLIgnore::literal(const QString& name) {
    QString pattern;
    for (const QChar c : name) {
        // The name "a[1]" becomes "a\[1]"; unescaped, it would match "a1" instead.
        if (c == u'*' || c == u'?' || c == u'[' || c == u'\\') pattern += u'\\';
        pattern += c;
    }
    return pattern;
}
