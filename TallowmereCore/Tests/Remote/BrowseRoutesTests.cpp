/*
 * Calls the browsing routes directly, without a server, on folders that stand for a card and a
 * target. Listings are read back from their JSON, files are judged by status and headers, and
 * refusals are thrown as RemoteError and compared by text. The tests cover what a listing shows
 * and in which order, paths that lead out of the root, byte ranges, and a drive that stops
 * answering.
 */
#include "TallowmereRemote/BrowseRoutes.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QFile>

#include "Kit/ShootingDay.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Preferences.h"

using namespace std::chrono_literals;

namespace {

// Builds what the routes read from a GET: the root to look in and a path below it, both in the
// query.
HTTPRequest request(const QString& path, const QString& root = u"card-1"_s) {
    return {u"GET"_s, {}, {{u"root"_s, root}, {u"path"_s, path}}, {}, {}};
}

// The kind and the text of the refusal, or nothing.
template <class Work>
QString refusal(Work work) {
    try {
        work();
        return {};
    } catch (const RemoteError& error) {
        return error.text();
    }
}

// The refusals are worded in the chosen language, so English is set before a test begins and the
// setting is removed after it.
class BrowseRoutesTest : public testing::Test {
protected:
    BrowseRoutesTest() { Preferences::set(u"app.language"_s, u"en"_s); }
    ~BrowseRoutesTest() override { Preferences::remove(u"app.language"_s); }

    // Reads the answer back from its JSON body, so the tests see what a client would receive.
    RemoteListing list(const QString& path, qsizetype limit = 2000) const {
        return fromJSON<RemoteListing>(
            parseJSON(std::get<QByteArray>(routes.browse(request(path), limit).body)), DateForm::iso8601);
    }

