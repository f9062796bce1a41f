#pragma once

#include <atomic>
#include <list>
#include <thread>

#include "Engine/Device.h"

// The threads of one run. A thread that is stuck in a dead device cannot be ended: it is left behind, and so
// it must own or share everything that it touches.
class Crew {
public:
    ~Crew();

    // `device` is what the work may hang in.
    void start(const std::shared_ptr<Device>& device, std::function<void()> work);

    // Joins the threads that have ended. True when none is left but those of devices that were given up.
    bool settle();

private:
    struct Member {
        std::shared_ptr<Device> device;
        std::shared_ptr<std::atomic<bool>> ended;
        std::thread thread;
    };

    std::mutex lock;
    std::list<Member> members;
};
