/*
 * One account state is filled step by step and turned into texts after each step: what is stored
 * on the computer, then the server's answer, then a rejected sign-in. Each block builds on the
 * state that the block before has left.
 */
#include "Settings/AccountContent.h"

#include <gtest/gtest.h>

#include "Design/Fmt.h"

using Profile = AccountProfile;

TEST(AccountContent, TellsWhatTheAccountDoes) {
    AccountState account{.isLinked = true, .email = u"stored@example.com"_s, .uploadsWaiting = 2};
    AccountContent content = AccountContent::of(account);
    EXPECT_TRUE(content.signedIn.text.endsWith(u"stored@example.com"_s));
    EXPECT_EQ((QStringList{content.storage, content.mailFrom, content.recipients, content.waiting}),
              (QStringList{u"…"_s, u"…"_s, u"–"_s, u"2"_s}));  // the server has not answered yet

    // The profile's address now replaces the stored one. No storage is set in it, which reads "not
    // connected" instead of the "…" for an unknown answer.
    account.profile = Profile{.email = u"a@example.com"_s,
                              .reportRecipients = {{u"b@example.com"_s, u"c@example.com"_s}},
                              .mail = Profile::Mail{u"gmail"_s, u"a@example.com"_s},
                              .status = u"blocked"_s};
    content = AccountContent::of(account);
    EXPECT_TRUE(content.signedIn.text.endsWith(u"a@example.com"_s));
    EXPECT_EQ(content.storage, ui(u"nicht verknüpft"_s, u"not connected"_s));
    EXPECT_EQ(content.mailFrom, u"a@example.com (Gmail)"_s);
    EXPECT_EQ(content.recipients, u"b@example.com, c@example.com"_s);
    EXPECT_TRUE(content.notice.text.contains(ui(u"gesperrt"_s, u"blocked"_s)));

    // The profile is still there, but its address moves from the sign-in line to the notice.
    account.isRejected = true;
    content = AccountContent::of(account);
    EXPECT_TRUE(content.signedIn.text.isEmpty());
    EXPECT_TRUE(content.notice.text.contains(u"a@example.com"_s));
}
