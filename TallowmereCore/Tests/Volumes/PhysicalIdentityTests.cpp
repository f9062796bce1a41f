/*
 * Checks when two recorded identities count as the same physical drive: one match in any part is
 * enough, because two copies wrongly taken for separate are the worse mistake.
 */
#include "Volumes/PhysicalIdentity.h"

#include <gtest/gtest.h>

TEST(PhysicalIdentity, InDoubtTwoCopiesLieOnOneDrive) {
    // A serial number noted as shared no longer proves that two disks are one, unless it is all
    // that is known of one of them. The note has to come before the comparisons.
    PhysicalIdentity::noteShared({u"DOCK"_s});
    const struct {
        const char *a, *b;
        bool isOne;
    } cases[] = {
        {"disk:T1|serial:S1", "disk:T2|serial:S2", false},
        {"disk:T1|serial:S1", "disk:T1|serial:S2", true},  // in another dock
        {"disk:T1|serial:S1", "disk:T2|serial:S1", true},  // perhaps erased
        {"disk:S1", "disk:T2|serial:S1", true},            // as earlier releases wrote a disk without a table
        {"disk:T1|serial:DOCK", "disk:T2|serial:DOCK", false},
        {"disk:DOCK", "disk:T2|serial:DOCK", true},  // nothing else is known of the first
        {"disk:DOCK", "disk:DOCK", true},
        {"disk:", "disk:", true},
        {"disk:T1", "disk:T2", false},
        {"disk:T1+disk:T2", "disk:T2|serial:S", true},
        {"image:/a+b.img", "image:/a.img", false},
    };
    for (const auto& entry : cases) {
        EXPECT_EQ(PhysicalIdentity::shareADrive(entry.a, entry.b), entry.isOne) << entry.a << " " << entry.b;
        // The answer must not depend on the order of the two.
        EXPECT_EQ(PhysicalIdentity::shareADrive(entry.b, entry.a), entry.isOne) << entry.b << " " << entry.a;
        EXPECT_EQ(PhysicalIdentity::separateDrives({entry.a, entry.b}), entry.isOne ? 1 : 2);
    }
}
