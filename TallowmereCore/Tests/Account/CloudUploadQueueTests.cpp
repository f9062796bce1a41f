/*
 * Runs CloudUploadQueue against a test server and a queue file in a temporary folder. A test links
 * the client, may lay items into the file with prepare before it makes the queue, and sets the
 * server's next answers; process or add then starts a run. The observer reports the end of a run,
 * and Runs::next waits for that report, so it has to be taken before the file is read with queued
 * or the next run is started.
 */
#include "Account/CloudUploadQueue.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

#include "Account/ICloudDrive.h"
#include "Files/JSONStore.h"
#include "Kit/AccountServer.h"
#include "Kit/Eventually.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Platform/Preferences.h"
#include "Support/TimedCall.h"

using namespace std::chrono_literals;

namespace {

using Answer = AccountServer::Answer;
using Item = CloudUploadQueue::Item;

const QString uploads = u"api/v1/upload"_s;

// Collects what the queue tells of its runs.
struct Runs {
    struct Run {
        qsizetype waiting;
        QString error;
        bool operator==(const Run&) const = default;
    };

    // The function holds this, so Runs has to outlive the queue. The lock is needed as the queue
    // may report while the test waits in next.
    CloudUploadQueue::Observer observer() {
        return [this](qsizetype waiting, const std::optional<LText>& error) {
            const std::lock_guard guard(lock);
            runs << Run{waiting, error ? error->en : QString()};
        };
    }
    Run next() {
        // Stays at -1 if no run is reported in time, which equals no expected result.
        Run run{-1, {}};
        eventually([&] {
            const std::lock_guard guard(lock);
            if (runs.isEmpty()) return false;
            run = runs.takeFirst();
            return true;
        });
        return run;
    }

private:
    std::mutex lock;
    QList<Run> runs;
};

class CloudUploadQueueTests : public testing::Test {
protected:
    CloudUploadQueueTests() {
        Preferences::set(u"app.language"_s, u"en"_s);
        for (const char* name : {"a", "b", "c"}) write(QString::fromLatin1(name), name);
    }
    ~CloudUploadQueueTests() override {
        ICloudDrive::setRootOverride(std::nullopt);
        Preferences::remove(u"account.email"_s);
    }

    void write(const QString& name, const QByteArray& content) {
        TestFiles::write(folder.path(name), content);
    }

    void link(const std::string& email = "crew@example.com") {
        server.setProfile({{"email", email}});
        callWithin(60s, [this] {
            client.finishLink(
                AccountClient::linkCode(server.confirmLink(*client.beginLink(u"Set"_s))).value());
        });
    }

    // The items as they lie in the file, which the queue finds when it is made.
    void prepare(const QStringList& names, qint64 attempts = 0) {
        QList<Item> items;
        for (const QString& name : names) items << Item{folder.path(name), name, attempts};
        JSONStore::save(items, queueFile);
    }
    // Joins path and attempts: b1 is the report b after one failed attempt.
    QStringList queued() const {
        QStringList names;
        for (const Item& item : JSONStore::load<QList<Item>>(queueFile))
            names << item.path + QString::number(item.attempts);
        return names;
    }

    const TemporaryFolder folder;
    const QString queueFile = folder.path(u"cloud-queue.json"_s);
    AccountServer server;
    AccountClient client{server.url()};
    Runs runs;
};

}  // namespace

TEST_F(CloudUploadQueueTests, BringsEveryReportHoweverLongTheServerIsAway) {
    {
        CloudUploadQueue queue(client, queueFile);
        queue.add(folder.path(u"a"_s), u"a"_s);
        // The same file for the same path is merged with the first, for another path it is not, so
        // three calls leave two items. The next queue finds them in the file.
        queue.add(folder.path(u"a"_s), u"a"_s);
        queue.add(folder.path(u"a"_s), u"again"_s);
        EXPECT_EQ(queue.waiting(), 2);
    }
    link();
    CloudUploadQueue queue(client, queueFile, runs.observer());
    EXPECT_EQ(queue.waiting(), 2);
    // Each run of two items uses one of the 25 answers, so it ends at its first 503. Twenty
    // refusals would end a report, as the next test shows; a server that is away does not count.
    server.answerNext(uploads, {.status = 503, .body = "away"}, 25);
    for (int i = 0; i < 25; ++i) {
        queue.process();
        EXPECT_EQ(runs.next(), (Runs::Run{2, u"Server 503: away"_s}));
    }
    queue.process();
    EXPECT_EQ(runs.next(), (Runs::Run{0, {}}));
    EXPECT_EQ(server.uploads().keys(), (QStringList{u"a"_s, u"again"_s}));
    EXPECT_TRUE(queued().isEmpty());
}

