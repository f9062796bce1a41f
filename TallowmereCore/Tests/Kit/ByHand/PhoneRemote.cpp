// Plays a shooting day for real phones, so that the page can be tried by hand:
//
//     PhoneRemote [CARD [DRIVE]]
//
// The phone may browse both folders.
#include <QCoreApplication>
#include <QTimer>
#include <cstdio>

#include "Kit/ShootingDay.h"
#include "TallowmereRemote/RemoteServer.h"

int main(int argc, char** argv) {
    const QCoreApplication application(argc, argv);
    const auto folder = [&](int i) { return application.arguments().value(i, u"."_s); };
    const auto day = std::make_shared<ShootingDay>(folder(1), folder(argc > 2 ? 2 : 1));
    const auto router =
        std::make_shared<RemoteRouter>(day, RemoteAuth{RemoteAuth::generateToken()}, RemoteRouter::Options());
    RemoteServer server(router);
    QObject::connect(&server, &RemoteServer::changed, [&] {
        if (server.status().kind == RemoteServer::Status::Kind::failed)
            std::printf("%s\n", qPrintable(RL(server.status().message)));
        for (const QUrl& link : server.pairingURLs()) std::printf("%s\n", link.toEncoded().constData());
        std::fflush(stdout);
    });
    server.start();

    // A card every minute, and every fourth one fails.
    int count = 0;
    const auto insert = [&] {
        const QString camera = QChar(u'A' + count % 3);
        const QString name = u"%1%2"_s.arg(camera).arg(1 + count / 3, 3, 10, QLatin1Char('0'));
        day->insert({.name = name, .camera = camera, .fails = count % 4 == 3});
        ++count;
    };
    insert();
    QTimer cards;
    QObject::connect(&cards, &QTimer::timeout, insert);
    cards.start(60'000);
    QTimer clock;
    QObject::connect(&clock, &QTimer::timeout, [&] { day->advance(0.25); });
    clock.start(250);
    return application.exec();
}
