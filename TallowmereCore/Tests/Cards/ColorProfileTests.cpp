/*
 * Checks how the codes for gamma and primaries become one readable label.
 */
#include "Cards/ColorProfile.h"

#include <gtest/gtest.h>

namespace {

TEST(ColorProfile, NamesCodes) {
    struct Case {
        std::optional<QString> gamma, primaries, text;
    };
    // Known codes are matched in any case and unknown ones kept as written. Primaries are dropped
    // where they add nothing, as in "Rec.709", and without a gamma there is no label.
    const Case cases[] = {
        {"s-log3-cine", "s-gamut3-cine", "S-Log3 / S-Gamut3.Cine"},
        {"S-LOG3", {}, "S-Log3"},
        {"s-log-hlg", "rec2020", "s-log-hlg / Rec.2020"},
        {"rec709", "rec709", "Rec.709"},
        {"hlg3", "rec2020", "HLG3"},
        {"My-HLG", "rec2020", "My-HLG"},
        {"still", "rec709", "Still / Rec.709"},
        {"Own", "Wide", "Own / Wide"},
        {{}, "rec709", {}},
    };
    for (const Case& test : cases)
        EXPECT_EQ(ColorProfile::display(test.gamma, test.primaries), test.text)
            << test.gamma.value_or("-").toStdString();
}

}  // namespace
