#include "Platform/DarkMode.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusVariant>

namespace {

const QString portal = u"org.freedesktop.portal.Desktop"_s;
const QString object = u"/org/freedesktop/portal/desktop"_s;
const QString settings = u"org.freedesktop.portal.Settings"_s;
const QString group = u"org.freedesktop.appearance"_s;
const QString key = u"color-scheme"_s;

class Watch : public QObject {
    Q_OBJECT
public:
    Watch(QObject* receiver, std::function<void(bool)> tell) : QObject(receiver), tell(std::move(tell)) {
        auto bus = QDBusConnection::sessionBus();
        bus.connect(portal, object, settings, u"SettingChanged"_s, this,
                    SLOT(changed(QString, QString, QDBusVariant)));
        auto question = QDBusMessage::createMethodCall(portal, object, settings, u"Read"_s);
        question.setArguments({group, key});
        auto* answer = new QDBusPendingCallWatcher(bus.asyncCall(question), this);
        connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
            const QVariantList values = answer->reply().arguments();
            if (!answer->isError() && !values.isEmpty()) report(values.first());
            answer->deleteLater();
        });
    }

private slots:
    void changed(const QString& changedGroup, const QString& changedKey, const QDBusVariant& value) {
        if (changedGroup == group && changedKey == key) report(value.variant());
    }

private:
    // 1 is dark, 2 is light, 0 is no wish, which desktops show as light.
    void report(QVariant value) {
        while (value.canConvert<QDBusVariant>()) value = value.value<QDBusVariant>().variant();
        tell(value.toUInt() == 1);
    }

    std::function<void(bool)> tell;
};

}  // namespace

void DarkMode::watch(QObject* receiver, std::function<void(bool)> tell) {
    new Watch(receiver, std::move(tell));
}

#include "DarkMode.moc"
