// Compares a further copy of a card, from one backup drive to another, with programs that only copy its bytes
// and read them back. Both drives can do 200 MB/s.
//
// It needs root, for the disks: two images below the folder for temporary files. TMPDIR=/dev/shm puts them
// into memory, where no other program's disk traffic disturbs them.
#include <cstdio>

#include "DiskBenchmark.h"
#include "Files/RawIO.h"
#include "Kit/Command.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Kit/TestProduction.h"
#include "Workflow/BackupCopier.h"

namespace {

constexpr qint64 speed = 200'000'000;
constexpr qint64 clipSize = 256 << 20;
constexpr int clipCount = 8;

void compare() {
    TestProduction film;
    TestDrive backup({.name = "BACKUP", .size = 3ll << 30}), target({.name = "TARGET", .size = 5ll << 30});
    CardRecord card{.roll = "A001", .status = CardStatus::verified};
    for (int i = 0; i < clipCount; ++i) {
        const QString clip = u"A001C%1.MOV"_s.arg(i);
        TestFiles::make(backup.path("Film/Day/A001"), {{clip, clipSize}});
        card.files[clip] = quint64(clipSize);
        card.fileHashes[clip] =
            RawIO::hashFile(backup.path("Film/Day/A001/" + clip), {HashAlgorithm::xxh64}, 16 << 20).first();
    }
    card.copies << VerifiedCopy{.volumeUUID = film.context->volumes->info(backup.path())->uuid,
                                .rollPath = backup.path("Film/Day/A001"),
                                .pathInVolume = u"Film/Day/A001"_s};
    film.context->history->upsert(card);
    if (!backup.limitSpeed(speed) || !target.limitSpeed(speed))
        throw std::runtime_error("Can't limit the speed");

    const double bare = secondsFor([&] {
        runTool(
            "sh",
            {"-ec",
             "for clip in \"$1\"/*.MOV; do\n"
             "  dd if=\"$clip\" bs=16M iflag=direct status=none |\n"
             "    dd of=\"$2/${clip##*/}\" bs=16M iflag=fullblock oflag=direct conv=fsync status=none\n"
             "done\n"
             "for clip in \"$2\"/*.MOV; do dd if=\"$clip\" of=/dev/null bs=16M iflag=direct status=none; done",
             "sh", backup.path("Film/Day/A001"), target.path()});
    });
    runTool("sh", {"-c", "rm \"$1\"/*.MOV; sync -f \"$1\"", "sh", target.path()});

    BackupCopier::Outcome outcome;
    const double own = secondsFor([&] {
        outcome = BackupCopier{film.context}.copy(card, *film.context->volumes->info(target.path()));
    });
    if (outcome.kind != BackupCopier::Outcome::Kind::copied)
        throw std::runtime_error("The copy failed: " + outcome.reason.toStdString());
    constexpr double limit = 1.1;
    std::printf("%.1f s, bare programs %.1f s: ratio %.2f, at most %.2f: %s\n", own, bare, own / bare, limit,
                own / bare <= limit ? "reached" : "MISSED");
}

}  // namespace

int main(int argc, char** argv) {
    return runOnDisks(argc, argv, compare);
}
