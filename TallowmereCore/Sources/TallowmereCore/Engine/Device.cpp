/*
 * Puts the readers of one device in order and tracks when its calls last showed life. A Ticket
 * takes the next number in the line; a Turn waits until that number is the lowest and there is
 * room, then holds a reader's place until it is destroyed. One mutex guards both this and the call
 * times.
 */
#include "Engine/Device.h"

#include "Support/TMError.h"

using std::chrono::steady_clock;

Device::Ticket::Ticket(std::shared_ptr<Device> given) : device(std::move(given)) {
    const std::lock_guard guard(device->lock);
    number = ++device->lastTicket;
    device->line.insert(number);
}

Device::Ticket::~Ticket() {
    const std::lock_guard guard(device->lock);
    device->line.erase(number);
    device->turns.notify_all();
}

Device::Turn::Turn(std::unique_ptr<Ticket> ticket, bool alone, const std::function<bool()>& stop)
    : device(ticket->device), alone(alone) {
    std::unique_lock guard(device->lock);
    // With six readers at most, a small file may join five others, while a large one waits for
    // zero. Waiting at the front, it also holds back later small files, which could otherwise
    // delay it forever.
    while (*device->line.begin() != ticket->number || device->readAlone ||
           device->readers >= (alone ? 1 : mostReaders)) {
        device->turns.wait_for(guard, std::chrono::milliseconds(100));
        guard.unlock();  // `stop` may ask the device
        if (stop()) throw TMError::cancelled();
        guard.lock();
    }
    ++device->readers;
    // The ticket is destroyed after `guard` has released the lock, which its destructor needs.
    device->readAlone = alone;
}

Device::Turn::~Turn() {
    const std::lock_guard guard(device->lock);
    --device->readers;
    if (alone) device->readAlone = false;
    device->turns.notify_all();
}

Device::Seconds Device::silence() const {
    const std::lock_guard guard(lock);
    return calls > 0 ? Seconds(steady_clock::now() - lastSign) : Seconds(0);
}

void Device::signOfLife() {
    const std::lock_guard guard(lock);
    lastSign = steady_clock::now();
}

void Device::giveUp() {
    const std::lock_guard guard(lock);
    givenUp = true;
    turns.notify_all();
}

bool Device::isGivenUp() const {
    const std::lock_guard guard(lock);
    return givenUp;
}

void Device::begin() {
    const std::lock_guard guard(lock);
    // Further overlapping calls leave the time alone, or they would hide that none of them ends.
    if (calls++ == 0) lastSign = steady_clock::now();
}

void Device::end() {
    const std::lock_guard guard(lock);
    lastSign = steady_clock::now();
    --calls;
}