TEST_F(CloudUploadQueueTests, LetsNoReportHoldUpTheOthers) {
    link();
    prepare({u"a"_s, u"b"_s, u"c"_s});
    CloudUploadQueue queue(client, queueFile, runs.observer());
    server.answerNext(uploads, {});
    // Here a has arrived; b is refused and goes behind c with one attempt. The run ends there, so
    // the next one would begin with c.
    server.answerNext(uploads, {.status = 400, .body = "bad"});
    queue.process();
    EXPECT_EQ(runs.next(), (Runs::Run{2, u"Server 400: bad"_s}));
    EXPECT_EQ(queued(), (QStringList{u"c0"_s, u"b1"_s}));

    // At 19 attempts the next refusal is the last: a is given up, and b alone still waits.
    prepare({u"a"_s, u"b"_s}, 19);
    CloudUploadQueue older(client, queueFile, runs.observer());
    server.answerNext(uploads, {.status = 400, .body = "bad"});
    older.process();
    EXPECT_EQ(runs.next(), (Runs::Run{1, u"Server 400: bad"_s}));
    server.answerNext(uploads, {.status = 413});
    older.process();
    EXPECT_EQ(runs.next(), (Runs::Run{0, u"File too large to upload."_s}));
}

TEST_F(CloudUploadQueueTests, KeepsAReportThatTheServerRefuses) {
    link();
    CloudUploadQueue queue(client, queueFile, runs.observer());
    // Status 200 is not enough: with ok false in the body the report stays queued, and without a
    // message the error reads "Refused."
    server.answerNext(uploads, {.body = R"({"ok":false,"message":"Full."})"});
    server.answerNext(uploads, {.body = R"({"ok":false})"});
    queue.add(folder.path(u"a"_s), u"a"_s);
    EXPECT_EQ(runs.next(), (Runs::Run{1, u"Server 200: Full."_s}));
    queue.process();
    EXPECT_EQ(runs.next(), (Runs::Run{1, u"Server 200: Refused."_s}));
    queue.process();
    EXPECT_EQ(runs.next(), (Runs::Run{0, {}}));
    EXPECT_EQ(server.uploads().keys(), QStringList{u"a"_s});
}

TEST_F(CloudUploadQueueTests, GivesNoReportToAnotherAccount) {
    const auto add = [this](CloudUploadQueue& queue, const QString& name) {
        queue.add(folder.path(name), name);
        return runs.next();
    };
    const auto refuse = [this] { server.answerNext(uploads, {.status = 503}); };
    prepare({u"a"_s});  // by nobody: the first to sign in gets it
    {
        CloudUploadQueue queue(client, queueFile, runs.observer());
        link("first@example.com");
        refuse();
        // The report a, open until now, belongs to the first account from here on: the second one
        // below does not send it.
        EXPECT_EQ(add(queue, u"b"_s).waiting, 2);
        client.signOut();
        EXPECT_EQ(queue.waiting(), 0);
    }
    CloudUploadQueue queue(client, queueFile, runs.observer());
    link("second@example.com");
    EXPECT_EQ(add(queue, u"c"_s), (Runs::Run{0, {}}));
    refuse();
    EXPECT_EQ(add(queue, u"b"_s).waiting, 1) << "The same report may be for both";
    queue.process();
    EXPECT_EQ(runs.next().waiting, 0);
    EXPECT_EQ(server.uploads().keys(), (QStringList{u"b"_s, u"c"_s}));
    // Left are a and b of the first account. The second account's b was an item of its own,
    // although file and path are the same.
    EXPECT_EQ(queued().size(), 2);

    client.signOut();
    link("first@example.com");
    EXPECT_EQ(queue.waiting(), 2);
    queue.process();
    EXPECT_EQ(runs.next(), (Runs::Run{0, {}}));
    EXPECT_EQ(server.uploads().keys(), (QStringList{u"a"_s, u"b"_s, u"c"_s}));
    EXPECT_TRUE(queued().isEmpty());
}

