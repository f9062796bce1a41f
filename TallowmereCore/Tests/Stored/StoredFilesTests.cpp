#include <gtest/gtest.h>

#include "Account/CloudUploadQueue.h"
#include "Engine/JobStore.h"
#include "Files/AppPaths.h"
#include "Files/JSONStore.h"
#include "History/History.h"
#include "Kit/Command.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Lock/LockBackup.h"
#include "Planning/GlobalSettingsStore.h"
#include "Projects/ProjectStore.h"
#include "Reports/LocalReports.h"
#include "Workflow/ProjectTemplateStore.h"

namespace {

// "Support" is a user's folder as a release has left it, with every field filled in. These files are never
// changed: every later release has to load them. When one of these tests fails, the record is wrong, not the
// file: a field that comes later is std::optional, and a stored name stays.
class StoredFilesTests : public testing::Test {
protected:
    StoredFilesTests() {
        runTool(u"cp"_s, {u"-r"_s, QString::fromUtf8(TEST_SOURCE_DIR "/TallowmereCore/Tests/Stored/Support"),
                          support});
        AppPaths::setOverride(support);
    }
    ~StoredFilesTests() override { AppPaths::setOverride(std::nullopt); }

    QString path(const QString& name) const { return support + u'/' + name; }

    // What a store has loaded is all that the file holds.
    template <class T>
    static void expectWhole(const T& loaded, const QString& file, DateForm dates = DateForm::seconds) {
        const Json kept = parseJSON(TestFiles::read(file));
        EXPECT_NO_THROW(fromJSON<T>(kept, dates));  // names the field
        EXPECT_EQ(Json::diff(kept, toJSON(loaded, dates)), Json::array());
    }

    const TemporaryFolder folder;
    const QString support = folder.path(u"Support"_s);
};

}  // namespace

TEST_F(StoredFilesTests, History) {
    const QString file = path(u"history.json"_s);
    expectWhole(History(file).data(), file);
}

TEST_F(StoredFilesTests, Projects) {
    const QString file = path(u"projects.json"_s);
    expectWhole(ProjectStore(file).file(), file);
}

TEST_F(StoredFilesTests, Settings) {
    const QString file = GlobalSettingsStore::defaultPath();
    expectWhole(GlobalSettingsStore(file, std::nullopt).settings(), file);
}

TEST_F(StoredFilesTests, ProjectTemplates) {
    expectWhole(ProjectTemplateStore::load(), ProjectTemplateStore::path());
}

TEST_F(StoredFilesTests, UploadsThatWait) {
    const QString file = path(u"cloud-queue.json"_s);
    const Json kept = parseJSON(TestFiles::read(file));
    AccountClient client{std::nullopt};
    CloudUploadQueue queue(client, file);
    // The queue has it already, so this only writes the file again.
    queue.add(fromJSON<QString>(kept[0]["file"]), fromJSON<QString>(kept[0]["path"]));
    queue.flush();
    EXPECT_EQ(parseJSON(TestFiles::read(file)), kept);
}

TEST_F(StoredFilesTests, CopyJobs) {
    const JobStore store(path(u"Jobs"_s));
    const QList<JobState> jobs = store.all();
    EXPECT_EQ(jobs.size(), 14);  // one in every phase
    for (const JobState& job : jobs) expectWhole(job, store.path(job.id));
}

TEST_F(StoredFilesTests, CardReport) {
    const QString file = path(u"Berichte/Fjord/2026-12-30/A004_Card_Report.json"_s);
    const auto stored = fromJSON<CardReport>(parseJSON(TestFiles::read(file)), DateForm::iso8601);
    const CardRecord card{.id = stored.recordID.value_or(QUuid()), .reportFiles = {file}};
    const auto report = LocalReports::cardReport(card);
    ASSERT_TRUE(report);
    expectWhole(*report, file, DateForm::iso8601);
}

TEST_F(StoredFilesTests, LockedCard) {
    const QString lock = path(u"Kartensperre/A004_B33DF590"_s);
    expectWhole(CardLock::readBackup(lock).backup, lock + u"/sperre.json"_s, DateForm::iso8601);
}
