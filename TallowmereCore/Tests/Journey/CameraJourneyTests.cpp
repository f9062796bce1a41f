#include <gtest/gtest.h>

#include <fcntl.h>
#include <signal.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDir>

#include "Cards/MediaTypes.h"
#include "Kit/Cameras.h"
#include "Kit/OtherMHLTool.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "MHL/MHLVerifier.h"
#include "Support/IssueCode.h"

// What cameras do with a card after it was copied: they go on with it, rewrite their small files, or begin
// again with the same names. It comes back, and ends safe.
namespace {

class CameraJourney : public testing::TestWithParam<Camera::Model> {
protected:
    void SetUp() override {
        NEEDS_DISKS();
        film.leaveOutPDF();
    }

    static quint64 sizeOf(const TestDrive& card, const QStringList& files) {
        quint64 size = 0;
        for (const QString& file : files) size += quint64(QFileInfo(card.path(file)).size());
        return size;
    }

    // What somebody has to look at, except that a folder was there already.
    static std::string notices(const QList<Issue>& issues) {
        QString texts;
        for (const Issue& issue : issues)
            if ((issue.requiresAck || issue.severity != Severity::info) && !issue.is("roll-exists"))
                texts += issue.message.en + u'\n';
        return texts.toStdString();
    }
    static std::string folder(const CardRecord& record) {
        return record.rollFolder.value_or(QList<QString>()).join(u'/').toStdString();
    }

    // Copies the card as the queue does, without anybody's answer.
    CardRecord copy(const TestDrive& card, const PipelineOptions& options = {}) {
        const QStringList drives{driveA.path(), driveB.path()};
        const PreparedCard prepared = film.prepare(card.path(), drives);
        EXPECT_TRUE(prepared.plan.autoStart);
        EXPECT_EQ(notices(prepared.plan.issues + prepared.preflight.issues), "");
        const PipelineResult result = film.run(prepared, options);
        EXPECT_EQ(notices(result.issues), "");
        for (const DestinationState& drive : result.job.destinations) written = drive.bytesWritten;
        for (const Issue& issue : result.record.issues)
            film.context->history->acknowledge(result.record.id, issue.id, u"Anna"_s, currentDate());
        expectWhole(film.record(result.record.id), card);
        if (options.analyseClips) expectKnown(result.record);
        return result.record;
    }

    // The camera, and each clip once.
    void expectKnown(const CardRecord& record) {
        // Canon's files name neither a letter nor a model.
        if (record.kind == CardKind::video)
            EXPECT_EQ(record.letter, GetParam() == Camera::Model::canon ? "X" : "A");
        EXPECT_LE(film.project().cameras.size(), 1);
        QStringList clips = camera.footage(card.path()), tested;
        clips.removeIf([](const QString& path) { return !MediaTypes::ofFile(path).is(MediaUse::cardClip); });
        for (const ClipTestResult& test : record.clipTests) tested << test.path;
        tested.sort();
        EXPECT_EQ(tested, clips);
    }

    // Both copies hold the card as it is now, and every hash list agrees with them.
    void expectWhole(const CardRecord& record, const TestDrive& card) {
        EXPECT_EQ(record.notSafeReason().value_or(LText()).en.toStdString(), "");
        EXPECT_TRUE(record.safeToFormat());
        ASSERT_EQ(record.copies.size(), 2);
        const auto onCard = TestFiles::listing(card.path());
        for (const VerifiedCopy& copy : record.copies) {
            const auto onDrive = TestFiles::listing(copy.rollPath);
            for (auto file = onCard.begin(); file != onCard.end(); ++file)
                EXPECT_EQ(onDrive.value(file.key()), *file) << qPrintable(file.key());
            expectListed(copy);
        }
    }

    static void expectListed(const VerifiedCopy& copy) {
        EXPECT_TRUE(MHLVerifier().verify(copy.rollPath, false, MHLCreator()).passed());
        EXPECT_EQ(OtherMHLTool::problems(copy.rollPath).join(u'\n').toStdString(), "");
    }

