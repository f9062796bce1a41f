/*
 * Checks the search for copies that were changed on their drive after they had been verified. Each
 * test puts files on the queue's drive, stores a record that describes them, runs the search over
 * the whole context and then reads from the history whether the copy was marked as damaged. The
 * first test covers what counts as a change, the second a drive that is wanted back while its
 * files are being read.
 */
#include "Automation/ChangedFiles.h"

#include <gtest/gtest.h>

#include <QFile>
#include <future>

#include "Files/RawIO.h"
#include "History/FileDates.h"
#include "Kit/TestFiles.h"
#include "Kit/TestQueue.h"
#include "Platform/DriveReader.h"

namespace {

using namespace std::chrono_literals;

// The drive was lent away after its copy was proved.
TEST(ChangedFiles, ACopyIsOnlyWhatWasCopied) {
    TestQueue queue;
    History& history = *queue.context->history;
    // The order is shot, proved, now: a file with today's date was touched after its copy had been
    // verified.
    const Date shot = currentDate() - 48h, proved = currentDate() - 24h;
    const QString original = queue.folder.path(u"original"_s);
    // All contents below have four bytes, as this one has. The size never gives a change away,
    // only the date and the checksum can.
    TestFiles::write(original, "take");
    const QString hash =
        RawIO::hashFile(original, {HashAlgorithm::xxh64}, 1 << 20).value(HashAlgorithm::xxh64);
    struct Case {
        const char* what;
        QString name;
        const char* content;
        Date modified;
        bool isDamaged;
    };
    const QString take = u"T001.WAV"_s;
    // A new date alone is no damage as long as the checksum agrees. For the clip, "tale" instead
    // of "take" is damage. For the index, other content is not, since a later copy had started to
    // write that file.
    for (const Case& one : {Case{"as it was copied", take, "take", shot, false},
                            Case{"somebody wrote into it", take, "tale", currentDate(), true},
                            Case{"only its date is new", take, "take", currentDate(), false},
                            Case{"a copy that was stopped has put the card's new index there", u"INDEX.XML"_s,
                                 "new!", currentDate(), false}}) {
        const QString file = queue.drive.mountPath + u"/A001/"_s + one.name;
        TestFiles::write(file, one.content);
        // Has to follow the write, which sets the date to now.
        TestFiles::setModified(file, one.modified);
        const CardRecord record{
            .roll = u"A001"_s,
            .copies = {{.volumeUUID = queue.drive.uuid, .pathInVolume = u"A001"_s, .verifiedAt = proved}},
            .files = {{one.name, 4}},
            .fileHashes = {{one.name, hash}},
            .startedFiles = {{{one.name, 4}}},
            .fileDates = FileDates::pack({{one.name, qint64(secondsSince1970(shot))}})};
        history.upsert(record);
        ChangedFiles::find(*queue.context);
        // The records of earlier cases stay in the history and point at the same folder, so only
        // the record of this case is asked.
        EXPECT_EQ(history.record(record.id)->copies.first().damagedAt.has_value(), one.isDamaged) << one.what;
    }
}

// Nobody comes back to it for its next copy.
TEST(ChangedFiles, LetsGoOfADriveThatIsBeingEjected) {
    TestQueue queue;
    const auto copied = [&](const QString& roll, qint64 size) {
        const QString path = queue.drive.mountPath + u'/' + roll + u"/T001.WAV"_s;
        TestFiles::write(path, {});
        // Gives the file its size without writing any data, so 4 GiB cost little time.
        EXPECT_TRUE(QFile::resize(path, size));
        // Neither the date nor the checksum fits the file, so the search has a reason to read it.
        CardRecord record{
            .roll = roll,
            .copies = {{.volumeUUID = queue.drive.uuid, .pathInVolume = roll, .verifiedAt = Date{}}},
            .files = {{u"T001.WAV"_s, quint64(size)}},
            .fileHashes = {{u"T001.WAV"_s, u"another"_s}},
            .fileDates = FileDates::pack({{u"T001.WAV"_s, 1}})};
        queue.context->history->upsert(record);
        return record.id;
    };
    // LL makes the shift a 64-bit one. 4 << 30 does not fit into an int of 32 bits.
    const QUuid small = copied(u"A001"_s, 1), large = copied(u"A002"_s, 4LL << 30);
    // Needs its own thread. A deferred call would never become ready, and the loop below would not
    // end. The loop sends readers away from the drive every 10 ms, as it can't know when the
    // search opens a file.
    auto look = std::async(std::launch::async, [&] { ChangedFiles::find(*queue.context); });
    while (look.wait_for(10ms) != std::future_status::ready) DriveReader::sendAway({queue.drive.mountPath});
    // The search has returned by now. A file that could not be read to its end proves nothing, so
    // neither copy may be marked.
    for (const QUuid& record : {small, large})
        EXPECT_FALSE(queue.context->history->record(record)->copies.first().damagedAt);
}

}  // namespace
