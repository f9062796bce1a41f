#include "Platform/Power.h"

#include <QDBusUnixFileDescriptor>
#include <QDir>

#include "Platform/Buses.h"

using namespace std::chrono_literals;

QList<PowerSupply> Power::supplies(const QString& root) {
    const QString folder = root + u"/sys/class/power_supply"_s;
    QList<PowerSupply> supplies;
    for (const QString& name : QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
        const auto text = [&](const char* fact) {
            QFile file(folder + u'/' + name + u'/' + QLatin1String(fact));
            return file.open(QIODevice::ReadOnly) ? file.read(100).trimmed() : QByteArray();
        };
        if (text("scope") == "Device") continue;
        PowerSupply supply;
        supply.isBattery = text("type") == "Battery";
        supply.givesPower = supply.isBattery ? text("status") == "Discharging" : text("online") == "1";
        bool isNumber = false;
        const int percent = text("capacity").toInt(&isNumber);
        if (isNumber) supply.percent = percent;
        supplies << supply;
    }
    return supplies;
}

std::shared_ptr<void> Power::keepAwake(const QString& reason) {
    auto request = QDBusMessage::createMethodCall(u"org.freedesktop.login1"_s, u"/org/freedesktop/login1"_s,
                                                  u"org.freedesktop.login1.Manager"_s, u"Inhibit"_s);
    // "sleep" too: desktops decide for themselves when nobody has been there for long enough, and then ask
    // for sleep.
    request << u"sleep:idle"_s << u"Vasterline"_s << reason << u"block"_s;
    const auto answer = SystemBus::call(request, 10s).arguments();
    // The lock lasts as long as the descriptor is open.
    const auto lock = answer.value(0).value<QDBusUnixFileDescriptor>();
    return lock.isValid() ? std::make_shared<QDBusUnixFileDescriptor>(lock) : nullptr;
}
