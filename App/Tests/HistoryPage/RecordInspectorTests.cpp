/*
 * Checks the hint for a record's copies folder in three states: none of its drives present, one
 * present without its copies in reach, and copies in reach, where the hint is empty.
 */
#include <gtest/gtest.h>

#include "Design/Fmt.h"
#include "HistoryPage/RecordInspectorContent.h"
#include "SampleCards.h"

TEST(RecordInspector, NamesTheCopiesThatAreMissingOnTheirDrives) {
    RecordInspectorState state{.record = SampleCards::done(u"A001"_s), .reach = CardRecords::Reach{}};
    // Captures the state by reference, so each call builds the content anew from what has been
    // changed by then.
    const auto help = [&] { return recordInspector(state).copiesFolder.help; };
    EXPECT_EQ(help(), ui(u"Keine Platte mit einer Kopie ist angeschlossen."_s,
                         u"No drive with a copy is connected."_s));
    VerifiedCopy& copy = state.record.copies.first();
    copy.volumeUUID = u"ONE"_s;
    state.volumes = {{.mountPath = u"/media/ONE"_s, .name = copy.volumeName, .uuid = copy.volumeUUID}};
    EXPECT_TRUE(help().startsWith(copy.volumeName)) << help().toStdString();
    EXPECT_EQ(help().count(u'\n'), 0);
    state.reach->copies = true;
    EXPECT_EQ(help(), QString());
}
