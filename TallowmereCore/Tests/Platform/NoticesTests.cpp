#include "Platform/Notices.h"

#include <gtest/gtest.h>
#include <stdio.h>

#include <QDBusArgument>

#include "Kit/Eventually.h"
#include "Kit/FakeService.h"

TEST(Notices, ShowsTextsAsTheyAre) {
    std::mutex lock;
    QVariantList shown;  // guarded by the lock
    const FakeService desktop(
        "org.freedesktop.Notifications",
        [&](const QDBusMessage& call) {
            if (call.member() == QLatin1String("GetCapabilities"))
                return call.createReply(QVariant(QStringList{"body", "body-markup"}));
            const std::lock_guard guard(lock);
            shown = call.arguments();
            return call.createReply(QVariant(1u));
        },
        FakeService::Bus::session);
    Notices::post("Do not format <A001>", "“<b>&CARD” is full", true);
    ASSERT_TRUE(eventually([&] {
        const std::lock_guard guard(lock);
        return !shown.isEmpty();
    }));
    EXPECT_EQ(shown[3], "Do not format <A001>");
    EXPECT_EQ(shown[4], "“&lt;b&gt;&amp;CARD” is full");  // the desktop would take it for markup
    EXPECT_EQ(qdbus_cast<QVariantMap>(shown[6])["urgency"].value<uchar>(), 2);
}

TEST(Notices, ShowsProgressInTheDock) {
    std::optional<FakeService> desktop;
    desktop.emplace(
        "org.example.Desktop", [](const QDBusMessage& call) { return call.createReply(); },
        FakeService::Bus::session);
    const QByteArray listen = "exec timeout 30 dbus-monitor --address " +
                              qgetenv("DBUS_SESSION_BUS_ADDRESS") +
                              " interface=com.canonical.Unity.LauncherEntry";
    const std::unique_ptr<FILE, int (*)(FILE*)> monitor(popen(listen.constData(), "r"), pclose);
    const auto readUntil = [&](const char* wanted) {
        char line[1000];
        while (fgets(line, sizeof line, monitor.get()))
            if (QByteArrayView(line).contains(wanted)) return true;
        return false;
    };
    ASSERT_TRUE(readUntil("NameAcquired"));  // now it listens
    Notices::showOnLauncher({.progress = 0.25, .count = 3});
    EXPECT_TRUE(readUntil("application://vasterline.desktop"));
    EXPECT_TRUE(readUntil("int64 3"));
    EXPECT_TRUE(readUntil("double 0.25"));
    desktop.reset();  // which ends the monitor
}
