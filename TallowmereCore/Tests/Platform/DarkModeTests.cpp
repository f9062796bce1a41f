/*
 * Puts a fake desktop portal on the session bus and checks what DarkMode::watch tells its
 * callback. One test covers the value at the start and a later change, the other a portal that
 * answers with an error. Answers and signals come in through Qt's event loop, so each expectation
 * keeps processing events until the callback's record matches.
 */
#include "Platform/DarkMode.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDBusVariant>

#include "Kit/Eventually.h"
#include "Kit/FakeService.h"

TEST(DarkMode, FollowsTheDesktop) {
    // Desktops wrap the value once more than they need to.
    const auto wrapped = [](uint value) {
        return QVariant::fromValue(QDBusVariant(QVariant::fromValue(QDBusVariant(value))));
    };
    FakeService portal(
        "org.freedesktop.portal.Desktop",
        [&](const QDBusMessage& call) { return call.createReply(wrapped(1)); }, FakeService::Bus::session);
    QObject receiver;
    QList<bool> told;
    DarkMode::watch(&receiver, [&](bool isDark) { told += isDark; });
    const auto hasTold = [&](const QList<bool>& expected) {
        return eventually([&] {
            QCoreApplication::processEvents();
            return told == expected;
        });
    };
    EXPECT_TRUE(hasTold({true}));

    const auto change = [&](const QString& key, uint value) {
        auto signal = QDBusMessage::createSignal("/org/freedesktop/portal/desktop",
                                                 "org.freedesktop.portal.Settings", "SettingChanged");
        // Here the value is wrapped once, in the reply above twice. Both must be read as the same
        // kind of number: 1 is dark, 2 is not.
        signal << "org.freedesktop.appearance" << key << QVariant::fromValue(QDBusVariant(value));
        portal.send(signal);
    };
    // Another key with the value that means dark. It must add nothing, as the list is compared
    // whole.
    change("accent-color", 1);
    change("color-scheme", 2);
    EXPECT_TRUE(hasTold({true, false}));
}

TEST(DarkMode, TakesADesktopWithoutAnswerForALightOne) {
    FakeService portal(
        "org.freedesktop.portal.Desktop",
        [](const QDBusMessage& call) { return call.createErrorReply(QDBusError::UnknownInterface, {}); },
        FakeService::Bus::session);
    QObject receiver;
    // Empty at first, and an empty optional does not equal false, so only the callback can end the
    // wait below.
    std::optional<bool> told;
    DarkMode::watch(&receiver, [&](bool isDark) { told = isDark; });
    EXPECT_TRUE(eventually([&] {
        QCoreApplication::processEvents();
        return told == false;
    }));
}
