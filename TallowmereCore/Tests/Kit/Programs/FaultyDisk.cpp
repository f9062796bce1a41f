// Serves a disk image as a single file, "disk", and makes its transfers fail, hang or change on request.
//
//     FaultyDisk IMAGE MOUNTPOINT
//
// Standard input is a socket. Each message is a command; each answer is the number of transfers struck so
// far.
//     strike read|write fail|change|hang|vanish TIMES PLACE   PLACE: bytes in hexadecimal; none: any transfer
//     speed BYTES_PER_SECOND                                  0: as fast as it can
//     heal                                                    ends everything but "vanish"
// The program ends with the socket.

#define FUSE_USE_VERSION FUSE_MAKE_VERSION(3, 12)
#include <fcntl.h>
#include <fuse.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <list>
#include <mutex>
#include <sstream>
#include <string>
#include <string_view>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

struct Strike {
    std::string transfer, fault;
    int times = 0;
    std::string place;
};

int image = -1;
off_t imageSize = 0;

std::mutex lock;
std::condition_variable changed;
std::list<Strike> strikes;
int struck = 0;
int healed = 0;  // how many times; a hanging transfer goes on when it changes
bool vanished = false;
double speed = 0;
Clock::time_point nextFree;  // when a slow disk is done with all earlier transfers

// Whatever strikes a transfer happens here. False: the transfer fails.
bool passes(std::string_view transfer, char* data, size_t size) {
    std::unique_lock guard(lock);
    if (speed > 0) {
        const auto duration = std::chrono::duration<double>(double(size) / speed);
        nextFree = std::max(nextFree, Clock::now()) + std::chrono::duration_cast<Clock::duration>(duration);
        const auto until = nextFree;
        changed.wait_until(guard, until, [] { return vanished; });
    }
    for (auto strike = strikes.begin(); strike != strikes.end() && !vanished;) {
        const size_t position = std::string_view(data, size).find(strike->place);
        if (strike->transfer != transfer || position == std::string_view::npos) {
            ++strike;
            continue;
        }
        ++struck;
        const std::string fault = strike->fault;
        if (--strike->times == 0)
            strike = strikes.erase(strike);
        else
            ++strike;
        if (fault == "fail") return false;
        if (fault == "change") data[position] = char(~data[position]);
        if (fault == "vanish") {
            vanished = true;
            changed.notify_all();
        }
        if (fault == "hang") {
            const int before = healed;
            changed.wait(guard, [&] { return vanished || healed != before; });
            break;  // the list may have changed meanwhile
        }
    }
    return !vanished;
}

std::string fromHexadecimal(const std::string& text) {
    std::string bytes;
    for (size_t i = 0; i + 1 < text.size(); i += 2) bytes += char(std::stoi(text.substr(i, 2), nullptr, 16));
    return bytes;
}

int obey(const std::string& command) {
    std::istringstream words(command);
    std::string verb;
    words >> verb;
    const std::lock_guard guard(lock);
    if (verb == "strike") {
        Strike strike;
        words >> strike.transfer >> strike.fault >> strike.times >> strike.place;
        strike.place = fromHexadecimal(strike.place);
        // "vanish" without a place takes effect at once, also for transfers that hang.
        if (strike.fault == "vanish" && strike.place.empty()) vanished = true;
        strikes.push_back(strike);
    } else if (verb == "speed") {
        words >> speed;
    } else if (verb == "heal") {
        strikes.clear();
        speed = 0;
        ++healed;
    }
    changed.notify_all();
    return struck;
}

// A process that was killed while it waits for this disk can't end, and so can't close the socket.
bool isKilled(pid_t process) {
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(status, line);) {
        if (line.rfind("State:\tZ", 0) == 0) return true;
        if (line.rfind("SigPnd:", 0) == 0 || line.rfind("ShdPnd:", 0) == 0)
            if (std::stoull(line.substr(7), nullptr, 16) & (1 << 8)) return true;
    }
    return false;
}

void listen() {
    const pid_t parent = getppid();
    for (;;) {
        pollfd input{0, POLLIN, 0};
        if (poll(&input, 1, 1000) == 0) {
            if (isKilled(parent)) obey("strike read vanish 0 ");
            continue;
        }
        char command[256];
        const ssize_t size = recv(0, command, sizeof command, 0);
        if (size <= 0) _exit(0);
        const std::string answer = std::to_string(obey(std::string(command, size_t(size))));
        if (send(0, answer.data(), answer.size(), MSG_NOSIGNAL) < 0) _exit(0);
    }
}

void* start(fuse_conn_info*, fuse_config* config) {
    config->direct_io = 1;
    std::thread(listen).detach();
    return nullptr;
}

int attributes(const char* path, struct stat* result, fuse_file_info*) {
    if (path == std::string_view("/")) {
        result->st_mode = S_IFDIR | 0700;
        return 0;
    }
    if (path != std::string_view("/disk")) return -ENOENT;
    result->st_mode = S_IFREG | 0600;
    result->st_size = imageSize;
    return 0;
}

int readDisk(const char*, char* data, size_t size, off_t offset, fuse_file_info*) {
    const ssize_t count = pread(image, data, size, offset);
    if (count < 0) return -errno;
    return passes("read", data, size_t(count)) ? int(count) : -EIO;
}

int writeDisk(const char*, const char* data, size_t size, off_t offset, fuse_file_info*) {
    std::string copy(data, size);
    if (!passes("write", copy.data(), size)) return -EIO;
    const ssize_t count = pwrite(image, copy.data(), size, offset);
    return count < 0 ? -errno : int(count);
}

int flushDisk(const char*, int, fuse_file_info*) {
    return passes("flush", nullptr, 0) ? 0 : -EIO;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 3) return 2;
    image = open(argv[1], O_RDWR | O_CLOEXEC);
    if (image < 0) {
        perror(argv[1]);
        return 1;
    }
    imageSize = lseek(image, 0, SEEK_END);
    fuse_operations operations{};
    operations.init = start;
    operations.getattr = attributes;
    operations.read = readDisk;
    operations.write = writeDisk;
    operations.fsync = flushDisk;

    fuse_args arguments = FUSE_ARGS_INIT(1, argv);
    fuse* server = fuse_new(&arguments, &operations, sizeof operations, nullptr);
    if (!server || fuse_mount(server, argv[2]) != 0) return 1;
    fuse_loop_config* config = fuse_loop_cfg_create();
    fuse_loop_cfg_set_max_threads(config, 64);  // many transfers can hang while others go on
    return fuse_loop_mt(server, config);
}
