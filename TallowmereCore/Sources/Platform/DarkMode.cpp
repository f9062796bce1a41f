/*
 * Follows the desktop's colour scheme through the settings portal and passes it on as true for
 * dark. A thread opens the connection, then the main thread subscribes to changes and asks for the
 * present value; both ways end in report. The Watch is a child of the receiver and goes away with
 * it.
 */
#include "Platform/DarkMode.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusVariant>
#include <QPointer>

#include "Platform/Buses.h"
#include "Support/MainThread.h"

namespace {

// The thread opens the connection under this name, and ask finds it again by the same name.
const QString connection = u"vasterline-dark-mode"_s;
const QString portal = u"org.freedesktop.portal.Desktop"_s;
const QString object = u"/org/freedesktop/portal/desktop"_s;
const QString settings = u"org.freedesktop.portal.Settings"_s;
const QString group = u"org.freedesktop.appearance"_s;
const QString key = u"color-scheme"_s;

class Watch : public QObject {
    Q_OBJECT
public:
    Watch(QObject* receiver, std::function<void(bool)> tell) : QObject(receiver), tell(std::move(tell)) {
        // A stuck bus would hold the main thread here.
        std::thread([self = QPointer(this)] {
            QDBusConnection::connectToBus(SessionBus::address(), connection);
            // The receiver may be gone before the bus has answered, taking the Watch with it, so
            // the pointer is checked on the main thread just before use.
            MainThread::post([self] {
                if (self) self->ask();
            });
        }).detach();
    }

private slots:
    void changed(const QDBusMessage& signal) {
        const QVariantList values = signal.arguments();
        // A signal with too few arguments gives invalid values here, which match nothing.
        if (values.value(0) == group && values.value(1) == key) report(values.value(2));
    }

private:
    void ask() {
        QDBusConnection bus(connection);
        // Subscribing comes before asking, or a change between the two would go unnoticed.
        bus.connect(portal, object, settings, u"SettingChanged"_s, this, SLOT(changed(QDBusMessage)));
        auto question = QDBusMessage::createMethodCall(portal, object, settings, u"Read"_s);
        question.setArguments({group, key});
        auto* answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            // One that is only slow, as while somebody logs in, may have one.
            static const QList late{QDBusError::NoReply, QDBusError::Timeout, QDBusError::TimedOut};
            // After a late answer nothing is told, and a later signal can still bring the value.
            // Other errors count as no wish.
            if (!late.contains(answer->error().type()))
                report(answer->isError() ? QVariant() : answer->reply().arguments().value(0));
            answer->deleteLater();
        });
    }

    // 1 is dark, 2 is light, 0 is no wish, which desktops show as light.
    void report(QVariant value) {
        while (value.canConvert<QDBusVariant>()) value = value.value<QDBusVariant>().variant();
        // The value may come wrapped in more than one variant, hence the loop. An invalid one
        // gives 0, and so false.
        tell(value.toUInt() == 1);
    }

    std::function<void(bool)> tell;
};

}  // namespace

void DarkMode::watch(QObject* receiver, std::function<void(bool)> tell) {
    new Watch(receiver, std::move(tell));
}

#include "DarkMode.moc"
