/*
 * Serves a clip of 400 MB from a slow card to a phone thread and ejects the card in the middle of
 * it. The test waits until 20 MB have arrived, so that playback is surely under way, and gives the
 * eject 20 seconds to succeed.
 */
#include <gtest/gtest.h>

#include "Kit/Phone.h"
#include "Kit/ShootingDay.h"
#include "Kit/TestDrive.h"
#include "Kit/TestFiles.h"
#include "Platform/Disks.h"
#include "TallowmereRemote/RemoteServer.h"

namespace {

// A phone that plays a clip reads the card again and again, each time for a moment.
TEST(EjectWhilePlaying, aPhoneKeepsNoCardFromBeingEjected) {
    NEEDS_DISKS();
    TestDrive card({.name = u"A001"_s, .size = 512 << 20});
    TestFiles::make(card.path(), {{u"a.mov"_s, 400'000'000}});
    card.eject();
    card.connect();
    card.limitSpeed(100'000'000);
    const auto router =
        std::make_shared<RemoteRouter>(std::make_shared<ShootingDay>(card.path(), card.path()),
                                       RemoteAuth{u"secret"_s}, RemoteRouter::Options());
    RemoteServer server(router, {.port = 0, .serviceName = {}});
    server.start();
    // Declared before the thread that adds to it, which is joined first when the test ends.
    std::atomic<qint64> received = 0;
    const std::jthread playing([&, port = server.status().port] {
        Phone phone(port, u"secret"_s);
        phone.ask("GET", u"/api/file?root=card-1&path=a.mov"_s);
        while (const qint64 size = phone.receiveBytes(1 << 20).size()) {
            received += size;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));  // as fast as a good Wi-Fi
        }
    });
    while (received < 20'000'000) std::this_thread::yield();
    EXPECT_EQ(Disks::current()->eject(card.path(), std::chrono::seconds(20)).value_or(QString()), QString());
    // Fewer bytes than the clip has prove that the eject interrupted playback and did not just
    // wait for its end.
    EXPECT_LT(received, 400'000'000);
}

}  // namespace
