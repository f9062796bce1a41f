/*
 * Asks CardComparison::of whether a scanned card is the one that a CardRecord describes: the same,
 * another, or doubtful. The cards are lists of name, size and date, which scan turns into a
 * ScanResult; both the record and the card to be judged are made that way. A clip with another
 * size speaks for another card, one with only another date leaves doubt, and then the answer names
 * the files to compare. FileDates, which packs the dates for the record, is tested at the end.
 */
#include "History/CardComparison.h"

#include <gtest/gtest.h>

#include "History/FileDates.h"
#include "Support/IssueCode.h"

namespace {

using Answer = CardComparison::Answer;

struct File {
    const char* name;
    quint64 size;
    qint64 date;
};
using Files = std::vector<File>;

// Noon is meant in UTC; the cases move their dates from here by seconds or hours.
constexpr qint64 noon = 1'772'366'400, hour = 3600;

// Adds 0.7 seconds to each date, because a scan can hold fractions while the record packs whole
// seconds.
ScanResult scan(const Files& files) {
    ScanResult result;
    for (const File& file : files)
        result.files << ScannedFile{.relativePath = file.name,
                                    .size = file.size,
                                    .modificationDate = dateFromSeconds(double(file.date) + 0.7)};
    return result;
}

TEST(CardComparison, TellsWhetherItIsStillTheSameCard) {
    const Files before{{"A/1.mov", 50, noon},
                       {"A/2.mov", 40, noon + 60},
                       {"A/3.mov", 60, noon + 90},
                       {"A/2.jpg", 1, noon + 60},
                       {"index.xml", 5, noon + 90}};
    struct Case {
        const char* what;
        Files now;
        Answer answer;
        bool holdsNothingNew;
        QStringList toCompare;
    };
    // One second of difference still passes (A/1.mov at noon + 1), an hour does not. Where all
    // dates are off by the same hour, one clip is enough to compare: A/2.mov with 40 bytes, as the
    // smaller A/2.jpg is no clip. Otherwise each clip with another date is named, the one of 40
    // bytes before the one of 50. Clips that are gone from the card do not make it another one.
    const Case cases[] = {
        {"as it was", before, Answer::same, true, {}},
        {"the index was written again",
         {{"A/1.mov", 50, noon}, {"index.xml", 9, noon + hour}},
         Answer::same,
         true,
         {}},
        {"a new clip", {{"A/1.mov", 50, noon + 1}, {"A/4.mov", 50, noon + hour}}, Answer::same, false, {}},
        {"an index as large as a clip",
         {{"A/1.mov", 50, noon}, {"index.xml", 99'000'000, noon}},
         Answer::same,
         false,
         {}},
        {"only new clips",
         {{"A/4.mov", 50, noon + hour}, {"index.xml", 5, noon + 90}},
         Answer::another,
         false,
         {}},
        {"a clip of another size",
         {{"A/1.mov", 50, noon}, {"A/2.mov", 41, noon + hour}},
         Answer::another,
         true,
         {}},
        {"begun again",
         {{"A/1.mov", 50, noon + 9000}, {"A/2.mov", 40, noon + 9100}},
         Answer::doubtful,
         true,
         {"A/2.mov", "A/1.mov"}},
        {"one was shot again",
         {{"A/1.mov", 50, noon}, {"A/2.mov", 40, noon + 9100}},
         Answer::doubtful,
         true,
         {"A/2.mov"}},
        {"in another time zone",
         {{"A/1.mov", 50, noon - hour}, {"A/2.mov", 40, noon + 60 - hour}, {"A/2.jpg", 1, noon + 60 - hour}},
         Answer::doubtful,
         true,
         {"A/2.mov"}},
        {"empty", {}, Answer::another, true, {}},
    };
    CardRecord record;
    record.files = scan(before).sizes();
    record.fileDates = FileDates::pack(FileDates::of(scan(before)));
    // A copy that was stopped has only the started lists, and they have to lead to the same
    // answers.
    CardRecord stopped;
    stopped.startedFiles = record.files;
    stopped.startedDates = record.fileDates;
    for (const CardRecord& known : {record, stopped})
        for (const Case& test : cases) {
            SCOPED_TRACE(test.what);
            const auto found = CardComparison::of(known, scan(test.now));
            EXPECT_EQ(found.answer, test.answer);
            // For another card the flag is not compared, so its value in the table has no effect
            // there.
            if (test.answer != Answer::another) EXPECT_EQ(found.holdsNothingNew, test.holdsNothingNew);
            QStringList toCompare;
            for (const ScannedFile& file : found.toCompare) toCompare << file.relativePath;
            EXPECT_EQ(toCompare, test.toCompare);
        }

    // The camera has restored a clip that it could not end.
    record.issues = {Issue(Severity::warning, "incomplete-clip", {}, "A/2.mov", true)};
    // A/2.mov went from 40 to 41 bytes, which would otherwise mean another card. The issue on
    // record excuses it as long as A/1.mov still fits, and the restored clip counts as new.
    const auto restored = CardComparison::of(record, scan({{"A/1.mov", 50, noon}, {"A/2.mov", 41, noon}}));
    EXPECT_EQ(restored.answer, Answer::same);
    EXPECT_FALSE(restored.holdsNothingNew);
    EXPECT_EQ(CardComparison::of(record, scan({{"A/2.mov", 41, noon}})).answer, Answer::another)
        << "nothing else tells whose card it is";
    EXPECT_EQ(CardComparison::of(record, scan({{"A/1.mov", 51, noon}, {"A/2.mov", 41, noon}})).answer,
              Answer::another);
    record.issues.clear();

    // A clip was deleted before the last copy began, and its name is used again.
    record.startedFiles = {{"A/1.mov", 50}};
    record.startedDates = FileDates::pack({{"A/1.mov", noon}});
    EXPECT_EQ(CardComparison::of(record, scan({{"A/1.mov", 50, noon}, {"A/2.mov", 9, noon}})).answer,
              Answer::another);
    record.startedFiles.reset();

    record.fileDates.reset();  // as earlier releases stored it
    // Names and sizes fit, but no stored date confirms them, so one file is left to compare.
    EXPECT_EQ(CardComparison::of(record, scan(before)).toCompare.size(), 1);
    // Without clips, everything has to be there.
    record.files = {{"a.xyz", 1}, {"b.xyz", 2}};
    record.fileDates = FileDates::pack({{"a.xyz", noon}, {"b.xyz", noon}});
    EXPECT_EQ(CardComparison::of(record, scan({{"a.xyz", 1, noon}})).answer, Answer::another);
    EXPECT_EQ(CardComparison::of(record, scan({{"a.xyz", 1, noon}, {"b.xyz", 2, noon}})).answer,
              Answer::same);
}

TEST(FileDates, ComeBackOrAreNotKnown) {
    // Holds a date before 1970, a zero and a date earlier than the one ahead of it, so neither the
    // values nor the steps between them may be taken as positive.
    const QMap<QString, qint64> dates{{"a", -5}, {"b", noon}, {"c", noon - 90}, {"d", 0}};
    const QString packed = FileDates::pack(dates);
    EXPECT_EQ(FileDates::unpack(packed, 4), dates.values());
    // The dates come back as a bare list without names, so with a wrong count none of them could
    // be assigned to a file.
    EXPECT_TRUE(FileDates::unpack(packed, 5).isEmpty());
    EXPECT_TRUE(FileDates::unpack(std::nullopt, 4).isEmpty());
    // A number too large for 64 bits, the smallest qint64 and no number at all: it is enough that
    // the call returns.
    FileDates::unpack("99999999999999999999999 -9223372036854775808 x ", 3);  // whatever a damaged file holds
}

}  // namespace
