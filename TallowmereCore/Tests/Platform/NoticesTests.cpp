#include "Platform/Notices.h"

#include <gtest/gtest.h>
#include <stdio.h>

#include <QFile>
#include <QtEndian>

#include "Kit/Command.h"
#include "Kit/DesktopNotices.h"
#include "Kit/Eventually.h"
#include "Kit/FakeService.h"
#include "Kit/TemporaryFolder.h"

namespace {

// A tool that runs beside the test, and what it writes.
using Tool = std::unique_ptr<FILE, int (*)(FILE*)>;
Tool start(const QByteArray& command) {
    // With exec the shell is replaced by the command, so no extra process stays between the pipe
    // and the tool. pclose waits for the tool to end, and the timeout keeps that wait, and a
    // blocked read, from lasting longer than a minute.
    return {popen(("exec timeout 60 " + command + " 2>/dev/null").constData(), "r"), pclose};
}

}  // namespace

TEST(Notices, ShowsTextsAsTheyAre) {
    const DesktopNotices desktop;
    Notices::post("Do not format <A001>", "“<b>&CARD” is full", true);
    ASSERT_TRUE(eventually([&] { return !desktop.all().isEmpty(); }));
    const auto notice = desktop.all().first();
    EXPECT_EQ(notice.title, "Do not format <A001>");
    EXPECT_EQ(notice.body, "“&lt;b&gt;&amp;CARD” is full");  // the desktop would take it for markup
    EXPECT_TRUE(notice.isCritical);
}

TEST(Notices, ShowsProgressInTheDock) {
    // Optional, so that it can be destroyed before the monitor, whose pclose waits for
    // dbus-monitor to exit. By order of declaration it would be destroyed after it.
    std::optional<FakeService> desktop;
    desktop.emplace(
        "org.example.Desktop", [](const QDBusMessage& call) { return call.createReply(); },
        FakeService::Bus::session);
    const Tool monitor = start("dbus-monitor --address " + qgetenv("DBUS_SESSION_BUS_ADDRESS") +
                               " interface=com.canonical.Unity.LauncherEntry");
    // Each call goes on reading where the last one stopped, so the texts have to be looked for in
    // the order in which the monitor prints them.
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

TEST(Notices, PlaysSounds) {
    const TemporaryFolder folder;
    const QByteArray socket = folder.path("socket").toUtf8();
    // Set before any tool starts, because the server, the recorder and the player in this process
    // all take the server's address from the environment.
    qputenv("PULSE_RUNTIME_PATH", folder.path().toUtf8());
    qputenv("PULSE_SERVER", "unix:" + socket);
    const Tool server = start(
        "pulseaudio -n --daemonize=no --exit-idle-time=-1 --use-pid-file=no --disable-shm=yes -L module-null-sink -L 'module-native-protocol-unix auth-anonymous=1 socket=" +
        socket + "'");
    ASSERT_TRUE(eventually([&] { return QFile::exists(socket); }));
    const Tool recorder = start("parec --device=null.monitor --raw --format=s16le --channels=1");
    const auto hears = [&](int loudness) {
        qint16 sample = 0;
        // At 44100 samples a second this gives up after 20 seconds of recorded sound.
        for (int left = 20 * 44100; left > 0 && fread(&sample, sizeof sample, 1, recorder.get()) == 1; --left)
            if (sample >= loudness) return true;
        return false;
    };
    ASSERT_TRUE(hears(0));  // silence: now it listens

    // Of the 44 bytes of the header only the sample rate at offset 24 is filled in. A tenth of a
    // second of sound follows, 4410 samples that change sign every 50, between -0x2000 and 0x2000.
    // The threshold of 0x1800 below lies a little under that peak, while silence stays far from
    // it.
    QByteArray wave(44, 0);
    qToLittleEndian<quint32>(44100, wave.data() + 24);
    for (int i = 0; i < 4410; ++i)
        wave += (i / 50) % 2 ? QByteArray("\x00\x20", 2) : QByteArray("\x00\xe0", 2);
    Notices::play(wave);
    EXPECT_TRUE(hears(0x1800));
    // Ends the server and with it the recorder, so that pclose returns at once for both. It has to
    // run while PULSE_SERVER still points to this server.
    runTool("pactl", {"exit"});
    qunsetenv("PULSE_SERVER");
    qunsetenv("PULSE_RUNTIME_PATH");
}
