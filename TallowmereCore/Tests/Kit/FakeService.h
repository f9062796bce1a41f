#pragma once

#include <QDBusMessage>
#include <functional>
#include <memory>

// A service of the system or of the desktop that a test makes up, on a bus of its own. While the object
// lives, the process sees that bus as the system's or the desktop's, and no other service there.
//
//     FakeService logind("org.freedesktop.login1", [](const QDBusMessage& call) { return call.createReply();
//     });
class FakeService {
public:
    // Answers calls to any object, on a thread of its own. An answer without a type is never sent.
    using Handler = std::function<QDBusMessage(const QDBusMessage& call)>;

    enum class Bus { system, session };
    FakeService(const QString& name, Handler handler, Bus bus = Bus::system);
    ~FakeService();
    FakeService(const FakeService&) = delete;
    FakeService& operator=(const FakeService&) = delete;

    void send(const QDBusMessage& signal);

private:
    struct State;
    const std::unique_ptr<State> state;
};
