/*
 * Measures how fast and how cleanly a card reader delivers data, and keeps the samples of each
 * reader in a JSON file. Samples come from copies and from read tests, and later tests draw on
 * them for the usual speed and for recent errors. All tests share the fixture, which points the
 * application's paths at a fresh temporary folder, so that no history passes from one test to the
 * next.
 */
#include "Workflow/ReaderDiagnosis.h"

#include <gtest/gtest.h>

#include "Files/AppPaths.h"
#include "Kit/TemporaryFolder.h"
#include "Kit/TestFiles.h"
#include "Support/IssueCode.h"

namespace {

using namespace ReaderDiagnosis;

class ReaderDiagnosisTests : public testing::Test {
protected:
    // The folder is a member, so it exists before this body runs and is deleted only after the
    // destructor's body has reset the override.
    ReaderDiagnosisTests() { AppPaths::setOverride(support.path()); }
    ~ReaderDiagnosisTests() override { AppPaths::setOverride(std::nullopt); }

    static Sample sample(quint64 bytes, double seconds, const QString& source = "test", qint64 errors = 0) {
        // This is 2025-03-01 08:15:30 UTC, the date that the JSON texts below spell out.
        return {dateFromSeconds(1'740'816'930), "A001", bytes, seconds, errors, source};
    }

    const TemporaryFolder support;
};

TEST_F(ReaderDiagnosisTests, KnowsEachReaderByItsNames) {
    // An empty vendor falls back to the media name, and a card without any names still gets a key.
    // The built-in slot has a fixed key, whatever its vendor.
    const struct {
        VolumeInfo card;
        QString key;
    } cases[] = {
        {{.deviceVendor = "ProGrade PG05", .deviceSerial = "S1"}, "ProGrade PG05 S1"},
        {{.mediaName = "Reader", .deviceVendor = "", .deviceSerial = "S1"}, "Reader S1"},
        {{}, "unbekannter Leser"},
        {{.isInternal = true, .busProtocol = "Secure Digital", .deviceVendor = "Apple"}, "SD-Slot im Mac"},
    };
    for (const auto& [card, key] : cases) EXPECT_EQ(readerKey(card), key);
}

TEST_F(ReaderDiagnosisTests, RemembersTheLatestSamplesOfEachReader) {
    const QString file = support.path("reader-stats.json");
    // An entry that lacks fields makes the history read as empty, and the next add() replaces it.
    TestFiles::write(file, R"({"R": [{"date": "2025-03-01T08:15:30Z"}]})");
    EXPECT_TRUE(history().isEmpty());
    add(sample(1, 0.5, "read"), "R");
    EXPECT_EQ(TestFiles::read(file),
              R"({"R":[{"bytes":1,"card":"A001","date":"2025-03-01T08:15:30Z","errors":0,"seconds":0.5,)"
              R"("source":"read"}]})");
    // With the sample from above that makes 201 for "R", one more than is kept, so the oldest
    // drops out. The limit holds for each reader, so "other" takes no place from "R".
    for (quint64 i = 2; i <= 201; ++i) add(sample(i, 1), "R");
    add(sample(7, 1), "other");
    const QList<Sample> samples = history().value("R");
    ASSERT_EQ(samples.size(), 200);
    EXPECT_EQ(samples.first().bytes, 2u);
    EXPECT_EQ(samples.last(), sample(201, 1));
}

TEST_F(ReaderDiagnosisTests, NotesWhatACopyShowedOfTheReader) {
    const VolumeInfo card{.name = "A001", .mediaName = "Reader"};
    JobState job;
    job.files = {{.relativePath = "a", .size = 300}, {.relativePath = "b", .size = 200}};
    // Only one of these three counts as a read error in the sample below, so neither the number of
    // issues nor their severity alone decides.
    job.issues = {Issue(Severity::error, "second-read-mismatch", LText()),
                  Issue(Severity::error, "source-changed", LText()),
                  Issue(Severity::warning, "read-from-memory", LText())};
    // A copy without times, or one that ended as it started, has no speed and must leave no
    // sample.
    noteCopy(card, job);
    job.copyStarted = job.copyEnded = dateFromSeconds(1'740'816'930);
    noteCopy(card, job);
    EXPECT_TRUE(history().isEmpty());
    job.copyStarted = dateFromSeconds(1'740'816'926);
    noteCopy(card, job);
    // 300 and 200 bytes in 4 seconds, dated at the end of the copy.
    EXPECT_EQ(history().value("Reader"), QList{sample(500, 4, "copy", 1)});
}

TEST_F(ReaderDiagnosisTests, TellsTheUsualSpeedFromLargeSamplesOfTheSameKind) {
    add(sample(100'000'000, 1), "R");
    // Would be 5000 MB/s, but so small a sample says little about speed and is left out.
    add(sample(50'000'000, 0.01), "R");
    add(sample(900'000'000, 1, "copy"), "R");
    EXPECT_EQ(usual("R", "test"), std::nullopt);
    add(sample(300'000'000, 1), "R");
    // Of 100 and 300 the upper middle is taken. With 200 added, the middle is 200.
    EXPECT_EQ(usual("R", "test"), 300);
    add(sample(200'000'000, 1), "R");
    EXPECT_EQ(usual("R", "test"), 200);
}

TEST_F(ReaderDiagnosisTests, WarnsOfErrorsAndSlowReaders) {
    // Speed is judged from 100 MB upwards, so 99,999,999 bytes in 99 seconds pass without a
    // warning. Zero seconds count as 0 MB/s instead of dividing by zero. A reader at 44 MB/s gets
    // the USB 2 warning alone, not also the one about its usual 500. Against a usual 100, 59 MB/s
    // warns and 60 does not. One earlier error is let pass, two are not.
    const struct {
        ReadTest measured;
        std::optional<double> usual;
        qint64 previousErrors;
        QStringList english;  // how the warnings begin
    } cases[] = {
        {{.bytes = 100'000'000, .seconds = 1}, std::nullopt, 1, {}},
        {{.bytes = 99'999'999, .seconds = 99}, 500, 0, {}},
        {{.bytes = 100'000'000, .seconds = 0}, 500, 0, {"Only 0 MB/s, USB 2 speed."}},
        {{.bytes = 440'000'000, .seconds = 10, .errors = 1},
         500,
         2,
         {"1 read errors. Test", "This reader had 2 read errors recently.", "Only 44 MB/s"}},
        {{.bytes = 590'000'000, .seconds = 10}, 100, 0, {"59 MB/s instead of the usual 100 MB/s with"}},
        {{.bytes = 600'000'000, .seconds = 10}, 100, 0, {}},
    };
    for (const auto& [measured, usual, previousErrors, english] : cases) {
        // The function needs its full name here, because the new variable already hides it in its
        // own initialiser.
        const QList<LText> warnings =
            ReaderDiagnosis::warnings({.measured = measured, .usualMBps = usual}, previousErrors);
        ASSERT_EQ(warnings.size(), english.size());
        for (qsizetype i = 0; i < warnings.size(); ++i)
            EXPECT_TRUE(warnings[i].en.startsWith(english[i])) << warnings[i].en.toStdString();
    }
}

TEST_F(ReaderDiagnosisTests, ReadsTheLargestFilesOfACard) {
    const TemporaryFolder card;
    TestFiles::make(card.path(), {{"CLIP/small.MOV", 1000},
                                  {"CLIP/large.MOV", 9'000'000},
                                  {"CLIP/empty.MOV", 0},
                                  {".hidden/film.MOV", 2000},
                                  {"CLIP/._large.MOV", 4096}});
    // Empty files, hidden folders and the "._" companion files are left out, even though one of
    // those is larger than small.MOV.
    EXPECT_EQ(ReadTest::largestFiles(card.path(), 5),
              QStringList({card.path("CLIP/large.MOV"), card.path("CLIP/small.MOV")}));
    const VolumeInfo volume{.mountPath = card.path(), .name = "A001", .busProtocol = "USB"};
    // Eleven samples with one error each, but the warning below speaks of 10: only the latest ten
    // count, and the test's own clean sample is not among them.
    for (int i = 0; i < 11; ++i) add(sample(1, 1, "copy", 1), readerKey(volume));

    CancelToken cancel;
    double last = 0;
    const Result all = test(volume, 1 << 30, 60, cancel, [&](double done) { last = done; });
    EXPECT_EQ(all.measured.bytes, 9'001'000u);
    EXPECT_EQ(all.measured.errors, 0);
    EXPECT_GT(last, 0);
    ASSERT_EQ(all.warnings.size(), 1);
    EXPECT_TRUE(all.warnings[0].en.startsWith("This reader had 10 read errors"))
        << all.warnings[0].en.toStdString();
    EXPECT_EQ(history().value(all.reader).last().bytes, 9'001'000u);
    // The byte limit is checked between blocks, so a limit of 1,000,000 still reads 8 MiB.
    EXPECT_EQ(test(volume, 1'000'000, 60, cancel, [](double) {}).measured.bytes, 8u << 20);  // a whole block

    cancel.cancel();
    EXPECT_EQ(test(volume, 1 << 30, 60, cancel, [](double) {}).measured.bytes, 0u);
    // Eleven from the copies and two from the finished tests. The cancelled one read nothing and
    // adds no sample.
    EXPECT_EQ(history().value(all.reader).size(), 13);
}

}  // namespace
