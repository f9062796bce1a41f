// Plays a clip for the application, so that neither a damaged one nor a card that hangs can harm it:
//
//   PlayerHelper FILE
//
// Descriptor 3 gives the commands, one a line: "play", "pause", "step -1" (pictures), "seek 12.5" (seconds),
// "volume 80" (per cent), "size 960 540" (pixels into which the pictures shall fit). It ends when they do.
//
// Standard output gets a line of JSON for each picture, with its bytes behind it, and one whenever something
// else has changed.
#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <iostream>

#include "MediaHelper/HelperStatus.h"
#include "MediaHelper/Limits.h"
#include "Playback.h"

namespace {

constexpr int commands = 3;

// False at their end.
bool readCommands(Playback& playback) {
    static std::string text;
    char buffer[4096];
    const ssize_t got = read(commands, buffer, sizeof buffer);
    if (got <= 0) return got < 0 && (errno == EINTR || errno == EAGAIN);
    text.append(buffer, size_t(got));
    for (size_t end; (end = text.find('\n')) != std::string::npos; text.erase(0, end + 1))
        playback.obey(text.substr(0, end));
    return true;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc != 2 || argv[1][0] != '/' || fcntl(commands, F_GETFD) < 0) {
        std::cerr << "usage: PlayerHelper /FILE 3<COMMANDS\n";
        return helperBadRequest;
    }
    endWithApplication();
    limitMemory(8);
    fcntl(STDOUT_FILENO, F_SETPIPE_SZ, 1 << 20);  // or large pictures come in many small pieces
    struct stat status;
    if (lstat(argv[1], &status) != 0) return helperFailed;
    if (!S_ISREG(status.st_mode)) return helperNoMedia;

    Playback playback(argv[1]);
    while (true) {
        pollfd sources[] = {{commands, POLLIN, 0}, {playback.news(), POLLIN, 0}};
        if (poll(sources, 2, 1000) < 0) continue;
        // The player's own threads may be stuck in a dead drive: nobody waits for them.
        if (sources[0].revents && !readCommands(playback)) std::_Exit(helperDone);
        playback.tellNews();  // also that nothing comes
    }
}
