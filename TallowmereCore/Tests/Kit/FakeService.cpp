#include "Kit/FakeService.h"

#include <QDBusConnection>
#include <QDBusVirtualObject>
#include <QProcess>
#include <QThread>
#include <stdexcept>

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
    QProcess daemon;
    QThread thread;
    Object object;
};

FakeService::FakeService(const QString& name, Handler handler)
    : state(std::make_unique<State>(std::move(handler))) {
    state->daemon.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
    if (!state->daemon.waitForReadyRead()) throw std::runtime_error("dbus-daemon does not start");
    const QByteArray address = state->daemon.readLine().trimmed();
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
    state->daemon.terminate();
    state->daemon.waitForFinished();
}
