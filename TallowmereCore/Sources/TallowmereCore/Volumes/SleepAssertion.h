#pragma once

#include "Platform/Power.h"

// Keeps the computer from falling asleep while work runs, or from whatever `ask` asks the system for. Used by
// one thread, which never waits: the system is asked in the background.
class SleepAssertion {
public:
    using Ask = std::shared_ptr<void> (*)(const QString& reason);
    explicit SleepAssertion(Ask ask = Power::keepAwake) : ask(ask) {}
    ~SleepAssertion();
    SleepAssertion(const SleepAssertion&) = delete;
    SleepAssertion& operator=(const SleepAssertion&) = delete;

    // Does nothing while an assertion is held or asked for. After a refusal, the next call tries again.
    void begin(const QString& reason);
    void end();

    bool isActive() const;  // the system has agreed

private:
    const Ask ask;
    struct Request;
    std::shared_ptr<Request> request;
};
