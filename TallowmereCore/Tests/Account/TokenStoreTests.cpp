/*
 * Runs TokenStore against a test keyring that can be locked or made to hang, and looks past the
 * store into the keyring through Secrets. A reading is found, none or refused, where refused
 * covers both a keyring that does not answer and a token that must no longer be used. Some of the
 * state lives in Preferences rather than in the keyring, so tests clear the entries they depend on
 * before they start.
 */
#include "Account/TokenStore.h"

#include <gtest/gtest.h>

#include "Kit/Keyring.h"
#include "Platform/Preferences.h"

namespace {

using Reading = Secrets::Reading;

const QString service = u"vasterline.account.vasterline.adhoc"_s;
const QString legacyService = u"tallowmere.account"_s;
const QString account = u"device-token"_s;

Reading found(const QString& secret) {
    return {Reading::found, secret};
}

class TokenStoreTests : public testing::Test {
protected:
    TokenStoreTests() { Preferences::remove(u"account.distrusted."_s + service); }
};

}  // namespace

TEST_F(TokenStoreTests, KeepsATokenInTheKeyring) {
    Keyring keyring;
    TokenStore store;
    EXPECT_EQ(store.read(), Reading{Reading::none});
    EXPECT_TRUE(store.write(u"first"_s));
    EXPECT_TRUE(store.write(u"zweites ü"_s));
    // A new object has to get the token from the keyring, as it cannot remember the write.
    EXPECT_EQ(TokenStore().read(), found(u"zweites ü"_s));
    EXPECT_EQ(TokenStore(u"another.build"_s).read(), Reading{Reading::none});

    store.remove();
    EXPECT_EQ(TokenStore().read(), Reading{Reading::none});
    // The keyring holds a token again, but the store that has signed out does not take it up.
    Secrets::write(service, account, u"signed-out"_s);
    EXPECT_EQ(store.read(), Reading{Reading::none});
}

TEST_F(TokenStoreTests, NeverUsesATokenThatALockedKeyringCouldNotForget) {
    Keyring keyring;
    TokenStore store;
    EXPECT_TRUE(store.write(u"old account"_s));
    keyring.lock();
    EXPECT_EQ(store.read(), Reading{Reading::refused});

    // The locked keyring keeps the token. The next read after unlocking answers refused and only
    // then deletes it.
    store.remove();
    keyring.unlock();
    EXPECT_EQ(Secrets::read(service, account), found(u"old account"_s));
    EXPECT_EQ(TokenStore().read(), Reading{Reading::refused});
    EXPECT_EQ(Secrets::read(service, account), Reading{Reading::none});

    EXPECT_TRUE(store.write(u"old account"_s));
    keyring.lock();
    // A failed write leaves the old account's token behind, which must not pass for the new one. A
    // later write that succeeds ends this.
    EXPECT_FALSE(store.write(u"new account"_s));
    keyring.unlock();
    EXPECT_EQ(TokenStore().read(), Reading{Reading::refused});
    EXPECT_TRUE(store.write(u"new account"_s));
    EXPECT_EQ(TokenStore().read(), found(u"new account"_s));
    store.remove();
}

TEST_F(TokenStoreTests, TakesOverTheTokenOfOlderVersionsOnce) {
    Keyring keyring;
    Preferences::remove(u"account.legacyKeychainDone"_s);
    EXPECT_TRUE(Secrets::write(legacyService, account, u"legacy"_s));
    EXPECT_EQ(TokenStore().read(), found(u"legacy"_s));
    EXPECT_EQ(Secrets::read(service, account), found(u"legacy"_s));
    EXPECT_EQ(Secrets::read(legacyService, account), Reading{Reading::none});

    // The takeover has happened once by now, so a token that turns up in the old place again is
    // ignored.
    EXPECT_TRUE(Secrets::remove(service, account, {}));
    EXPECT_TRUE(Secrets::write(legacyService, account, u"legacy"_s));
    EXPECT_EQ(TokenStore().read(), Reading{Reading::none});
}

TEST_F(TokenStoreTests, EndsInTimeWithoutAKeyring) {
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(TokenStore().read(), Reading{Reading::refused});
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));

    Keyring keyring;
    // The clock still runs from the start of the test, so the 8 seconds cover both reads.
    keyring.hang();
    EXPECT_EQ(TokenStore().read(), Reading{Reading::refused});
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(8));
}

TEST_F(TokenStoreTests, GivesEachBuildAPlaceOfItsOwn) {
    EXPECT_EQ(TokenStore::serviceName(std::nullopt, std::nullopt), u"vasterline.account.unknown.adhoc"_s);
    EXPECT_EQ(TokenStore::serviceName(u"vasterline"_s, u"4f2a"_s), u"vasterline.account.vasterline.4f2a"_s);
}
