/*
 * Answers the D-Bus calls of Power::untouchedFor with fake services and checks the idle time it
 * derives. With logind alone its idle hint counts, the desktop's idle monitor wins once it is
 * there too, and with neither the result is zero.
 */
#include "Platform/Power.h"

#include <gtest/gtest.h>

#include "Kit/FakeService.h"

using namespace std::chrono_literals;

namespace {

// The idle monitor counts in milliseconds, so 700'000 has to come out as 700 s.
QDBusMessage desktop(const QDBusMessage& call) {
    return call.member() == QLatin1String("GetIdletime")
               ? call.createReply(QVariant(700'000ull))
               : call.createErrorReply(QDBusError::UnknownMethod, "");
}

QDBusMessage logind(const QDBusMessage& call) {
    // logind gives the moment when idling began, in microseconds of the monotonic clock, which
    // steady_clock reads on Linux. The idle time is therefore a difference to now, and the check
    // allows for some delay.
    const auto since = std::chrono::steady_clock::now().time_since_epoch() - 60s;
    return call.createReply(QVariant(
        QVariantMap{{"IdleHint", true},
                    {"IdleSinceHintMonotonic", quint64(std::chrono::microseconds(since / 1us).count())}}));
}

}  // namespace

TEST(Power, TellsForHowLongNobodyHasTouchedTheComputer) {
    {
        const FakeService login("org.freedesktop.login1", logind);
        EXPECT_NEAR(Power::untouchedFor().count(), 60, 20);
        const FakeService shell("org.gnome.Mutter.IdleMonitor", desktop, FakeService::Bus::session);
        EXPECT_EQ(Power::untouchedFor(), 700s);
    }
    const FakeService nobody("org.example.Other", desktop);
    EXPECT_EQ(Power::untouchedFor(), 0s);
}
