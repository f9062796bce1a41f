#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>

// A card or a drive as its threads see it: whether it still answers, and whose turn it is to read. Always
// shared, because a thread may hang in the device for much longer than anybody waits for it.
class Device {
public:
    using Seconds = std::chrono::duration<double>;

    // Lives around every call that may block in the device.
    class Use {
    public:
        explicit Use(Device& device) : device(device) { device.begin(); }
        ~Use() { device.end(); }
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;

    private:
        Device& device;
    };

    // One file's turn to be read: small files are read side by side, a large one alone.
    class Turn {
    public:
        // Waits for the turn; throws TMError::cancelled when `stop` says so.
        Turn(Device& device, bool alone, const std::function<bool()>& stop);
        ~Turn();
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;

    private:
        Device& device;
        const bool alone;
    };

    // How long calls have been under way without any of them ending.
    Seconds silence() const;
    // From within a long call, or for a device that is to be given a fresh start.
    void signOfLife();

    // Nobody waits for the device any more. What its threads still do must not count.
    void giveUp();
    bool isGivenUp() const;

private:
    void begin();
    void end();

    mutable std::mutex lock;
    std::condition_variable turns;
    std::chrono::steady_clock::time_point lastSign;  // of life, while calls are under way
    int calls = 0;
    int readers = 0;
    bool readAlone = false;
    bool givenUp = false;
};
