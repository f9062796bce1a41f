/*
 * Writes a generated history of 3,000 records to the disk, loads it again and times the calls made
 * on it: a change with a read beside it, queries over all rows and text searches. The steps depend
 * on their order: the first History ends with its block before a second one loads the same file,
 * and all later steps work on that second one. Each step prints wall time and processor time. The
 * folder is deleted before and after, so a run doesn't start from an older file.
 */
#include <QDir>
#include <QFileInfo>
#include <cstdio>
#include <ctime>

#include "History/FileDates.h"
#include "History/FootageIndex.h"
#include "History/History.h"

// What the history takes after years of work: 3,000 cards of 500 files each, every tenth of them stopped and
// copied again later.
namespace {

// std::clock() counts the whole process with all its threads, so the processor time can exceed the
// wall time. When two measurements overlap, as the save and the read below do, each one also
// includes the processor time of the other.
template <class Work>
void measure(const char* what, Work work) {
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t processor = std::clock();
    work();
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    std::printf("%-44s %9.1f ms, %9.1f ms of processor time\n", what, time.count(),
                1000.0 * double(std::clock() - processor) / CLOCKS_PER_SEC);
    std::fflush(stdout);
}

HistoryData years(const QUuid& project) {
    HistoryData data;
    for (int i = 0; i < 3000; ++i) {
        // Records 20 and 21 both get card 21, and so the same volume, roll, file names and dates.
        // Their fingerprints, "20" and "21", still differ.
        const int card = i % 10 == 0 ? i + 1 : i;  // a stopped copy is made again
        const QString roll = u"A%1"_s.arg(card % 1000, 3, 10, QLatin1Char('0'));
        // The day steps through 12 months of 28 days, so that each date exists: i = 100 gives
        // month 1 + 3 and day 1 + 16, which is 2026-04-17.
        CardRecord record{.projectID = project,
                          .cardVolumeUUID = QString::number(card % 200),
                          .cardName = "Untitled",
                          .fingerprint = QString::number(i),
                          .kind = CardKind::video,
                          .family = CardFamily::sonyXDCAM,
                          .model = "FX9",
                          .letter = "A",
                          .cameraName = "A-Cam",
                          .roll = roll,
                          .day = u"2026-%1-%2"_s.arg(1 + i / 28 % 12, 2, 10, QLatin1Char('0'))
                                     .arg(1 + i % 28, 2, 10, QLatin1Char('0')),
                          .dayNumber = i / 10};
        QMap<QString, quint64> files;
        QMap<QString, qint64> dates;
        for (int j = 0; j < 500; ++j) {
            const QString clip = u"XDROOT/Clip/%1C%2_261231.MXF"_s.arg(roll).arg(j, 4, 10, QLatin1Char('0'));
            files.insert(clip, 1'000'000'000 + j);
            // Ten cards share a day of 86,400 seconds. The last clip starts 499 * 137 = 68,363
            // seconds after the first, so a card's clips stay within one day's length.
            dates.insert(clip, 1'800'000'000 + 86'400 * (card / 10) + 137 * j);
        }
        // A stopped copy has the started lists alone. Hashes and the two verified copies belong to
        // the complete records.
        if (i % 10 == 0) {
            record.status = CardStatus::partial;
            record.startedFiles = files;
            record.startedDates = FileDates::pack(dates);
        } else {
            record.status = CardStatus::verified;
            record.files = files;
            record.fileDates = FileDates::pack(dates);
            for (auto file = files.begin(); file != files.end(); ++file)
                record.fileHashes.insert(file.key(), u"0123456789abcdef"_s);
            for (const char* drive : {"A", "B"})
                record.copies << VerifiedCopy{.volumeUUID = drive,
                                              .volumeName = drive,
                                              .physicalIdentity = drive,
                                              .rollPath = u"/media/%1/%2"_s.arg(drive, roll),
                                              .pathInVolume = roll};
        }
        data.cards << record;
    }
    return data;
}

}  // namespace

int main(int argc, char** argv) {
    const QString folder = QDir(argc > 1 ? argv[1] : ".").absoluteFilePath("history-benchmark");
    const QString path = folder + "/history.json";
    QDir(folder).removeRecursively();
    const QUuid project = QUuid::createUuid();
    {
        History history(path);
        const HistoryData data = years(project);
        // The records are made before the clock starts. The flush is inside, so that writing the
        // file counts too.
        measure("first save, everything encoded",
                [&] { history.update([&](HistoryData& all) { all = data; }), history.flush(); });
    }
    std::printf("history.json: %lld MB\n", QFileInfo(path).size() / 1'000'000);

    std::unique_ptr<History> history;
    measure("load", [&] { history = std::make_unique<History>(path); });
    const QUuid id = history->cards()[1500].id;
    std::thread saving([&] {
        measure("change one record, until it is on the disk", [&] {
            history->modify(id, [](CardRecord& card) { card.notes = "changed"; });
            history->flush();
        });
    });
    // Runs while the other thread may still be saving, and shows how long a reader waits then. The
    // join below keeps the save out of the later measurements.
    measure("read during the save", [&] { history->record(id); });
    saving.join();
    for (int i = 0; i < 2; ++i) {
        measure("all rows with their other backups", [&] {
            int found = 0;
            for (const CardRecord& card : history->cards()) found += history->backupOf(card).has_value();
            if (found == 0) std::puts("no other backup?");
        });
    }
    for (int i = 0; i < 3; ++i) {
        // The change is outside the measurement, and its text differs each time, so that each
        // round asks again after a real change.
        history->modify(id, [i](CardRecord& card) { card.notes = QString::number(i); });
        measure("which cards are open, after one change", [&] { history->open(); });
    }
    const QList<CardRecord> cards = history->cards();
    for (const char* query : {"", "a123 c0077", "c0499_261231", "nothing has this"}) {
        // The lambda prints the start of the line without a line break, and measure() then
        // completes it with the query and the times.
        measure(query, [&] {
            const auto hits =
                FootageIndex::search(query, cards, {{project, "Film"}}, {}, true, 500, false, nullptr);
            std::printf("%lld hits for ", qint64(hits.size()));
        });
    }
    QDir(folder).removeRecursively();
}
