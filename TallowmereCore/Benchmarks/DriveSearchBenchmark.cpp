// Compares the search for backups on a drive that is to be formatted and has none with `find -type d`, which
// lists the same folders. Needs root, for the disk.
#include <cstdio>

#include "DiskBenchmark.h"
#include "Kit/Command.h"
#include "Kit/TestDrive.h"
#include "Kit/TestProduction.h"
#include "Workflow/DriveFormatter.h"

namespace {

void compare() {
    const TestProduction film;
    TestDrive drive({.name = "FULL", .size = 2ll << 30});
    runTool("sh", {"-ec",
                   "cd \"$1\"\n"
                   "for day in $(seq 200); do\n"
                   "  seq -f \"$day/%g\" 200 | xargs mkdir -p\n"
                   "  seq -f \"$day/1/C%g.MOV\" 200 | xargs touch\n"
                   "done",
                   "sh", drive.path()});
    double own = 1e9, bare = 1e9;
    for (int round = 0; round < 5; ++round) {
        const auto fresh = [&] {  // nothing of the drive is in memory
            drive.eject();
            drive.connect();
            return *film.context->volumes->info(drive.path());
        };
        fresh();
        bare = std::min(bare, secondsFor([&] { runTool("find", {drive.path(), "-type", "d"}); }));
        const VolumeInfo volume = fresh();
        own = std::min(own, secondsFor([&] {
                           const auto answer = DriveFormatter{film.context}.plan(volume, {}, "Film", 1);
                           if (const auto* refusal = std::get_if<LText>(&answer))
                               throw std::runtime_error("Refused: " + refusal->en.toStdString());
                       }));
    }
    constexpr double limit = 1.2;
    std::printf("%.3f s, find %.3f s: ratio %.2f, at most %.2f: %s\n", own, bare, own / bare, limit,
                own / bare <= limit ? "reached" : "MISSED");
}

}  // namespace

int main(int argc, char** argv) {
    return runOnDisks(argc, argv, compare);
}
