#include "Automation/ChangedFiles.h"

#include <gtest/gtest.h>

#include "Files/RawIO.h"
#include "History/FileDates.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"

namespace {

using namespace std::chrono_literals;

// The drive was lent away after its copy was proved.
TEST(ChangedFiles, ACopyIsOnlyWhatWasCopied) {
    TestQueue queue;
    History& history = *queue.context->history;
    const Date shot = currentDate() - 48h, proved = currentDate() - 24h;
    const QString original = queue.folder.path(u"T001.WAV"_s);
    TestFiles::write(original, "take");
    const QString hash =
        RawIO::hashFile(original, {HashAlgorithm::xxh64}, 1 << 20).value(HashAlgorithm::xxh64);
    struct Case {
        const char* what;
        const char* content;
        Date modified;
        bool isDamaged;
    };
    for (const Case& one : {Case{"as it was copied", "take", shot, false},
                            Case{"somebody wrote into it", "tale", currentDate(), true},
                            Case{"only its date is new", "take", currentDate(), false}}) {
        const QString file = queue.drive.mountPath + u"/A001/T001.WAV"_s;
        TestFiles::write(file, one.content);
        TestFiles::setModified(file, one.modified);
        const CardRecord record{
            .roll = u"A001"_s,
            .copies = {{.volumeUUID = queue.drive.uuid, .pathInVolume = u"A001"_s, .verifiedAt = proved}},
            .files = {{u"T001.WAV"_s, 4}},
            .fileHashes = {{u"T001.WAV"_s, hash}},
            .fileDates = FileDates::pack({{u"T001.WAV"_s, qint64(secondsSince1970(shot))}})};
        history.upsert(record);
        ChangedFiles::find(*queue.context);
        EXPECT_EQ(history.record(record.id)->copies.first().damagedAt.has_value(), one.isDamaged) << one.what;
    }
}

}  // namespace
