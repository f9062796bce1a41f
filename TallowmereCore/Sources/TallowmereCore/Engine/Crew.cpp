#include "Engine/Crew.h"

Crew::~Crew() {
    settle();
    for (Member& member : members) member.thread.detach();
}

void Crew::start(const std::shared_ptr<Device>& device, std::function<void()> work) {
    const auto ended = std::make_shared<std::atomic<bool>>(false);
    const std::lock_guard guard(lock);
    members.push_back({device, ended, std::thread([ended, work = std::move(work)]() mutable {
                           work();
                           work = nullptr;  // lets go of everything before anybody thinks so
                           *ended = true;
                       })});
}

bool Crew::settle() {
    const std::lock_guard guard(lock);
    bool settled = true;
    for (auto member = members.begin(); member != members.end();) {
        if (*member->ended) {
            member->thread.join();
            member = members.erase(member);
        } else {
            settled = settled && member->device->isGivenUp();
            ++member;
        }
    }
    return settled;
}