    TestProduction film;
    TestDrive card{{.name = "CARD", .fileSystem = "exfat"}};
    TestDrive driveA{{.name = "FILM_A"}}, driveB{{.name = "FILM_B", .fileSystem = "exfat"}};
    Camera camera{GetParam(), {.playable = true}};
    quint64 written = 0;  // to the last drive, by the last copy
};

TEST_P(CameraJourney, GoesOnInOneFolder) {
    camera.format(card);
    camera.shoot(card.path(), 2);
    const CardRecord first = copy(card);
    for (const int takes : {0, 1}) {  // 0: somebody only looks at the clips in the camera
        SCOPED_TRACE(takes);
        card.eject();
        card.connect();
        camera.insert(card.path());
        const quint64 added = sizeOf(card, camera.shoot(card.path(), takes));
        const CardRecord record = copy(card);
        EXPECT_EQ(record.id, first.id);
        EXPECT_EQ(folder(record), folder(first));
        EXPECT_LT(written, added + 20'000);  // small files
        EXPECT_EQ(film.context->history->cards().size(), 1);
    }
    const QString camera = first.copies[0].rollPath.section(u'/', 0, -2);
    EXPECT_EQ(QDir(camera).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(), 1);
}

// The numbering was reset, and the card was formatted in the camera.
TEST_P(CameraJourney, AnotherShootWithTheSameNamesGetsItsOwnFolder) {
    camera.format(card);
    const QStringList clips = camera.shoot(card.path(), 2);
    const CardRecord first = copy(card, {.analyseClips = false});
    QList<QMap<QString, QString>> before;
    for (const VerifiedCopy& copy : first.copies) before << TestFiles::listing(copy.rollPath);

    camera.renumber();
    camera.format(card);
    ASSERT_EQ(camera.shoot(card.path(), 2), clips);
    const CardRecord second = copy(card, {.analyseClips = false});
    EXPECT_NE(second.id, first.id);
    EXPECT_NE(folder(second), folder(first));
    EXPECT_TRUE(film.record(first.id).safeToFormat());
    for (const VerifiedCopy& copy : first.copies) {
        EXPECT_EQ(TestFiles::listing(copy.rollPath), before.takeFirst());
        expectListed(copy);
    }
}

// Ends the process as soon as a file has got a name that ends so.
const char* lastName = nullptr;

// The program ends while it copies a card, and the camera goes on with that before it starts again.
TEST(KilledCopy, IsPutRightByTheNextOne) {
    NEEDS_DISKS();
    TestDrive card{{.name = "CARD"}}, driveA{{.name = "FILM_A"}}, driveB{{.name = "FILM_B"}};
    const TemporaryFolder support;
    const auto copy = [&] {
        TestProduction film(support.path());
        film.leaveOutPDF();
        const PreparedCard prepared = film.prepare(card.path(), {driveA.path(), driveB.path()});
        return film.record(film.run(prepared, {.analyseClips = false}).record.id);
    };
    Camera camera(Camera::Model::fx6);
    std::optional<CardRecord> first;
    for (const char* name : {"MEDIAPRO.XML", ".old", "ascmhl_chain.xml"}) {
        SCOPED_TRACE(name);
        camera.shoot(card.path());
        const pid_t child = fork();
        if (child == 0) {
            lastName = name;
            copy();
            _exit(0);
        }
        int status = 0;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        EXPECT_TRUE(WIFSIGNALED(status));

        camera.shoot(card.path());
        const CardRecord record = copy();
        if (!first) first = record;
        EXPECT_EQ(record.id, first->id);
        EXPECT_EQ(record.rollFolder, first->rollFolder);
        EXPECT_EQ(record.notSafeReason().value_or(LText()).en.toStdString(), "");
        EXPECT_EQ(record.copies.size(), 2);
        for (const VerifiedCopy& copy : record.copies)
            EXPECT_EQ(OtherMHLTool::problems(copy.rollPath).join(u'\n').toStdString(), "");
    }
}

INSTANTIATE_TEST_SUITE_P(All, CameraJourney, testing::ValuesIn(Camera::all()),
                         [](const auto& test) { return Camera(test.param).name(); });

}  // namespace

// In the place of the system's.
int rename(const char* from, const char* to) noexcept {
    return renameat2(AT_FDCWD, from, AT_FDCWD, to, 0);
}
int renameat2(int fromFolder, const char* from, int toFolder, const char* to, unsigned flags) noexcept {
    const int result = int(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
    if (lastName && QByteArray(to).endsWith(lastName)) raise(SIGKILL);
    return result;
}
