#pragma once

#include <functional>
#include <memory>
#include <thread>
#include <vector>

#include "Engine/Device.h"

// The threads of one run, which take on one piece of work after the other. A thread that is stuck in a dead
// device cannot be ended: it is left behind, and so its work must own or share everything that it touches.
class Crew {
public:
    ~Crew() { dismiss(); }

    // `device` is what the work may hang in.
    void start(const std::shared_ptr<Device>& device, std::function<void()> work);

    // Whether all work is done but that for devices that were given up.
    bool isSettled();

    // Ends every thread that can still end.
    void dismiss();

private:
    struct Worker {
        std::mutex lock;  // guards all but the thread
        std::condition_variable changed;
        std::function<void()> work;
        std::shared_ptr<Device> device;
        bool busy = false;
        bool dismissed = false;
        std::thread thread;

        bool take(const std::shared_ptr<Device>& newDevice, std::function<void()>& newWork);
        void run();
    };

    std::mutex lock;  // guards what follows
    std::vector<std::shared_ptr<Worker>> workers;
};