    // The order of these members matters: day needs the path of folder, and routes needs day. They
    // are destroyed in reverse, so the folder outlives both.
    const TemporaryFolder folder;
    const std::shared_ptr<ShootingDay> day = std::make_shared<ShootingDay>(folder.path(), folder.path());
    const BrowseRoutes routes{day, std::make_shared<DriveAccess>(20s)};
};

TEST_F(BrowseRoutesTest, listsWhatPeopleLookFor) {
    TestFiles::make(folder.path(), {{u"C10.mxf"_s, 10},
                                    {u"C9.MOV"_s, 9},
                                    {u"Z.mov/clip.R3D"_s, 1},
                                    {u".DS_Store"_s, 1},
                                    {u"._C9.MOV"_s, 1},
                                    {u"new.mov.tmpart"_s, 1},
                                    {u".note"_s, 1},
                                    {u"<img src=x onerror=a>\n.txt"_s, 1}});
    ASSERT_TRUE(QFile::link(u"/etc"_s, folder.path(u"link"_s)));
    const RemoteListing listing = list({});
    QStringList names;
    for (const RemoteEntry& entry : listing.entries) names << entry.name;
    // Folders come before files, and numbers are compared by value, so C9 precedes C10. The link,
    // .DS_Store, the ._ file and the unfinished .tmpart are left out, while .note stays although
    // it is hidden.
    EXPECT_EQ(names, (QStringList{u"Z.mov"_s, u".note"_s, u"<img src=x onerror=a>\n.txt"_s, u"C9.MOV"_s,
                                  u"C10.mxf"_s}));
    EXPECT_EQ(listing.root, (RemoteBrowseRootDTO{u"card-1"_s, u"A001"_s, RemoteBrowseRoot::Kind::card}));
    const RemoteEntry& directory = listing.entries[0];
    // Z.mov is named like a clip, but a folder gets neither the marks of a clip nor a size.
    EXPECT_TRUE(directory.isDirectory && !directory.isClip && !directory.isPlayable && !directory.size);
    EXPECT_TRUE(listing.entries[3].isPlayable && listing.entries[4].isClip && !listing.entries[4].isPlayable);
    EXPECT_EQ(listing.entries[3].size, 9);

    const RemoteListing below = list(u"/Z.mov/"_s);
    EXPECT_EQ(below.path, u"Z.mov"_s);
    EXPECT_EQ(below.entries.value(0).path, u"Z.mov/clip.R3D"_s);
    // Five entries are visible. A limit of 4 cuts the list and says so; a limit of exactly 5 does
    // not count as cut.
    const RemoteListing cut = list({}, 4);
    EXPECT_TRUE(cut.truncated && cut.entries.size() == 4 && !list({}, 5).truncated);
}

TEST_F(BrowseRoutesTest, refusesWhatIsNotThere) {
    TestFiles::make(folder.path(), {{u"A/a.txt"_s, 1}});
    // Opening a pipe that nobody writes to would block the request, so it has to be refused by its
    // type and not by trying to read it.
    ASSERT_EQ(mkfifo(folder.path(u"pipe.jpg"_s).toLocal8Bit().constData(), 0600), 0);
    ASSERT_TRUE(QFile::link(u"/etc/passwd"_s, folder.path(u"link.jpg"_s)));
    EXPECT_EQ(refusal([&] { list(u"A/a.txt"_s); }), u"Folder not found."_s);
    EXPECT_EQ(refusal([&] { list(u"B"_s); }), u"Folder not found."_s);
    // A/.. would lead back to the root itself and is refused nevertheless.
    EXPECT_EQ(refusal([&] { list(u"A/.."_s); }), u"Invalid path."_s);
    EXPECT_EQ(refusal([&] { routes.file(request(u"A"_s)); }), u"File not found."_s);
    EXPECT_EQ(refusal([&] { routes.clip(request({})); }), u"File not found."_s);
    EXPECT_EQ(refusal([&] { routes.file(request(u"pipe.jpg"_s)); }), u"File not found."_s);
    EXPECT_EQ(refusal([&] { routes.still(request(u"pipe.jpg"_s)); }), u"Kein Standbild."_s);
    EXPECT_EQ(refusal([&] { routes.still(request(u"link.jpg"_s)); }), u"Invalid path."_s);
    EXPECT_EQ(refusal([&] { routes.file(request({}, u"card-9"_s)); }),
              u"Card or drive is no longer connected."_s);
    EXPECT_EQ(refusal([&] { routes.file({}); }), u"root fehlt."_s);
}

TEST_F(BrowseRoutesTest, describesFilesSafely) {
    // The quote and the line break must not reach the header. Otherwise the name would end its own
    // line and add a Set-Cookie header to the response.
    const QString name = u"a\"\r\nSet-Cookie: x=1.xml"_s;
    TestFiles::make(folder.path(), {{name, 1000}, {u"empty.mov"_s, 0}});
    HTTPRequest download = request(name);
    download.query[u"download"_s] = u"1"_s;
    const QByteArray head = routes.file(download).serializedHead(true);
    EXPECT_TRUE(head.contains("\r\nContent-Disposition: attachment; filename=\"aSet-Cookie: x=1.xml\"\r\n"))
        << head.constData();
    EXPECT_TRUE(
        head.contains("\r\nContent-Security-Policy: sandbox\r\n"));  // or its script steers the application
    EXPECT_TRUE(head.contains("\r\nContent-Length: 1000\r\n"));

    HTTPRequest part = request(name);
    part.headers[u"range"_s] = u"bytes=0-499"_s;
    EXPECT_EQ(routes.file(part).status, 206);
    EXPECT_TRUE(routes.file(part).serializedHead(true).contains("\r\nContent-Range: bytes 0-499/1000\r\n"));
    // The file has 1000 bytes, so the last one is number 999 and a range from 1000 begins behind
    // the end. The 416 names the true size.
    part.headers[u"range"_s] = u"bytes=1000-"_s;
    const HTTPResponse beyond = routes.file(part);
    EXPECT_EQ(beyond.status, 416);
    EXPECT_EQ(beyond.headers, (QList<HTTPResponse::Header>{{u"Content-Range"_s, u"bytes */1000"_s}}));
    part.query[u"path"_s] = u"empty.mov"_s;
    // An empty file has no byte at which a range could begin, so the range is ignored and the file
    // is sent as a whole.
    EXPECT_EQ(routes.file(part).status, 200);
}

TEST_F(BrowseRoutesTest, showsPicturesUnchangedWhenThereIsNoStill) {
    // This has the beginning of a PNG but no picture, so no still can be made from it and the
    // bytes are delivered as they are.
    TestFiles::write(folder.path(u"a.png"_s), "\x89PNG and so on");
    const HTTPResponse picture = routes.still(request(u"a.png"_s));
    EXPECT_EQ(std::get<QByteArray>(picture.body), "\x89PNG and so on");
    EXPECT_EQ(picture.headers[0].value, u"image/png"_s);
}

TEST_F(BrowseRoutesTest, aCardThatHangsOnlyFailsItsOwnRequests) {
    NEEDS_DISKS();
    TestDrive card({.name = u"A001"_s, .faulty = true});
    TestFiles::make(card.path(), {{u"DCIM/A001C001.MOV"_s, 3'000'000}});
    // After a new connection the folder has to be read from the drive. What the system still held
    // from writing it could answer without meeting the fault.
    card.eject();
    card.connect();
    const auto hanging = std::make_shared<ShootingDay>(card.path(), folder.path());
    // The limit of 1 s for a drive that doesn't answer keeps the test short.
    const BrowseRoutes patient{hanging, std::make_shared<DriveAccess>(1s)};
    card.faults().strike(Fault::Hang, Transfer::Read);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(refusal([&] { patient.browse(request(u"DCIM"_s), 10); }),
              u"The card or drive does not respond."_s);
    EXPECT_EQ(refusal([&] { patient.browse(request(u"DCIM"_s), 10); }),
              u"The card or drive does not respond."_s);
    // The target lies outside the hanging card and must still answer. Two refusals of about 1 s
    // each and this request fit into the 3 s checked below; requests that queued up behind the
    // hung read would not.
    EXPECT_EQ(patient.browse(request({}, u"target-1"_s), 10).status, 200);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 3s);
    // The fault ends before the objects that use the drive are destroyed.
    card.faults().heal();
}

}  // namespace
