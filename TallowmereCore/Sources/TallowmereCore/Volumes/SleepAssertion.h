#pragma once

#include <QString>
#include <memory>

// Keeps the computer from falling asleep while work runs. Used by one thread, which never waits: the system
// is asked in the background.
class SleepAssertion {
public:
    SleepAssertion() = default;
    ~SleepAssertion();
    SleepAssertion(const SleepAssertion&) = delete;
    SleepAssertion& operator=(const SleepAssertion&) = delete;

    // Does nothing while an assertion is held or asked for. After a refusal, the next call tries again.
    void begin(const QString& reason);
    void end();

    bool isActive() const;  // the system has agreed

private:
    struct Request;
    std::shared_ptr<Request> request;
};
