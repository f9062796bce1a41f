/*
 * Checks the state sent to remote clients: the language it names, and a revision that grows when
 * its content changes but not when only the clock does.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "Platform/Preferences.h"
#include "Support/JSON.h"
#include "TallowmereRemote/RemoteRevision.h"

namespace {

// Sets the language for one scope and removes the setting at its end, so nothing carries over into
// the next round.
struct Language {
    explicit Language(const QString& code) { Preferences::set(u"app.language"_s, code); }
    ~Language() { Preferences::remove(u"app.language"_s); }
};

TEST(RemoteState, namesTheLanguageOfItsTexts) {
    for (const auto& [stored, expected] :
         {std::pair(u"de"_s, u"de"_s), {u"en"_s, u"en"_s}, {u"fr"_s, u"en"_s}}) {
        const Language language(stored);
        EXPECT_EQ(RemoteState().language, expected);
        EXPECT_EQ(RL(u"ja"_s, u"yes"_s), expected == u"de"_s ? u"ja"_s : u"yes"_s);
    }
    Json old = toJSON(RemoteState(), DateForm::iso8601);
    // A state stored without the field must still be readable, with the language left empty.
    old.erase("language");
    EXPECT_FALSE(fromJSON<RemoteState>(old, DateForm::iso8601).language);
}

TEST(RemoteRevision, countsChangesButNotTheClock) {
    RemoteRevision revision;
    RemoteState state;
    state.serverTime = dateFromSeconds(1);
    EXPECT_EQ(revision.stamp(state).revision, 1u);
    state.serverTime = dateFromSeconds(2);
    const RemoteState same = revision.stamp(state);
    EXPECT_EQ(same.revision, 1u);
    EXPECT_EQ(same.serverTime, dateFromSeconds(2));
    // Two changes between two stamps count as one.
    state.automatik = true;
    state.jobs << RemoteJob{.id = u"J"_s};
    EXPECT_EQ(revision.stamp(state).revision, 2u);
    // Going back to the earlier content is a change too, so the number rises to 3 and does not
    // return to 1.
    state.automatik = false;
    state.jobs.clear();
    EXPECT_EQ(revision.stamp(state).revision, 3u);
}

}  // namespace
