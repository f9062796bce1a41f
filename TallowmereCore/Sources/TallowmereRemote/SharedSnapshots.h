#pragma once

#include <condition_variable>
#include <mutex>

#include "Support/CancelToken.h"
#include "TallowmereRemote/RemoteBackend.h"

// Phones that wait for a change share their looks at the state: making one costs the main thread time.
class SharedSnapshots {
public:
    explicit SharedSnapshots(std::shared_ptr<RemoteBackend> backend) : backend(std::move(backend)) {}

    // A state that is made after the call, and after the pause. One of those who wait makes it for all.
    RemoteState next(std::chrono::duration<double> pause);

private:
    const std::shared_ptr<RemoteBackend> backend;
    std::mutex lock;  // guards what follows
    std::condition_variable made;
    bool isLed = false;     // somebody pauses or makes one
    bool isMaking = false;  // it is begun: too early for whoever comes now
    quint64 count = 0;
    RemoteState latest;
};