TEST_F(CloudUploadQueueTests, DropsOnlyReportsThatAreReallyGone) {
    link();
    const QString unreachable(300, u'x');  // the system takes no such name
    // A missing file is dropped. Where the lookup itself fails, the file may still be there, so
    // that report stays, with one attempt counted.
    prepare({u"gone"_s, unreachable});
    CloudUploadQueue queue(client, queueFile, runs.observer());
    queue.process();
    EXPECT_EQ(runs.next().waiting, 1);
    EXPECT_EQ(queued(), QStringList{unreachable + u'1'});
}

TEST_F(CloudUploadQueueTests, WaitsForTheAccount) {
    link();
    prepare({u"gone"_s, u"a"_s});
    CloudUploadQueue queue(client, queueFile, runs.observer());
    // Both answers concern the account and not the report, so a keeps its 0 attempts.
    const QByteArray bodies[] = {R"({"error":"storage_not_connected"})", R"({"error":"storage_local"})"};
    for (const QByteArray& body : bodies) {
        server.answerNext(uploads, {.status = 409, .body = body});
        queue.process();
        EXPECT_EQ(runs.next().waiting, 1);
        EXPECT_EQ(queued(), QStringList{u"a0"_s});
    }
    // With a drive folder at hand, the same storage_local answer makes the queue file the report
    // there itself.
    ICloudDrive::setRootOverride(folder.path(u"cloud"_s));
    server.answerNext(uploads, {.status = 409, .body = bodies[1]});
    queue.process();
    EXPECT_EQ(runs.next(), (Runs::Run{0, {}}));
    EXPECT_TRUE(QFile::exists(folder.path(u"cloud/Vasterline/a"_s)));
}

TEST_F(CloudUploadQueueTests, SendsAReportAgainThatWasWrittenAnewMeanwhile) {
    link();
    CloudUploadQueue queue(client, queueFile, runs.observer());
    server.answerNext(uploads, {.delay = 500ms});
    queue.add(folder.path(u"a"_s), u"a"_s);
    // The first upload has to be under way before the file changes, else it could already send the
    // new content. The second add must not be lost in the running item; one run sends both.
    EXPECT_TRUE(eventually([&] { return server.calls(uploads).size() == 1; }));
    write(u"a"_s, "new");
    queue.add(folder.path(u"a"_s), u"a"_s);
    EXPECT_EQ(runs.next().waiting, 0);
    EXPECT_EQ(server.uploads()[u"a"_s], "new");
}

TEST_F(CloudUploadQueueTests, QuitsInTheMiddleOfAnUpload) {
    link();
    server.answerNext(uploads, {.fault = Answer::hangs});
    const auto start = std::chrono::steady_clock::now();
    {
        CloudUploadQueue queue(client, queueFile);
        queue.add(folder.path(u"a"_s), u"a"_s);
        EXPECT_TRUE(eventually([&] { return server.calls(uploads).size() == 1; }));
        // Ends the request before the queue is destroyed at the brace. An upload cut off this way
        // is no failed attempt, so a0 remains in the file.
        client.stop();
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s);
    EXPECT_EQ(queued(), QStringList{u"a0"_s});
}

TEST_F(CloudUploadQueueTests, KeepsADamagedQueueAside) {
    // Not valid JSON: the file is set aside under another name, and the queue starts empty and
    // still takes new reports.
    write(u"cloud-queue.json"_s, "[{");
    CloudUploadQueue queue(client, queueFile);
    queue.add(folder.path(u"a"_s), u"a"_s);
    EXPECT_EQ(queue.waiting(), 1);
    EXPECT_EQ(QDir(folder.path()).entryList({u"cloud-queue.json.unlesbar-*"_s}).size(), 1);
}
