/*
 * Checks that a lock against sleep is taken once, held while work runs and given back. Fake D-Bus
 * services record the requests and answer in place of the system. The locks are asked for in the
 * background, so the tests poll isActive() after begin(). In each test the recorder is declared
 * before its service, and the service before the assertion, so that nothing is called after its
 * end.
 */
#include "Volumes/SleepAssertion.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <QDBusUnixFileDescriptor>
#include <atomic>
#include <mutex>

#include "Kit/Eventually.h"
#include "Kit/FakeService.h"

namespace {

// Hands out locks like systemd-logind: one is held as long as somebody has its descriptor open.
class Logind {
public:
    QDBusMessage answer(const QDBusMessage& call) {
        const std::lock_guard guard(lock);
        // Refused requests are recorded too, as the test of the second attempt counts them.
        calls << call.arguments();
        if (refuses) return call.createErrorReply(QDBusError::AccessDenied, "no");
        int ends[2];
        if (pipe(ends) != 0) return call.createErrorReply(QDBusError::Failed, "pipe");
        // The read end stays here as a witness: it reports the end of the data once the last copy
        // of the write end is closed.
        watched << ends[0];
        const QDBusUnixFileDescriptor given(ends[1]);
        // QDBusUnixFileDescriptor has made its own copy. If this one stayed open, the lock would
        // never look released.
        close(ends[1]);
        return call.createReply(QVariant::fromValue(given));
    }
    int asked() {
        const std::lock_guard guard(lock);
        return int(calls.size());
    }

    std::mutex lock;
    // Atomic, because the test changes it without taking the lock.
    std::atomic<bool> refuses = false;
    QList<QVariantList> calls;
    QList<int> watched;
};

}  // namespace

TEST(SleepAssertion, HoldsOneLockWhileWorkRuns) {
    Logind logind;
    FakeService service("org.freedesktop.login1",
                        [&](const QDBusMessage& call) { return logind.answer(call); });
    SleepAssertion assertion;
    // An end without a begin must do no harm.
    assertion.end();
    assertion.begin("Vasterline sichert Karten");
    // This comes while the first request may still be on its way and must not send a second one.
    // The first reason stays the one that counts.
    assertion.begin("again");
    ASSERT_TRUE(eventually([&] { return assertion.isActive(); }));
    assertion.begin("and again");
    EXPECT_EQ(logind.asked(), 1);
    EXPECT_EQ(logind.calls[0],
              (QVariantList{"sleep:idle", "Vasterline", "Vasterline sichert Karten", "block"}));

    assertion.end();
    EXPECT_FALSE(assertion.isActive());
    char byte;
    // read() gives 0 only when no write end is left. As long as one is open, it waits.
    EXPECT_EQ(read(logind.watched[0], &byte, 1), 0);  // nobody has it open any more

    assertion.begin("next card");
    EXPECT_TRUE(eventually([&] { return assertion.isActive(); }));
}

TEST(SleepAssertion, TriesAgainAfterARefusal) {
    Logind logind;
    logind.refuses = true;
    FakeService service("org.freedesktop.login1",
                        [&](const QDBusMessage& call) { return logind.answer(call); });
    SleepAssertion assertion;
    // A refusal is not repeated by itself: each new begin() is another chance, so the loop calls
    // it until a second request arrives.
    EXPECT_TRUE(eventually([&] {
        assertion.begin("work");
        return logind.asked() >= 2;
    }));
    EXPECT_FALSE(assertion.isActive());
    logind.refuses = false;
    EXPECT_TRUE(eventually([&] {
        assertion.begin("work");
        return assertion.isActive();
    }));
}

TEST(SleepAssertion, AsksForTheSessionToo) {
    Logind logind;
    const FakeService system("org.freedesktop.login1",
                             [&](const QDBusMessage& call) { return logind.answer(call); });
    std::mutex lock;
    QVariantList asked;
    const FakeService desktop(
        "org.gnome.SessionManager",
        [&](const QDBusMessage& call) {
            const std::lock_guard guard(lock);
            asked = call.arguments();
            return call.createReply(1u);
        },
        FakeService::Bus::session);
    // In this mode one begin() sends two requests: a shutdown lock from logind, and one to the
    // session manager with the same reason.
    SleepAssertion session(Power::keepSession);
    session.begin("Es läuft noch eine Kopie.");
    ASSERT_TRUE(eventually([&] { return session.isActive(); }));
    EXPECT_EQ(logind.calls[0].value(0), "shutdown");
    // The answer to the session request writes the list under this lock, so it is read under it
    // too.
    const std::lock_guard guard(lock);
    EXPECT_EQ(asked, (QVariantList{"vasterline", 0u, "Es läuft noch eine Kopie.", 1u}));
}
