#include "Kit/FakeService.h"

#include <signal.h>

#include <QDBusConnection>
#include <QDBusVirtualObject>
#include <QThread>
#include <stdexcept>

#include "Kit/Command.h"

namespace {

constexpr const char* busAddress = "DBUS_SYSTEM_BUS_ADDRESS";

class Object : public QDBusVirtualObject {
public:
    explicit Object(FakeService::Handler handler) : handler(std::move(handler)) {}
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override {
        const QDBusMessage answer = handler(call);
        if (answer.type() != QDBusMessage::InvalidMessage) bus.send(answer);
        return true;
    }

private:
    const FakeService::Handler handler;
};

}  // namespace

struct FakeService::State {
    explicit State(Handler handler) : object(std::move(handler)) {}
    pid_t daemon = 0;
    QThread thread;
    Object object;
};

FakeService::FakeService(const QString& name, Handler handler)
    : state(std::make_unique<State>(std::move(handler))) {
    const auto answer =
        runTool("dbus-daemon", {"--session", "--fork", "--print-address=1", "--print-pid=1"}).split('\n');
    const QByteArray address = answer.value(0);
    state->daemon = answer.value(1).toInt();
    state->object.moveToThread(&state->thread);
    state->thread.start();
    auto bus = QDBusConnection::connectToBus(QString::fromUtf8(address), "fake-service");
    // Qt adds children to the object, which only its own thread may do.
    QMetaObject::invokeMethod(
        &state->object, [&] { bus.registerVirtualObject("/", &state->object, QDBusConnection::SubPath); },
        Qt::BlockingQueuedConnection);
    if (!bus.registerService(name)) throw std::runtime_error("The fake service does not start");
    qputenv(busAddress, address);
}

FakeService::~FakeService() {
    qunsetenv(busAddress);
    QDBusConnection::disconnectFromBus("fake-service");
    state->thread.quit();
    state->thread.wait();
    if (state->daemon > 0) kill(state->daemon, SIGTERM);
}
