/*
 * Checks the pieces that decide who may ask and what may be read: the token, paths below a root,
 * and which addresses count as local. Most of it is plain input and expected result, with links in
 * a temporary folder for the paths. One test mounts an exFAT drive, because names that ignore case
 * can't be shown without such a file system. The last test checks the order in which addresses are
 * offered.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include <QDir>
#include <QFile>

#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "TallowmereRemote/LocalAddresses.h"
#include "TallowmereRemote/LocalNetworkPolicy.h"
#include "TallowmereRemote/RemoteAuth.h"
#include "TallowmereRemote/SafePath.h"

namespace {

TEST(RemoteAuth, takesTheCookieOrTheHeader) {
    const RemoteAuth auth{RemoteAuth::generateToken()};
    // 43 characters are what 32 bytes take in base64 without padding (256 bits / 6, rounded up).
    // The URL alphabet lets the token stand in a link unescaped.
    EXPECT_EQ(auth.token.size(), 43);
    EXPECT_FALSE(auth.token.contains(u'=') || auth.token.contains(u'+') || auth.token.contains(u'/'));
    EXPECT_NE(auth.token, RemoteAuth::generateToken());
    const auto isAuthorized = [&](const QString& cookie, const QString& header) {
        HTTPRequest request;
        // An empty argument leaves the header out altogether instead of sending an empty one.
        if (!cookie.isEmpty()) request.headers[u"cookie"_s] = u"tm_session="_s + cookie;
        if (!header.isEmpty()) request.headers[u"authorization"_s] = header;
        return auth.isAuthorized(request);
    };
    EXPECT_TRUE(isAuthorized(auth.token, {}));
    // A wrong cookie doesn't spoil a right header. The header has to match exactly, though: two
    // spaces or a small b are refused below.
    EXPECT_TRUE(isAuthorized(u"wrong"_s, u"Bearer "_s + auth.token));
    EXPECT_FALSE(isAuthorized(auth.token.chopped(1), u"Bearer  "_s + auth.token));
    EXPECT_FALSE(isAuthorized({}, u"bearer "_s + auth.token));
    EXPECT_FALSE(isAuthorized({}, {}));
}

TEST(SafePath, staysBelowTheRootAndFollowsNoLink) {
    const TemporaryFolder folder;
    QDir(folder.path()).mkpath(u"card/a/b"_s);
    const QString root = folder.path(u"card"_s);
    // The root itself may be reached through a link and is resolved to its real place. Links below
    // it are refused, even "inside", whose target lies within the root.
    ASSERT_TRUE(QFile::link(root, folder.path(u"way"_s)));
    ASSERT_TRUE(QFile::link(root + u"/a"_s, root + u"/inside"_s));
    ASSERT_TRUE(QFile::link(u"/etc"_s, root + u"/outside"_s));

    EXPECT_EQ(SafePath::resolve(root, {})->path(), root);
    EXPECT_EQ(SafePath::resolve(folder.path(u"way"_s), u"/a//b/"_s), (SafePath::Place{root, u"a/b"_s}));
    // A path that doesn't exist yet resolves too, so a result is no proof that there is a file.
    EXPECT_EQ(SafePath::resolve(root, u"a/new"_s)->relative, u"a/new"_s);
    // "a/../b" would stay below the root and is refused all the same. A hidden name anywhere in
    // the path is enough, not just at its end.
    for (const QString& path :
         {u"a/../b"_s, u"./a"_s, u".."_s, u"inside"_s, u"inside/b"_s, u"outside/passwd"_s, u"a/"_s + QChar(0),
          u".Trashes/501/a.mov"_s, u"a/b.mov.tmpart"_s})
        EXPECT_FALSE(SafePath::resolve(root, path)) << path.toStdString();

    for (const QString& name :
         {u".DS_Store"_s, u"._A001.mov"_s, u"a.tmpart"_s, u".Trashes"_s, u"lost+found"_s})
        EXPECT_TRUE(SafePath::isHidden(name)) << name.toStdString();
    // The comparison is exact and covers certain names, not everything that begins with a dot.
    for (const QString& name : {u"A001.mov"_s, u".ds_store"_s, u".hidden"_s})
        EXPECT_FALSE(SafePath::isHidden(name)) << name.toStdString();
}

TEST(SafePath, knowsHiddenFoldersByAllTheirSpellings) {
    NEEDS_DISKS();
    const TestDrive card({.fileSystem = u"exfat"_s});
    TestFiles::make(card.path(), {{u".Trashes/501/a.mov"_s, 1}, {u"DCIM/a.mov"_s, 1}});
    // Makes sure that the drive really ignores case. isHidden() alone would let ".TRASHES" pass,
    // yet it opens the same folder as ".Trashes".
    ASSERT_TRUE(QFile::exists(card.path(u".TRASHES/501/A.MOV"_s)));
    EXPECT_TRUE(SafePath::resolve(card.path(), u"DCIM/a.mov"_s));
    EXPECT_TRUE(SafePath::resolve(card.path(), u"DCIM/none.mov"_s));
    for (const QString& path : {u".Trashes"_s, u".TRASHES"_s, u".trashes/501/a.mov"_s})
        EXPECT_FALSE(SafePath::resolve(card.path(), path)) << path.toStdString();
}

TEST(LocalNetworkPolicy, knowsWhatIsNear) {
    for (const char* address : {"192.168.1.20", "10.0.0.1", "172.31.255.1", "100.64.0.1", "169.254.3.4",
                                "127.0.0.1", "::1", "FE80::1%en0", "fd00::5", "::ffff:192.168.0.9"})
        EXPECT_TRUE(LocalNetworkPolicy::isLocal(QString::fromLatin1(address))) << address;
    for (const char* address :
         {"172.32.0.1", "100.128.0.1", "8.8.8.8", "2001:db8::1", "192.169.0.1", "256.1.1.1", "10.0.0",
          "10.0.0.1.5", "localhost", "studio.local", "::ffff:8.8.8.8", ""})
        EXPECT_FALSE(LocalNetworkPolicy::isLocal(QString::fromLatin1(address))) << address;
}

TEST(LocalAddresses, offerTheWayOutFirstAndTunnelsLast) {
    const QList<NetworkAddress> found{
        {u"docker0"_s, u"172.17.0.1"_s, true},       {u"eth1"_s, u"169.254.7.7"_s, false},
        {u"eth0"_s, u"10.0.0.5"_s, false},           {u"tun0"_s, u"10.8.0.2"_s, true, 0},
        {u"wlan0"_s, u"192.168.1.20"_s, false, 600}, {u"wlan0"_s, u"8.8.8.8"_s, false, 600},
        {u"eth2"_s, u"10.0.0.5"_s, false},
    };
    EXPECT_EQ(LocalAddresses::ordered(found),
              (QStringList{u"192.168.1.20"_s, u"10.0.0.5"_s, u"10.8.0.2"_s, u"172.17.0.1"_s}));
}

}  // namespace
