/*
 * Keeps a drive busy as one viewer would: a player runs a long clip while four threads take stills
 * from the same file. The player, the threads and the stills share one cancel token, and the
 * destructor sets it to end them. Callers read the progress from position() and from the count of
 * pictures.
 */
#pragma once

#include <thread>
#include <vector>

#include "Browse/ClipPlayer.h"
#include "Kit/TestClips.h"
#include "Stills/Stills.h"

// Somebody who plays a clip from a drive while the pictures of the others load, again and again.
class Viewer {
public:
    explicit Viewer(const QString& drive) : clip(drive + "/clip.mp4") {
        const QString second = drive + "/second.mp4";
        TestClips::make(second, "-f lavfi -i testsrc2=s=1920x1080:r=25:d=2 -f lavfi -i sine=r=48000:d=2",
                        "-c:v libx264 -preset veryfast -pix_fmt yuv422p10le -c:a aac");
        // The input is repeated 90 times after its first pass, so 2 seconds become about 182
        // without encoding again.
        TestClips::make(clip, "-stream_loop 90 -i " + second, "-c copy");
        player = std::make_unique<ClipPlayer>(clip, end);
        player->setSize({1920, 1080});
        for (int number = 0; number < 4; ++number)
            threads.emplace_back([this, number] {
                while (!end->isCancelled()) {
                    // The four threads ask at 0, 0.25, 0.5 and 0.75. A still that fails adds 0.
                    pictures += Stills::quickStill(clip, number / 4.0, 440, end.get()).has_value();
                    std::this_thread::sleep_for(std::chrono::milliseconds(500));  // one scrolls on
                }
            });
    }
    // The loops look at this token and not at the stop request of std::jthread. It must be set
    // before the members go, because the threads, declared last, are joined first.
    ~Viewer() { end->cancel(); }

    // How far the clip has come.
    double position() const {
        QCoreApplication::processEvents();
        return player->playback() ? player->playback()->position : 0;
    }
    std::atomic<int> pictures = 0;

private:
    const QString clip;
    const std::shared_ptr<CancelToken> end = std::make_shared<CancelToken>();
    std::unique_ptr<ClipPlayer> player;
    std::vector<std::jthread> threads;
};
