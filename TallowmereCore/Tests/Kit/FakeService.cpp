/*
 * Starts a private dbus-daemon, registers a name there and points the process to it through an
 * environment variable. The handler answers calls on a separate thread, so a test may block on a
 * call in its own. The destructor takes it all down in a fixed order: variable, object,
 * connection, thread, daemon.
 */
#include "Kit/FakeService.h"

#include <signal.h>

#include <QDBusConnection>
#include <QDBusVirtualObject>
#include <QThread>
#include <stdexcept>

#include "Kit/Command.h"

namespace {

class Object : public QDBusVirtualObject {
public:
    explicit Object(FakeService::Handler handler) : handler(std::move(handler)) {}
    QString introspect(const QString&) const override { return {}; }
    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override {
        const QDBusMessage answer = handler(call);
        if (answer.type() != QDBusMessage::InvalidMessage) bus.send(answer);
        // The call counts as handled even without an answer; otherwise Qt would reply with an
        // error of its own.
        return true;
    }

private:
    const FakeService::Handler handler;
};

}  // namespace

struct FakeService::State {
    State(Handler handler, const char* busAddress) : busAddress(busAddress), object(std::move(handler)) {}
    const char* const busAddress;  // the variable that names it
    const QString connection = "fake-service-" + QUuid::createUuid().toString(QUuid::WithoutBraces);
    pid_t daemon = 0;
    // Declared before the object, so the object is destroyed first; by then the destructor has
    // ended the thread.
    QThread thread;
    Object object;
};

FakeService::FakeService(const QString& name, Handler handler, Bus bus)
    : state(std::make_unique<State>(
          std::move(handler), bus == Bus::system ? "DBUS_SYSTEM_BUS_ADDRESS" : "DBUS_SESSION_BUS_ADDRESS")) {
    const auto answer =
        runTool("dbus-daemon", {"--session", "--fork", "--print-address=1", "--print-pid=1"}).split('\n');
    const QByteArray address = answer.value(0);
    state->daemon = answer.value(1).toInt();
    state->object.moveToThread(&state->thread);
    state->thread.start();
    auto connection = QDBusConnection::connectToBus(QString::fromUtf8(address), state->connection);
    // Qt adds children to the object, which only its own thread may do.
    QMetaObject::invokeMethod(
        &state->object,
        [&] { connection.registerVirtualObject("/", &state->object, QDBusConnection::SubPath); },
        Qt::BlockingQueuedConnection);
    if (!connection.registerService(name)) throw std::runtime_error("The fake service does not start");
    // Has to happen before the process opens this bus: a connection that Qt already has stays with
    // its old address.
    qputenv(state->busAddress, address);
}

void FakeService::send(const QDBusMessage& signal) {
    QDBusConnection(state->connection).send(signal);
}

FakeService::~FakeService() {
    qunsetenv(state->busAddress);
    // Qt closes the connection a moment later, and would still look at the object.
    QDBusConnection(state->connection).unregisterObject("/", QDBusConnection::UnregisterTree);
    QDBusConnection::disconnectFromBus(state->connection);
    state->thread.quit();
    state->thread.wait();
    // Zero means that no number could be read, and kill() with zero would signal the whole process
    // group.
    if (state->daemon > 0) kill(state->daemon, SIGTERM);
}
