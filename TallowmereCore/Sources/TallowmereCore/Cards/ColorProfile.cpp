/*
 * Builds the display name of a colour profile from a gamma code and a primaries code. Each is
 * looked up in its own table, and the two are joined unless the gamma says enough alone:
 * "rec2100-pq" with "rec2020" gives "PQ / Rec.2020", but "rec2100-hlg" with "rec2020" gives just
 * "HLG".
 */
#include "Cards/ColorProfile.h"

#include <span>

namespace {

struct Name {
    const char* code;
    const char* text;
};

constexpr Name gammas[] = {
    {"s-log3-cine", "S-Log3"},
    {"s-log3", "S-Log3"},
    {"s-log2", "S-Log2"},
    {"s-cinetone", "S-Cinetone"},
    {"rec709", "Rec.709"},
    {"hlg", "HLG"},
    {"rec709-xvycc", "Rec.709"},
    {"hlg1", "HLG1"},
    {"hlg2", "HLG2"},
    {"hlg3", "HLG3"},
    {"rec2100-hlg", "HLG"},
    {"rec2100-pq", "PQ"},
    {"s-gamut3", "S-Gamut3"},
    {"cine1", "Cine1"},
    {"cine2", "Cine2"},
    {"cine3", "Cine3"},
    {"cine4", "Cine4"},
    {"still", "Still"},
    {"itu709", "Rec.709"},
    {"x-ocn", "X-OCN"},
};

constexpr Name gamuts[] = {
    {"s-gamut3-cine", "S-Gamut3.Cine"},
    {"s-gamut3", "S-Gamut3"},
    {"s-gamut", "S-Gamut"},
    {"rec709", "Rec.709"},
    {"rec2020", "Rec.2020"},
    {"itu709", "Rec.709"},
    {"itu2020", "Rec.2020"},
};

// An unknown code is its own name.
QString nameOf(const QString& code, std::span<const Name> names) {
    // Whole codes are compared, so the order of the rows doesn't matter and "s-log3-cine" never
    // stops at "s-log3".
    for (const Name& name : names)
        if (code.compare(QLatin1String(name.code), Qt::CaseInsensitive) == 0) return QLatin1String(name.text);
    return code;
}

// These say all without their primaries.
bool standsAlone(const QString& gamma) {
    // Comes first so that no code with these beginnings can reach the looser search for "hlg"
    // below.
    if (gamma.startsWith(u"s-log") || gamma.startsWith(u"s-gamut")) return false;
    return gamma == u"s-cinetone" || gamma == u"rec709" || gamma == u"rec709-xvycc" || gamma == u"itu709" ||
           gamma.contains(u"hlg");
}

}  // namespace

std::optional<QString> ColorProfile::display(const std::optional<QString>& gamma,
                                             const std::optional<QString>& primaries) {
    if (!gamma) return std::nullopt;
    const QString name = nameOf(*gamma, gammas);
    // standsAlone compares exact lower case, unlike nameOf, so the code is lowered for it here.
    if (!primaries || standsAlone(gamma->toLower())) return name;
    return name + u" / "_s + nameOf(*primaries, gamuts);
}
