#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <set>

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

    // A place in the line of those who want to read.
    class Ticket {
    public:
        explicit Ticket(std::shared_ptr<Device> device);
        ~Ticket();  // leaves the line
        Ticket(const Ticket&) = delete;
        Ticket& operator=(const Ticket&) = delete;

    private:
        friend class Device;
        const std::shared_ptr<Device> device;
        quint64 number;
    };

    // So many files at most are read side by side. When they all hang, a pool with this many blocks for each
    // drive still has some for the others.
    static constexpr int mostReaders = 6;

    // One file's turn to be read, in the order of the tickets: small files are read side by side, a large one
    // alone.
    class Turn {
    public:
        // Waits for the turn; throws TMError::cancelled when `stop` says so.
        Turn(std::unique_ptr<Ticket> ticket, bool alone, const std::function<bool()>& stop);
        ~Turn();
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;

    private:
        const std::shared_ptr<Device> device;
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
    std::set<quint64> line;  // the tickets that wait
    quint64 lastTicket = 0;
    std::chrono::steady_clock::time_point lastSign;  // of life, while calls are under way
    int calls = 0;
    int readers = 0;
    bool readAlone = false;
    bool givenUp = false;
};
