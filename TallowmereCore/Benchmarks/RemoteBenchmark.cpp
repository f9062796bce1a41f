// What phones cost that only wait for a change: processor time besides the looks at the state, and memory.
#include <sys/resource.h>
#include <time.h>

#include <QCoreApplication>
#include <QFile>
#include <cstdio>

#include "Phones.h"

namespace {

double seconds(clockid_t clock) {
    timespec time;
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// The second field of statm is the resident memory in pages. With pages of 4,096 bytes, 2,000
// pages are 8,192,000 bytes. If the file can't be opened, the result is 0.
qint64 memory() {
    QFile file(u"/proc/self/statm"_s);
    return file.open(QIODevice::ReadOnly) ? file.readAll().split(' ').value(1).toLongLong() * 4096 : 0;
}

// Adds up the processor time that threads spend in snapshot(), so that main() can subtract it from
// that of the process.
class Measured : public ShootingDay {
public:
    using ShootingDay::ShootingDay;
    RemoteState snapshot() override {
        const double start = seconds(CLOCK_THREAD_CPUTIME_ID);
        RemoteState state = ShootingDay::snapshot();
        time = time + seconds(CLOCK_THREAD_CPUTIME_ID) - start;
        return state;
    }
    std::atomic<double> time = 0;
};

}  // namespace

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const auto day = std::make_shared<Measured>(u"/tmp"_s, u"/tmp"_s);
    const qint64 before = memory();
    const Phones phones(day, 32, false);
    std::this_thread::sleep_for(std::chrono::seconds(2));
    const double start = seconds(CLOCK_PROCESS_CPUTIME_ID) - day->time;
    std::this_thread::sleep_for(std::chrono::seconds(15));
    // If 0.12 s remain after 15 s, that is 0.008 of a core, printed as 0.80 %. The phones are
    // threads of this same process, so their own work and memory are included.
    const double used = (seconds(CLOCK_PROCESS_CPUTIME_ID) - day->time - start) / 15;
    std::printf("32 waiting phones: %.2f %% of a core, at most 1: %s; %.1f MB\n", 100 * used,
                used <= 0.01 ? "reached" : "MISSED", double(memory() - before) / 1e6);
}
